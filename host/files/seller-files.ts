import fs from 'node:fs/promises';
import { fartherPath, inDriveTurn } from './drive-turns.ts';

/**
 * Node's file operations, as the seller's folders need them: these may lie on a network drive that doesn't answer, so each
 * operation takes its turn there. Several that follow one another quickly may share one `inDriveTurn`.
 */
export const sellerFiles = {
  stat: inTurn('look', fs.stat),
  lstat: inTurn('look', fs.lstat),
  readdir: inTurn('look', fs.readdir),
  readFile: inTurn('work', fs.readFile),
  mkdir: inTurn('work', fs.mkdir),
  mkdtemp: inTurn('work', fs.mkdtemp),
  writeFile: inTurn('work', fs.writeFile),
  unlink: inTurn('work', fs.unlink),
  rmdir: inTurn('work', fs.rmdir),
  rm: inTurn('work', fs.rm),
  copyFile: inTurnOfBoth(fs.copyFile),
  link: inTurnOfBoth(fs.link),
  rename: inTurnOfBoth(fs.rename),
};

type Work<Paths extends string[]> = (...args: [...Paths, ...never[]]) => Promise<unknown>;

function inTurn<Operation extends Work<[string]>>(kind: 'look' | 'work', operation: Operation): Operation {
  return ((file: string, ...rest: never[]) => inDriveTurn(kind, file, () => operation(file, ...rest))) as Operation;
}

function inTurnOfBoth<Operation extends Work<[string, string]>>(operation: Operation): Operation {
  return ((from: string, to: string, ...rest: never[]) =>
    inDriveTurn('work', fartherPath(to, from), () => operation(from, to, ...rest))) as Operation;
}
