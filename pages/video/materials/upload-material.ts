import type { ApiClient } from '../../core/api/client/create-client.ts';
import { refuseChangedFile } from '../../core/api/uploads/moved-file.ts';
import { uploadMaterialFile } from '../../core/api/uploads/upload-material.ts';
import { uploadNamed } from '../../core/api/uploads/upload-named.ts';
import { idText } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isPublicHttpUrl, isStrictHttpsAddress } from '../../core/contracts/web-address.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { uploadedUrlFromResponse, uploadFiles, withoutAddress } from '../../core/tasks/uploads/upload-files.ts';
import type { Material, MaterialKind } from './material.ts';

export type UploadedMaterial = Material & { url: string };

type Uploaded = Required<Pick<Material, 'url'>> & Pick<Material, 'assetId' | 'imageId'>;

/** A file is uploaded once for each client, however often it is sent: the next try after a failure asks only for the rest. */
const uploads = new WeakMap<ApiClient, WeakMap<File, Promise<Uploaded>>>();

/** Brings all materials to the service, a few at a time. They come back in the same order, each with its address. */
export async function uploadMaterials<Item extends Material>(
  client: ApiClient,
  materials: readonly Item[],
  onArrived?: (material: Item) => void,
): Promise<(Item & UploadedMaterial)[]> {
  const known = materials.flatMap(({ file }) => (file && uploads.get(client)?.has(file) ? file : []));
  // The others may take minutes.
  await Promise.all(known.map(refuseChangedFile));
  return runWithConcurrency(materials, async (material) => {
    const { file, kind, url = '' } = material;
    const uploaded = file && (await uploadOnce(client, file, kind));
    onArrived?.(material);
    return { ...material, url, ...uploaded };
  });
}

/** They are uploaded anew with the next press: the service may name them better then. */
export function forgetUploads(client: ApiClient, materials: readonly Material[]): void {
  for (const { file } of materials) if (file) uploads.get(client)?.delete(file);
}

function uploadOnce(client: ApiClient, file: File, kind: MaterialKind) {
  const known = uploads.get(client) ?? new WeakMap<File, Promise<Uploaded>>();
  uploads.set(client, known);
  const upload = known.get(file) ?? uploadOne(client, file, kind);
  known.set(file, upload);
  // Some models take no other address: the next press asks for a new one.
  const isFit = ({ url }: Uploaded) => isStrictHttpsAddress(url) && isPublicHttpUrl(url);
  upload.then(isFit, () => false).then((fits) => fits || known.delete(file));
  return upload;
}

async function uploadOne(client: ApiClient, file: File, kind: MaterialKind): Promise<Uploaded> {
  if (kind === 'image') {
    const [uploaded] = await uploadFiles(client, [file], 'reference', { includeAssetIds: true });
    if (uploaded) return uploaded;
  }
  const reply = await uploadNamed(file, () =>
    uploadMaterialFile(client, file, `${kind}_reference`, { respectDirectSizeLimits: true }),
  );
  const url = uploadedUrlFromResponse(reply);
  refuseUnless(url !== '', withoutAddress);
  const assetId = idText(reply.asset_id);
  return { url, ...(assetId && { assetId }) };
}
