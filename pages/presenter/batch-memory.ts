import { repeatRefusal } from '../core/tasks/repeated-order.ts';
import type { PaidRequests } from './paid-requests.ts';
import type { Notice } from './presenter-base.ts';
import { hasFailed, type TaskRecord, taskIdOf } from './tasks/task-record.ts';

/**
 * When a batch broke off, or a task of it has failed or was removed since, the next press goes on with it: for the same
 * texts and settings it pays only for what is missing. Otherwise a press means new orders.
 */
export function createBatchMemory(requests: PaidRequests, records: () => readonly TaskRecord[]) {
  /** By signature: the request that was sent for it. */
  let last = { requestIds: new Map<string, string>(), isWhole: true };

  function isThere(requestId: string): boolean {
    const taskId = requests.taskIdOf(requestId);
    return taskId !== '' && records().some((record) => taskIdOf(record) === taskId && !hasFailed(record));
  }

  return {
    begin() {
      const { requestIds: before, isWhole: wasWhole } = last;
      const goesOn = !wasWhole || !Array.from(before.values()).every(isThere);
      const requestIds = new Map<string, string>();
      return {
        /** By this batch, or earlier and without an answer so far. */
        sent: (signature: string, requestId: string) => requestIds.set(signature, requestId),
        hasGot(signature: string): boolean {
          const requestId = before.get(signature) ?? '';
          const isKnown = goesOn && isThere(requestId);
          if (isKnown) requestIds.set(signature, requestId);
          return isKnown;
        },
        end(isWhole: boolean): void {
          const unreached = goesOn && !isWhole ? before : [];
          last = { requestIds: new Map([...unreached, ...requestIds]), isWhole };
        },
      };
    },
  };
}

/** An order that isn't confirmed ends its batch. Where others were still to be sent, that stays to be read. */
export const unconfirmedTone = (isLast: boolean): Notice['tone'] => (isLast ? 'busy' : 'info');

/** What a batch has done that came to its end. One that ordered nothing is no success. `waitedMs`: for open orders of it. */
export function batchNotice(
  task: string,
  ordered: number,
  others: readonly (readonly [count: number, words: string])[],
  waitedMs = 0,
): Notice {
  const rest = others.filter(([count]) => count > 0).map(([count, words]) => `${count} 个${words}`);
  const sentence = (text: string) => `${repeatRefusal(text, waitedMs)}。`;
  if (ordered > 0) return { text: sentence([`已提交 ${ordered} 个${task}`, ...rest].join('，')), tone: 'success' };
  // The service has answered without naming a task.
  if (rest.length === 0) return { text: '任务正在后台确认，其他内容仍可继续提交。', tone: 'busy' };
  return { text: sentence(`没有重复提交：${rest.join('，')}`), tone: 'info' };
}
