import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { repeatRefusal, waitedFor } from '../../core/tasks/repeated-order.ts';
import { isTaskRunning } from '../../core/tasks/store/task-records.ts';

/** What becomes of a press for an order that was placed before. */
type Repetition =
  /** The service has refused the very same request: it goes out again under its own id. */
  | { kind: 'again'; clientRequestId: string }
  /** It is under way, or may be: a second one would be paid for too. */
  | { kind: 'running'; id: string; message: string }
  /** Never placed, or come to its end. */
  | { kind: 'new' };

interface MotionOrder {
  /** What the film is made of. */
  film: string;
  /** The request without its id. */
  signature: string;
}

export function repetitionOf(
  tasks: readonly StoredGenerationTask[],
  { film, signature }: MotionOrder,
  now = Date.now(),
): Repetition {
  // Records of earlier versions don't say what their film is made of.
  const placed = tasks.filter(({ details }) =>
    details?.film ? details.film === film : details?.signature === signature,
  );
  const earlier = placed.find(isTaskRunning) ?? placed[0];
  if (!earlier) return { kind: 'new' };
  const { id, taskId, generationSubmissionState: state } = earlier;
  if (isTaskRunning(earlier)) {
    const isOpen = !taskId && state === 'unknown';
    const message = isOpen
      ? repeatRefusal('上次提交的结果正在核对，不会重复扣点，请稍候', waitedFor(earlier, now))
      : `${publicTaskCode(taskId ?? '') || '同样的任务'}正在生成，完成后会自动保存`;
    return { kind: 'running', id, message };
  }
  const isSame = earlier.details?.signature === signature;
  return isSame && isAt(earlier, 'failed') && !taskId ? { kind: 'again', clientRequestId: id } : { kind: 'new' };
}
