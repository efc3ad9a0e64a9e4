import { fieldsOf } from '../bridge/read-arguments.ts';
import { storedObjectAddress } from './storage-address.ts';
import {
  asAccount,
  isPoseId,
  mostImageBytes,
  type PoseTransferContext,
  readBounded,
  readOnce,
  recordIn,
} from './transfer.ts';

const mostRecordBytes = 16 * 1024;
const longestAccess = 10 * 60_000;

/** The bytes of a private picture of the bound account. */
export async function downloadPoseAsset(
  request: unknown,
  context: PoseTransferContext & { actorId: number },
): Promise<Uint8Array> {
  const { assetId } = fieldsOf(request);
  const { baseUrl, actorId, assertCurrent, fetch, signal } = context;
  if (!isPoseId(assetId) || !Number.isSafeInteger(actorId) || actorId < 1) throw new Error('POSE_ASSET_ID_INVALID');
  assertCurrent();
  const access = await fetch(`${baseUrl}/client/pose/assets/${assetId}/access`, {
    ...readOnce,
    headers: asAccount(context),
    signal,
  });
  const record = recordIn(await readBounded(access, mostRecordBytes, 'POSE_ASSET'));
  assertCurrent();
  // The service's own time, where it says it: the computer's clock may be some minutes off. It comes in whole seconds, and
  // may be that of the second before.
  const now = Date.parse(access.headers.get('date') ?? '') + 1_999 || Date.now();
  const address = signedPoseUrl(record, assetId, { ...context, now });
  const picture = await fetch(address.href, { ...readOnce, signal });
  const bytes = await readBounded(picture, mostImageBytes, 'POSE_ASSET');
  assertCurrent();
  return bytes;
}

function signedPoseUrl(
  { assetId, expiresAt, url }: Record<string, unknown> = {},
  expected: string,
  { actorId, storageDomain, now }: { actorId: number; storageDomain: string; now: number },
): URL {
  const timeLeft = typeof expiresAt === 'string' ? Date.parse(expiresAt) - now : Number.NaN;
  const object = new RegExp(`^/dwen/pose/${actorId}/(?:customer|reference|depth)/[0-9a-f]{32}\\.(?:png|jpg|avif)$`);
  const address = storedObjectAddress(url, storageDomain, object);
  if (assetId !== expected || !(timeLeft > 0 && timeLeft <= longestAccess) || !address) {
    throw new Error('POSE_ASSET_ACCESS_INVALID');
  }
  return address;
}
