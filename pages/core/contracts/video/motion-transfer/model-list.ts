import { type Fields, isRecord } from '../../../base/read-first.ts';
import { withoutKeys } from '../../walk-request.ts';

/** The ids under which the service has listed motion transfer. The first one that a list has is used. */
export const motionTransferModelKeys: readonly string[] = [
  'video_runninghub_motion_transfer',
  'video_motion_copy_2',
  'motion_copy_2',
  'action_copy_2',
  'video_motion_transfer',
  'motion_transfer',
  'action_transfer',
];

/** Tasks of this model have a route of their own. */
export const motionTaskPath = (taskId: string) =>
  `/client/generation/video-runninghub-motion/tasks/${encodeURIComponent(taskId)}`;

/** Fields on which only the detail reply may be believed: a list entry that differs would price or route wrongly. */
const detailKeys = [
  'model',
  'model_id',
  'modelId',
  'id',
  'enabled',
  'available',
  'availability_status',
  'availabilityStatus',
  'status',
  'contract_version',
  'submit_endpoint',
  'query_endpoint',
  'field_schema',
  'fieldSchema',
  'enum_options',
  'enumOptions',
  'limits',
  'points_per_second',
  'pointsPerSecond',
];

export function isMotionTransferModelId(value: unknown): value is string {
  return typeof value === 'string' && motionTransferModelKeys.includes(value);
}

/** The first id that is filled decides alone: an entry of another model may still carry an old id elsewhere. */
export function motionTransferModelIdOf(value: unknown): string | undefined {
  if (!isRecord(value)) return undefined;
  const ids = [value.model_id, value.modelId, value.model, value.id];
  const id = ids.find((candidate) => candidate !== undefined && candidate !== null && candidate !== '');
  return isMotionTransferModelId(id) ? id : undefined;
}

/** Takes the list itself or a reply that holds it under `capabilities`. */
export function findMotionTransferCapability(source: unknown): Fields | null {
  const list = isRecord(source) ? source.capabilities : source;
  if (!Array.isArray(list)) return null;
  const found = motionTransferModelKeys
    .map((key) => list.find((entry) => motionTransferModelIdOf(entry) === key))
    .find((entry) => entry !== undefined);
  return found ?? null;
}

/**
 * Lays the detail reply over the list. Without a detail the entries lose their contract, so that nothing can be
 * submitted on the strength of the list alone.
 */
export function mergeMotionTransferCapability(capabilities: readonly Fields[], optionsReply: unknown): Fields[] {
  const detail = isRecord(optionsReply) ? optionsReply.data : undefined;
  if (!isRecord(detail)) {
    return capabilities.map((entry) =>
      motionTransferModelIdOf(entry)
        ? withoutKeys(entry, ['contract_version', 'submit_endpoint', 'query_endpoint'])
        : entry,
    );
  }
  const listed = capabilities.find((entry) => motionTransferModelIdOf(entry));
  const merged = { ...withoutKeys(listed ?? {}, detailKeys), ...detail };
  if (!listed) return [...capabilities, merged];
  return capabilities.flatMap<Fields>((entry) => {
    if (entry === listed) return merged;
    return motionTransferModelIdOf(entry) ? [] : entry;
  });
}
