import type { PaidRequests } from '../paid-requests.ts';
import type { PresenterBase } from '../presenter-base.ts';
import { hasEnded, isVideoTask, requestIdOf, type TaskRecord, taskIdOf } from './task-record.ts';

/**
 * When a task ends, points may come back, and the history doesn't know of the film yet. That is read anew once for each,
 * whichever question, list or search has found the end.
 */
export function followEndedTasks(work: PresenterBase, requests: PaidRequests, refreshHistory: () => unknown): void {
  const awaited = new Set<string>();
  const told = new Set<string>();

  /** Of an order whose reply got lost, the end may be all that the page ever sees. */
  function isOrdered(record: TaskRecord): boolean {
    const requestId = requestIdOf(record);
    return (
      requests.taskIdOf(requestId) !== '' || work.journal.shown().some((open) => open.clientRequestId === requestId)
    );
  }

  function hasJustEnded(record: TaskRecord): boolean {
    const id = taskIdOf(record);
    if (!id || told.has(id)) return false;
    if (hasEnded(record)) told.add(id);
    else awaited.add(id);
    return told.has(id) && (awaited.has(id) || isOrdered(record));
  }

  work.view.subscribe(({ audios, videos, history }, before) => {
    if (audios === before.audios && videos === before.videos) return;
    const ended = [...audios, ...videos].filter(hasJustEnded);
    if (ended.length > 0) work.announceQuotaChange();
    const isListed = (film: TaskRecord) => history.some((one) => taskIdOf(one) === taskIdOf(film) && hasEnded(one));
    if (ended.some((record) => isVideoTask(record) && !isListed(record))) refreshHistory();
  });
}
