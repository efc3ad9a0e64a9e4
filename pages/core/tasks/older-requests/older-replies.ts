import { isRecord } from '../../base/read-first.ts';
import { firstRecordText, pointFromResponse, standardDataRecord } from '../../base/reply-readers.ts';
import { hasNeverLeft } from '../../base/request-errors.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';

/** What the service said to a request of the older route when it took it. */
export interface SubmittedRequest {
  reply: unknown;
  /** '' while the service has named none. */
  taskId: string;
  status: string;
  estimatedPoints: string;
  chargedPoints: string;
}

export function readSubmission(reply: unknown): SubmittedRequest {
  const idNames = ['task_id', 'taskId', 'id'];
  return {
    reply,
    taskId: firstRecordText(standardDataRecord(reply), idNames) || firstRecordText(reply, idNames),
    status: taskStatusFromResponse(reply),
    ...pointsOfReply(reply),
  };
}

/** '' for what the reply doesn't name. */
export function pointsOfReply(reply: unknown): Pick<SubmittedRequest, 'estimatedPoints' | 'chargedPoints'> {
  return {
    estimatedPoints: pointFromResponse(reply, ['estimated_points', 'estimatedPoints']),
    chargedPoints: pointFromResponse(reply, ['charged_points', 'chargedPoints']),
  };
}

/** Without those that the reply leaves out: what is known of the cost stays. */
export function knownPoints(reply: unknown): Partial<ReturnType<typeof pointsOfReply>> {
  const { estimatedPoints, chargedPoints } = pointsOfReply(reply);
  return { ...(estimatedPoints && { estimatedPoints }), ...(chargedPoints && { chargedPoints }) };
}

/**
 * A reply that was lost on its way says nothing about its request: the service may have taken and charged it. Also when the
 * service broke off at its work, and when a refusal names the task that it refuses. What has never left is refused.
 */
export function isLostReply(error: unknown): boolean {
  if (!isRecord(error) || hasNeverLeft(error)) return false;
  const { status, payload } = error;
  const isUnreadable = status === 200 && isRecord(payload) && payload.code === 'invalid_json';
  const namesTask = [standardDataRecord(payload), payload].some((part) => firstRecordText(part, ['task_id', 'taskId']));
  return isUnreadable || status === 0 || status === 408 || Number(status) >= 500 || namesTask;
}
