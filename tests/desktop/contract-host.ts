/*
 * Sets up a platform with a menu, an echo, two schemes and a window, then runs whatever code its
 * parent process sends. Each message holds the text of a function, which is called with the one
 * shared `Desktop`; its outcome goes back under the same `run`. Events gather in `seen`, which
 * that code may read and empty.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import vm from 'node:vm';
import { answerFile } from '../../host/links/answer-file.ts';
import { localPreviewPath } from '../../host/links/local-preview.ts';
import type { MainWindow, PageEvent, Platform } from '../../host/platform/platform.ts';
import { configureDevUserData } from '../../host/start/development-profile.ts';

/** What the tests' host code works with. */
export interface Desktop {
  platform: Platform;
  window: MainWindow;
  /** What has happened to window and program, in order. */
  seen: string[];
}

export interface HostCode {
  run: number;
  code: string;
  argument: unknown;
}

export interface HostResult {
  run: number;
  value?: unknown;
  error?: string;
}

const pageEvents: PageEvent[] = ['navigate', 'loaded', 'load-failed', 'gone', 'unresponsive', 'destroyed'];

/** A host that does nothing but what the tests send it. */
export async function startContractHost(platform: Platform): Promise<void> {
  configureDevUserData(platform, undefined);
  // A second launch ends here, before it opens a window.
  if (!(await platform.lock())) return platform.quit();
  const seen: string[] = [];
  platform.onLaunch((argv) => seen.push(`launch ${argv.at(-1)}`));
  platform.onQuit(() => console.log('the program quits'));
  await platform.ready();

  platform.addMenu('Menu', [{ label: 'Item', accelerator: 'CmdOrCtrl+Shift+P', click: () => seen.push('menu item') }]);
  platform.answer('api-request', (_caller, value) => value);
  platform.serve('plrn-local', async (request) => {
    // Noting the ranges lets a test see that a video was fetched in parts.
    const range = request.headers.get('range');
    if (range) seen.push(range);
    return answerFile(localPreviewPath(request.url), range);
  });
  const headers = { 'content-type': 'text/javascript', 'access-control-allow-origin': '*' };
  platform.serve('plrn-pose', async ({ method }) => new Response(`self.served = '${method}'`, { headers }));

  const window = platform.openMainWindow({
    title: 'Desktop',
    icon: '',
    width: 600,
    height: 740,
    minWidth: 580,
    minHeight: 700,
  });
  // The trim drops the blank left by an empty reason.
  for (const event of pageEvents) window.page.on(event, (reason) => seen.push(`${event} ${reason}`.trim()));
  const desktop: Desktop = { platform, window, seen };
  process.on('message', async ({ run, code, argument }: HostCode) => {
    if (run === undefined) return;
    // Starting from a promise turns even a syntax error in the code into an `error` reply.
    const result = await Promise.resolve()
      .then(() => vm.runInThisContext(`(${code})`)(desktop, argument))
      .then(
        (value) => ({ value }),
        (error) => ({ error: String(error) }),
      );
    process.send?.({ run, ...result } satisfies HostResult);
  });
  // Loaded last, so that handlers and listeners are in place for the page's first requests and
  // events.
  await window.load(pathToFileURL(path.join(process.env.CONTRACT_FOLDER ?? '', 'page/index.html')).href);
}
