import { useStore } from 'zustand';
import { Button, Message } from '../../ui/index.ts';
import s from './canvas-screen.module.css';
import { useCanvas, useDocument, useScreen } from './open-canvas.tsx';

/** The one place where the canvas says what went wrong or was done. */
export function NoticeBar() {
  const canvas = useCanvas();
  const error = useDocument((state) => state.error);
  const conflict = useDocument((state) => state.conflict);
  const documentNotice = useDocument(({ notice }) => notice);
  const groupsError = useStore(canvas.groupList, (state) => state.error);
  const ownNotice = useScreen(({ notice }) => notice);
  const text = error || groupsError || documentNotice || ownNotice;
  if (!text) return null;
  /** What lay under it shows next. */
  function clear(): void {
    if (documentNotice || groupsError || conflict) canvas.clearNotice();
    else canvas.screen.setState({ notice: '' });
  }

  return (
    <Message
      tone={error || conflict ? 'danger' : 'info'}
      className={s.notice}
      action={
        error ? (
          <Button kind="quiet" size="xs" onClick={() => void canvas.reload()}>
            重新加载
          </Button>
        ) : (
          <Button kind="quiet" size="xs" onClick={clear}>
            知道了
          </Button>
        )
      }
    >
      {text}
    </Message>
  );
}
