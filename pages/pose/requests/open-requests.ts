/*
 * Compares a new order with the stored requests, to warn of work that may be running already and
 * to mark poses in the library that are being made. Both questions first require the same photo,
 * model and output settings.
 */
import type { PosePendingRecord } from './pending-records.ts';
import { type PoseSource, selectionKeyOf, wirePoseSource } from './pose-sources.ts';
import type { PoseRequestInput } from './request-body.ts';

/**
 * Sources are compared in the form in which they are sent, so differences that don't reach the
 * service don't count.
 */
const sameSource = (one: PoseSource, other: PoseSource) =>
  JSON.stringify(wirePoseSource(one)) === JSON.stringify(wirePoseSource(other));

const sameSettings = ({ body }: PosePendingRecord, input: PoseRequestInput) =>
  (['mode', 'customerAssetId', 'modelId', 'sizeTier', 'generationMode', 'aspectRatio'] as const).every(
    (field) => body[field] === input[field],
  );

/** Whether the service may be at work on the same already. */
export function hasMatchingUnknownRequest(records: readonly PosePendingRecord[], input: PoseRequestInput): boolean {
  const { poseSources: wanted = [] } = input;
  return records.some((record) => {
    const { status, body } = record;
    if (status !== 'submit_unknown' || !sameSettings(record, input)) return false;
    if (input.mode === 'text') return body.textPrompt?.trim() === input.textPrompt?.trim();
    // One shared source is enough: stored t1 and t2 match an order for t2 and t3.
    return (body.poseSources ?? []).some((source) => wanted.some((one) => sameSource(one, source)));
  });
}

/** What the library calls the poses that are being made of the same photo. `isRunning` tells it of an accepted request. */
export function keysUnderWay(
  records: readonly PosePendingRecord[],
  input: PoseRequestInput,
  isRunning: (record: PosePendingRecord) => boolean,
): Set<string> {
  // A request whose quote has changed is not under way, so its poses stay out of the set.
  const open = records.filter(
    (record) =>
      record.body.mode === 'image' &&
      sameSettings(record, input) &&
      (record.status === 'submit_unknown' || (record.status === 'accepted' && isRunning(record))),
  );
  return new Set(open.flatMap(({ body }) => (body.poseSources ?? []).map(selectionKeyOf)).filter(Boolean));
}
