import { isRecord } from '../../../base/read-first.ts';
import { isCapabilityUsable } from './availability.ts';
import { capabilityModelId } from './model-ids.ts';
import { firstNonEmpty } from './read-record.ts';

const batchModel = 'video_google_omni';

/** The OMNI models of a capabilities reply that batch video tasks can use now. */
export function availableOmniModels(reply: unknown): string[] {
  if (!isRecord(reply)) return [];
  const models = firstNonEmpty(reply, ['models', 'capabilities'], reply.data);
  const available =
    Array.isArray(models) &&
    models.some(
      (model) =>
        isRecord(model) &&
        capabilityModelId(model) === batchModel &&
        model.available === true &&
        isCapabilityUsable(model),
    );
  return available ? [batchModel] : [];
}

/** Batch video tasks have one model, whatever an older form has saved. */
export function batchVideoModelId(_saved?: unknown): string {
  return batchModel;
}

export function isBatchVideoModel(value: unknown): boolean {
  return value === batchModel;
}
