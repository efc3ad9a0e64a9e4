import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { chromium, type Page } from 'playwright';
import type { ServiceConnection } from '../../service/connection.ts';
import { Seller } from './seller.ts';

export interface LaunchOptions {
  /** Holds the program's data and the seller's own folders. Given again, the program finds what it left there. */
  home?: string;
  /** The stand-in of the cloud service (see `startService`); without one the program has no network. */
  service?: { connection: ServiceConnection };
  environment?: NodeJS.ProcessEnv;
  /** Arguments, such as a link of the program's own scheme. */
  args?: string[];
  /** The built program, and what runs it. */
  entry?: string;
  runner?: string;
}

export interface RunningProgram {
  /** The page of the main window. */
  readonly page: Page;
  readonly seller: Seller;
  readonly home: string;
  readonly process: ChildProcess;
  /** A later launch with these arguments; resolves once it has ended. */
  launchAgain(...args: string[]): Promise<void>;
  /** Closes the window as its user would; resolves to the exit code. */
  closeWindow(): Promise<number>;
  /** Resolves once all that the page has stored lies on the disk, where a crash leaves it. */
  untilOnDisk(): Promise<void>;
  /** Host and browser end at once, without a chance to save anything. */
  crash(): Promise<void>;
}

const root = path.join(import.meta.dirname, '../..');
const noNetwork = ['--no-proxy-server', '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'];
/** Ends what hangs, before the test's own limit would, and says what was waited for. */
const stepLimit = 200_000;

const running = new Set<ChildProcess>();
const homes: string[] = [];

// Nothing outlives the test file that started it, or the measurements, which have no test runner.
const afterAll = process.env.VITEST
  ? (await import('vitest')).afterAll
  : (end: () => Promise<void>) => process.once('beforeExit', end);
afterAll(async () => {
  await Promise.all([...running].map(kill));
  for (const home of homes) rmSync(home, { recursive: true, force: true, maxRetries: 3 });
});

/** Starts the built program without a screen and resolves once its window shows a page. */
export async function launchProgram(options: LaunchOptions = {}): Promise<RunningProgram> {
  const { service, args = [], entry = path.join(root, 'dist/host/chromium.js'), runner = process.execPath } = options;
  const home = options.home ?? newHome();
  const sessionFolder = path.join(home, 'app-data/Pelorin-dev/session');
  const portFile = path.join(sessionFolder, 'DevToolsActivePort');
  rmSync(portFile, { force: true });

  const routing = service && pathToFileURL(path.join(root, 'dist/service/route-connections.js')).href;
  const command = [...(routing ? ['--import', routing] : []), path.resolve(entry)];
  const browserFlags = [...(service?.connection.browserFlags ?? noNetwork), '--remote-debugging-port=0'];
  const env = {
    ...process.env,
    PLRN_HOME: home,
    PLRN_HEADLESS: '1',
    PLRN_BROWSER_FLAGS: JSON.stringify(browserFlags),
    // Any free port: the collector's own may be held by a program that somebody uses.
    PLRN_PORTS: '{"8792":0}',
    ...service?.connection.environment,
    ...options.environment,
  };
  const seller = new Seller();
  // A group of its own can be killed as one, browser included.
  const program = spawn(runner, [...command, ...args], {
    cwd: home, // where a development run keeps its picture cache
    env,
    detached: true,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  running.add(program);
  program.once('exit', () => running.delete(program));
  seller.sitDownAt(program);

  const page = await openPage(program, portFile);
  return {
    page,
    seller,
    home,
    process: program,
    async launchAgain(...later) {
      await once(spawn(runner, [...command, ...later], { env, stdio: 'inherit' }), 'exit');
    },
    async closeWindow() {
      const ended = once(program, 'exit');
      await page.close();
      const [code] = await ended;
      return code;
    },
    untilOnDisk: () => untilOnDisk(page, path.join(sessionFolder, 'Default/Local Storage/leveldb')),
    async crash() {
      await kill(program);
      await pause(100); // what it had sent by then still reaches the service
    },
  };
}

function newHome(): string {
  const home = mkdtempSync(path.join(os.tmpdir(), 'plrn-seller-'));
  homes.push(home);
  return home;
}

/** Joins the running browser beside the program's own connection. */
async function openPage(program: ChildProcess, portFile: string): Promise<Page> {
  const limit = Date.now() + stepLimit;
  while (Date.now() < limit && program.exitCode === null) {
    const [port, address] = readIfThere(portFile).split('\n');
    if (port && address) {
      // The program's own settings stand, such as the folder for downloads.
      const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${address}`, { noDefaults: true });
      const page = browser.contexts()[0]?.pages()[0];
      // The window opens empty. Who joins it then doesn't always hear of the page that comes next.
      if (page && !page.url().endsWith('/opening.html')) {
        page.context().setDefaultTimeout(stepLimit);
        await page.waitForLoadState();
        return page;
      }
      await browser.close();
    }
    await pause(20);
  }
  throw new Error(`The program showed no window (exit code ${program.exitCode}).`);
}

/** The browser writes in order: once a mark lies in its journals, so does everything before it. */
async function untilOnDisk(page: Page, journals: string): Promise<void> {
  const mark = randomUUID();
  const isWritten = () =>
    readdirSync(journals).some((name) => readIfThere(path.join(journals, name), 'latin1').includes(mark));
  while (!isWritten()) {
    // Another one each time: the end of a block may cut a mark in two.
    await page.evaluate((text) => localStorage.setItem('mark', text), `${mark} ${Date.now()}`);
    await pause(500);
  }
}

function readIfThere(file: string, encoding: BufferEncoding = 'utf8'): string {
  try {
    return readFileSync(file, encoding);
  } catch {
    return '';
  }
}

async function kill(program: ChildProcess): Promise<void> {
  if (program.exitCode !== null || program.signalCode !== null || !program.pid) return;
  const ended = once(program, 'exit');
  if (process.platform === 'win32') execFileSync('taskkill', ['/pid', String(program.pid), '/t', '/f']);
  else process.kill(-program.pid, 'SIGKILL');
  await ended;
}
