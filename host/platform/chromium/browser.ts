import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { DevTools, type Session } from './devtools.ts';

interface BrowserOptions {
  program: string;
  /** Folder of the browser's profile. */
  profile: string;
  diskCache?: string;
  headless: boolean;
  width: number;
  height: number;
  title: string;
  /** Port of this machine that pages may reach. */
  port: number;
  flags: string[];
}

/** A running browser with the one page it opened. */
export interface Browser {
  devTools: DevTools;
  /** Identifies the page, its window and its main frame. */
  target: string;
  page: Session;
  /** Resolves once the process has ended. */
  ended: Promise<void>;
  close(): Promise<void>;
}

const quiet = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  // Containers have little shared memory.
  '--disable-dev-shm-usage',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  '--no-pings',
  '--password-store=basic',
  // Hides the bar that warns of the flags below and would take a part of the window.
  '--test-type',
  // The browser heeds only the last list of this kind on its command line.
  '--disable-features=Translate,OptimizationHints,MediaRouter,DialMediaRouteProvider,AutofillServerCommunication,CertificateTransparencyComponentUpdater',
];

const likeThePackagedProgram = [
  // The start page is a file and reads the files beside it.
  '--allow-file-access-from-files',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-popup-blocking',
  '--lang=zh-CN',
  // Tasks are polled while the window is hidden or minimised.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  // Page storage holds the records of paid requests, and would otherwise lie in memory for many seconds.
  '--enable-aggressive-domstorage-flushing',
];

/** The browser would offer to translate the program, and to keep its users' passwords. */
const firstPreferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** What the window shows first. As a file, it leaves its process to the program's page. */
export const openingPage = 'opening.html';

const closingLimit = 5_000;

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  if (!options.program) throw new Error('No browser was found. PLRN_CHROMIUM may name one.');
  prepareProfile(options);
  const child = spawn(options.program, flagsFor(options), { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] });
  let complaint = '';
  child.stderr?.on('data', (text) => {
    complaint = (complaint + text).slice(-2_000);
  });
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', (error) => {
      complaint = error.message;
      resolve();
    });
  });

  const devTools = new DevTools(child);
  const target = await Promise.race([firstPage(devTools.browser), ended]).catch(() => {});
  if (!target) {
    // Its last words come a moment after its end.
    await pause(100);
    throw new Error(`The browser ${options.program} could not be started.\n${complaint}`);
  }
  const { sessionId } = await devTools.browser.send('Target.attachToTarget', { targetId: target, flatten: true });
  return {
    devTools,
    target,
    page: devTools.session(sessionId),
    ended,
    async close() {
      const timer = setTimeout(() => child.kill('SIGKILL'), closingLimit);
      devTools.browser.send('Browser.close').catch(() => {});
      await ended;
      clearTimeout(timer);
    },
  };
}

function prepareProfile({ profile, title }: BrowserOptions): void {
  const preferences = path.join(profile, 'Default/Preferences');
  mkdirSync(path.dirname(preferences), { recursive: true });
  if (!existsSync(preferences)) writeFileSync(preferences, JSON.stringify(firstPreferences));
  writeFileSync(path.join(profile, openingPage), `<!doctype html><meta charset="utf-8"><title>${title}</title>`);
  // Left by a crash; the program's own lock keeps a second browser away from the profile.
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    rmSync(path.join(profile, name), { force: true });
  }
}

/** The browser takes this machine for a network that pages may not enter, and heeds only the last flag of the name. */
const enterable = '--ip-address-space-overrides=';

function flagsFor({ profile, diskCache, headless, width, height, port, flags }: BrowserOptions): string[] {
  const places = flags.filter((flag) => flag.startsWith(enterable)).map((flag) => flag.slice(enterable.length));
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    ...(diskCache ? [`--disk-cache-dir=${diskCache}`] : []),
    `--app=${pathToFileURL(path.join(profile, openingPage))}`,
    `--window-size=${width},${height}`,
    ...(headless ? ['--headless=new', '--screen-info={1920x1080}'] : []),
    // The browser refuses to start as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...quiet,
    ...likeThePackagedProgram,
    ...flags,
    enterable + [`127.0.0.1:${port}=public`, ...places].join(','),
  ];
}

/** The window may open before the browser listens to us, or after it. Pages of the browser's own may come before it. */
async function firstPage(browser: Session): Promise<string> {
  const opened = new Promise<string>((resolve) => {
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged'] as const) {
      browser.on(event, ({ targetInfo: { type, url, targetId } }) => {
        if (type === 'page' && url.endsWith(`/${openingPage}`)) resolve(targetId);
      });
    }
  });
  await browser.send('Target.setDiscoverTargets', { discover: true });
  return opened;
}
