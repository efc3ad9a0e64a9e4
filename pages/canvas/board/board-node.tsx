import { Plus } from 'lucide-react';
import { memo } from 'react';
import { Icon } from '../../ui/index.ts';
import { NodeCard } from '../cards/node-card.tsx';
import type { CanvasNode } from '../document/canvas-records.ts';
import { useNode } from '../workspace/open-canvas.tsx';
import s from './board.module.css';

interface BoardNodeProps {
  id: string;
  isSelected: boolean;
  /** One of several selected cards. */
  isCaught: boolean;
  /** A line that is being drawn would reach it next. */
  isLinkTarget: boolean;
  uploadingNodeId: string;
  onMediaSize: (node: CanvasNode, width: number, height: number) => void;
}

/** The place of a card on the board, and the ports on its sides. */
export const BoardNode = memo(function BoardNode(props: BoardNodeProps) {
  const { id, isSelected, isCaught, isLinkTarget, uploadingNodeId, onMediaSize } = props;
  const node = useNode(id);
  if (!node) return null;
  const { position, size } = node;
  return (
    <article
      className={s.node}
      aria-label={node.title}
      data-canvas-node-shell-id={id}
      data-canvas-node-kind={node.type}
      data-selected={isSelected || undefined}
      data-caught={isCaught || undefined}
      data-canvas-link-target={isLinkTarget ? 'valid' : undefined}
      data-failed={node.status === 'failed' || undefined}
      style={{ width: size.width, height: size.height, transform: `translate(${position.x}px, ${position.y}px)` }}
    >
      <NodeCard node={node} isSelected={isSelected} uploadingNodeId={uploadingNodeId} onMediaSize={onMediaSize} />
      <Port side="left" />
      <Port side="right" />
    </article>
  );
});

/** A dot at rest. With the pointer on the card it becomes a plus that a line can be pulled out of. */
export function Port({ side }: { side: 'left' | 'right' }) {
  return (
    <i className={s.port} data-port={side} aria-hidden="true">
      <Icon of={Plus} size={12} />
    </i>
  );
}
