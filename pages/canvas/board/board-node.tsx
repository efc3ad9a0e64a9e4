import { Plus } from 'lucide-react';
import { memo, useLayoutEffect, useRef } from 'react';
import { Icon, onEnter } from '../../ui/index.ts';
import { CanvasNodeCard } from '../cards/canvas-node-card.tsx';
import type { CanvasNode } from '../document/canvas-records.ts';
import { useCanvas, useFollowNode, useNodeContent } from '../workspace/open-canvas.tsx';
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

/** A card where it stands on the board, and the ports on its sides. Moving it renders nothing: hundreds move at once. */
export const BoardNode = memo(function BoardNode(props: BoardNodeProps) {
  const { id, isSelected, isCaught, isLinkTarget, uploadingNodeId, onMediaSize } = props;
  const canvas = useCanvas();
  const { document } = canvas;
  const follow = useFollowNode();
  const node = useNodeContent(id);
  const frame = useRef<HTMLElement>(null);

  useLayoutEffect(() => {
    const place = () => {
      const now = document.getState().nodeById.get(id);
      if (now && frame.current) placeFrame(frame.current, now);
    };
    place();
    return follow(id, place);
  }, [document, follow, id]);

  if (!node) return null;
  const select = onEnter(() => canvas.pressNode(id, false));
  return (
    <article
      ref={frame}
      className={s.node}
      aria-label={node.title}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard selects it
      tabIndex={0}
      onKeyDown={(event) => event.target === event.currentTarget && select(event)}
      data-canvas-node-shell-id={id}
      data-canvas-node-kind={node.type}
      data-selected={isSelected || undefined}
      data-caught={isCaught || undefined}
      data-canvas-link-target={isLinkTarget ? 'valid' : undefined}
      data-failed={node.status === 'failed' || undefined}
    >
      <CanvasNodeCard node={node} isSelected={isSelected} uploadingNodeId={uploadingNodeId} onMediaSize={onMediaSize} />
      <Port side="left" />
      <Port side="right" />
    </article>
  );
});

function placeFrame({ style }: HTMLElement, { position, size }: CanvasNode): void {
  style.transform = `translate(${position.x}px, ${position.y}px)`;
  style.width = `${size.width}px`;
  style.height = `${size.height}px`;
}

/** A dot at rest. With the pointer on the card it becomes a plus that a line can be pulled out of. */
export function Port({ side }: { side: 'left' | 'right' }) {
  return (
    <i className={s.port} data-port={side} aria-hidden="true">
      <Icon of={Plus} size={12} />
    </i>
  );
}
