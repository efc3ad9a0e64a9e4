import type { TextStore } from '../../core/base/page-storage.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { writeAgentStorage } from '../conversation.ts';

/** The right to do a step on this computer, once. */
export interface LocalRunClaim extends Fields {
  turn_id?: unknown;
  claim_token?: unknown;
  deadline_at?: unknown;
  skill?: unknown;
  args?: unknown;
}

/** What a step has come to, as the service is told. */
interface LocalRunOutcome extends Fields {
  status: 'succeeded' | 'failed';
}

/**
 * How far a step has come. Steps are kept for good, so that none is done twice: once the outcome has arrived, only what
 * names it is left, for the page store holds all paid requests too.
 */
type LocalRunJournal =
  // On the disk before the claim leaves: whatever follows may be lost when the program is killed.
  | { phase: 'claiming' }
  | { phase: 'executing'; claim: LocalRunClaim }
  | { phase: 'ready'; claim: LocalRunClaim; body: LocalRunOutcome }
  | { phase: 'sent'; claim: Pick<LocalRunClaim, 'turn_id'>; body: Pick<LocalRunOutcome, 'status'> };

type Exclusive = <Result>(name: string, task: () => Promise<Result>) => Promise<Result>;

export interface LocalRunContext {
  /** Whose step it is. */
  scope: string;
  deviceId: string;
  storage: TextStore & Pick<Storage, 'removeItem'>;
  isCurrent: () => boolean;
  claim: (runId: string, deviceId: string) => Promise<LocalRunClaim>;
  complete: (runId: string, body: Fields) => Promise<Fields>;
  execute: (skill: string, args: Fields, claim: LocalRunClaim) => Promise<Fields>;
  /** In place of the page's own locks. */
  exclusive?: Exclusive | undefined;
}

const running = new Map<string, Promise<Fields>>();

const journalKey = (runId: string, { scope }: Pick<LocalRunContext, 'scope'>) =>
  `plrn-agent-local-v1:${scope}:${runId}`;

/**
 * Does a step at most once, whatever happens to the page, and reports it until the report has arrived. A step that was
 * cut off is reported as uncertain and not repeated.
 */
export function runClaimedLocalRun(runId: string, context: LocalRunContext): Promise<Fields> {
  const key = journalKey(runId, context);
  const known = running.get(key);
  if (known) return known;
  const exclusive = context.exclusive ?? pageLocks();
  if (!exclusive) {
    return Promise.reject(new Refusal('当前环境无法安全领取本地任务，请在新版Pelorin客户端中恢复连接'));
  }
  const run = exclusive(key, () => runUnderLock(key, runId, context)).finally(() => running.delete(key));
  running.set(key, run);
  return run;
}

function pageLocks(): Exclusive | undefined {
  const { locks } = navigator;
  return locks && ((name, task) => locks.request(name, task) as ReturnType<typeof task>);
}

async function runUnderLock(key: string, runId: string, context: LocalRunContext): Promise<Fields> {
  const { deviceId, storage } = context;
  const check = () => {
    if (!context.isCurrent()) throw new Refusal('登录状态已改变，本地任务已停止');
  };
  const write = (journal: LocalRunJournal) => writeAgentStorage(storage, key, journal);
  const claimRun = async (isNew: boolean) => {
    if (isNew) write({ phase: 'claiming' });
    try {
      return await context.claim(runId, deviceId);
    } catch (error) {
      // Nothing was done yet, so the step may be claimed again.
      if (isNew) storage.removeItem(key);
      throw error;
    }
  };
  check();
  let journal = readJournal(storage, key);
  if (journal?.phase === 'sent') return { turn_id: journal.claim.turn_id, status: journal.body.status };

  if (journal?.phase !== 'ready') {
    const claim = journal?.phase === 'executing' ? journal.claim : await claimRun(journal === undefined);
    check();
    if (!journal) write({ phase: 'executing', claim });
    const outcome = journal ? uncertain : await execute(claim, context);
    check();
    journal = { phase: 'ready', claim, body: { device_id: deviceId, claim_token: claim.claim_token, ...outcome } };
    try {
      write(journal);
    } catch {
      // Long results may find no room. The step is done all the same, and uncertain only if this report is lost, too.
    }
  }

  check();
  const reply = await context.complete(runId, journal.body);
  check();
  write(sentJournal(journal));
  return reply;
}

const sentJournal = ({ claim, body }: Extract<LocalRunJournal, { phase: 'ready' }>): LocalRunJournal => ({
  phase: 'sent',
  claim: { turn_id: claim.turn_id },
  body: { status: body.status },
});

/** The service has told how the step ended: its report has arrived, also when the reply to it was lost. */
export function closeLocalRun(runId: string, context: Pick<LocalRunContext, 'scope' | 'storage'>): void {
  const key = journalKey(runId, context);
  const journal = readJournal(context.storage, key);
  if (journal?.phase === 'ready') writeAgentStorage(context.storage, key, sentJournal(journal));
}

/** For a step that was cut off with the program. */
const uncertain: LocalRunOutcome = {
  status: 'failed',
  error: { code: 'local_execution_uncertain', message: '上次本地执行中断，结果未确认，请重新发起' },
};

function readJournal(storage: TextStore, key: string): LocalRunJournal | undefined {
  const text = storage.getItem(key);
  if (!text) return undefined;
  const journal: unknown = JSON.parse(text);
  if (isRecord(journal) && (journal.phase === 'claiming' || isRecord(journal.claim))) return journal as LocalRunJournal;
  throw new Refusal('本地任务记录无法读取，为避免重复执行，已停止');
}

async function execute(claim: LocalRunClaim, context: LocalRunContext): Promise<LocalRunOutcome> {
  try {
    const deadline = deadlineOf(claim);
    if (!(deadline > Date.now())) throw new Refusal('本地任务已过期，请重新发起');
    const args = isRecord(claim.args) ? claim.args : {};
    return { status: 'succeeded', result: await context.execute(String(claim.skill), args, claim) };
  } catch (error) {
    const message = (error instanceof Error ? error.message : '').slice(0, 500) || '本地执行失败';
    return { status: 'failed', error: { code: 'local_execution_failed', message } };
  }
}

/** When the step must be done, in milliseconds; NaN for no valid time. One without a zone is meant as UTC. */
export function deadlineOf({ deadline_at: deadline }: LocalRunClaim): number {
  const text = String(deadline ?? '').trim();
  return Date.parse(/(?:z|[+-]\d\d:?\d\d)$/i.test(text) ? text : `${text}Z`);
}
