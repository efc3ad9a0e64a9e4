import { lstatSync, realpathSync } from 'node:fs';
import path from 'node:path';

export interface IsolatedQaOptions {
  isPackaged: boolean;
  devServerUrl: string;
  /** The setting PLRN_QA_ISOLATED. */
  envOptIn: string | undefined;
  argv: readonly string[];
  userData: string;
  sessionData: string;
  appData: string;
  appName: string;
}

const folderSwitch = '--user-data-dir';

/**
 * Whether the isolated acceptance profile runs. It must never touch the data of an ordinary installation, so anything
 * doubtful stops the start.
 */
export function evaluateIsolatedQaStartup(options: IsolatedQaOptions): boolean {
  const { envOptIn = '', argv } = options;
  if (!['', '0', '1'].includes(envOptIn)) throw invalidStart();
  if (envOptIn !== '1' && !argv.includes('--plrn-qa-isolated')) return false;
  if (!options.isPackaged || options.devServerUrl) throw invalidStart();

  const requested = realFolder(requestedFolder(argv));
  const userData = realFolder(options.userData);
  const sessionData = realFolder(options.sessionData);
  const appData = realFolder(options.appData);
  if (comparable(requested) !== comparable(userData) || !isInside(sessionData, userData)) throw invalidStart();

  for (const name of [options.appName, 'Pelorin', 'pelorin']) {
    const ordinary = ordinaryFolder(path.join(appData, name));
    if (isInside(userData, ordinary) || isInside(ordinary, userData)) throw invalidStart();
  }
  return true;
}

const invalidStart = (cause?: unknown) => new Error('QA 隔离启动参数无效；已停止启动', { cause });

function requestedFolder(argv: readonly string[]): string {
  const switches = argv.filter((argument) => argument === folderSwitch || argument.startsWith(`${folderSwitch}=`));
  const [only = ''] = switches;
  if (switches.length !== 1) throw invalidStart();
  return only.slice(folderSwitch.length + 1);
}

/** The real path of an existing local folder, itself and all above it no links (a junction counts as one). */
function realFolder(folder: string): string {
  if (!path.isAbsolute(folder) || path.normalize(folder).startsWith('\\\\')) throw invalidStart();
  try {
    for (let part = path.resolve(folder); ; part = path.dirname(part)) {
      if (!lstatSync(part).isDirectory()) throw new Error(`${part} is no folder`);
      if (part === path.dirname(part)) return realpathSync.native(folder);
    }
  } catch (cause) {
    throw invalidStart(cause);
  }
}

function ordinaryFolder(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code === 'ENOENT') return folder;
    throw invalidStart(cause);
  }
}

const comparable = (folder: string) => path.resolve(folder).toLocaleLowerCase('en-US');

/** The same folder counts as inside. */
function isInside(folder: string, outer: string): boolean {
  const way = path.relative(comparable(outer), comparable(folder));
  return way !== '..' && !way.startsWith(`..${path.sep}`) && !path.isAbsolute(way);
}

/** Starts what reaches beyond the program's own data, in order. Acceptance editions leave it to the installed program. */
export function runOptionalHostIntegrations(
  isolatedQa: boolean,
  isolatedCanvasPreview: boolean,
  integrations: readonly (() => void)[],
): void {
  if (isolatedQa || isolatedCanvasPreview) return;
  for (const start of integrations) start();
}
