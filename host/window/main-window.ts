import path from 'node:path';
import { type WindowMode, windowOperations } from '../../bridge/desktop.ts';
import { type ApiDebugLogLine, appendApiDebug } from '../cloud/debug-log.ts';
import type { Host } from '../host.ts';
import type { MainWindow, Platform } from '../platform/platform.ts';
import { installDevWindowRecovery, loadDevServerWindow } from '../start/development-window.ts';
import type { HostSettings } from '../start/settings.ts';

const modeSizes = {
  auth: { minWidth: 580, minHeight: 700, width: 600, height: 740 },
  workspace: { minWidth: 1100, minHeight: 720, width: 1440, height: 900, fillsScreen: true },
} satisfies Record<WindowMode, object>;

/**
 * Opens the main window at the sign-in size and resolves once its page has loaded; with a development page server, once
 * the first try has ended. `prepare` gets the window before it loads anything.
 */
export async function createWindow(
  platform: Platform,
  settings: HostSettings,
  prepare: (window: MainWindow) => void,
): Promise<void> {
  const window = platform.openMainWindow({
    title: `Pelorin${settings.clientEditionLabel} ${settings.displayAppVersion}`,
    icon: platform.packaged
      ? path.join(platform.resourcesFolder, 'pelorin.ico')
      : path.join(platform.appFolder, 'public/icons/pelorin.png'),
    ...modeSizes.auth,
  });
  const log = (line: ApiDebugLogLine) => appendApiDebug(platform, line);
  if (settings.isDev) installDevWindowRecovery(window, settings, log);
  prepare(window);
  if (settings.usesDevServer) return loadDevServerWindow(window, settings.devServerUrl, log);
  try {
    await window.load(settings.mainDocument);
  } catch (error) {
    // Closing it meanwhile is no fault.
    if (!window.page.isDestroyed()) throw error;
  }
}

export function registerWindowControls({ platform, mainWindow, serve }: Host): void {
  serve(windowOperations.setWindowMode, (_caller, mode) => {
    if (mode === 'auth' || mode === 'workspace') mainWindow()?.resize(modeSizes[mode]);
  });
  serve(windowOperations.minimizeWindow, () => mainWindow()?.minimize());
  serve(windowOperations.toggleMaximizeWindow, () => mainWindow()?.toggleMaximize());
  serve(windowOperations.closeWindow, () => mainWindow()?.close());
  serve(windowOperations.quitAppForUpdate, () => {
    // The page gets its answer before the program goes.
    setImmediate(() => platform.quit());
  });
}
