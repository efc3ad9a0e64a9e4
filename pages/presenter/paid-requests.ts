import { isRefusal, refusal } from '../core/api/transport/reply-envelope.ts';
import { errorMessage } from '../core/base/error-message.ts';
import { refuseFullDisk } from '../core/base/full-disk.ts';
import type { Fields } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { isRefused } from '../core/base/request-errors.ts';
import type { PresenterBase } from './presenter-base.ts';
import { type DigitalHumanPendingRecord, hasPendingSignature } from './request-journal.ts';
import { type PresenterTaskKind, type TaskRecord, taskIdOf } from './tasks/task-record.ts';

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

    /** The same request, when it has left before and nobody knows what became of it. */
    openRequest: (kind: PresenterTaskKind, signature: string): DigitalHumanPendingRecord | undefined =>
      work.journal.read().find((entry) => hasPendingSignature([entry], kind, signature)),

    /** For what the seller sees before he orders. */
    shownOpen: work.journal.shown,

    /**
     * Asked first for each request of a batch. False: its account has signed out. From then until the request is written
     * down nothing may be waited for: the page can be open twice.
     */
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
        else if (isRefusal(record)) throw refusal(record);
        return record;
      } catch (error) {
        if (isRefused(error, 'presenter')) {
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
