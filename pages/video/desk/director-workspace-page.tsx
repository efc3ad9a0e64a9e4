/*
 * Shows the desk as a page of its own. The hook holds the state, and its whole result goes to the
 * fields, the writing button and the script cards. The button that applies stays disabled until a
 * script is chosen and while others are written; a refusal, such as for a script without settings,
 * appears below the heading.
 */
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, ButtonRow, Message, SectionHead, WorkPage } from '../../ui/index.ts';
import { type DirectorRequest, defaultDirectorRequest } from '../director-request.ts';
import s from './desk.module.css';
import { DeskFields, WriteScripts } from './desk-fields.tsx';
import { ScriptCards } from './script-cards.tsx';
import { useDirectorDesk } from './use-director-desk.ts';

type DirectorWorkspacePageProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> &
  Pick<Parameters<typeof useDirectorDesk>[0], 'onTaskSettled' | 'onApply'> & {
    /** What another page wants a script for. */
    request?: DirectorRequest;
    /**
     * Applying does not call this: where to go then is left to `onApply`.
     */
    onReturn: () => void;
  };

/** Writes scripts for short films. The chosen one goes to the video page. */
export function DirectorWorkspacePage(props: DirectorWorkspacePageProps) {
  const { request = defaultDirectorRequest, onReturn, ...inputs } = props;
  // The hook opens its form from the request at the first render only; a later request does not
  // change it.
  const desk = useDirectorDesk({ ...inputs, request });
  return (
    <WorkPage
      title="Ombrix编导台"
      note="写好脚本，交给视频生成。"
      fields={<DeskFields {...desk} />}
      dock={<WriteScripts {...desk} />}
    >
      <div className={s.head}>
        <SectionHead
          title="脚本"
          note={desk.written.length > 0 && '选择一个'}
          end={
            <ButtonRow>
              <Button size="s" onClick={onReturn}>
                返回视频生成
              </Button>
              <Button size="s" kind="primary" disabled={!desk.chosenId || desk.isWriting} onClick={desk.apply}>
                应用到视频生成
              </Button>
            </ButtonRow>
          }
        />
        {desk.refusal && <Message tone="danger">{desk.refusal}</Message>}
      </div>
      <ScriptCards {...desk} />
    </WorkPage>
  );
}
