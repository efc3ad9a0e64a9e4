/*
 * Stands in for the desktop platform, so that the host can run in tests without a browser or a
 * window system. The desktop logs much of what the host asks for in one list and keeps the
 * handlers it registers for bridge channels, which a test can then call as if a page had sent the
 * request. Opened windows have a page and a log of their own, and loading or closing one raises
 * its page events at once. By default a call comes from the newest window, so the host must have
 * opened one first.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll } from 'vitest';
import type { Operation } from '../bridge/operation.ts';
import type {
  Caller,
  MainWindow,
  Page,
  PageEvent,
  PageListener,
  PickOptions,
  Platform,
  Question,
  WindowOptions,
} from './platform/platform.ts';

/** A page without a browser. Tests move it about through its plain fields. */
export class TestPage implements Page {
  readonly id: number;
  destroyed = false;
  /**
   * Names the current document. A caller made by request() keeps the value of that moment, so
   * after replaceDocument() it still holds 'document-1' while mainFrame() answers 'document-2'.
   */
  frame = 'document-1';
  url = '';
  readonly sent: [channel: string, value: unknown][] = [];
  readonly listeners: [PageEvent, PageListener][] = [];

  constructor(id = 1) {
    this.id = id;
  }

  isDestroyed = () => this.destroyed;
  mainFrame = () => this.frame;
  address = () => this.url;
  send = (channel: string, value: unknown) => void this.sent.push([channel, value]);
  on = (event: PageEvent, listener: PageListener) => void this.listeners.push([event, listener]);
  off(event: PageEvent, listener: PageListener) {
    const at = this.listeners.findIndex(([name, known]) => name === event && known === listener);
    // Removes one registration per call. The check matters because splice(-1, 1) would remove the
    // last listener when none matched.
    if (at >= 0) this.listeners.splice(at, 1);
  }

  emit(event: PageEvent, reason = '', address = '') {
    // Walks over a copy, since a listener may call off() while it runs; removing from the live
    // array would make the loop skip the next listener.
    for (const [name, listener] of [...this.listeners]) if (name === event) listener(reason, address);
  }
  request = (): Caller => ({ page: this, frame: this.frame });
  /** The same address loaded again, say. */
  replaceDocument() {
    this.frame = 'document-2';
  }
}

/** A window that notes what was done to it and "loads" every address at once. */
export class TestWindow implements MainWindow {
  readonly page = new TestPage();
  readonly done: string[] = [];
  #closed: (() => void)[] = [];

  async load(address: string) {
    this.done.push(`load ${address}`);
    // Set before the event, so that listeners for 'loaded' already see the new address.
    this.page.url = address;
    this.page.emit('loaded');
  }
  reload = () => void this.done.push('reload');
  resize: MainWindow['resize'] = ({ minWidth, minHeight, width, height }) =>
    void this.done.push(`resize ${width}x${height}, at least ${minWidth}x${minHeight}`);
  minimize = () => void this.done.push('minimize');
  toggleMaximize = () => void this.done.push('toggle maximize');
  reveal = () => void this.done.push('reveal');
  close() {
    // The page counts as destroyed before its listeners hear of it, and the window's own closed
    // listeners come last.
    this.page.destroyed = true;
    this.page.emit('destroyed');
    for (const listener of this.#closed) listener();
  }
  onClosed = (listener: () => void) => void this.#closed.push(listener);
}

/**
 * Created when the module loads. Each desktop gets a subfolder with its own random ending, and the
 * hook below removes them all together.
 */
const folder = mkdtempSync(path.join(os.tmpdir(), 'plrn-host-'));
afterAll(() => rmSync(folder, { recursive: true }));

type Answer = (caller: Caller, ...args: unknown[]) => unknown;

/** A desktop without a window system, for tests that run the host in plain Node. Its folders are real. */
export class TestDesktop implements Platform {
  /**
   * Must stay above appFolder and resourcesFolder, whose initial values read it; fields are set in
   * the order they are written.
   */
  readonly root = mkdtempSync(path.join(folder, 'desktop-'));
  packaged = false;
  readonly name = 'Pelorin';
  readonly version = '1.2.3';
  readonly appFolder = this.root;
  readonly resourcesFolder = path.join(this.root, 'resources');
  readonly windows: TestWindow[] = [];
  readonly schemes = new Map<string, (request: Request) => Promise<Response>>();
  /** What the host asked of the system, in order. */
  readonly asked: string[] = [];
  readonly #answers = new Map<string, Answer>();
  readonly #launchListeners: ((argv: string[]) => void)[] = [];
  #userData = '';
  /**
   * What lock() answers; set it to false before the host starts to play a launch while the program
   * is already running.
   */
  isFirstLaunch = true;
  picked: string[] = [];
  /**
   * The text openPath() returns; an empty one means that the path was opened.
   */
  openProblem = '';

