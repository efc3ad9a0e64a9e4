/*
 * Lays out a director project on disk: a dated folder with a fixed set of subfolders, and the
 * project itself as JSON. A request that names projectDir is written into that folder; otherwise a
 * new one is named from the project and the time, under rootDir or the default root. What fails
 * while folders and files are made comes back as a reply with ok false, not as a rejection.
 */
import path from 'node:path';
import type { DirectorProjectReply } from '../../bridge/projects.ts';
import { fieldsOf, trimmedText } from '../bridge/read-arguments.ts';
import { defaultOutputRoot } from '../desktop/folders-and-links.ts';
import { replaceBytes } from '../files/replace-file.ts';
import { safeFilePart, withoutDevice } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedSellerMessage } from '../text/error-text.ts';

const projects = 'AI一键出片项目';
const materials = ['商品图', '角色图', '场景图', '道具图'];
const folders = [
  '脚本',
  '素材',
  ...materials.map((name) => path.join('素材', name)),
  '故事板',
  '分镜视频',
  '成片',
  'logs',
];

export const defaultDirectorProjectRoot = (platform: Pick<Platform, 'folder'>): string =>
  path.join(defaultOutputRoot(platform), projects);

/** In Coordinated Universal Time, as 20260318_143205. */
export function directorProjectFolderName(projectName: unknown, now = new Date()): string {
  // 2026-03-18T14:32:05.000Z loses its dashes and colons, and the split at T and at the dot gives
  // 20260318 and 143205; the milliseconds are left over.
  const [day, time] = now.toISOString().replace(/[-:]/g, '').split(/[T.]/);
  return withoutDevice(`${safeFilePart(trimmedText(projectName) || projects)}_${day}_${time}`);
}

/** Writes a project of the director desk into its folder, with a place for everything that will belong to it. */
export async function saveDirectorProject(
  request: unknown,
  platform: Pick<Platform, 'folder'>,
): Promise<DirectorProjectReply> {
  const { rootDir, projectDir: known, projectName, project } = fieldsOf(request);
  try {
    const root = trimmedText(rootDir) || defaultDirectorProjectRoot(platform);
    // A known folder wins over root and name, so saving again with it writes to the same place
    // instead of a new dated one.
    const projectDir = path.resolve(trimmedText(known) || path.join(root, directorProjectFolderName(projectName)));
    const made = folders.map((folder) => path.join(projectDir, folder));
    // With recursive, a folder that is already there is no error, so a project can be saved again.
    for (const folder of made) await sellerFiles.mkdir(folder, { recursive: true });
    const saved = { project_name: trimmedText(projectName), saved_at: new Date().toISOString() };
    // Later fields win: a project_name, saved_at or local_project_dir inside the project gives way
    // to the values of this save.
    const text = JSON.stringify({ ...fieldsOf(project), ...saved, local_project_dir: projectDir }, null, 2);
    const projectJsonPath = path.join(projectDir, 'project.json');
    await replaceBytes(projectJsonPath, text);
    // A copy for whoever looks for the script; the project is safe without it.
    await replaceBytes(path.join(projectDir, '脚本', 'script.json'), text).catch(() => {});
    return { ok: true, projectDir, projectJsonPath, folders: made };
  } catch (error) {
    const message = maskedSellerMessage(error, '项目保存失败');
    return { ok: false, projectDir: '', projectJsonPath: '', folders: [], error: message };
  }
}
