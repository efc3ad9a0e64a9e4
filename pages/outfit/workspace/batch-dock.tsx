import type { ReactNode } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { Button, WorkMessage } from '../../ui/index.ts';
import type { PendingOfBoth } from './view-values.ts';

type BatchDockProps = {
  pending: PendingOfBoth;
  pendingText: string;
  pendingActions?: ReactNode;
  onCancel: () => void;
  folder: string;
  /** An answer about the folder that comes after this has changed is dropped. */
  owner: unknown;
  onFolder: (folder: string) => void;
  message: string;
  hasFailed: boolean;
  /** What the main button says while it works. */
  busy: string | false;
  disabled: boolean;
  onSubmit: () => void;
  /** The words of the main button. */
  children: ReactNode;
  note: string;
};

/** What stands below the fields and always shows. */
export function BatchDock(props: BatchDockProps) {
  const { pending, pendingText, pendingActions, onCancel, folder, owner, onFolder } = props;
  const { message, hasFailed, busy, disabled, onSubmit, children, note } = props;
  // Left by a batch that was cut off: nothing goes on with them, though their cards wait.
  const left = busy ? 0 : pending.filter(isUnsent).length;
  const hint = left > 0 ? `${left} 个任务未提交、未扣点，取消后可重新生成` : note;
  return (
    <>
      <PendingRequests requests={pending} text={pendingText} actions={pendingActions} onCancel={onCancel} />
      <OutputFolderRow
        folder={folder}
        missing="请选择结果保存目录"
        chooseLabel="选择目录"
        action="选择目录"
        owner={owner}
        disabled={busy !== false}
        onChoose={onFolder}
      />
      {message && <WorkMessage message={publicText(message)} hasFailed={hasFailed} />}
      <Button kind="spend" size="l" wide busy={busy} disabled={disabled} onClick={onSubmit}>
        {children}
      </Button>
      {hint && <p className="hint">{hint}</p>}
    </>
  );
}