  folder(name: Parameters<Platform['folder']>[0]): string {
    // Only 'userData' can be moved, and only once useDataFolders() has run; other names lie below
    // the root.
    const folder = (name === 'userData' && this.#userData) || path.join(this.root, name);
    // Made on demand, so the caller gets a folder that exists; recursive lets repeated calls pass.
    mkdirSync(folder, { recursive: true });
    return folder;
  }
  useDataFolders(userData: string) {
    this.#userData = userData;
  }
  lock = async () => this.isFirstLaunch;
  ready = async () => {};
  /** Plays a later launch, or the program's activation. */
  launch(...argv: string[]) {
    for (const listener of this.#launchListeners) listener(argv);
  }
  activate() {}
  onLaunch = (listener: (argv: string[]) => void) => void this.#launchListeners.push(listener);
  onActivate(listener: () => void) {
    // Replaces the empty method on this instance, so a second registration displaces the first,
    // unlike launch listeners, which add up.
    this.activate = listener;
  }
  onQuit = () => {};
  quit = () => void this.asked.push('quit');
  registerLinkScheme = (scheme: string) => void this.asked.push(`links ${scheme}`);
  serve = (scheme: string, handler: (request: Request) => Promise<Response>) => void this.schemes.set(scheme, handler);
  answer = (channel: string, handler: Answer) => void this.#answers.set(channel, handler);
  openMainWindow({ title }: WindowOptions) {
    this.asked.push(`window ${title}`);
    const window = new TestWindow();
    // Runs before the host receives the window, so an override can change it before the first
    // load.
    this.prepareWindow(window);
    this.windows.push(window);
    return window;
  }
  /** What a test changes in a window before it opens. */
  prepareWindow(_window: TestWindow) {}
  openHiddenPage = () => Promise.reject(new Error('no browser'));
  flushPageStorage = async () => {};
  pickOpen = async ({ path: start = '' }: PickOptions) => {
    this.asked.push(`open from ${start}`);
    return this.picked;
  };
  pickSave = async () => '';
  /**
   * Picks the question's cancel choice, as if the user had dismissed it.
   */
  ask = async ({ cancel }: Question) => cancel;
  popupMenu = () => {};
  addMenu = () => {};
  openExternal = async (address: string) => void this.asked.push(`browse ${address}`);
  openPath = async () => this.openProblem;
  secrets = testSecrets(true);

  /** Calls a bridge operation as the given page; without one as the main window's. */
  async call<Args extends readonly unknown[], Reply>(
    operation: Operation<Args, Reply>,
    args: readonly unknown[] = [],
    caller: Caller = this.mainPage.request(),
  ): Promise<Reply> {
    // A channel without a handler gives undefined instead of an error; what a handler throws
    // rejects the call.
    return (await this.#answers.get(operation.channel)?.(caller, ...args)) as Reply;
  }

  get mainPage(): TestPage {
    const window = this.windows.at(-1);
    if (!window) throw new Error('no window is open');
    return window.page;
  }
}

/** A secret store that only turns the text around. */
export const testSecrets = (available: boolean): Platform['secrets'] => ({
  available: () => available,
  encrypt: (text) => Buffer.from(text).reverse(),
  // Copies first because reverse() works in place and would alter the caller's bytes. Bytes are
  // turned, not characters, so text beyond ASCII also survives the round trip.
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
});
