import { Button, Message } from '../ui/index.ts';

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
