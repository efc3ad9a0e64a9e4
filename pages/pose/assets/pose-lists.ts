import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  isFilled,
  mannequinCondition,
  type PoseTemplate,
  type ReadyPose,
  readyMannequinAssets,
  readyMannequinTemplates,
  type UploadedReference,
} from './pose-condition.ts';

/** `items` is no list when the service's reply was none: each reader refuses it with its own sentence. */
export interface ListReply<Item = unknown> {
  items?: readonly Item[];
  nextCursor?: string;
}

interface PoseLists {
  listPoseTemplates(parameters: Fields): Promise<unknown>;
  listPoseAssets(cursor?: string, conditionKind?: string): Promise<unknown>;
}

function narrowed<Item>(reply: unknown, narrow: (items: readonly unknown[]) => Item[]): ListReply<Item> {
  const fields = recordOrEmpty(reply);
  return { ...fields, ...(Array.isArray(fields.items) && { items: narrow(fields.items) }) };
}

/** One page of the service's poses that can be used. */
export async function listMannequinTemplates(
  client: Pick<PoseLists, 'listPoseTemplates'>,
  parameters: Fields = {},
): Promise<ListReply<PoseTemplate>> {
  const { conditionKind } = mannequinCondition;
  return narrowed(await client.listPoseTemplates({ ...parameters, conditionKind }), readyMannequinTemplates);
}

/** One page of the seller's own poses that can be used. */
export async function listMannequinAssets(
  client: Pick<PoseLists, 'listPoseAssets'>,
  cursor = '',
): Promise<ListReply<ReadyPose>> {
  return narrowed(await client.listPoseAssets(cursor, mannequinCondition.conditionKind), readyMannequinAssets);
}

interface PageReader {
  list(): Promise<unknown>;
  /** Whether the page is still wanted once it is there. */
  isCurrent(): boolean;
  onCursor?(nextCursor: string): void;
}

export const loadUploadedReferences = ({
  onUploaded,
  ...reader
}: PageReader & { onUploaded(items: UploadedReference[]): void }): Promise<UploadedReference[]> =>
  loadPage(reader, '云端姿势原图列表回执无效', onUploaded, (item) => item.status === 'uploaded');

export const loadReadyPoseAssets = ({
  onReady,
  ...reader
}: PageReader & { onReady(items: ReadyPose[]): void }): Promise<ReadyPose[]> =>
  loadPage(reader, '云姿势列表回执无效', onReady, (item) => item.status === 'ready' && isFilled(item.receiptId));

async function loadPage<Item>(
  { list, isCurrent, onCursor }: PageReader,
  invalid: string,
  onItems: (items: Item[]) => void,
  isUsable: (item: Fields) => boolean,
): Promise<Item[]> {
  const { items, nextCursor } = recordOrEmpty(await list());
  refuseUnless(Array.isArray(items), invalid);
  const kept = items.filter((item) => isRecord(item) && isFilled(item.referenceAssetId) && isUsable(item)) as Item[];
  if (isCurrent()) {
    onItems(kept);
    onCursor?.(typeof nextCursor === 'string' ? nextCursor : '');
  }
  return kept;
}

/** Known items are replaced in place, new ones appended. */
export function mergeListByKey<Item>(
  list: readonly Item[],
  more: readonly Item[],
  keyOf: (item: Item) => string,
): Item[] {
  const merged = [...list];
  const places = new Map(list.map((item, place) => [keyOf(item), place]));
  for (const item of more) {
    const place = places.get(keyOf(item)) ?? merged.length;
    merged[place] = item;
    places.set(keyOf(item), place);
  }
  return merged;
}

/** One picture of the seller's own. It can be chosen once it has become a pose. */
export interface OwnPose {
  referenceAssetId: string;
  referencePreviewUrl: string;
  receiptId?: string;
  status: 'ready' | 'uploaded';
  selectable: boolean;
}

/** Each picture once: those that were uploaded in their order, then the poses whose picture isn't listed. */
export function mergeUploadedReferences(
  uploaded: readonly UploadedReference[],
  ready: readonly ReadyPose[],
): OwnPose[] {
  const usable = ready.filter(
    ({ status, referenceAssetId, receiptId }) => status === 'ready' && referenceAssetId && receiptId,
  );
  const poses = new Map(usable.map((pose) => [pose.referenceAssetId, pose]));
  const pictures = new Map<string, OwnPose>();
  for (const { status, referenceAssetId, referencePreviewUrl = '' } of uploaded) {
    if (status !== 'uploaded' || !isFilled(referenceAssetId) || pictures.has(referenceAssetId)) continue;
    const pose = poses.get(referenceAssetId);
    const preview = referencePreviewUrl || pose?.referencePreviewUrl || '';
    pictures.set(referenceAssetId, ownPose(referenceAssetId, preview, pose?.receiptId));
  }
  for (const [id, { referencePreviewUrl, receiptId }] of poses) {
    if (!pictures.has(id)) pictures.set(id, ownPose(id, referencePreviewUrl, receiptId));
  }
  return [...pictures.values()];
}

const ownPose = (referenceAssetId: string, referencePreviewUrl: string, receiptId?: string): OwnPose =>
  receiptId
    ? { referenceAssetId, referencePreviewUrl, receiptId, status: 'ready', selectable: true }
    : { referenceAssetId, referencePreviewUrl, status: 'uploaded', selectable: false };
