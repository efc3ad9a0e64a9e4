import type { ApiDebugLogLine } from '../cloud/debug-log.ts';
import type { MainWindow } from '../platform/platform.ts';
import type { HostSettings } from './settings.ts';

type Log = (line: ApiDebugLogLine) => unknown;

const reloadDelay = 800;
const mostLoadTries = 20;

/** Brings a crashed, hung or unreachable page of a development edition back. */
export function installDevWindowRecovery(
  window: MainWindow,
  { devServerUrl }: Pick<HostSettings, 'devServerUrl'>,
  log: Log,
): void {
  let scheduled = false;

  const recover = (reason: string) => {
    if (scheduled || window.page.isDestroyed()) return;
    scheduled = true;
    log({
      method: 'LOCAL',
      path: 'dev-window-recovery',
      ok: true,
      status: 200,
      statusText: reason,
      response: 'reload_scheduled',
    });
    setTimeout(() => {
      scheduled = false;
      if (window.page.isDestroyed()) return;
      // A load that fails is itself a reason to recover, so nobody needs to hear of it here.
      if (devServerUrl) window.load(devServerUrl).catch(() => {});
      else window.reload();
    }, reloadDelay);
  };

  window.page.on('gone', (reason) => recover(`render-process-gone:${reason}`));
  window.page.on('unresponsive', () => recover('unresponsive'));
  window.page.on('load-failed', (reason, address) => {
    if (devServerUrl && address.startsWith(devServerUrl)) recover(`did-fail-load:${reason}`);
  });
}

/** Loads the page from the development page server. Resolves after the first try; the others run in the background. */
export async function loadDevServerWindow(window: MainWindow, address: string, log: Log): Promise<void> {
  if (!(await tryLoad(window, address, 1, log))) void keepTrying(window, address, log);
}

async function keepTrying(window: MainWindow, address: string, log: Log): Promise<void> {
  for (let attempt = 2; attempt <= mostLoadTries; attempt++) {
    const pause = Math.min(5000, 500 + 250 * (attempt - 1));
    await new Promise((resolve) => setTimeout(resolve, pause));
    if (window.page.isDestroyed() || (await tryLoad(window, address, attempt, log))) return;
  }
}

async function tryLoad(window: MainWindow, address: string, attempt: number, log: Log): Promise<boolean> {
  try {
    await window.load(address);
    return true;
  } catch (error) {
    log({
      method: 'LOCAL',
      path: 'dev-window-load-failed',
      ok: false,
      status: 0,
      statusText: `attempt:${attempt}`,
      response: error instanceof Error ? error.message : String(error),
    });
    return false;
  }
}
