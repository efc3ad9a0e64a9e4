import { mayOpenWindow } from '../platform.ts';
import type { Browser } from './browser.ts';
import { interceptRequests } from './intercept-requests.ts';
import { answerLocalRequest, localPatterns, type SchemeHandlers } from './local-schemes.ts';
import { toWebAddress } from './reserved-addresses.ts';

const blank = 'about:blank';

/** Holds back each window that a page opens, and closes it unless it shows media or a local file without an opener. */
export async function guardNewWindows(browser: Browser, handlers: SchemeHandlers): Promise<void> {
  const { devTools, page, target } = browser;
  const asked: string[] = [];
  page.on('Page.windowOpen', ({ url }) => asked.push(url));

  devTools.browser.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
    const { targetId, openerFrameId, canAccessOpener } = targetInfo;
    if (targetId === target) return;
    // Only windows that a script or link opens by name have an opener; the others carry their address from the start.
    const address = openerFrameId ? (asked.shift() ?? '') : targetInfo.url;
    const isAllowed = address === blank || (mayOpenWindow(address) && !canAccessOpener);
    const isLocalFile = address.startsWith('plrn-');
    if (isAllowed && !isLocalFile) {
      await devTools.session(sessionId).send('Runtime.runIfWaitingForDebugger');
      return;
    }
    await devTools.browser.send('Target.closeTarget', { targetId });
    if (isAllowed) await showLocalFile(browser, address, handlers);
  });
  await devTools.browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
}

/** A window can't go to an address of ours, but to the web address that stands for it. */
async function showLocalFile({ devTools }: Browser, address: string, handlers: SchemeHandlers): Promise<void> {
  const { targetId } = await devTools.browser.send('Target.createTarget', { url: blank, newWindow: true });
  const { sessionId } = await devTools.browser.send('Target.attachToTarget', { targetId, flatten: true });
  const window = devTools.session(sessionId);
  await interceptRequests(window, localPatterns, (request) => answerLocalRequest(request, handlers));
  await window.send('Page.navigate', { url: toWebAddress(address) });
}
