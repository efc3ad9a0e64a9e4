import { isUnsent, type PendingImageRequest } from '../core/tasks/image-requests/pending-request.ts';
import { Button, Message } from '../ui/index.ts';

type PendingRequestsProps = {
  /** All of the page, also those of other forms. */
  requests: readonly Pick<PendingImageRequest, 'taskId' | 'generationSubmissionState'>[];
  /** Follows the count. */
  note?: string;
  onCancel: () => void;
};

/** The paid requests that are under way. As long as one of them was never sent, those can be given up. */
export function PendingRequests({ requests, note = '', onCancel }: PendingRequestsProps) {
  if (requests.length === 0) return null;
  const cancel = requests.some(isUnsent) && (
    <Button kind="quiet" size="xs" danger onClick={onCancel}>
      取消未提交请求
    </Button>
  );
  return (
    <Message bare busy={!requests.every(isUnsent)} action={cancel}>
      {`${requests.length} 个任务处理中${note}`}
    </Message>
  );
}
