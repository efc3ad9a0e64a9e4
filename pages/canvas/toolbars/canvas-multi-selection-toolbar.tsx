/*
 * Draws the bar over several selected cards and runs what is pressed: grouping, arranging,
 * deleting or saving to the library. The buttons share one runner from useOneAction, so a pending
 * action turns them all off and a failure is shown in the bar itself. Busy states in the canvas
 * stores also turn buttons off, which covers work that was started elsewhere.
 */
import { useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Button, Message } from '../../ui/index.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import { FloatAt } from '../workspace/float.tsx';
import { useCanvas, useSelectedNodes } from '../workspace/open-canvas.tsx';
import { aboveFrame } from '../workspace/placings.ts';
import s from './toolbars.module.css';

/** Over the frame of several selected cards. */
export function CanvasMultiSelectionToolbar() {
  const canvas = useCanvas();
  const nodes = useSelectedNodes();
  const isGrouping = useStore(canvas.groupList, ({ busy }) => busy);
  const { savingMedia, arranging } = useStore(canvas.flights);
  const { isRunning, error, run } = useOneAction();
  // This has to stay below the hooks, because React needs the same hooks in the same order at each
  // render.
  if (nodes.length === 0) return null;
  const isOff = isGrouping || arranging || isRunning;
  return (
    <FloatAt
      className={s.bar}
      nodeIds={nodes.map(({ id }) => id)}
      placing={aboveFrame}
      role="toolbar"
      aria-label="多选操作"
    >
      <span className={s.count}>{nodes.length} 个节点</span>
      <Button kind="quiet" size="s" disabled={isOff} onClick={() => run(() => canvas.createGroup(nodes))}>
        设为分组
      </Button>
      <Button
        kind="quiet"
        size="s"
        disabled={isOff}
        onClick={() => run(() => canvas.arrangeNodes(new Set(nodes.map(({ id }) => id))))}
      >
        整理布局
      </Button>
      <Button kind="quiet" size="s" danger disabled={isOff} onClick={() => run(canvas.deleteMultiSelection)}>
        删除
      </Button>
      <hr />
      <Button
        kind="quiet"
        size="s"
        disabled={isOff || savingMedia !== null}
        onClick={() => run(() => canvas.saveNodeMedia(nodes, 'library'))}
      >
        保存到资产库
      </Button>
      <Message tone="danger" className={s.error}>
        {error}
      </Message>
    </FloatAt>
  );
}

/** Runs one action at a time and keeps the reason when it fails. */
function useOneAction() {
  const [isRunning, setRunning] = useState(false);
  const [error, setError] = useState('');
  // A ref changes at once, while isRunning is seen only after the next render. Without it, two
  // quick clicks could both start an action.
  const lock = useRef(false);

  async function act(action: () => Promise<unknown>): Promise<void> {
    if (lock.current) return;
    lock.current = true;
    setRunning(true);
    setError('');
    try {
      await action();
    } catch (failure) {
      // The failure ends here as text. It must not be thrown on, since run drops the promise and
      // nobody would catch it, and the lock below would stay closed.
      setError(canvasErrorText(failure, '操作失败，请重试'));
    }
    lock.current = false;
    setRunning(false);
  }
  return { isRunning, error, run: (action: () => Promise<unknown>) => void act(action) };
}
