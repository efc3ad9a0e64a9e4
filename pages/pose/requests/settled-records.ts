import { readStoredJson, type TextStore } from '../../core/base/page-storage.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { folderBatchKey } from '../folder/folder-batch.ts';
import { isAutoSaved } from '../results/saved-marks.ts';
import type { PosePendingRecord } from './pending-records.ts';

const mostSettled = 300;

/** Leaves out the oldest records that nobody needs any more, so that the page's storage never fills up with them. */
export function keepOpenAndNewest(
  records: readonly PosePendingRecord[],
  store: TextStore,
  accountScope: string,
): readonly PosePendingRecord[] {
  if (records.length <= mostSettled) return records;
  const folderJobs = acceptedFolderJobs(store, accountScope);
  const settled = records.filter(
    (record) =>
      hasOutcome(record, store, accountScope) &&
      // The folder batch still asks for the record of a job that it doesn't know to be accepted.
      (record.batchId !== folderJobs.batchId || folderJobs.accepted.has(record.body.clientRequestId)),
  );
  const outdated = new Set(settled.slice(0, -mostSettled));
  return records.filter((record) => !outdated.has(record));
}

/** Whether its result is saved, or there will be none. */
export function hasOutcome(
  { status, hasEnded, mainTaskId }: PosePendingRecord,
  store: TextStore,
  accountScope: string,
): boolean {
  return status === 'quote_changed' || hasEnded === true || isAutoSaved(store, accountScope, mainTaskId);
}

function acceptedFolderJobs(store: TextStore, accountScope: string) {
  const { batchId, jobs } = recordOrEmpty(readStoredJson(store, folderBatchKey(accountScope)));
  const accepted = (Array.isArray(jobs) ? jobs : []).map(recordOrEmpty).filter(({ status }) => status === 'accepted');
  return { batchId: batchId ?? '', accepted: new Set(accepted.map(({ clientRequestId }) => clientRequestId)) };
}
