/*
 * Answers requests to choose an output folder, to learn the default one and to open links or paths
 * with the system. Arguments are checked before the platform is called, and problems are thrown to
 * the caller.
 */
import path from 'node:path';
import { folderOperations } from '../../bridge/desktop.ts';
import { trimmedText } from '../bridge/read-arguments.ts';
import type { Host } from '../host.ts';
import type { Platform } from '../platform/platform.ts';

const knownFolders = ['pictures', 'documents', 'downloads'] as const;

/** Where results go that were given no folder. It is not created here. */
export function defaultOutputRoot(platform: Pick<Platform, 'folder'>): string {
  // The order is the preference: a later folder is used only if the earlier ones are unknown.
  for (const name of knownFolders) {
    const folder = knownFolder(platform, name);
    if (folder) return path.join(folder, 'Pelorin');
  }
  throw new Error('无法确定用户输出目录，请在设置中重新选择保存目录');
}

function knownFolder(platform: Pick<Platform, 'folder'>, name: (typeof knownFolders)[number]): string {
  try {
    return platform.folder(name);
  } catch {
    // A throw counts like an empty answer, so the search goes on.
    return '';
  }
}

export function registerFoldersAndLinks({ platform, serve }: Host): void {
  serve(folderOperations.selectDirectory, async (_caller, current) => {
    // Trimming only decides whether a folder was given; the text is passed on as it came, because
    // spaces can belong to a folder's name.
    const start = trimmedText(current) ? String(current) : defaultOutputRoot(platform);
    // A dialog closed without a choice gives an empty list and thus an empty string.
    const [chosen = ''] = await platform.pickOpen({ title: '选择输出目录', path: start, folder: true });
    return chosen;
  });

  serve(folderOperations.getDefaultOutputRoot, () => defaultOutputRoot(platform));

  serve(folderOperations.openExternal, async (_caller, address) => {
    const link = trimmedText(address);
    if (!/^https?:\/\//i.test(link)) throw new Error('invalid external link');
    await platform.openExternal(link);
  });

  serve(folderOperations.openPath, async (_caller, target) => {
    const file = trimmedText(target);
    if (!file) throw new Error('invalid local path');
    // The platform reports a failure as text, which becomes the error here.
    const problem = await platform.openPath(file);
    if (problem) throw new Error(problem);
  });
}
