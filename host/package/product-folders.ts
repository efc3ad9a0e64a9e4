import path from 'node:path';
import { driveOf } from '../../bridge/drive-name.ts';
import { projectOperations } from '../../bridge/projects.ts';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import { defaultOutputRoot } from '../desktop/folders-and-links.ts';
import { replaceBytes } from '../files/replace-file.ts';
import { safeFolderName } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { takeTurns } from '../files/take-turns.ts';
import type { Host } from '../host.ts';

/** The folders of a product package, and the files in them that tell what became of it. */
export function registerProductFolders({ platform, serve }: Pick<Host, 'platform' | 'serve'>): void {
  serve(projectOperations.productPackagePrepareDirectory, async (_caller, request) => {
    const { parentDir, folderName } = fieldsOf(request);
    const parent = trimmedText(parentDir) || defaultOutputRoot(platform);
    const outputDir = path.join(parent, safeFolderName(folderName || '商品素材包'));
    await sellerFiles.mkdir(outputDir, { recursive: true });
    return { ok: true, outputDir };
  });

  // The steps of a product report side by side: what was asked for last has to stay.
  const turns = new Map<string, ReturnType<typeof takeTurns>>();
  const turnsOn = (drive: string) => {
    const known = turns.get(drive) ?? takeTurns();
    turns.set(drive, known);
    return known;
  };

  serve(projectOperations.productPackageWriteFiles, (_caller, request) => {
    const { outputDir, files } = fieldsOf(request);
    const folder = trimmedText(outputDir);
    return turnsOn(driveOf(folder))(async () => {
      if (!folder) throw new Error('缺少输出目录');
      await sellerFiles.mkdir(folder, { recursive: true });
      const written: string[] = [];
      for (const file of listOf(files).map(fieldsOf)) {
        const target = path.join(folder, ...piecesOf(file.relativePath));
        await sellerFiles.mkdir(path.dirname(target), { recursive: true });
        await replaceBytes(target, String(file.content ?? ''));
        written.push(target);
      }
      return { ok: true, written };
    });
  });
}

/** The names on the way to a file. None of them leads out of the folder. */
function piecesOf(relativePath: unknown): string[] {
  const text = String(relativePath ?? '')
    .replaceAll('\\', '/')
    .trim();
  const pieces = text.split('/').filter(Boolean);
  const isInside = pieces.length > 0 && !path.win32.isAbsolute(text) && !pieces.includes('..');
  if (!isInside) throw new Error('写入文件路径不合法');
  return pieces.map(safeFolderName);
}
