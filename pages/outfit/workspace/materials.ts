import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { refuseMovedFile } from '../../core/api/uploads/moved-file.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import type { importAssetsToLibrary, libraryAssetAsFile } from '../../forms/assets/library-bridge.ts';

/** A picture that the seller has brought. It lies in the library of this computer until a batch is sent. */
export interface Material {
  id: string;
  assetId: string;
  name: string;
  asset: LibraryAsset;
}

export const mostMaterials = 100;

/** Refuses what can't be a picture before anything is copied. */
export function checkPictures(files: readonly File[]): void {
  for (const { size, type, name } of files) {
    const isPicture = size > 0 && (type.startsWith('image/') || /\.(?:png|jpe?g|jfif|webp|bmp)$/i.test(name));
    refuseUnless(isPicture, `请选择有效的图片文件：${name}`);
  }
}

/**
 * Gives the file of a picture under the name that the page shows, which the library may not know. One that was deleted
 * since, or that the service refuses, keeps its whole batch back, so it is named.
 */
export async function readPicture(readAsset: typeof libraryAssetAsFile, { asset, name }: Material): Promise<File> {
  const file = await readAsset(asset).catch((cause: unknown) => {
    throw new Refusal(`${messageForSeller(cause)}：${name}`, { cause });
  });
  // The service goes by the ending.
  const ending = file.name.slice(file.name.lastIndexOf('.'));
  return name.endsWith(ending) ? new File([file], name, { type: file.type }) : file;
}

/** Brings a file into the library, which gives a file that it has already the same entry again. */
export async function importPicture(
  importAssets: typeof importAssetsToLibrary,
  file: File,
  type: 'image_model' | 'image_product',
  otherwise: string,
): Promise<LibraryAsset> {
  await refuseMovedFile(file);
  const bytes = new Uint8Array(await file.arrayBuffer());
  const files = [{ name: file.name, mimeType: file.type, bytes }];
  const { ok, items, errors } = await importAssets({ type, source: 'imported', files });
  const [asset] = items;
  if (!ok || !asset || items.length > 1) throw new Refusal(errors.join('；') || otherwise);
  return asset;
}
