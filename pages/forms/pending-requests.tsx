import type { ReactNode } from 'react';
import { gpt25FixedPoints } from '../core/contracts/generation-v2/quote.ts';
import { isUnsent, type PendingImageRequest } from '../core/tasks/image-requests/pending-request.ts';
import { formatExactPoints } from '../core/tasks/points.ts';
import { isUnsaved } from '../core/tasks/store/task-records.ts';
import { Button, classes, Message, Points } from '../ui/index.ts';
import { OwnThingsLine, type OwnThingsLineProps } from './own-things-line.tsx';
import s from './pending-requests.module.css';

type PendingRequestsProps = {
  /** All of the page, also those of other forms. */
  requests: readonly Pick<PendingImageRequest, 'taskId' | 'generationSubmissionState' | 'status'>[];
  /** The page is at work with them: what hasn't left yet is about to. */
  busy: boolean;
  /** In place of the usual words for those that are under way. */
  underWay?: (count: number) => string;
  /** What else can be done about them. */
  actions?: ReactNode;
  /** Unsent pictures that the main button leaves: their form no longer shows. */
  ofOtherForms?: { count: number; own: OwnThingsLineProps; onSend: () => void };
  onCancel: () => void;
};

/**
 * The paid requests that are under way, and those that were never sent: nothing goes on with them before the seller does
 * something, and he can give them up.
 */
export function PendingRequests({
  requests,
  busy,
  underWay = (count) => `${count} 个任务处理中`,
  actions,
  ofOtherForms,
  onCancel,
}: PendingRequestsProps) {
  const left = busy ? [] : requests.filter(isUnsent);
  const others = requests.filter((request) => !left.includes(request));
  const cancel = requests.some(isUnsent) && (
    <Button kind="quiet" paid size="xs" danger onClick={onCancel}>
      取消未提交请求
    </Button>
  );
  const goOn = left.length > 0 && ofOtherForms && ofOtherForms.count > 0 && (
    <Button paid size="xs" onClick={ofOtherForms.onSend}>
      {`继续生成上次的 ${ofOtherForms.count} 张 `}
      <Points>{formatExactPoints(gpt25FixedPoints(ofOtherForms.count))}</Points>
    </Button>
  );
  return (
    <>
      <Message
        bare
        className={s.count}
        busy={!others.every(isUnsaved)}
        action={
          <>
            {actions}
            {busy && cancel}
          </>
        }
      >
        {others.length > 0 && underWay(others.length)}
      </Message>
      <Message
        bare
        className={classes(s.count, goOn ? s.sendable : '')}
        action={
          <>
            {others.length === 0 && actions}
            {goOn}
            {cancel}
          </>
        }
      >
        {left.length > 0 && `${left.length} 个任务未提交、未扣点`}
      </Message>
      {goOn && <OwnThingsLine {...ofOtherForms.own} />}
    </>
  );
}
