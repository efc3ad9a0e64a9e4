import type { PaidRequests } from './paid-requests.ts';
import type { Notice } from './presenter-base.ts';
import { hasFailed, type TaskRecord, taskIdOf } from './tasks/task-record.ts';

/**
 * A batch that broke off is gone on with by the next press: for the same texts and settings it pays only for what is
 * missing. After a whole batch, a press means new orders.
 */
export function createBatchMemory(requests: PaidRequests, records: () => readonly TaskRecord[]) {
  /** The request of each signature that a broken batch has sent. */
  let broken = new Map<string, string>();

  return {
    /** Begins a batch that goes on after the last one. */
    begin() {
      const sent = new Map<string, string>();
      return {
        sent: (signature: string, requestId: string) => sent.set(signature, requestId),
        /** The broken batch has got it, and it has neither failed nor been removed. */
        hasGot(signature: string): boolean {
          const taskId = requests.taskIdOf(broken.get(signature) ?? '');
          return taskId !== '' && records().some((record) => taskIdOf(record) === taskId && !hasFailed(record));
        },
        end(isWhole: boolean): void {
          broken = isWhole ? new Map() : new Map([...broken, ...sent]);
        },
      };
    },
  };
}

/** An order that isn't confirmed ends its batch. Where others were still to be sent, that stays to be read. */
export const unconfirmedTone = (isLast: boolean): Notice['tone'] => (isLast ? 'busy' : 'info');

/** What a batch has done that came to its end. One that ordered nothing is no success. */
export function batchNotice(
  task: string,
  ordered: number,
  others: readonly (readonly [count: number, words: string])[],
): Notice {
  const rest = others.filter(([count]) => count > 0).map(([count, words]) => `${count} 个${words}`);
  if (ordered > 0) return { text: `${[`已提交 ${ordered} 个${task}`, ...rest].join('，')}。`, tone: 'success' };
  // The service has answered without naming a task.
  if (rest.length === 0) return { text: '任务正在后台确认，其他内容仍可继续提交。', tone: 'busy' };
  return { text: `没有重复提交：${rest.join('，')}。`, tone: 'info' };
}
