import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, openingPage } from './browser.ts';
import type { Session } from './devtools.ts';
import type { BridgeSettings } from './host-messages.ts';
import { redirectLocalSchemes } from './local-schemes.ts';
import type { MainPage } from './main-page.ts';
import { guardNewWindows } from './new-windows.ts';
import { linkPage, type PageServices } from './page-link.ts';
import { documentScript, workerScript } from './page-script.ts';
import { watchForHangs } from './watch-for-hangs.ts';

interface PageSettings extends PageServices, Omit<BridgeSettings, 'platform'> {
  downloads: string;
}

/** Gives the window's page its bridge, its schemes and its rights, before it loads the first document. */
export async function preparePage(browser: Browser, mainPage: MainPage, settings: PageSettings): Promise<void> {
  const { title, server, accelerators, downloads } = settings;
  const { devTools, page } = browser;
  mainPage.follow(browser);
  watchForHangs(page, mainPage.reportHang);
  const source = documentScript({ title, server, platform: process.platform, accelerators });
  await Promise.all([
    page.send('Page.enable'),
    linkPage(browser, mainPage, settings),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    redirectLocalSchemes(page, server),
    teachWorkers(browser, server),
    guardNewWindows(browser, server),
    // Refuses all that it doesn't name; filling the screen needs no permission.
    devTools.browser.send('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] }),
    devTools.browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads }),
  ]);
  await untilOpened(page);
}

/** Sent on while its first page is still on its way, an older browser never tells which one it shows. */
async function untilOpened(page: Session): Promise<void> {
  const shown = async () => (await page.send('Page.getFrameTree')).frameTree.frame.url;
  while (!(await shown()).endsWith(`/${openingPage}`)) await pause(10);
}

/** Workers get their script between their creation and their first own line. */
async function teachWorkers({ devTools, page }: Browser, server: string): Promise<void> {
  page.on('Target.attachedToTarget', async ({ sessionId }) => {
    const worker = devTools.session(sessionId);
    await worker.send('Runtime.evaluate', { expression: workerScript(server) }).catch(() => {});
    await worker.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  });
  await page.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'worker' }],
  });
}
