/*
 * Builds the host program for the tests and starts it, on Electron if that is installed and
 * otherwise on the Chromium entry. The build runs once before the tests of a file, into a
 * temporary folder that is removed afterwards, so `startDesktop` can be called only from within
 * tests or later hooks. The running program gets a `host` method, which sends a function's source
 * to the process as a message and waits for the matching answer.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { build } from 'rolldown';
import { afterAll, beforeAll } from 'vitest';
import { hostPrograms } from '../../rolldown.config.mjs';
import { type LaunchOptions, launchProgram, type RunningProgram } from '../program/launch.ts';
import type { Desktop, HostCode, HostResult } from './contract-host.ts';

const root = path.join(import.meta.dirname, '../..');

/** Electron's own program, where it has been downloaded. */
const electron = installedElectron();
export const hasDesk = !electron;

export interface RunningDesktop extends RunningProgram {
  /** Runs a function inside the host. Like Playwright's `evaluate`, it may use nothing from outside but its argument. */
  host<Result, Argument = undefined>(
    work: (desktop: Desktop, argument: Argument) => Result,
    argument?: Argument,
  ): Promise<Awaited<Result>>;
}

let programs = '';
beforeAll(async () => {
  programs = mkdtempSync(path.join(os.tmpdir(), 'plrn-desktop-'));
  const entry = path.join(import.meta.dirname, electron ? 'electron-entry.ts' : 'chromium-entry.ts');
  // The key `contract` names the output, which `startDesktop` launches as `contract.js`.
  await build(hostPrograms({ contract: entry }, programs));
});
afterAll(() => rmSync(programs, { recursive: true }));

/** Starts a host on whichever desktop is installed; its window shows `page/index.html`. */
export async function startDesktop(options: LaunchOptions = {}): Promise<RunningDesktop> {
  // The caller's options are spread last, so an `environment` among them replaces the one given
  // here as a whole.
  const program = await launchProgram({
    entry: path.join(programs, 'contract.js'),
    ...(electron && { runner: electron, args: ['--remote-debugging-port=0'] }),
    environment: { CONTRACT_FOLDER: import.meta.dirname },
    ...options,
  });
  let last = 0;
  return {
    ...program,
    host(work, argument) {
      // Calls may overlap, and each listener sees every answer. The number picks out its own: with
      // runs 1 and 2 under way, the answer to 2 is ignored by the listener of 1, which stays until
      // its own comes.
      const run = ++last;
      return new Promise((resolve, reject) => {
        program.process.on('message', function receive(result: HostResult) {
          if (result.run !== run) return;
          program.process.off('message', receive);
          if (result.error) reject(new Error(result.error));
          else resolve(result.value as never);
        });
        program.process.send({ run, code: String(work), argument } satisfies HostCode);
      });
    },
  };
}

function installedElectron(): string {
  const folder = path.join(root, 'node_modules/electron');
  const names = path.join(folder, 'path.txt');
  const program = existsSync(names) ? path.join(folder, 'dist', readFileSync(names, 'utf8')) : '';
  return existsSync(program) ? program : '';
}
