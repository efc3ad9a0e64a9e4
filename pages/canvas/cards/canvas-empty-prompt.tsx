/*
 * Invites the user to add a first card once the canvas has loaded. A double click, or the key that
 * onEnter handles, sets a flag in the shared screen state that opens the insert menu.
 */
import { Plus } from 'lucide-react';
import { Icon, onEnter } from '../../ui/index.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import s from './canvas-empty-prompt.module.css';

export function CanvasEmptyPrompt() {
  const canvas = useCanvas();
  // During loading or after an error, an empty list doesn't mean that the canvas has no cards.
  const isEmpty = useDocument(({ loading, error, nodes }) => !loading && !error && nodes.length === 0);
  if (!isEmpty) return null;
  const open = () => canvas.screen.setState({ insertMenuOpen: true });
  return (
    <div className={s.stage}>
      <button type="button" className={s.pill} onDoubleClick={open} onKeyDown={onEnter(open)}>
        <span className={s.mark}>
          <Icon of={Plus} />
        </span>
        双击画布添加新卡片
      </button>
    </div>
  );
}
