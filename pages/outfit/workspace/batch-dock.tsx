import type { ReactNode } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { Button, WorkMessage } from '../../ui/index.ts';
import type { PendingOfBoth } from './view-values.ts';

type BatchDockProps = {
  pending: PendingOfBoth;
  isSending: boolean;
  /** What the page says of those that are under way. */
  underWay: (count: number) => string;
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
  /** How much of what the next press makes the seller has already. */
  line: ReactNode;
  note: string;
};

/** What stands below the fields and always shows. */
export function BatchDock(props: BatchDockProps) {
  const { pending, isSending, underWay, pendingActions, onCancel, folder, owner, onFolder } = props;
  const { message, hasFailed, busy, disabled, onSubmit, children, line, note } = props;
  return (
    <>
      <PendingRequests
        requests={pending}
        busy={isSending}
        underWay={underWay}
        actions={pendingActions}
        onCancel={onCancel}
      />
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
      {line}
      <Button kind="spend" size="l" wide busy={busy} disabled={disabled} onClick={onSubmit}>
        {children}
      </Button>
      {note && <p className="hint">{note}</p>}
    </>
  );
}
