import { errorMessage } from '../core/base/error-message.ts';
import { refuseFullDisk } from '../core/base/full-disk.ts';
import type { Fields } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import type { Notice, PresenterBase } from './presenter-base.ts';
import { type DigitalHumanPendingRecord, hasPendingSignature } from './request-journal.ts';
import { isDefiniteRefusal } from './tasks/request-failures.ts';
import { hasFailed, type PresenterTaskKind, type TaskRecord, taskIdOf } from './tasks/task-record.ts';

type PaidRequest = Omit<DigitalHumanPendingRecord, 'createdAt'>;

/** The request has left, and whether the service has taken it isn't known. */
export class UncertainOutcome extends Error {
  override readonly name = 'UncertainOutcome';
}

/**
 * The only way out for requests that cost points: each leaves once, after its record lies in the journal. The reply and
 * the sweep of lost requests race for its task; whoever has it first settles the request.
 */
export function createPaidRequests(work: PresenterBase) {
  const waiting = new Map<string, (record: TaskRecord) => void>();
  /** The tasks of this page's requests, by request id. */
  const taskIds = new Map<string, string>();

  function settle(requestId: string, record: TaskRecord): void {
    taskIds.set(requestId, taskIdOf(record));
    forget(requestId);
    waiting.get(requestId)?.(record);
  }

  /** A journal that was damaged meanwhile keeps the entry; what was paid for counts all the same. */
  function forget(requestId: string): void {
    try {
      work.journal.remove(requestId);
    } catch {}
  }

  return {
    settle,

    /** The same request has left before, and nobody knows yet what became of it. */
    isOpen: (kind: PresenterTaskKind, signature: string): boolean =>
      hasPendingSignature(work.journal.read(), kind, signature),

    /** Asked right before each request is written down. False: its account has signed out. */
    async mayLeave(): Promise<boolean> {
      await refuseFullDisk();
      return work.isWanted();
    },

    /** Gives the reply, or the task as the sweep has found it while the reply was missing. */
    async send(request: PaidRequest, submit: (body: Fields) => Promise<unknown>): Promise<TaskRecord> {
      const { clientRequestId, body } = request;
      work.journal.write({ ...request, createdAt: work.now() });
      const found = new Promise<TaskRecord>((resolve) => waiting.set(clientRequestId, resolve));
      try {
        const record = recordOrEmpty(await Promise.race([submit(body), found]));
        if (taskIdOf(record)) settle(clientRequestId, record);
        return record;
      } catch (error) {
        if (isDefiniteRefusal(error)) {
          forget(clientRequestId);
          throw error;
        }
        work.journal.searchAgain();
        throw new UncertainOutcome(errorMessage(error, ''), { cause: error });
      } finally {
        waiting.delete(clientRequestId);
      }
    },

    taskIdOf: (requestId: string): string => taskIds.get(requestId) ?? '',
  };
}

export type PaidRequests = ReturnType<typeof createPaidRequests>;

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

/** What a batch has done that came to its end. One that ordered nothing is no success. */
export function batchNotice(
  task: string,
  ordered: number,
  others: readonly (readonly [count: number, words: string])[],
): Notice {
  const rest = others.filter(([count]) => count > 0).map(([count, words]) => `${count} 个${words}`);
  return ordered > 0
    ? { text: `${[`已提交 ${ordered} 个${task}`, ...rest].join('，')}。`, tone: 'success' }
    : { text: `没有重复提交：${rest.join('，')}。`, tone: 'info' };
}
