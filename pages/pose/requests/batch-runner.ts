/*
 * Splits an order for several pictures into requests for one picture each and runs them side by
 * side. The sources are checked first, then each single request against the capabilities, and only
 * then does sending begin. Every request reports its own progress and ends in an outcome that
 * holds a task, an error or neither, so one failure doesn't stop the others.
 */
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { isValidPoseSource, type PoseSource, runKeyOf } from './pose-sources.ts';
import { type PoseRequestInput, poseDraftProblem } from './request-body.ts';
import { type SendingParts, sendPoseRequest } from './send-request.ts';

/** What is known of one request of a run. */
interface PoseBatchItemOutcome {
  /** Null: it has none. */
  source: PoseSource | null;
  clientRequestId: string;
  batchId: string;
  batchIndex: number;
  mainTaskId?: string;
  task?: PoseTaskView;
  error?: unknown;
}

export type PoseBatchProgress = PoseBatchItemOutcome & { status: 'quoting' | 'submitting' | 'accepted' | 'failed' };

interface BatchParts extends SendingParts {
  onProgress(progress: PoseBatchProgress): void;
}

/** One request for each picture, all at once. Nothing leaves before all are found to be right; then each ends by itself. */
export async function runPoseBatch(
  parts: BatchParts,
  input: PoseRequestInput,
  capabilities: PoseCapabilities,
): Promise<PoseBatchItemOutcome[]> {
  assertSources(input);
  const { mode, poseSources, textPrompt, ...common } = input;
  const batchId = parts.newRequestId();
  // Without sources the count alone sets the number of requests: a text order for 3 gives three
  // nulls and so three requests.
  const sources = poseSources ?? Array.from({ length: input.count }, () => null);
  // The count of the whole order is overwritten with 1 after the common fields are spread. The
  // other order would ask for the full count in each request.
  const requests = sources.map((source) => ({
    mode,
    ...common,
    count: 1,
    ...(mode === 'text' && { textPrompt }),
    ...(source && { poseSources: [source] }),
  }));
  for (const request of requests) {
    const problem = poseDraftProblem(request, capabilities);
    refuseUnless(!problem, problem);
  }
  // Items and requests are both built from the sources in the same order, so one index fits both.
  const items = sources.map((source, batchIndex) => ({
    source,
    clientRequestId: parts.newRequestId(),
    batchId,
    batchIndex,
  }));
  // A failed request resolves to an outcome with its error instead of rejecting, so the others are
  // still waited for.
  return Promise.all(
    items.map((item, index) => runItem(parts, item, requests[index] as PoseRequestInput, capabilities)),
  );
}

async function runItem(
  parts: BatchParts,
  started: PoseBatchItemOutcome,
  request: PoseRequestInput,
  capabilities: PoseCapabilities,
): Promise<PoseBatchItemOutcome> {
  const { api, isCurrent, onProgress } = parts;
  let item = started;
  const report = (status: PoseBatchProgress['status']) => {
    // What is paid for is followed whatever has changed.
    if (isCurrent() || item.mainTaskId) onProgress({ ...item, status });
  };
  const { clientRequestId, batchId, batchIndex } = item;
  try {
    const steps = { clientRequestId, batchId, batchIndex, onStep: report };
    const receipt = await sendPoseRequest(parts, request, capabilities, steps);
    // With no receipt the item ends as it began, with neither task nor error.
    if (!receipt) return item;
    // The task id is stored before the report, because from then on it lets reports through even
    // when the run is no longer current.
    item = { ...item, mainTaskId: receipt.mainTaskId };
    report('accepted');
    // The accepted task is already reported. Only the first look at its state is skipped.
    if (!isCurrent()) return item;
    item = { ...item, task: await api.queryPoseTask(receipt.mainTaskId, receipt.queryRoute) };
    report('accepted');
    return item;
  } catch (error) {
    item = { ...item, error };
    // An error after acceptance comes from following the task, not from sending it. It is still
    // reported as accepted, since calling it failed would invite a second paid request.
    report(item.mainTaskId ? 'accepted' : 'failed');
    return item;
  }
}

/** Each picture of a run has a pose of its own. */
function assertSources({ mode, count, conditionKind, poseSources }: PoseRequestInput): void {
  if (mode === 'text') {
    refuseUnless(isWholeNumber(count, 1, 4), '成品张数无效');
    return;
  }
  if (mode === 'image') {
    refuseUnless(poseSources?.length === count && isWholeNumber(count, 1, 10), '每个姿势须对应一个独立任务');
  } else {
    // A smart order without sources counts as one picture, so its count must be 1. With three
    // sources it must be 3.
    const isCount = isWholeNumber(count, 1, 5) && count === (poseSources?.length ?? 1);
    refuseUnless(isCount, '智能换姿张数或姿势来源无效');
  }
  const sources = poseSources ?? [];
  const areValid = sources.every((source) => isValidPoseSource(source, conditionKind));
  // Two sources with the same run key would give the same pose twice, so the set has to be as
  // large as the list.
  refuseUnless(areValid && new Set(sources.map(runKeyOf)).size === sources.length, '姿势参考图不能重复或缺失');
}
