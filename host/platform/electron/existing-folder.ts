import path from 'node:path';
import { sellerFiles } from '../../files/seller-files.ts';

/** The dialog may be the way out of a drive that doesn't answer. */
const patienceMs = 2_000;

/**
 * The folder, or the nearest above it that exists; '' when that isn't known in time. Windows takes the name of a missing
 * folder for the seller's choice, and then refuses it.
 */
export async function existingFolder(folder: string): Promise<string> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<string>((resolve) => {
    timer = setTimeout(resolve, patienceMs, '');
  });
  return Promise.race([nearestFolder(path.resolve(folder)), late]).finally(() => clearTimeout(timer));
}

async function nearestFolder(folder: string): Promise<string> {
  const above = path.dirname(folder);
  const isFolder = await sellerFiles.stat(folder).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
  return isFolder || above === folder ? folder : nearestFolder(above);
}
