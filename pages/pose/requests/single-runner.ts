/*
 * Checks a draft, sends it as one request and hands the accepted task to `onTask` as queued. A
 * draft with a problem is refused before anything is sent, and a missing receipt ends the run
 * before the callback. One query follows, so for an accepted request `onTask` runs once or twice.
 */
import type { PoseCapabilities } from '../../core/api/pose/requests.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { interruptedText } from './interrupted-run.ts';
import { type PoseRequestInput, poseDraftProblem } from './request-body.ts';
import { type SendingParts, sendPoseRequest } from './send-request.ts';

interface SingleParts extends SendingParts {
  onTask(task: PoseTaskView): void;
}

/** One picture, shown as soon as the service has taken the request. */
export async function runPoseSingle(
  parts: SingleParts,
  input: PoseRequestInput,
  capabilities: PoseCapabilities,
): Promise<void> {
  const { api, onTask } = parts;
  const problem = poseDraftProblem(input, capabilities);
  refuseUnless(!problem, problem);
  const receipt = await sendPoseRequest(parts, input, capabilities);
  refuseUnless(receipt !== undefined, interruptedText());
  const { mainTaskId, chargedPoints = '', queryRoute } = receipt;
  const points = { chargedPoints, refundedPoints: '' };
  // Built from the receipt alone: the single subtask takes the main task's id, and `queryRoute` is
  // left out when there is none.
  onTask({
    mainTaskId,
    mode: input.mode,
    status: 'queued',
    estimatedGenerationPoints: '',
    ...points,
    subTasks: [{ subTaskId: mainTaskId, status: 'queued', ...points }],
    ...(queryRoute && { queryRoute }),
  });
  // It is paid for: without an answer the page asks again, and nothing has failed.
  const task = await api.queryPoseTask(mainTaskId, queryRoute).catch(() => null);
  if (task) onTask(task);
}
