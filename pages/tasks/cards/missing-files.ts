import { desktopBridge } from '../../core/base/desktop.ts';

/** Said of results that were saved and aren't there any longer. */
export const filesMissing = '找不到文件，可重新保存';

/** Shows the folder of a task. Gives what to say where it is gone: nothing while there is nothing to save. */
export async function openTaskFolder(folder: string, images: readonly string[]): Promise<string> {
  try {
    await desktopBridge()?.openPath?.(folder);
    return '';
  } catch {
    return images.length > 0 ? filesMissing : '';
  }
}
