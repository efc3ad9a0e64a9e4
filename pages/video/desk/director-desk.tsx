import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, Dialog, Message, useConfirm } from '../../ui/index.ts';
import type { DirectorRequest } from '../director-request.ts';
import s from './desk.module.css';
import { DeskFields, WriteScripts } from './desk-fields.tsx';
import { ScriptCards } from './script-cards.tsx';
import { useDirectorDesk } from './use-director-desk.ts';

type DirectorDeskProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> &
  DirectorRequest &
  Pick<Parameters<typeof useDirectorDesk>[0], 'onTaskSettled' | 'onApply'> & {
    open: boolean;
    onClose: () => void;
  };

/** The desk above another page, which gets the chosen script. It closes itself afterwards. */
export function DirectorDesk({ open, ...props }: DirectorDeskProps) {
  return open && <OpenDesk {...props} />;
}

function OpenDesk({
  apiClient,
  session,
  businessMode,
  onTaskSettled,
  onApply,
  onClose,
  ...request
}: Omit<DirectorDeskProps, 'open'>) {
  const desk = useDirectorDesk({ apiClient, session, businessMode, request, onTaskSettled, onApply });
  const confirm = useConfirm();

  /** The scripts are paid for, and nothing else holds them. */
  async function close() {
    const { isWriting, scripts } = desk;
    const words = isWriting
      ? { title: '脚本还在生成', body: '现在关闭，正在生成的脚本不会保留，仍可能扣点。', cancel: '继续等待' }
      : { title: '脚本还没有应用', body: '现在关闭，写好的脚本不会保留，重新生成会重新扣点。', cancel: '继续选择' };
    const isLost = isWriting || scripts.length > 0;
    if (!isLost || (await confirm({ ...words, action: '仍然关闭', danger: true }))) onClose();
  }

  return (
    <Dialog
      title="Ombrix编导台"
      note="写好脚本，选择一个应用。"
      size="full"
      onClose={close}
      actions={
        <>
          <Message bare tone="danger">
            {desk.refusal}
          </Message>
          <Button onClick={close}>取消</Button>
          <Button kind="primary" disabled={desk.isWriting} onClick={() => desk.apply() && onClose()}>
            应用脚本
          </Button>
        </>
      }
    >
      <div className={s.desk}>
        <ScriptCards {...desk} />
        <div className={s.side}>
          <DeskFields {...desk} />
          <WriteScripts {...desk} />
        </div>
      </div>
    </Dialog>
  );
}
