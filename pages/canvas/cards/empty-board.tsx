/*
 * Shows a button on a loaded canvas without cards; a double click on it opens the insert menu
 * through the shared screen state.
 */
import { Plus } from 'lucide-react';
import { Icon } from '../../ui/index.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';
import s from './empty-board.module.css';

export function EmptyBoard() {
  const canvas = useCanvas();
  // Both flags are checked so that the hint doesn't appear before the cards have arrived.
  const isEmpty = useDocument(({ loading, error, nodes }) => !loading && !error && nodes.length === 0);
  if (!isEmpty) return null;
  return (
    <div className={s.stage}>
      <button type="button" className={s.pill} onDoubleClick={() => canvas.screen.setState({ insertMenuOpen: true })}>
        <span className={s.mark}>
          <Icon of={Plus} />
        </span>
        双击画布添加新卡片
      </button>
    </div>
  );
}
