/*
 * Makes a browser context with no permissions and no downloads, opens a hidden blank tab in it,
 * and returns functions that drive the tab through its own session. Navigation, scripts and events
 * go through that session; the context is made and disposed of through the browser's. A listener
 * must be given to onResponse before load is called if it is to hear the whole load.
 */
import type { HiddenPage } from '../platform.ts';
import type { DevTools } from './devtools.ts';

/** A page without a window, in a storage of its own that goes with it. */
export async function openHiddenPage(devTools: DevTools, userAgent: string): Promise<HiddenPage> {
  const { browser } = devTools;
  // With disposeOnDetach the context also goes when the debugging connection ends without a call
  // of close.
  const { browserContextId } = await browser.send('Target.createBrowserContext', { disposeOnDetach: true });
  await browser.send('Browser.grantPermissions', { permissions: [], browserContextId });
  await browser.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId });
  const { targetId } = await browser.send('Target.createTarget', {
    url: 'about:blank',
    browserContextId,
    hidden: true,
  });
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const page = devTools.session(sessionId);
  await page.send('Page.enable');
  await page.send('Emulation.setUserAgentOverride', { userAgent });
  return {
    async load(url) {
      // The listener is in place before the navigation is sent, so a page that loads quickly
      // cannot fire its event unheard.
      const loaded = new Promise<void>((resolve) => page.on('Page.loadEventFired', () => resolve()));
      const { errorText } = await page.send('Page.navigate', { url });
      if (errorText) throw new Error(`${errorText} loading '${url}'`);
      await loaded;
    },
    async evaluate(expression) {
      // A promise is awaited in the page, and the result comes back by value, so the expression
      // has to end in something that JSON can hold.
      const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },
    async onResponse(listener) {
      page.on('Network.responseReceived', ({ response: { url, status, mimeType } }) =>
        listener({ url, status, mimeType }),
      );
      await page.send('Network.enable');
    },
    async close() {
      await browser.send('Target.disposeBrowserContext', { browserContextId });
    },
  };
}
