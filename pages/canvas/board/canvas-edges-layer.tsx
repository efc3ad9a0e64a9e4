import { memo } from 'react';
import { useStore } from 'zustand';
import type { CanvasEdge } from '../document/canvas-records.ts';
import { useCanvas, useDocument, useNode, useScreen } from '../workspace/open-canvas.tsx';
import { boxOf } from './boxes.ts';
import { CanvasEdgeFlow } from './canvas-edge-flow.tsx';
import { edgeEndpoints, edgePath } from './edge-geometry.ts';
import s from './edges.module.css';

/** The lines between cards, under them. */
export function CanvasEdgesLayer() {
  const edges = useDocument((state) => state.edges);
  const selectedId = useScreen(({ selectedEdgeId }) => selectedEdgeId);
  const cardId = useDocument((state) => state.selectedId);
  return (
    <svg className={s.edges} aria-hidden="true">
      {edges.map((edge) => (
        <CanvasEdgeItem
          key={edge.id}
          edge={edge}
          isSelected={edge.id === selectedId}
          isOfCard={edge.source_node_id === cardId || edge.target_node_id === cardId}
        />
      ))}
    </svg>
  );
}

interface CanvasEdgeItemProps {
  edge: CanvasEdge;
  isSelected: boolean;
  /** It leads to or from the selected card. */
  isOfCard: boolean;
}

/** Drawn only while both of its cards are there. */
const CanvasEdgeItem = memo(function CanvasEdgeItem({ edge, isSelected, isOfCard }: CanvasEdgeItemProps) {
  const canvas = useCanvas();
  const source = useNode(edge.source_node_id);
  const target = useNode(edge.target_node_id);
  if (!source || !target) return null;
  const { start, end } = edgeEndpoints(boxOf(source), boxOf(target));
  const path = edgePath(start, end);
  const middle = `translate(${(start.x + end.x) / 2} ${(start.y + end.y) / 2})`;
  const isAtWork = Boolean(source.active_run) || source.status === 'running' || source.status === 'generating';
  const remove = () => void canvas.removeEdge(edge.id);
  return (
    <g
      data-edge-id={edge.id}
      data-canvas-edge-path-id={edge.id}
      data-edge-type={edge.edge_type}
      data-lit={isSelected || isOfCard || undefined}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard removes a selected line */}
      <path className={s.hit} d={path} onClick={() => canvas.selectEdge(edge.id)} onDoubleClick={remove} />
      <path className={s.line} d={path} />
      {isSelected && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard removes a selected line
        <g className={s.remove} transform={`${middle} translate(0 -18)`} onClick={remove}>
          <circle r="8.5" />
          <path d="M-3 -3 L3 3 M3 -3 L-3 3" />
        </g>
      )}
      {edge.edge_type === 'derived' && isAtWork && <CanvasEdgeFlow path={path} id={edge.id} />}
      {isSelected && <circle className={s.middle} transform={middle} r="4.5" />}
    </g>
  );
});

/** The line that is being drawn, above all cards. */
export function LinkPreview() {
  const preview = useStore(useCanvas().link, (state) => state.preview);
  if (!preview) return null;
  return (
    <svg className={s.preview} aria-hidden="true">
      <path d={edgePath(preview.start, preview.pointer)} />
    </svg>
  );
}
