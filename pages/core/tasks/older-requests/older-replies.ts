import { firstRecordText, pointFromResponse, standardDataRecord } from '../../base/reply-readers.ts';
import { taskStatusFromResponse } from '../../base/task-replies.ts';

/** What the service said to a request of the older road when it took it. */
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
