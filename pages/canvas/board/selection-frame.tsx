import { useSelectedNodes } from '../workspace/open-canvas.tsx';
import s from './board.module.css';
import { Port } from './board-node.tsx';
import { boundsOf, boxOf } from './boxes.ts';

/** Around several selected cards. Its port begins a line at the first of them. */
export function SelectionFrame() {
  const nodes = useSelectedNodes();
  const box = boundsOf(nodes.map(boxOf));
  if (!box) return null;
  const { x, y, width, height } = box;
  return (
    <div className={s.selection} style={{ width, height, transform: `translate(${x}px, ${y}px)` }}>
      <span data-link-selection title={`从这 ${nodes.length} 个节点连线`}>
        <Port side="right" />
      </span>
    </div>
  );
}
