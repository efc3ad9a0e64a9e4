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
  // Either may decide: the computer's clock can be minutes off, and the service's, which comes in whole seconds, one behind.
  const clocks = [Date.now(), Date.parse(access.headers.get('date') ?? '') + 999];
  const address = signedPoseUrl(record, assetId, { ...context, clocks });
  const picture = await fetch(address.href, { ...readOnce, signal });
  const bytes = await readBounded(picture, mostImageBytes, 'POSE_ASSET');
  assertCurrent();
  return bytes;
}

function signedPoseUrl(
  { assetId, expiresAt, url }: Record<string, unknown> = {},
  expected: string,
  { actorId, storageDomain, clocks }: { actorId: number; storageDomain: string; clocks: number[] },
): URL {
  const end = typeof expiresAt === 'string' ? Date.parse(expiresAt) : Number.NaN;
  const isOpen = clocks.some((now) => now < end && end <= now + longestAccess);
  const object = new RegExp(`^/dwen/pose/${actorId}/(?:customer|reference|depth)/[0-9a-f]{32}\\.(?:png|jpg|avif)$`);
  const address = storedObjectAddress(url, storageDomain, object);
  if (assetId !== expected || !isOpen || !address) {
    throw new Error('POSE_ASSET_ACCESS_INVALID');
  }
  return address;
}
