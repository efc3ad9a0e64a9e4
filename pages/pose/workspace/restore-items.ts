/*
 * Turns stored requests and the jobs of a folder batch into the cards that the page lists. Records
 * come first, grouped by batch, and jobs that have no such record follow as waiting or ended work.
 * Status and ids are taken from storage, while the task and the state of its saving are kept from
 * a card the page already has. The functions return new cards and leave showing them to the
 * caller.
 */
import type { PoseFolderBatch } from '../folder/folder-batch.ts';
import { hasCard, type PosePendingRecord } from '../requests/pending-records.ts';
import { cardKeyOf } from '../requests/pose-sources.ts';
import type { PoseTaskItem } from './pose-view.ts';

/** The requests with a card, from the account's records and the folder batch. What the page knows of one already stays. */
export function storedTaskItems(
  records: readonly PosePendingRecord[],
  plan: PoseFolderBatch | null,
  known: (id: string) => PoseTaskItem | undefined,
): PoseTaskItem[] {
  // A map keeps the order in which its keys came, so batches stay in the order of their first
  // record. Records A1, B0, A0 become A0, A1, B0. A record without a batch forms a group of its
  // own.
  const groups = new Map<string, PosePendingRecord[]>();
  for (const record of records.filter(hasCard)) {
    const batchId = record.batchId ?? record.body.clientRequestId;
    groups.set(batchId, [...(groups.get(batchId) ?? []), record]);
  }
  const sorted = [...groups.values()].flatMap((group) =>
    group.sort((one, other) => (one.batchIndex ?? 0) - (other.batchIndex ?? 0)),
  );
  // The place in the plan is kept as the index of the card. Without a plan both maps are empty.
  const jobs = new Map(plan?.jobs.map((job, index) => [job.clientRequestId, { ...job, index }]));
  const photos = new Map(plan?.photos.map(({ key, name }) => [key, name]));

  const ofRecords = sorted.map((record, place): PoseTaskItem => {
    const { clientRequestId } = record.body;
    const job = jobs.get(clientRequestId);
    // Takes the job out, so that those left after the loop are the ones without a card from a
    // record. They must therefore be read after `ofRecords` is complete.
    jobs.delete(clientRequestId);
    return {
      clientRequestId,
      receiptId: cardKeyOf(record.body.poseSources?.[0]),
      batchId: record.batchId ?? clientRequestId,
      batchIndex: record.batchIndex ?? place,
      status: record.status,
      mainTaskId: record.mainTaskId,
      queryRoute: record.queryRoute,
      folderPhotoKey: job?.photoKey ?? record.folderPhotoKey,
      folderPhotoName: (job && photos.get(job.photoKey)) ?? record.folderPhotoName,
      ...keptOf(known(clientRequestId)),
    };
  });
  const unsent = [...jobs.values()].map(({ index, ...job }) => {
    // Without a record nothing has left: it waits for the next press, whatever it was at when its run ended.
    const status = ['uploading', 'quoting', 'submitting'].includes(job.status) ? 'queued' : job.status;
    // The cast holds because a job can be left over only if there is a plan.
    return folderTaskItem(plan as PoseFolderBatch, { ...job, status }, index);
  });
  // Jobs without a record stand at the end, whatever their index in the batch.
  return [...ofRecords, ...unsent];
}

/**
 * The status isn't among these, so the record's one stays. For an unknown card this is undefined,
 * and spreading that adds nothing.
 */
const keptOf = (item: PoseTaskItem | undefined) =>
  item && { task: item.task, saving: item.saving ?? false, saved: item.saved };

/** The card of a folder's job. */
export function folderTaskItem(
  { batchId, photos }: PoseFolderBatch,
  { clientRequestId, source, status, mainTaskId, error, photoKey }: PoseFolderBatch['jobs'][number],
  batchIndex: number,
): PoseTaskItem {
  // The name is only for show, so a photo that isn't in the batch gets a general word and not an
  // error.
  const folderPhotoName = photos.find(({ key }) => key === photoKey)?.name ?? '模特图';
  const receiptId = cardKeyOf(source);
  return {
    clientRequestId,
    receiptId,
    batchId,
    batchIndex,
    status,
    mainTaskId,
    error,
    folderPhotoKey: photoKey,
    folderPhotoName,
  };
}

/** A run of one picture, for as long as that isn't saved. */
export const singleTaskItem = (
  { body, status, mainTaskId, queryRoute }: PosePendingRecord,
  known: PoseTaskItem | undefined,
): PoseTaskItem => ({
  clientRequestId: body.clientRequestId,
  receiptId: '',
  batchId: body.clientRequestId,
  batchIndex: 0,
  status,
  isSingle: true,
  mainTaskId,
  queryRoute,
  ...keptOf(known),
});
