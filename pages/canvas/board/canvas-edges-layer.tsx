/*
 * Draws the lines between cards, and the curves of a link that is being pulled. React decides
 * which lines exist and how they are marked, while their shape is written straight into the paths
 * by an effect that follows both cards. Only a selected or flowing line also has marks, and these
 * do render as its cards move. Lines and marks take their curve from the same function, so they
 * stay on top of each other.
 */
import { memo, useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { CanvasEdge, CanvasNode } from '../document/canvas-records.ts';
import { useCanvas, useDocument, useFollowNode, useNode, useNodePart, useScreen } from '../workspace/open-canvas.tsx';
import { boxOf } from './boxes.ts';
import { CanvasEdgeFlow } from './canvas-edge-flow.tsx';
import { edgeEndpoints, edgePath } from './edge-geometry.ts';
import s from './edges.module.css';

/** The lines between cards, under them. */
export function CanvasEdgesLayer() {
  const edges = useDocument((state) => state.edges);
  const selectedId = useScreen(({ selectedEdgeId }) => selectedEdgeId);
  // The selected card is kept in the document's state, the selected line in the screen's.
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

/** Drawn only while both of its cards are there. Moving them renders nothing: tidying moves hundreds of lines at once. */
const CanvasEdgeItem = memo(function CanvasEdgeItem({ edge, isSelected, isOfCard }: CanvasEdgeItemProps) {
  const canvas = useCanvas();
  const follow = useFollowNode();
  const { id, source_node_id: sourceId, target_node_id: targetId } = edge;
  // A boolean stays the same while the card moves, so only its coming or going matters here.
  const hasSource = useNodePart(sourceId, Boolean);
  const hasTarget = useNodePart(targetId, Boolean);
  const isDrawn = hasSource && hasTarget;
  const isSourceAtWork = useNodePart(sourceId, isAtWork);
  // Lights need both: a derived edge and a source that is at work.
  const isFlowing = edge.edge_type === 'derived' && isSourceAtWork;
  // Both paths carry the same curve; this one takes the clicks.
  const hit = useRef<SVGPathElement>(null);
  const line = useRef<SVGPathElement>(null);

  useLayoutEffect(() => {
    // Without both cards the component renders nothing and the refs are empty. `isDrawn` is among
    // the dependencies, so the effect runs again once the paths exist.
    if (!isDrawn) return undefined;
    let shown = '';
    const draw = () => {
      // Read anew on each call: moves don't render, so cards captured from a render would be out
      // of date.
      const { nodeById } = canvas.document.getState();
      const [source, target] = [nodeById.get(sourceId), nodeById.get(targetId)];
      // A card can be gone from the document before this line has unmounted. The last curve then
      // stays until it does.
      if (!source || !target) return;
      const { path } = curveBetween(source, target);
      // When both cards have moved, both call.
      if (path === shown) return;
      shown = path;
      hit.current?.setAttribute('d', path);
      line.current?.setAttribute('d', path);
    };
    // The paths are rendered without a `d`, so they get their first curve here, before the browser
    // paints.
    draw();
    // Following both ends matters, as either card can move alone. Each call returns its own stop,
    // and the cleanup has to run both.
    const stops = [sourceId, targetId].map((end) => follow(end, draw));
    return () => {
      for (const stop of stops) stop();
    };
  }, [canvas, follow, sourceId, targetId, isDrawn]);

  if (!isDrawn) return null;
  const remove = () => void canvas.removeEdge(id);
  return (
    <g
      data-edge-id={id}
      data-canvas-edge-path-id={id}
      data-edge-type={edge.edge_type}
      data-lit={isSelected || isOfCard || undefined}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard removes a selected line */}
      <path ref={hit} className={s.hit} onClick={() => canvas.selectEdge(id)} onDoubleClick={remove} />
      <path ref={line} className={s.line} />
      {(isSelected || isFlowing) && (
        <EdgeMarks edge={edge} isSelected={isSelected} isFlowing={isFlowing} onRemove={remove} />
      )}
    </g>
  );
});

interface EdgeMarksProps {
  edge: CanvasEdge;
  isSelected: boolean;
  isFlowing: boolean;
  onRemove: () => void;
}

/** What lies on a line. Few have any. */
function EdgeMarks({ edge, isSelected, isFlowing, onRemove }: EdgeMarksProps) {
  // Unlike the line itself, the marks take the whole card as state. Keeping that in a component of
  // its own spares the lines without marks.
  const source = useNode(edge.source_node_id);
  const target = useNode(edge.target_node_id);
  if (!source || !target) return null;
  const { path, middle } = curveBetween(source, target);
  return (
    <>
      {isSelected && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard removes a selected line
        <g className={s.remove} transform={`${middle} translate(0 -18)`} onClick={onRemove}>
          <circle r="8.5" />
          <path d="M-3 -3 L3 3 M3 -3 L-3 3" />
        </g>
      )}
      {isFlowing && <CanvasEdgeFlow path={path} id={edge.id} />}
      {isSelected && <circle className={s.middle} transform={middle} r="4.5" />}
    </>
  );
}

/**
 * The two bends are equal and opposite, so they cancel out halfway and the curve passes through
 * the plain middle of its ends. From (100, 50) to (300, 150) that is (200, 100).
 */
function curveBetween(source: CanvasNode, target: CanvasNode) {
  const { start, end } = edgeEndpoints(boxOf(source), boxOf(target));
  return { path: edgePath(start, end), middle: `translate(${(start.x + end.x) / 2} ${(start.y + end.y) / 2})` };
}

/**
 * Any one of the three signs is enough, and a card that isn't there counts as idle.
 */
const isAtWork = (node: CanvasNode | undefined) =>
  Boolean(node?.active_run) || node?.status === 'running' || node?.status === 'generating';

/** What is being drawn, above all cards. */
export function LinkPreview() {
  // Each start gets a curve to the same pointer. They can share one `d` because every curve begins
  // with its own `M`.
  const preview = useStore(useCanvas().link, (state) => state.preview);
  if (!preview) return null;
  return (
    <svg className={s.preview} aria-hidden="true">
      <path d={preview.starts.map((start) => edgePath(start, preview.pointer)).join('')} />
    </svg>
  );
}
