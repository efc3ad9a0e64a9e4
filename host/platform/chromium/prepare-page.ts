import type { Browser } from './browser.ts';
import { interceptRequests } from './intercept-requests.ts';
import { answerLocalRequest, localPatterns, type SchemeHandlers } from './local-schemes.ts';
import type { MainPage } from './main-page.ts';
import { guardNewWindows } from './new-windows.ts';
import { linkPage, type PageServices } from './page-link.ts';
import { documentScript, workerScript } from './page-script.ts';
import { watchForHangs } from './watch-for-hangs.ts';

export interface PageSettings extends PageServices {
  accelerators: string[];
  schemes: SchemeHandlers;
  downloads: string;
}

/** Gives the window's page its bridge, its schemes and its rights, before it loads the first document. */
export async function preparePage(browser: Browser, mainPage: MainPage, settings: PageSettings): Promise<void> {
  const { deposits, accelerators, schemes, downloads } = settings;
  const { devTools, page } = browser;
  mainPage.follow(browser);
  watchForHangs(page, mainPage.reportHang);
  const source = documentScript({ depositAddress: deposits.address, platform: process.platform, accelerators });
  await Promise.all([
    page.send('Page.enable'),
    linkPage(browser, mainPage, settings),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    interceptRequests(page, localPatterns, (request) => answerLocalRequest(request, schemes)),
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
