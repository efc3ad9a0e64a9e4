import { mayOpenWindow } from '../platform.ts';
import type { Browser } from './browser.ts';
import { servedAddress } from './served-address.ts';

interface NewWindow {
  targetId: string;
  url: string;
  openerId?: string;
  canAccessOpener: boolean;
}

/** Holds back each window that a page opens, and closes it unless it shows media or a local file without an opener. */
export async function guardNewWindows({ devTools, page, target }: Browser, server: string): Promise<void> {
  const { browser } = devTools;
  /** Addresses that the page has asked to open, in order. */
  const asked: string[] = [];

  async function admit({ targetId, url, openerId, canAccessOpener }: NewWindow, session: string): Promise<void> {
    // A window that is opened otherwise, for a link clicked with a key held down, say, has its address from the start.
    const address = openerId === target ? (asked.shift() ?? '') : url;
    const isAllowed = mayOpenWindow(address) && !canAccessOpener;
    if (address === 'about:blank' || address.startsWith(server) || (isAllowed && address.startsWith('blob:'))) {
      await devTools.session(session).send('Runtime.runIfWaitingForDebugger');
      return;
    }
    await browser.send('Target.closeTarget', { targetId });
    // No window can go to an address of ours, but one can go where the page's server has the same.
    if (isAllowed) await browser.send('Target.createTarget', { url: servedAddress(server, address), newWindow: true });
  }

  page.on('Page.windowOpen', ({ url }) => asked.push(url));
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    if (targetInfo.type !== 'page' || targetInfo.targetId === target) return;
    // It fails when the window has gone meanwhile.
    admit(targetInfo, sessionId).catch(() => {});
  });
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
}
