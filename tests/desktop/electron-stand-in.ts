// Stands for the module `electron`, without a browser: the pages are tested on the other desktop. It has what the program
// uses of it, refuses what Electron refuses, and lets a test play the seller, his pages and his system.
import { EventEmitter, once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { DesktopBridge } from '../../bridge/desktop-bridge.ts';

const root = path.join(import.meta.dirname, '../..');
/**
 * Each evaluation of this module makes its own folder, so programs started one after another share
 * no data under it.
 */
const home = mkdtempSync(path.join(os.tmpdir(), 'plrn-electron-'));
// Electron itself puts this property on `process`; plain Node has none.
Object.assign(process, { resourcesPath: path.join(root, 'resources') });
const handled = new Map<string, Handler>();
let isReady = false;

/**
 * The two guards below read `isReady` at the moment of the call, so the same call may pass before
 * `getReady` and throw after it, or the other way round.
 */
function refuseIf(isWrong: boolean, what: string): void {
  if (isWrong) throw new Error(`Electron refuses ${what}`);
}
const onlyBefore = (what: string) => refuseIf(isReady, `${what} once it is ready`);
const onlyAfter = (what: string) => refuseIf(!isReady, `${what} before it is ready`);
/**
 * IPC channels and URL schemes share this one map, so a name can be taken only once across both.
 */
function handle(name: string, handler: Handler): void {
  refuseIf(handled.has(name), `a second handler for ${name}`);
  handled.set(name, handler);
}
type Handler = (event: object, ...args: unknown[]) => unknown;

class App extends EventEmitter {
  isPackaged = false;
  commandLine = { appendSwitch: () => onlyBefore('switches') };
  #folders = new Map<string, string>();
  getName = () => 'Pelorin';
  getVersion = () => '1.2.3';
  getAppPath = () => root;
  /**
   * A folder set by `setPath` wins; otherwise the name becomes a folder under `home`, so
   * `pictures` gives `home/pictures`. Nothing is created on disk here.
   */
  getPath = (name: string) => this.#folders.get(name) ?? path.join(home, name);
  setPath = (name: string, folder: string) => void this.#folders.set(name, folder);
  requestSingleInstanceLock = () => true;
  /**
   * `once` waits for the next event, so this has to be called before `getReady` emits `ready`; a
   * later call would stay pending.
   */
  whenReady = () => once(this, 'ready');
  setAsDefaultProtocolClient() {}
  exit() {}
}
export const app = new App();
/**
 * Listening starts while the module is evaluated, so no page shown early is missed. `once` also
 * rejects if `app` emits `error` first, which makes `getReady` fail with that error.
 */
const firstPage = once(app, 'page shown');

/** Electron does so once it has evaluated the program's main module. Resolves to the main window, which shows its page. */
export async function getReady(): Promise<BrowserWindow> {
  // `undefined` means that the program has set no menu, and then it gets the one Electron would
  // give. `null` means that it has removed the menu, and that is kept.
  if (Menu.current === undefined) Menu.current = Menu.buildFromTemplate(ownMenu);
  // This must come before the event: listeners run inside `emit` and may create windows or scheme
  // handlers at once, which the guards would otherwise refuse.
  isReady = true;
  app.emit('ready');
  const [window] = await firstPage;
  // `loadURL` emits `page shown` before its own promise settles. One turn of the event loop lets
  // the promise callbacks that wait for it run before the test goes on.
  await setImmediate();
  return window;
}

interface Item {
  role?: string;
  label?: string;
  enabled?: boolean;
  accelerator?: string;
  submenu?: Item[];
}
const ownMenu = [{ submenu: [{ role: 'reload' }, { role: 'togglefullscreen' }] }, { submenu: [{ role: 'close' }] }];

export class Menu {
  static current: Menu | null | undefined;
  /** The last one that was opened at the pointer. */
  static opened: Menu | undefined;
  static getApplicationMenu = () => Menu.current ?? null;
  static setApplicationMenu(menu: Menu | null) {
    Menu.current = menu;
  }
  /**
   * Submenus stay the plain arrays of the template, so a test can flatten them without going
   * through another `Menu`.
   */
  static buildFromTemplate = (items: Item[]) => Object.assign(new Menu(), { items });
  items: Item[] = [];
  append = (item: Item) => void this.items.push(item);
  popup() {
    Menu.opened = this;
  }
}

export const ipcMain = { handle };
export const protocol = {
  registerSchemesAsPrivileged: () => onlyBefore('schemes'),
  handle(scheme: string, handler: Handler) {
    onlyAfter('scheme handlers');
    handle(scheme, handler);
  },
};
/**
 * Before the first page an error box rejects `firstPage`. Later, unless something listens for
 * `error`, `emit` throws, so a box that a test did not expect does not pass silently.
 */
export const dialog = { showErrorBox: (_title: string, text: string) => app.emit('error', new Error(text)) };
/**
 * The 40 pixels missing from the work area play a taskbar: a screen of 1920 by 1080 leaves 1920 by
 * 1040. Tests can thus tell a maximized window from one in full screen.
 */
const displayOf = (width: number, height: number) => {
  const workAreaSize = { width, height: height - 40 };
  return { workAreaSize, workArea: { x: 0, y: 0, ...workAreaSize }, bounds: { x: 0, y: 0, width, height } };
};
export const display = displayOf(1920, 1080);
export const screen = Object.assign(new EventEmitter(), {
  getPrimaryDisplay: () => display,
  getDisplayMatching: () => display,
  getCursorScreenPoint: () => ({ x: 960, y: 320 }),
});
/** The seller plugs in another one, or takes his laptop along. */
export function changeScreen(width: number, height: number) {
  // The same object is changed in place, so whoever holds `display` sees the new size, and
  // listeners find it already there when the event comes.
  Object.assign(display, displayOf(width, height));
  screen.emit('display-metrics-changed', {}, display, ['bounds', 'workArea']);
}
/**
 * These exist so that the program can import the names; calling a method on one would throw.
 */
export const [safeStorage, session, shell] = [{}, {}, {}];

class WebContents extends EventEmitter {
  readonly id = 1;
  readonly session = Object.assign(new EventEmitter(), {
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},
  });
  /** Names one document, like the frame of a real page. */
  mainFrame = { url: '' };
  /** What the preload script has given to the page. */
  pelorin?: DesktopBridge;
  isCrashed = () => this.#isCrashed;
  #isCrashed = false;
  #openHandler: OpenHandler = () => ({ action: 'allow' });
  /**
   * The page's end of the IPC. Each document gets a new emitter, so listeners of the one before
   * hear nothing more.
   */
  #page = new EventEmitter();
  readonly #preload: string | undefined;

  constructor(preload: string | undefined) {
    super();
    this.#preload = preload;
  }
  isDestroyed = () => false;
  getURL = () => this.mainFrame.url;
  reload = () => this.show(this.getURL());
  setWindowOpenHandler(handler: OpenHandler) {
    this.#openHandler = handler;
  }
  /**
   * A crashed page receives nothing. The clone does what IPC does: the page gets a copy, and a
   * value such as a function throws.
   */
  send(channel: string, value: unknown) {
    if (!this.#isCrashed) this.#page.emit(channel, {}, structuredClone(value));
  }

  /**
   * The file is checked first, so a refused load leaves the old document in place. The preload
   * script runs before `did-finish-load`, because listeners of that event may already use the
   * bridge.
   */
  show(url: string) {
    refuseIf(url.startsWith('file:') && !existsSync(fileURLToPath(url)), `to load ${url}`);
    this.mainFrame = { url };
    this.#isCrashed = false;
    if (this.#preload) this.#runPreload(readFileSync(this.#preload, 'utf8'));
    this.emit('did-finish-load');
  }
  #runPreload(script: string) {
    this.#page = new EventEmitter();
    // Arguments and result are both cloned, as between processes. The event carries the current
    // `mainFrame`, by which a handler can tell who asks. A channel without a handler yields
    // `undefined` rather than an error.
    const invoke = async (channel: string, ...args: unknown[]) => {
      const event = { sender: this, senderFrame: this.mainFrame };
      return structuredClone(await handled.get(channel)?.(event, ...structuredClone(args)));
    };
    const ipcRenderer = Object.assign(this.#page, { invoke });
    const contextBridge = {
      // The bridge lands on this object itself, so what is exposed as `pelorin` is read as
      // `page.pelorin`.
      exposeInMainWorld: (name: string, value: unknown) => Object.assign(this, { [name]: value }),
    };
    // The script runs as the body of a function whose `require` knows `electron` only; for another
    // module it returns `false`.
    new Function('require', script)((name: string) => name === 'electron' && { contextBridge, ipcRenderer });
  }

  /** The page goes elsewhere by itself. */
  navigate(url: string) {
    const event = Object.assign(new Event('will-navigate', { cancelable: true }), { url });
    this.emit(event.type, event);
    if (!event.defaultPrevented) this.show(url);
  }
  /** The page opens a window, which asks for its first document as for any other. */
  open(url: string, features: string): WebContents | undefined {
    // The new window is announced before it navigates, so listeners attached in
    // `did-create-window` can still stop its first document. If they do, its URL stays empty.
    const { action, overrideBrowserWindowOptions } = this.#openHandler({ url, features });
    if (action === 'deny') return;
    const window = new BrowserWindow(overrideBrowserWindowOptions);
    this.emit('did-create-window', window, { url });
    window.webContents.navigate(url);
    return window.webContents;
  }
  crash() {
    this.#isCrashed = true;
    this.emit('render-process-gone', {}, { reason: 'crashed' });
  }
}
type OpenHandler = (details: { url: string; features: string }) => {
  action: string;
  overrideBrowserWindowOptions?: WindowOptions;
};
interface WindowOptions {
  width?: number;
  height?: number;
  webPreferences?: { preload?: string };
}

export class BrowserWindow extends EventEmitter {
  readonly webContents: WebContents;
  readonly #messages = new Map<number, (hit: Buffer) => void>();
  #bounds: typeof display.bounds;
  #least = { width: 0, height: 0 };

  constructor({ width = 800, height = 600, webPreferences }: WindowOptions = {}) {
    super();
    onlyAfter('windows');
    this.#bounds = { x: 0, y: 0, width, height };
    this.webContents = new WebContents(webPreferences?.preload);
  }
  async loadURL(url: string) {
    // If the load is refused, this throws, the returned promise rejects and `page shown` is not
    // emitted.
    this.webContents.show(url);
    app.emit('page shown', this);
  }
  hookWindowMessage = (message: number, listener: (hit: Buffer) => void) => void this.#messages.set(message, listener);
  /** Windows tells a window of a message, here about the part with this number. */
  tell(message: number, part: number) {
    // The part goes into the first four bytes, lowest first: 2 is written as 02 00 00 00, and the
    // other four bytes stay zero.
    const hit = Buffer.alloc(8);
    hit.writeUInt32LE(part);
    this.#messages.get(message)?.(hit);
  }
  isMinimized = () => false;
  isDestroyed = () => false;
  getBounds = () => this.#bounds;
  /**
   * What is left out keeps its value, and a size below the least is raised: with a least size of
   * 1000 by 700, asking for 900 by 800 gives 1000 by 800. A new object is stored, so bounds read
   * earlier do not change. No event is emitted; a test has to emit `moved` itself.
   */
  setBounds(bounds: Partial<typeof display.bounds>) {
    const { width, height, ...place } = { ...this.#bounds, ...bounds };
    const { width: leastWidth, height: leastHeight } = this.#least;
    this.#bounds = { ...place, width: Math.max(width, leastWidth), height: Math.max(height, leastHeight) };
  }
  /**
   * The present size stays as it is until the next `setBounds`.
   */
  setMinimumSize(width: number, height: number) {
    this.#least = { width, height };
  }
  setSize = (width: number, height: number) => this.setBounds({ width, height });
  /**
   * Centres in the work area, not the whole screen: 1440 by 900 on 1920 by 1040 comes to x 240, y
   * 70.
   */
  center() {
    const { width, height } = this.#bounds;
    const free = display.workAreaSize;
    this.setBounds({ x: (free.width - width) / 2, y: (free.height - height) / 2 });
  }
  focus() {}
}
