import type { Fields } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { newAgentId } from '../conversation.ts';
import { textOf } from '../runtime/records.ts';
import type { AgentRuntimeState } from '../runtime/runtime-state.ts';
import { closeLocalRun, deadlineOf, type LocalRunClaim, runClaimedLocalRun } from './run-journal.ts';

const longestTimer = 2 ** 31 - 1;
/** A step stays known for good, with its id and that of its turn: an endless one would leave no room for paid requests. */
const longestId = 128;

/** Does a step that the service waits for, unless it runs already or is done. Never rejects. */
export async function executeLocalRun(state: AgentRuntimeState, conversationId: string, runId: string): Promise<void> {
  const { api, account, storage, localRuns, finishedRuns } = state;
  if (!state.isLive() || runId.length > longestId || localRuns.has(runId) || finishedRuns.has(runId)) return;
  localRuns.add(runId);
  try {
    await runClaimedLocalRun(runId, {
      scope: account.accountScope,
      deviceId: deviceIdOf(state),
      storage,
      isCurrent: state.isLive,
      async claim(...run) {
        const claim = await api.claim(...run);
        const turnId = textOf(claim.turn_id);
        if (turnId.length > longestId) throw new Refusal('本地任务标识无效，未开始执行');
        return { ...claim, turn_id: turnId };
      },
      complete: api.complete,
      execute: (skill, args, claim) => runTool(state, runId, skill, args, claim),
      exclusive: state.exclusive,
    });
    finishedRuns.add(runId);
    state.clearError('local');
    await state.refresh(conversationId);
  } catch (error) {
    if (!finishedRuns.has(runId)) state.fail(error, 'local');
  } finally {
    localRuns.delete(runId);
  }
}

/** An event has told how a step ended. When the reply to its report was lost, nothing else does. */
export function localRunEnded({ account, storage, finishedRuns }: AgentRuntimeState, runId: string): void {
  if (finishedRuns.has(runId)) return;
  finishedRuns.add(runId);
  closeLocalRun(runId, { scope: account.accountScope, storage });
}

/** Tells the service which computer has taken a step. */
function deviceIdOf({ storage, key }: AgentRuntimeState): string {
  const deviceKey = key('plrn-agent-device-v1');
  const known = storage.getItem(deviceKey);
  if (known) return known;
  const id = newAgentId();
  storage.setItem(deviceKey, id);
  return id;
}

async function runTool(
  state: AgentRuntimeState,
  runId: string,
  skill: string,
  args: Fields,
  claim: LocalRunClaim,
): Promise<Fields> {
  const { apiClient, session, localTools, runningTools } = state;
  const tool = Object.hasOwn(localTools, skill) ? localTools[skill] : undefined;
  if (!tool) throw new Refusal('当前版本尚未接入这个本地工具');
  const abort = new AbortController();
  const timeUp = () => abort.abort(new Refusal('本地任务已过期，请重新发起'));
  const timer = setTimeout(timeUp, Math.min(deadlineOf(claim) - Date.now(), longestTimer));
  runningTools.set(runId, { abort, turnId: String(claim.turn_id ?? '') });
  try {
    return await tool(args, {
      runId,
      apiClient,
      session,
      signal: abort.signal,
      check() {
        if (!state.isLive()) throw new Refusal('登录状态已改变');
      },
      upload: async (file, role) => (await state.upload(apiClient, [file], role))[0] ?? '',
    });
  } finally {
    clearTimeout(timer);
    runningTools.delete(runId);
  }
}
