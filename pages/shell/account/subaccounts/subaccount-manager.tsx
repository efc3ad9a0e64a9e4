/*
 * Puts the list, the create form and the removal dialog on one shared state from useSubaccounts. A
 * change made in one of them therefore reloads the list for all, and they share one message. The
 * only state kept here is the record about to be removed: the list sets it, which opens the
 * dialog, and closing the dialog clears it.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { WorkspacePageProps } from '../../../forms/workspace-page.ts';
import { Button, ConfirmDialog, Panel } from '../../../ui/index.ts';
import { OutcomeMessage } from '../../outcome.tsx';
import { CreateSubaccountForm } from './create-subaccount-form.tsx';
import { SubaccountList } from './subaccount-list.tsx';
import { type SubaccountRecord, subaccountIdOf, subaccountName } from './subaccount-texts.ts';
import { type Subaccounts, useSubaccounts } from './use-subaccounts.ts';

type SubaccountManagerProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'active'>;

export function SubaccountManager(props: SubaccountManagerProps) {
  const subaccounts = useSubaccounts(props);
  const { loading, mayManage, refresh, clearMessage } = subaccounts;
  // The dialog exists only while this is set, so its own busy state starts anew for the next
  // record.
  const [leaving, setLeaving] = useState<SubaccountRecord>();
  return (
    <Panel
      title="子账号管理"
      note="主账号可创建子账号，并设置使用权限和点数额度。"
      actions={
        <Button
          kind="quiet"
          size="s"
          icon={RefreshCw}
          disabled={!mayManage}
          busy={loading && '刷新中'}
          onClick={refresh}
        >
          刷新
        </Button>
      }
    >
      <SubaccountList
        {...subaccounts}
        onRemove={(record) => {
          // The dialog shows the shared message, so an outcome left from an earlier change has to
          // go before it opens.
          clearMessage();
          setLeaving(record);
        }}
      />
      <CreateSubaccountForm {...subaccounts} />
      {leaving && <RemoveDialog {...subaccounts} record={leaving} onClose={() => setLeaving(undefined)} />}
    </Panel>
  );
}

type RemoveDialogProps = Pick<Subaccounts, 'message' | 'remove' | 'refuse'> & {
  record: SubaccountRecord;
  onClose: () => void;
};

function RemoveDialog({ record, message, remove, refuse, onClose }: RemoveDialogProps) {
  const [deleting, setDeleting] = useState(false);

  async function confirm() {
    // The dialog closes here although nothing was removed. The refusal can still be read, since
    // the create form shows the same message.
    if (!subaccountIdOf(record)) {
      refuse('暂无法删除该子账号，请刷新后重试');
      return onClose();
    }
    setDeleting(true);
    const isGone = await remove(record);
    setDeleting(false);
    // After a failure the dialog stays open with the reason in it, and the removal can be tried
    // again.
    if (isGone) onClose();
  }

  return (
    <ConfirmDialog
      title="确定要删除这个子账号吗？"
      action="确认删除"
      danger
      busy={deleting && '删除中'}
      onConfirm={confirm}
      onClose={onClose}
    >
      <p>删除后该子账号将不能登录和提交生成任务，但历史任务和扣点记录会保留。</p>
      <b>{subaccountName(record)}</b>
      <OutcomeMessage outcome={message} />
    </ConfirmDialog>
  );
}
