import { type Ctx, refuse, type ServiceContext } from './app.ts';
import type { GenerationTask, Hundredths } from './records.ts';
import { resultName } from './routes/media.ts';

type TaskOrder = Pick<
  GenerationTask,
  'route' | 'clientRequestId' | 'model' | 'workspace' | 'businessMode' | 'body' | 'outputs' | 'film'
> & { points: Hundredths; wallet: 'image' | 'video' };

/** What every refusal of a paid request says beside its reason. */
export const notCharged = { allowed: false, charged: false };

const idPrefixes: Record<GenerationTask['route'], string> = {
  v2: 'v2_',
  legacy: 'task_',
  motion: 'motion_',
  'video-script': 'script_',
  'video-tool': 'tool_',
  canvas: 'run_',
  'presenter-script': 'dhs_',
  'presenter-audio': 'dhtts_',
  'presenter-video': 'dhv_',
};

/**
 * Accepts a paid request: takes the points and starts the task. Every accepted request is charged, also one whose id is
 * known already: a client that sends twice must show in the ledger.
 */
export function startTask(context: ServiceContext, c: Ctx, { wallet, ...order }: TaskOrder): GenerationTask {
  const { state } = context;
  assertReadable(context, order.body);
  const account = c.get('account');
  const payer = state.account(account.billingId);
  const reject = (status: number, detail: string): never => {
    state.records.rejected.push({ clientRequestId: order.clientRequestId, model: order.model });
    state.save();
    return refuse(status, detail, undefined, notCharged);
  };
  if (order.points > payer[wallet]) reject(402, '点数不足，请充值后再试');
  if (account.singleTaskLimit !== null && order.points > account.singleTaskLimit) reject(403, '超过单次任务点数上限');
  if (account.dailyLimit !== null && state.used(account.id, 'today') + order.points > account.dailyLimit) {
    reject(403, '超过今日点数上限');
  }
  if (account.totalLimit !== null && state.used(account.id, 'ever') + order.points > account.totalLimit) {
    reject(403, '超过账号点数上限');
  }
  const { outcome = 'complete', delayMs = state.taskMs, decideMs = 0, size } = c.get('outcome') ?? {};
  const now = state.clock.now();
  const task: GenerationTask = {
    id: state.id(idPrefixes[order.route]),
    accountId: account.id,
    createdAt: now,
    decidedAt: now + decideMs,
    readyAt: now + delayMs,
    outcome,
    ...order,
    outputs: order.outputs.map((output) => ({ ...output, ...size })),
  };
  state.records.tasks.push(task);
  state.charge(task, wallet);
  state.save();
  return task;
}

/** Material that was never uploaded would only show after it was paid for. */
function assertReadable({ state, mediaAddress }: ServiceContext, body: GenerationTask['body']): void {
  const { uploads, tasks } = state.records;
  const isThere = (name = '') =>
    uploads.some((upload) => upload.path === name) ||
    tasks.some((task) => task.outputs.some((_, index) => resultName(task, index) === name));
  const [, ...named] = JSON.stringify(body).split(`${mediaAddress}/`);
  if (!named.every((rest) => isThere(rest.split('"')[0]))) refuse(422, '素材地址无法读取，请重新上传');
}

type Progress = 'submitted' | 'running' | 'needs_review' | 'completed' | 'failed';

/** How far a task is by now; a failed one gives its points back once. */
export function progressOf({ state }: Pick<ServiceContext, 'state'>, task: GenerationTask): Progress {
  const now = state.clock.now();
  if (task.outcome === 'stuck') return 'running';
  if (now < task.readyAt) {
    if (task.outcome === 'review') return 'needs_review';
    return now - task.createdAt < (task.readyAt - task.createdAt) / 4 ? 'submitted' : 'running';
  }
  if (task.outcome !== 'failed') return 'completed';
  state.refund(task.id);
  return 'failed';
}

/** The address of each result; an output that failed has none. */
export function resultAddresses({ mediaAddress }: ServiceContext, task: GenerationTask): (string | undefined)[] {
  return task.outputs.map((_, index) => {
    const missing = task.outcome === 'no-results' || (task.outcome === 'partial' && index === task.outputs.length - 1);
    return missing ? undefined : `${mediaAddress}/${resultName(task, index)}`;
  });
}
