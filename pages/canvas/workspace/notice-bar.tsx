import { useStore } from 'zustand';
import { Button, Message } from '../../ui/index.ts';
import s from './canvas-screen.module.css';
import { useCanvas, useDocument } from './open-canvas.tsx';

/** The one place where the canvas says what went wrong or was done. That it can't be read comes first. */
export function NoticeBar() {
  const canvas = useCanvas();
  const error = useDocument((state) => state.error);
  const newest = useStore(canvas.notices, ([first]) => first);
  if (error) {
    return (
      <Message
        tone="danger"
        className={s.notice}
        action={
          <Button kind="quiet" size="xs" onClick={() => void canvas.reload()}>
            重新加载
          </Button>
        }
      >
        {error}
      </Message>
    );
  }
  if (!newest) return null;
  return (
    <Message
      tone={newest.hasFailed ? 'danger' : 'info'}
      className={s.notice}
      action={
        <Button kind="quiet" size="xs" onClick={() => canvas.clearNotice(newest.from)}>
          知道了
        </Button>
      }
    >
      {newest.text}
    </Message>
  );
}
