/*
 * Matches the open entries of the request journal with the tasks that the service lists, and
 * closes those that it finds. A pass reads the journal once, then goes through the audio list and
 * the video list page by page. Each match is put among the page's records, queried for its state
 * and settled; entries without a match stay for a later pass.
 */
import type { PaidRequests } from './paid-requests.ts';
import type { PresenterBase } from './presenter-base.ts';
import type { DigitalHumanPendingRecord } from './request-journal.ts';
import type { TaskQueries } from './tasks/query-tasks.ts';
import {
  dropPlaceholder,
  findTaskByClientRequestId,
  listRecords,
  putVideoRecord,
  upsertAudioRecord,
} from './tasks/task-lists.ts';
import { type PresenterTaskKind, type TaskRecord, taskIdOf } from './tasks/task-record.ts';

const recordsPerPage = 50;
/**
 * With 50 records per page, a pass sees at most the first 250 of each kind.
 */
const mostPages = 5;

/** Looks in the service's lists for the tasks of requests whose reply never came. Nothing is ever sent again. */
export function createRequestRecovery(work: PresenterBase, requests: PaidRequests, queries: TaskQueries) {
  // A call during a running pass returns at once, without waiting for that pass.
  let isRunning = false;

  function take(kind: PresenterTaskKind, requestId: string, record: TaskRecord): void {
    const taskId = taskIdOf(record);
    if (kind === 'tts') {
      work.changeAudios((audios) => upsertAudioRecord(audios, record));
      void queries.queryAudioTask(taskId);
    } else {
      // The placeholder made for the request goes first, otherwise the video would be shown twice.
      work.changeVideos((videos) => putVideoRecord(dropPlaceholder(videos, requestId), record));
      void queries.queryVideoTask(taskId);
    }
    requests.settle(requestId, record);
  }

  async function findTasks(
    kind: PresenterTaskKind,
    entries: readonly DigitalHumanPendingRecord[],
    isOver: () => boolean,
  ): Promise<void> {
    const { listDigitalHumanTtsTasks, listDigitalHumanHistory } = work.apiClient;
    const list = kind === 'tts' ? listDigitalHumanTtsTasks : listDigitalHumanHistory;
    // The journal appends new entries at its end, so reversing puts the newest first. `toReversed`
    // copies and leaves the shared list as it was.
    let left = entries.filter((entry) => entry.kind === kind).toReversed();
    for (let page = 0; page < mostPages && left.length > 0; page++) {
      const reply = await list(recordsPerPage, page * recordsPerPage);
      // The page may have been left during the wait; then nothing of the reply is used.
      if (isOver()) return;
      const records = listRecords(reply);
      // The filter also does the work: a found entry is taken and dropped, and the rest is looked
      // for on the next page.
      left = left.filter(({ clientRequestId }) => {
        const record = findTaskByClientRequestId(records, clientRequestId);
        if (record) take(kind, clientRequestId, record);
        return !record;
      });
      // A page that isn't full is the last one: after 30 of 50 there is nothing more to ask for.
      if (records.length < recordsPerPage) return;
    }
  }

  return async function recoverDigitalHumanPending(ended: AbortSignal): Promise<void> {
    const isOver = () => ended.aborted || !work.isWanted();
    if (isRunning || isOver()) return;
    isRunning = true;
    try {
      const entries = openEntries();
      // One after the other, within one `try`: if the audio list fails, the videos wait for the
      // next pass too.
      for (const kind of ['tts', 'video'] as const) if (!isOver()) await findTasks(kind, entries, isOver);
    } catch {
      // A list that can't be read now is read by the next pass.
    } finally {
      isRunning = false;
    }
  };

  // An unreadable journal gives a notice and no entries, and without entries no list is requested.
  function openEntries(): DigitalHumanPendingRecord[] {
    try {
      return work.journal.read();
    } catch {
      work.show('本地任务记录需修复，已保留原记录，暂不提交同类任务。', 'danger');
      return [];
    }
  }
}
