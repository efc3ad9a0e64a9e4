import { repeatRefusal } from '../core/tasks/repeated-order.ts';
import { byThing } from '../core/tasks/store/own-things.ts';
import type { PaidRequests } from './paid-requests.ts';
import type { Notice } from './presenter-base.ts';
import { type DigitalHumanPendingRecord, hasPendingSignature } from './request-journal.ts';
import {
  hasFailed,
  type PresenterTaskKind,
  requestIdOf,
  spokenTextOf,
  type TaskRecord,
  taskIdOf,
} from './tasks/task-record.ts';

/**
 * What this page has ordered. A press pays only for what is new in it: what was never ordered with the same texts and
 * settings, or has failed or was removed since. An order with nothing new in it is a new one, unless the last press left
 * open what became of a part of it.
 */
export function createBatchMemory(
  requests: PaidRequests,
  kind: PresenterTaskKind,
  records: () => readonly TaskRecord[],
  now: () => number,
) {
  /** By signature: the request that was sent last for it. */
  const requestIds = new Map<string, string>();
  /** When the last batch ended, nobody knew what had become of these. */
  let open: readonly string[] = [];

  const taskIdFor = (signature: string) => requests.taskIdOf(requestIds.get(signature) ?? '');

  function taskFor(signature: string): TaskRecord | undefined {
    const taskId = taskIdFor(signature);
    return taskId ? records().find((record) => taskIdOf(record) === taskId && !hasFailed(record)) : undefined;
  }

  /** Something of it is still missing, so that the rest isn't ordered again. */
  const goesOnWith = (signatures: readonly string[]) =>
    signatures.some((signature) => !taskFor(signature) || open.includes(signature));

  return {
    /** The seller wants another one. */
    forget: (signature: string): void => void requestIds.delete(signature),

    /** How often each text is spoken already, or will be: in any voice, and with any other setting. */
    ownTexts() {
      const made = records().filter((record) => !hasFailed(record));
      const known = made.map(requestIdOf);
      const isOpen = (request: DigitalHumanPendingRecord) =>
        request.kind === kind && !known.includes(request.clientRequestId);
      const open = requests.shownOpen().filter(isOpen);
      return byThing(
        [...made, ...open.map(({ body }) => body)].map((record) => ({ thing: spokenTextOf(record), pictures: 1 })),
      );
    },

    /** Of these the next press pays for. It leaves `left` alone in any case, and begins by forgetting `anew`. */
    due(signatures: readonly string[], left: readonly string[] = [], anew: readonly string[] = []): string[] {
      const open = requests.shownOpen();
      const goesOn = anew.length > 0 || goesOnWith(signatures);
      const isDone = (signature: string) => goesOn && !anew.includes(signature) && taskFor(signature);
      return signatures.filter(
        (signature) => !hasPendingSignature(open, kind, signature) && !left.includes(signature) && !isDone(signature),
      );
    },

    begin(signatures: readonly string[], left: readonly string[] = []) {
      const goesOn = goesOnWith(signatures);
      /** By signature of what this batch has sent: the request that counted before. */
      const earlier = new Map<string, string>();
      let unanswered = 0;
      let known = 0;
      let waitedMs = 0;
      return {
        /** Asked right before each order. True: it isn't paid for again. */
        skips(signature: string): boolean {
          const request = requests.openRequest(kind, signature);
          if (request) {
            requestIds.set(signature, request.clientRequestId);
            waitedMs = Math.max(waitedMs, now() - request.createdAt);
            unanswered++;
            return true;
          }
          if (!left.includes(signature) && (!goesOn || !taskFor(signature))) return false;
          known++;
          return true;
        },
        sent(signature: string, requestId: string): void {
          earlier.set(signature, requestIds.get(signature) ?? '');
          requestIds.set(signature, requestId);
        },
        /** `isRefused`: the service has refused what was sent last. */
        end(isRefused = false): void {
          // It has taken nothing at all: what was ordered before still counts.
          if (isRefused && earlier.size === 1) for (const [signature, id] of earlier) requestIds.set(signature, id);
          open = signatures.filter((signature) => requestIds.has(signature) && taskIdFor(signature) === '');
        },
        notice: (task: string, ordered: number): Notice =>
          batchNotice(
            task,
            ordered,
            [
              [unanswered, '原任务仍在查询'],
              [known, '上次已提交'],
            ],
            waitedMs,
          ),
      };
    },
  };
}

/** An order that isn't confirmed ends its batch. Where others were still to be sent, that stays to be read. */
export const unconfirmedTone = (isLast: boolean): Notice['tone'] => (isLast ? 'busy' : 'info');

/** What a batch has done that came to its end. One that ordered nothing is no success. `waitedMs`: for open orders of it. */
function batchNotice(
  task: string,
  ordered: number,
  others: readonly (readonly [count: number, words: string])[],
  waitedMs: number,
): Notice {
  const rest = others.filter(([count]) => count > 0).map(([count, words]) => `${count} 个${words}`);
  const sentence = (text: string) => `${repeatRefusal(text, waitedMs)}。`;
  if (ordered > 0) return { text: sentence([`已提交 ${ordered} 个${task}`, ...rest].join('，')), tone: 'success' };
  // The service has answered without naming a task.
  if (rest.length === 0) return { text: '任务正在后台确认，其他内容仍可继续提交。', tone: 'busy' };
  return { text: sentence(`没有重复提交：${rest.join('，')}`), tone: 'info' };
}
