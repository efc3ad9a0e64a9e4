/*
 * Shows the desk as a dialog above another page. The state is in the hook: its result goes whole
 * to the script cards and to the fields, and also decides the refusal text and the question asked
 * before closing. Applying closes the dialog only if the hook says that a script was handed over.
 */
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, CloseButton, Dialog, Message } from '../../ui/index.ts';
import type { DirectorRequest } from '../director-request.ts';
import s from './desk.module.css';
import { DeskFields, WriteScripts } from './desk-fields.tsx';
import { ScriptCards } from './script-cards.tsx';
import { type DirectorDeskWork, useDirectorDesk } from './use-director-desk.ts';

type DirectorDeskProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> &
  DirectorRequest &
  Pick<Parameters<typeof useDirectorDesk>[0], 'onTaskSettled' | 'onApply'> & {
    open: boolean;
    onClose: () => void;
  };

/** The desk above another page, which gets the chosen script. It closes itself afterwards. */
export function DirectorDesk({ open, ...props }: DirectorDeskProps) {
  // Closed means unmounted, so the form and the scripts go with it, and the next opening starts
  // again from its request.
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
  return (
    <Dialog
      title="Ombrix编导台"
      note="写好脚本，选择一个应用。"
      unsaved={unsavedWork(desk)}
      size="full"
      onClose={onClose}
      actions={
        <>
          <Message bare tone="danger">
            {desk.refusal}
          </Message>
          <CloseButton>取消</CloseButton>
          <Button kind="primary" disabled={desk.isWriting} onClick={() => desk.apply() && onClose()}>
            应用脚本
          </Button>
        </>
      }
    >
      <div className={s.desk}>
        <div>
          <ScriptCards {...desk} />
        </div>
        <div className={s.side}>
          <DeskFields {...desk} />
          <div className={s.write}>
            <WriteScripts {...desk} />
          </div>
        </div>
      </div>
    </Dialog>
  );
}

/** The scripts are paid for, and nothing else holds them. */
function unsavedWork({ isWriting, written, isFilled }: DirectorDeskWork) {
  // The order counts: while a second press is being written, earlier scripts are there too, and
  // the wait is what must be named.
  if (isWriting) {
    return { title: '脚本还在生成', body: '现在关闭，正在生成的脚本不会保留，仍可能扣点。', stay: '继续等待' };
  }
  if (written.length > 0) {
    return { title: '脚本还没有应用', body: '现在关闭，写好的脚本不会保留，重新生成会重新扣点。', stay: '继续选择' };
  }
  // With nothing added since the opening this is false, and the dialog closes without a question.
  return isFilled && { title: '脚本还没有生成', body: '现在关闭，填写的内容不会保留。', stay: '继续填写' };
}
