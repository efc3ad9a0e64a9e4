import type { ReactNode } from 'react';
import { isUnsent, type PendingImageRequest } from '../core/tasks/image-requests/pending-request.ts';
import { isUnsaved } from '../core/tasks/store/task-records.ts';
import { Button, Message } from '../ui/index.ts';
import s from './pending-requests.module.css';

type PendingRequestsProps = {
  /** All of the page, also those of other forms. */
  requests: readonly Pick<PendingImageRequest, 'taskId' | 'generationSubmissionState' | 'status'>[];
  /** Follows the count. */
  note?: string;
  /** In place of the usual words for all of them. */
  text?: string;
  /** What else can be done about them. */
  actions?: ReactNode;
  onCancel: () => void;
};

/** The paid requests that are under way. As long as one of them was never sent, those can be given up. */
export function PendingRequests({ requests, note = '', text, actions, onCancel }: PendingRequestsProps) {
  if (requests.length === 0) return null;
  const cancel = requests.some(isUnsent) && (
    <Button kind="quiet" size="xs" danger onClick={onCancel}>
      取消未提交请求
    </Button>
  );
  return (
    <Message
      bare
      className={s.count}
      busy={!requests.every((request) => isUnsent(request) || isUnsaved(request))}
      action={
        <>
          {actions}
          {cancel}
        </>
      }
    >
      {text ?? `${requests.length} 个任务处理中${note}`}
    </Message>
  );
}
