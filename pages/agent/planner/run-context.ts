import type { ApiClient } from '../../core/api/client/create-client.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { Clock } from '../../core/tasks/clock.ts';
import type { saveResultsForPreview } from '../../core/tasks/saving/save-results.ts';
import type { cacheResultImages } from '../../core/tasks/store/preview-cache.ts';
import type { AgentImageRun } from '../conversation.ts';

/** What a run stands on beside its own record. Tests hand in their own. */
export interface AgentRunParts {
  clock: Clock;
  /** False: the record was not stored. */
  store: (task: StoredGenerationTask) => boolean;
  save: typeof saveResultsForPreview;
  keepPreviews: typeof cacheResultImages;
}

export interface AgentRunContext extends AgentRunParts {
  apiClient: ApiClient;
  session: LoginSession;
  businessMode: BusinessMode;
  account: AccountScopeSnapshot;
  /** The page's folder; each run has one of its own below it. */
  outputDir: string;
  isCurrent: () => boolean;
  /** Gets the run after every change. */
  onUpdate: (run: AgentImageRun) => void;
}

/** Asked before every step and after every wait: a run of another account or page stops and leaves all as it is. */
export function assertAgentRunCurrent({ isCurrent, account }: AgentRunContext): void {
  refuseUnless(isCurrent() && isAccountScopeCurrent(account), '账号或页面已切换，请在原账号恢复任务');
}

/** A run under way. Its record is replaced with every change. */
export interface RunWork {
  run: AgentImageRun;
  readonly context: AgentRunContext;
}

/** Every change goes through here, into the conversation and into the task store. */
export function publishAgentRun(work: RunWork, changes: Partial<AgentImageRun>): void {
  assertAgentRunCurrent(work.context);
  const { error, ...run } = { ...work.run, ...changes };
  work.run = error ? { ...run, error } : run;
  work.context.onUpdate(work.run);
  const isStored = work.run.tasks.every((task) => work.context.store(task));
  refuseUnless(isStored, '任务记录保存失败，请释放本地空间后重试；本次操作未继续提交');
}

export const requestIdOf = ({ regenerateRequest }: StoredGenerationTask): string =>
  String(regenerateRequest?.payload.client_request_id ?? '');

export const tasksOfRequest = ({ run }: RunWork, requestId: string): StoredGenerationTask[] =>
  run.tasks.filter((task) => requestIdOf(task) === requestId);

export function changeTasks(
  work: RunWork,
  requestId: string,
  changes: Partial<StoredGenerationTask> | ((task: StoredGenerationTask) => Partial<StoredGenerationTask>),
): void {
  const updatedAt = new Date(work.context.clock.now()).toISOString();
  const changed = (task: StoredGenerationTask) => (typeof changes === 'function' ? changes(task) : changes);
  const tasks = work.run.tasks.map((task) =>
    requestIdOf(task) === requestId ? { ...task, ...changed(task), updatedAt } : task,
  );
  publishAgentRun(work, { tasks });
}
