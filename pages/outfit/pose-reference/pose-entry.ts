import { isRecord } from '../../core/base/read-first.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';

/** A pose that pictures may take: of the service's library, or a picture of the seller's own. */
export type PoseEntry = { name: string } & (
  | { source?: 'system'; templateId: string; assetId?: undefined }
  | { source: 'custom'; assetId: string; templateId?: undefined }
);

/** Two entries with the same key are the same pose. */
export function poseEntryKey(entry: unknown): string {
  refuseUnless(isRecord(entry) && typeof entry.name === 'string', '姿势条目信息无效');
  const { source = 'system', templateId, assetId } = entry;
  refuseUnless(source === 'system' || source === 'custom', '姿势来源无效');
  const [id, other] = source === 'custom' ? [assetId, templateId] : [templateId, assetId];
  const isNamed = typeof id === 'string' && id !== '' && id === id.trim() && other === undefined;
  refuseUnless(isNamed, '姿势条目标识无效');
  return `${source}:${id}`;
}

/** Each pose once: where it comes first, as it comes last. */
export function distinctPoses(entries: readonly PoseEntry[]): PoseEntry[] {
  const poses = new Map(entries.map((entry) => [poseEntryKey(entry), entry]));
  return [...poses.values()].map(({ name, source, templateId, assetId }) =>
    source === 'custom' ? { source, assetId, name } : { source: 'system', templateId: String(templateId), name },
  );
}
