/*
 * Assembles the host and runs its start in a fixed order: settings and data folder, the lock
 * against a second launch, the bridge with its operations, then the window. The client knows the
 * current main window and which senders to trust; accounts, features and deep links all ask it
 * instead of holding a window themselves. That lets a window be closed and opened again without
 * registering anything twice.
 */
import {
  accountGuard,
  invalidatePlatformMainSender,
  registerPlatformAccountSessionHandlers,
} from './account/account-bridge.ts';
import { createPlatformAccountSession } from './account/account-session.ts';
import { registerRememberedLogin } from './account/remembered-login.ts';
import { registerAgent } from './agent/register-agent.ts';
import { registerAssets } from './assets/register-assets.ts';
import { createBridgeServer } from './bridge/serve.ts';
import { httpFetch } from './cloud/http-client.ts';
import { registerCloud } from './cloud/register-cloud.ts';
import { registerCollector } from './collector/register-collector.ts';
import { registerFoldersAndLinks } from './desktop/folders-and-links.ts';
import type { Host } from './host.ts';
import { registerImages } from './images/register-images.ts';
import { createDeepLinks, protocolUrlFromArgv, registerProtocolClient } from './links/deep-links.ts';
import { registerLocalPreviews } from './links/local-preview.ts';
import { registerProductFolders } from './package/product-folders.ts';
import type { Platform } from './platform/platform.ts';
import { registerPose } from './pose/register-pose.ts';
import { configureDevUserData } from './start/development-profile.ts';
import { evaluateIsolatedQaStartup, runOptionalHostIntegrations } from './start/isolated-acceptance.ts';
import { readSettings } from './start/settings.ts';
import { registerTemplates } from './templates/template-file.ts';
import { registerUpdate } from './update/download-update.ts';
import { registerVideo } from './video/register-video.ts';
import { createMainClient } from './window/main-client.ts';
import { createWindow, registerWindowControls } from './window/main-window.ts';

/** Each registers its own operations; the order is that of the start. */
const features: ((host: Host) => void | Promise<void>)[] = [
  registerPose,
  registerWindowControls,
  registerLocalPreviews,
  registerFoldersAndLinks,
  registerRememberedLogin,
  registerCloud,
  registerImages,
  registerProductFolders,
  registerAssets,
  registerTemplates,
  registerUpdate,
  registerAgent,
  registerVideo,
];

/** Starts the host and resolves once the main window shows its page. A later launch only hands its link over and quits. */
export async function startHost(platform: Platform): Promise<void> {
  const settings = readSettings(platform, process.env);
  // Evaluated before the development profile is applied, so it is given the folders as they were
  // at launch.
  const isolatedQa = evaluateIsolatedQaStartup({
    isPackaged: platform.packaged,
    devServerUrl: settings.devServerUrl,
    envOptIn: process.env.PLRN_QA_ISOLATED,
    argv: process.argv,
    userData: platform.folder('userData'),
    sessionData: platform.folder('sessionData'),
    appData: platform.folder('appData'),
    appName: platform.name,
  });
  if (settings.isDev) configureDevUserData(platform, process.env.PLRN_DEV_PROFILE);
  if (!(await platform.lock())) {
    platform.quit();
    return;
  }

  const client = createMainClient(settings.mainDocument);
  const deepLinks = createDeepLinks(client.mainWindow);
  // Listening starts before the platform is ready, so a link that arrives during the start is kept
  // until the page has loaded. A launch without a link yields an empty string, which matches no
  // kind, and merely brings the window forward.
  platform.onLaunch((argv) => {
    deepLinks.handleProtocolUrl(protocolUrlFromArgv(argv));
    client.mainWindow()?.reveal();
  });
  await platform.ready();

  const accounts = createPlatformAccountSession({
    fetchAccountMe: httpFetch,
    isTrustedSender: client.isTrustedPlatformMainSender,
  });
  const { serve, requireAll } = createBridgeServer(platform, client.isTrustedPlatformMainEvent);
  const bridge = { serve, isTrusted: client.isTrustedPlatformMainEvent };
  registerPlatformAccountSessionHandlers(bridge, accounts);

  const host: Host = {
    ...bridge,
    platform,
    settings,
    mainWindow: client.mainWindow,
    serveForAccount: accountGuard(bridge, accounts),
    accountOf: accounts.snapshot,
    isTrustedPage: client.isTrustedPlatformMainSender,
  };
  // One after another: each feature has finished registering before the next begins, and one that
  // fails ends the start before a window opens.
  for (const register of features) await register(host);
  const collector = await registerCollector(host);
  // Has to follow the last registration, that of the collector included.
  requireAll();
  // The integrations are handed over as functions, not called here, so that they can be left out;
  // the canvas edition, for one, does not register the link scheme.
  runOptionalHostIntegrations(isolatedQa, settings.isolatedCanvasPreview, [
    collector.startHotCollectorBridge,
    () => registerProtocolClient(platform),
  ]);

  // Every window, the first or a later one, is wired up here. Without the loaded listener, a link
  // kept while no window was open would not reach the new page.
  const openWindow = () =>
    createWindow(platform, settings, (window) => {
      client.registerPlatformMainWindow(window, (page) => invalidatePlatformMainSender(accounts, page));
      window.page.on('loaded', deepLinks.sendPending);
      collector.followWindow(window);
    });
  await openWindow();
  // The page has loaded by now, so the link of this launch is sent at once.
  deepLinks.handleProtocolUrl(protocolUrlFromArgv(process.argv));
  // Does nothing while a window exists. It runs from platform events, where nobody awaits the
  // result, so a failure is logged instead of becoming an unhandled rejection.
  const openAgain = () => {
    if (client.mainWindow()) return;
    openWindow().catch((error) => console.error('the main window could not be opened again', error));
  };
  // Attached only after the first window has opened, so a launch during the start cannot open a
  // second. On a later launch the listener above keeps the link first, and this one then opens the
  // window that receives it.
  platform.onActivate(openAgain);
  // A picture in a window of its own keeps the program running after the main window was closed.
  platform.onLaunch(openAgain);
}
