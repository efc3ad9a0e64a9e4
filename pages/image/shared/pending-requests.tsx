import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { Button, Message } from '../../ui/index.ts';

type Request = Pick<PendingImageRequest, 'taskId' | 'generationSubmissionState'>;

/** Never sent: it can be given up without a trace. */
export const isUnsent = ({ taskId, generationSubmissionState: state }: Request) => !taskId && state !== 'unknown';

type PendingRequestsProps = {
  count: number;
  /** Follows the count. */
  note?: string;
  /** Absent while nothing can be given up. */
  onCancel?: (() => void) | undefined;
};

/** The paid requests that are under way. */
export function PendingRequests({ count, note = '', onCancel }: PendingRequestsProps) {
  if (count === 0) return null;
  const cancel = onCancel && (
    <Button kind="quiet" size="xs" danger onClick={onCancel}>
      取消未提交请求
    </Button>
  );
  return (
    <Message bare busy={!onCancel} action={cancel}>
      {`${count} 个任务处理中${note}`}
    </Message>
  );
}
