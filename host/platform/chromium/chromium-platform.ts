/*
 * Provides the host's platform on top of an installed browser. Handlers, schemes and menu items
 * are gathered in shared collections, and opening the main window hands them to a page server and
 * the prepared page. The promise of the started browser is kept, so hidden pages, storage flushing
 * and quitting all wait for the same start. When the main page is destroyed, the whole program
 * quits.
 */
import { EventEmitter } from 'node:events';
import type { MenuItem, Platform } from '../platform.ts';
import { type Browser, startBrowser } from './browser.ts';
import { Deposits } from './deposits.ts';
import { type Desk, screenDesk } from './desk.ts';
import { findBrowser } from './find-browser.mjs';
import { openHiddenPage } from './hidden-page.ts';
import { knownFolders } from './known-folders.ts';
import { MainPage } from './main-page.ts';
import { ChromiumWindow } from './main-window.ts';
import type { Answer } from './page-link.ts';
import { openPageServer } from './page-server.ts';
import { flushPageStorage } from './page-storage.ts';
import { preparePage } from './prepare-page.ts';
import { takeLock } from './single-instance.ts';

export interface ChromiumOptions {
  name: string;
  version: string;
  appFolder: string;
  resourcesFolder: string;
  /** Takes the place of the user's own folders. */
  home?: string;
  headless?: boolean;
  browserFlags?: string[];
  desk?: Desk;
  /** Without one, nothing secret is stored. */
  secrets?: Platform['secrets'];
}

/** The desktop of machines without Electron: the installed Chromium, Chrome or Edge, steered over its debugging pipe. */
export function chromiumPlatform(options: ChromiumOptions): Platform {
  // An option that is present but undefined gets its default too, as when no parent process
  // answers the dialogs.
  const { name, version, appFolder, resourcesFolder, desk = screenDesk, secrets = noSecrets } = options;
  const folders = knownFolders(name, options.home);
  let diskCache: string | undefined;

  const answers = new Map<string, Answer>();
  const schemes = new Map<string, (request: Request) => Promise<Response>>();
  const menu: MenuItem[] = [];
  const events = new EventEmitter();
  // Holds the promise, not the browser, so whoever asks during the start waits for it. Undefined
  // until the main window is opened.
  let browser: Promise<Browser> | undefined;
  let isQuitting = false;

  function openedBrowser(): Promise<Browser> {
    return browser ?? Promise.reject(new Error('No window is open.'));
  }

  // The order matters: the browser's flags need the port of the page server, and the page can be
  // prepared only in a running browser.
  async function showPage(page: MainPage, title: string, size: { width: number; height: number }): Promise<Browser> {
    // Looks the key up when it is pressed; the first item with that accelerator wins.
    const press = (key: string) => menu.find(({ accelerator }) => accelerator === key)?.click();
    const deposits = new Deposits();
    const { port, address: server } = await openPageServer(deposits, schemes);
    const started = await startBrowser({
      program: findBrowser(),
      profile: folders.sessionData,
      diskCache,
      headless: options.headless ?? false,
      title,
      ...size,
      port,
      flags: options.browserFlags ?? [],
    });
    // Items without an accelerator fall out, since flatMap drops the empty list. The list is taken
    // here, once the browser has started, so an item added later brings no new key.
    const accelerators = menu.flatMap(({ accelerator = [] }) => accelerator);
    const { downloads } = folders;
    await preparePage(started, page, { title, server, deposits, answers, press, accelerators, downloads });
    return started;
  }

  async function quit(): Promise<void> {
    if (isQuitting) return;
    // Set before anything else, because closing the browser can destroy the page, which calls quit
    // again.
    isQuitting = true;
    events.emit('quit');
    // A browser that failed to start, or fails to close, must not keep the process from ending.
    await browser?.then(({ close }) => close()).catch(() => {});
    process.exit();
  }

  return {
    packaged: false,
    name,
    version,
    appFolder,
    resourcesFolder,
    folder: (folder) => folders[folder],
    // Has to come before lock and openMainWindow: the lock is taken in userData, and the browser's
    // profile lies in sessionData.
    useDataFolders(userData, sessionData, cache) {
      Object.assign(folders, { userData, sessionData });
      diskCache = cache;
    },
    async lock() {
      const isFirst = await takeLock(folders.userData, (argv) => events.emit('launch', argv));
      // In the terminal it would otherwise look like a start that failed.
      if (!isFirst) console.log('Pelorin is already running. Its window comes to the front.');
      return isFirst;
    },
    ready: async () => {},
    onLaunch: (listener) => void events.on('launch', listener),
    // The program ends with its window.
    onActivate: () => {},
    onQuit: (listener) => void events.on('quit', listener),
    quit: () => void quit(),
    // Links arrive as arguments of a later launch.
    registerLinkScheme: () => {},

    serve: (scheme, handler) => void schemes.set(scheme, handler),
    answer: (channel, handler) => void answers.set(channel, handler),
    openMainWindow({ title, ...size }) {
      const page = new MainPage();
      // Assigned at once, while the browser is still starting. The window returned below gets the
      // same promise.
      browser = showPage(page, title, size);
      page.on('destroyed', () => void quit());
      const window = new ChromiumWindow(page, browser);
      window.resize(size);
      return window;
    },
    openHiddenPage: async (userAgent) => openHiddenPage((await openedBrowser()).devTools, userAgent),
    flushPageStorage: async () => flushPageStorage((await openedBrowser()).page, folders.sessionData),

    pickOpen: desk.pickOpen,
    pickSave: desk.pickSave,
    ask: desk.ask,
    // Returns before anything is chosen. A dismissed menu yields -1, for which there is no item,
    // so nothing is clicked.
    popupMenu(items) {
      const chosen = desk.choose(items).then((index) => items[index]?.click());
      chosen.catch((error) => console.error('the menu failed', error));
    },
    // The label is dropped and all menus share one flat list, which serves to find accelerators.
    addMenu: (_label, items) => void menu.push(...items),
    async openExternal(address) {
      // The desk reports a problem as text and '' for success; here the text becomes an error,
      // while openPath passes it on.
      const problem = await desk.open(address);
      if (problem) throw new Error(problem);
    },
    openPath: desk.open,
    secrets,
  };
}

const noSecretStore = () => {
  throw new Error('There is no secret store.');
};
const noSecrets: Platform['secrets'] = {
  available: () => false,
  encrypt: noSecretStore,
  decrypt: noSecretStore,
};
