import type { ApiClient } from '../../core/api/client/create-client.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';

interface ShowPhotos {
  product: File;
  /** Of a buyer. */
  reference?: File | undefined;
}

interface UploadOptions {
  upload: typeof uploadFiles;
  /** Throws once the photos are no longer wanted. */
  assertWanted: () => void;
  /** What to say when the service has given no address. */
  missing: string;
}

/** Brings the photos to the service, one after the other. */
export async function uploadShowPhotos(
  apiClient: ApiClient,
  { product, reference }: ShowPhotos,
  { upload, assertWanted, missing }: UploadOptions,
) {
  const [productUrl = ''] = await upload(apiClient, [product], 'product');
  assertWanted();
  const [referenceUrl = ''] = reference ? await upload(apiClient, [reference], 'reference') : [];
  assertWanted();
  refuseUnless(productUrl !== '' && (!reference || referenceUrl !== ''), missing);
  return { productUrl, referenceUrl };
}
