import { homedir } from 'node:os';
import { driveOf } from '../../bridge/drive-name.ts';

/** All file operations of the host share four threads, and one on a drive that has gone keeps its thread for minutes. */
const mostOnDrive = 2;
const mostElsewhere = 3;
/** The program's own files lie here. */
const ownDrive = driveOf(homedir());

/**
 * After so long an operation counts as silent. Also a look at a file or a piece of it takes its time when a disk wakes up or
 * the cloud has to fetch the file first. Work on whole files and in folders may go over a slow line.
 */
const patienceMs = { look: 15_000, work: 180_000, close: 180_000 };
const lookMs = 1_000;

interface Operation {
  kind: keyof typeof patienceMs;
  drive: string;
  since: number;
}

interface Turn extends Operation {
  take(): void;
}

const running = new Set<Operation>();
const waiting: Turn[] = [];

const runningOn = (drive: string) => [...running].filter((operation) => operation.drive === drive);

function hasRoom({ drive }: Operation): boolean {
  const here = runningOn(drive).length;
  return here < mostOnDrive && (drive === ownDrive || running.size - runningOn(ownDrive).length < mostElsewhere);
}

function begin(operation: Operation): void {
  operation.since = performance.now();
  running.add(operation);
}

/**
 * Does one file operation in the seller's folders once the drive has room for it. While nothing there is answered, it
 * fails instead. A file that was opened is closed in any case, however long that takes.
 */
export async function inDriveTurn<Result>(
  kind: Operation['kind'],
  file: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const operation = { kind, drive: driveOf(file), since: 0 };
  if (hasRoom(operation)) begin(operation);
  else await turnOf(operation);
  try {
    return await work();
  } finally {
    running.delete(operation);
    // The place passes from hand to hand: nobody comes in between.
    waiting.find(hasRoom)?.take();
  }
}

/** For a copy: the path that lies on another drive than the program's own files, if one does. */
export const fartherPath = (one: string, other: string): string => (driveOf(one) === ownDrive ? other : one);

function turnOf(operation: Operation): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (end: () => void) => {
      clearInterval(watch);
      waiting.splice(waiting.indexOf(turn), 1);
      end();
    };
    const refuseInVain = () => {
      if (isInVain(operation)) settle(() => reject(new Error('The drive does not answer')));
    };
    const watch = setInterval(refuseInVain, lookMs);
    const turn = {
      ...operation,
      take() {
        begin(operation);
        settle(resolve);
      },
    };
    waiting.push(turn);
    refuseInVain();
  });
}

/** One silent operation may be a slow file. When all places are silent, the drive has gone. */
function isInVain({ kind, drive }: Operation): boolean {
  if (kind === 'close') return false;
  const others = runningOn(drive);
  const isSilent = (other: Operation) =>
    performance.now() - other.since >= Math.max(patienceMs[other.kind], patienceMs[kind]);
  return others.length === mostOnDrive && others.every(isSilent);
}
