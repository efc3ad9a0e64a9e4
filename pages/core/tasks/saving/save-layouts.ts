import { taskAccountScope } from '../../base/account-scope.ts';
import { recordOrEmpty, recordText } from '../../base/reply-readers.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { fileBaseName, safeFolderName, withoutForbiddenCharacters } from '../file-names.ts';
import { distinctPhotoNames } from '../photo-names.ts';

/** Folders and names of results whose pages arrange them themselves. */

interface SaveLayout {
  /** Below the output folder. */
  subDirs: string[];
  /** One for each image. */
  imageNumbers?: number[];
}

const isCount = (value: number) => Number.isSafeInteger(value) && value > 0;

/** All images of an e-commerce set share a folder and are named by their place in the set. */
export function ecommerceSetSaveLayout(task: StoredGenerationTask, imageCount: number): SaveLayout {
  if (task.page !== 'ecommerce_set_designer') return { subDirs: [] };
  const { id, generationBatchId, generationResultIndexes = [], details } = task;
  const folder = `商品套图_${withoutForbiddenCharacters(generationBatchId || id)}`;

  const place = Number(/^\s*(\d+)\s*\//.exec(details?.结果序号 ?? '')?.[1]);
  const isMember = Boolean(generationBatchId) && generationBatchId !== id;
  if (imageCount === 1 && isMember && isCount(place)) return { subDirs: [folder], imageNumbers: [place] };

  const imageNumbers = Array.from({ length: imageCount }, (_, position) => {
    const number = Number(generationResultIndexes[position] ?? Number.NaN) + 1;
    return isCount(number) ? number : position + 1;
  });
  return { subDirs: [folder], imageNumbers };
}

/** What stands before the number. */
export function poseGarmentFileName(photoName: string): string {
  const fileName = photoName.split(/[\\/]/).at(-1) ?? '';
  const garment = fileName
    .replace(/\.[^.]*$/, '')
    .trim()
    .slice(0, 70)
    .replace(/[\ud800-\udbff]$/, '');
  return garment || '服装';
}

/**
 * Accounts share the library and the folders of a computer. A name belongs to the piece of one of them, or the one's picture
 * would get the name of another's that was moved away. Earlier versions wrote down the piece alone.
 */
export const pieceOfAccount = (accountScope: string, assetId: string) => ({
  thing: `${accountScope}:${assetId}`,
  earlier: assetId,
});

/** Pictures of a changed pose are named after the garment they show; undefined for any other task. */
export function poseGarmentImageBaseNames(task: StoredGenerationTask, imageCount: number): string[] | undefined {
  const { page, outputDir: folder = '', details = {} } = task;
  const { poseGarmentAssetId = '', poseGarmentName: name = '', poseGarmentOutputNumber } = details;
  if (page !== 'pose_generation' || !name.trim()) return undefined;
  // Another piece may have the name where they come to lie: they were ordered for a folder that is gone, say.
  const piece = { ...pieceOfAccount(taskAccountScope(task), poseGarmentAssetId), name };
  const [ownName = name] = distinctPhotoNames([piece], { page, folder, nameOnDisk: poseGarmentFileName });
  const garment = poseGarmentFileName(ownName);
  const given = Number(poseGarmentOutputNumber);
  const first = isCount(given) ? given : 1;
  return Array.from({ length: imageCount }, (_, position) => `${garment}_${String(first + position).padStart(2, '0')}`);
}

/**
 * The pages of a product of a batch lie in a folder that is named after its photo, in that of their template. Undefined for
 * any other task.
 */
export function batchSubDirs(task: StoredGenerationTask): readonly string[] | undefined {
  const { page, outputDir: folder = '', workspace, saveAs, details = {}, regenerateRequest } = task;
  const { productPhoto: thing, 线路: ordered } = details;
  if (page !== 'batch' || !thing || !ordered || !saveAs?.subDirs) return undefined;
  const name = recordText(recordOrEmpty(regenerateRequest?.payload.params), ['source_filename'], ordered);
  const nameOnDisk = (photoName: string) => productFolderName(photoName, workspace);
  // As with pieces of clothing, another product may have the name there.
  const [ownName = name] = distinctPhotoNames([{ thing, name, ordered }], { page, folder, nameOnDisk });
  return [...saveAs.subDirs.slice(0, -1), nameOnDisk(ownName)];
}

export const productFolderName = (photoName: string, fallback: string): string =>
  safeFolderName(fileBaseName(photoName), fallback);
