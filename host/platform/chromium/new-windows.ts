import { mayOpenWindow } from '../platform.ts';
import type { Browser } from './browser.ts';
import type { Session } from './devtools.ts';
import { interceptRequests } from './intercept-requests.ts';
import { answerLocalRequest, localPatterns, type SchemeHandlers } from './local-schemes.ts';
import { toWebAddress } from './reserved-addresses.ts';

interface NewWindow {
  type: string;
  targetId: string;
  url: string;
  openerId?: string;
  canAccessOpener: boolean;
}

const blank = 'about:blank';

/** Holds back each window that a page opens, and closes it unless it shows media or a local file without an opener. */
export async function guardNewWindows({ devTools, page, target }: Browser, schemes: SchemeHandlers): Promise<void> {
  const { browser } = devTools;
  /** Addresses that the page has asked to open, in order. */
  const asked: string[] = [];
  /** Local files that wait for a window. */
  const files: string[] = [];

  async function admit(window: Session, { targetId, url, openerId, canAccessOpener }: NewWindow): Promise<void> {
    // A window that is opened otherwise, for a link clicked with a key held down, say, has its address from the start.
    const address = openerId === target ? (asked.shift() ?? '') : url;
    if (address === blank) return show(window, files.shift());
    const isAllowed = mayOpenWindow(address) && !canAccessOpener;
    if (isAllowed && address.startsWith('blob:')) return show(window);
    await browser.send('Target.closeTarget', { targetId });
    if (!isAllowed) return;
    // No page can send a window to an address of ours, but we can send one to the web address in its place.
    files.push(address);
    await browser.send('Target.createTarget', { url: blank, newWindow: true });
  }

  async function show(window: Session, file?: string): Promise<void> {
    if (file) await interceptRequests(window, localPatterns, (request) => answerLocalRequest(request, schemes));
    await window.send('Runtime.runIfWaitingForDebugger');
    if (file) await window.send('Page.navigate', { url: toWebAddress(file) });
  }

  page.on('Page.windowOpen', ({ url }) => asked.push(url));
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    if (targetInfo.type !== 'page' || targetInfo.targetId === target) return;
    // It fails when the window has gone meanwhile.
    admit(devTools.session(sessionId), targetInfo).catch(() => {});
  });
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
}
