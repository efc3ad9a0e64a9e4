import { EventEmitter, once } from 'node:events';
import type { Page, PageEvent, PageListener } from '../platform.ts';
import { type Browser, openingPage } from './browser.ts';

/** The page of the main window, as the browser's events describe it. */
export class MainPage implements Page {
  readonly id = 1;
  readonly #listeners = new EventEmitter().setMaxListeners(0);
  #document = '';
  #address = '';
  /** The last document that has loaded. */
  #loaded = '';
  #showsDocument = false;
  #isDestroyed = false;

  isDestroyed = () => this.#isDestroyed;
  mainFrame = () => this.#document;
  address = () => this.#address;
  /** Each document brings its own; before the first there is nobody to hear. */
  send: Page['send'] = () => {};
  on = (event: PageEvent, listener: PageListener) => void this.#listeners.on(event, listener);
  off = (event: PageEvent, listener: PageListener) => void this.#listeners.off(event, listener);

  follow({ devTools, page, target, ended }: Browser): void {
    page.on('Page.frameStartedNavigating', () => this.#emit('navigate'));
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === target) this.#address = url;
      this.#emit('navigate');
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId) this.#show(frame);
      this.#emit('navigate');
      if (frame.unreachableUrl && !frame.parentId) this.#emit('load-failed', '-2:ERR_FAILED', frame.unreachableUrl);
    });
    page.on('Page.loadEventFired', () => {
      if (!this.#showsDocument) return;
      this.#loaded = this.#document;
      this.#emit('loaded');
    });
    devTools.browser.on('Target.targetCrashed', ({ targetId, status }) => {
      if (targetId === target) this.#emit('gone', status);
    });
    devTools.browser.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === target) this.#destroy();
    });
    void ended.then(() => this.#destroy());
  }

  /** Resolves once the document, or a later one in its place, has loaded. */
  async untilLoaded(document: string): Promise<void> {
    if (this.#loaded !== document) await once(this.#listeners, 'loaded');
  }

  reportHang = () => this.#emit('unresponsive');

  #show(frame: { loaderId: string; url: string; urlFragment?: string; unreachableUrl?: string }): void {
    this.#document = frame.loaderId;
    this.#address = frame.url + (frame.urlFragment ?? '');
    // A failed load shows a page of the browser's own.
    this.#showsDocument = !frame.unreachableUrl && !frame.url.endsWith(`/${openingPage}`);
  }

  #destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#emit('destroyed');
  }

  #emit(event: PageEvent, reason = '', address = ''): void {
    this.#listeners.emit(event, reason, address);
  }
}
