import path from 'node:path';
import { sellerFiles } from '../../files/seller-files.ts';

/**
 * The folder, or the nearest above it that exists. Windows takes the name of a missing folder for the seller's choice, and
 * then refuses it.
 */
export async function existingFolder(folder: string): Promise<string> {
  const full = path.resolve(folder);
  const above = path.dirname(full);
  const isFolder = await sellerFiles.stat(full).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
  return isFolder || above === full ? full : existingFolder(above);
}
