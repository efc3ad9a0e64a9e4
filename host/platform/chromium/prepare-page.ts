import type { MenuItem } from '../platform.ts';
import { type Answer, BridgeRequests } from './bridge-requests.ts';
import type { Browser } from './browser.ts';
import { interceptRequests } from './intercept-requests.ts';
import { answerLocalRequest, localPatterns, type SchemeHandlers } from './local-schemes.ts';
import type { MainPage } from './main-page.ts';
import { guardNewWindows } from './new-windows.ts';
import { documentScript, workerScript } from './page-script.ts';
import { bridgeAddress } from './reserved-addresses.ts';
import { watchForHangs } from './watch-for-hangs.ts';

/** What the host has registered for its page. */
export interface PageServices {
  answers: ReadonlyMap<string, Answer>;
  schemes: SchemeHandlers;
  menu: readonly MenuItem[];
  downloads: string;
}

/** Gives the window's page its bridge, its schemes and its rights, before it loads the first document. */
export async function preparePage(browser: Browser, mainPage: MainPage, services: PageServices): Promise<void> {
  const { answers, schemes, menu, downloads } = services;
  const { devTools, page, target } = browser;
  mainPage.follow(browser);
  watchForHangs(page, mainPage.reportHang);

  const bridge = new BridgeRequests(mainPage, answers, (key) => menu.find((item) => item.accelerator === key)?.click());
  const accelerators = menu.flatMap(({ accelerator = [] }) => accelerator);
  await Promise.all([
    page.send('Page.enable'),
    bridge.followDocuments(page),
    interceptRequests(page, [`${bridgeAddress}*`, ...localPatterns], async (request) => {
      if (!request.address.startsWith(bridgeAddress)) return answerLocalRequest(request, schemes);
      return request.frame === target ? bridge.reply(request) : new Response(null, { status: 403 });
    }),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: documentScript({ platform: process.platform, accelerators }),
    }),
    teachWorkers(browser),
    guardNewWindows(browser, schemes),
    // Refuses all that it doesn't name; filling the screen needs no permission.
    devTools.browser.send('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] }),
    devTools.browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads }),
  ]);
}

/** Workers get their script between their creation and their first own line. */
async function teachWorkers({ devTools, page }: Browser): Promise<void> {
  page.on('Target.attachedToTarget', async ({ sessionId }) => {
    const worker = devTools.session(sessionId);
    await worker.send('Runtime.evaluate', { expression: workerScript }).catch(() => {});
    await worker.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  });
  await page.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'worker' }],
  });
}
