import type { MainWindow } from '../platform.ts';
import type { Browser } from './browser.ts';
import type { MainPage } from './main-page.ts';

/** The window is there at once, the browser a moment later: what is asked of it meanwhile is done then. */
export class ChromiumWindow implements MainWindow {
  readonly page: MainPage;
  readonly #browser: Promise<Browser>;
  #lastChange: Promise<unknown>;
  #address = '';

  constructor(page: MainPage, browser: Promise<Browser>) {
    this.page = page;
    this.#browser = browser;
    this.#lastChange = browser.catch(() => {});
  }

  async load(address: string): Promise<void> {
    this.#address = address;
    const { page, ended } = await this.#browser;
    const { errorText, loaderId } = await page.send('Page.navigate', { url: address });
    if (errorText) throw new Error(`${errorText} loading '${address}'`);
    // Without a loader it was a move within the document.
    if (loaderId) await Promise.race([this.page.untilLoaded(loaderId), ended]);
    if (this.page.isDestroyed()) throw new Error(`The window was closed while loading '${address}'`);
  }

  /** What crashed before it showed anything would only bring the empty window back. */
  reload = () => this.#change(({ page }) => page.send('Page.navigate', { url: this.#address }));

  /** The browser can't hold a user to a minimum size. */
  resize: MainWindow['resize'] = ({ width, height }) =>
    this.#change(async (browser) => {
      const { bounds } = await windowOf(browser);
      const { screenInfos } = await browser.page.send('Emulation.getScreenInfos');
      const isOn = (start: number, length: number, at = 0) => start <= at && at < start + length;
      const screen =
        screenInfos.find((one) => isOn(one.left, one.width, bounds.left) && isOn(one.top, one.height, bounds.top)) ??
        screenInfos[0];
      if (!screen) return;
      await setBounds(browser, { windowState: 'normal' });
      await setBounds(browser, {
        left: screen.availLeft + Math.max(0, Math.floor((screen.availWidth - width) / 2)),
        top: screen.availTop + Math.max(0, Math.floor((screen.availHeight - height) / 2)),
        width,
        height,
      });
    });

  minimize = () => this.#change((browser) => setBounds(browser, { windowState: 'minimized' }));

  toggleMaximize = () =>
    this.#change(async (browser) => {
      const isMaximized = (await windowOf(browser)).bounds.windowState === 'maximized';
      await setBounds(browser, { windowState: isMaximized ? 'normal' : 'maximized' });
    });

  reveal = () =>
    this.#change(async (browser) => {
      const isMinimized = (await windowOf(browser)).bounds.windowState === 'minimized';
      if (isMinimized) await setBounds(browser, { windowState: 'normal' });
      await browser.page.send('Page.bringToFront');
    });

  close = () =>
    this.#change(({ devTools, target }) => devTools.browser.send('Target.closeTarget', { targetId: target }));

  onClosed = (listener: () => void) => this.page.on('destroyed', listener);

  /** One after the other, in the order in which they were asked for. Only a closed window fails them. */
  #change(change: (browser: Browser) => Promise<unknown>): void {
    this.#lastChange = this.#lastChange.then(async () => change(await this.#browser)).catch(() => {});
  }
}

const windowOf = ({ devTools, target }: Browser) =>
  devTools.browser.send('Browser.getWindowForTarget', { targetId: target });

type Bounds = Awaited<ReturnType<typeof windowOf>>['bounds'];

async function setBounds(browser: Browser, bounds: Bounds): Promise<void> {
  const { windowId } = await windowOf(browser);
  await browser.devTools.browser.send('Browser.setWindowBounds', { windowId, bounds });
}
