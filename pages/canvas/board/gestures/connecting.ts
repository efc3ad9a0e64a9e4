import type { Point } from '../../document/canvas-records.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { boxOf, holds } from '../boxes.ts';
import { nearestPort } from '../edge-geometry.ts';
import { type Gesture, type Pointer, screenToWorld } from './gesture.ts';

const reach = 60;

/**
 * Draws lines from the ports of one card or several. On a card they join it with all of them; on the empty board they ask for
 * a new card.
 */
export function connect(
  canvas: CanvasWorkspace,
  sourceNodeIds: readonly string[],
  starts: readonly Point[],
  pointer: Point,
): Gesture {
  const { document, link, screen } = canvas;
  canvas.dropPendingLink();
  link.setState({ preview: { starts, pointer } });
  const leave = () => link.setState({ preview: null, candidateId: null });
  const [onlySourceId = ''] = sourceNodeIds.length === 1 ? sourceNodeIds : [];

  function finish(released: Pointer): void {
    const point = screenToWorld(canvas, released);
    // The highlighted card only shows where a port is near. What counts is the card under the pointer.
    const target = document.getState().nodes.findLast((node) => holds(boxOf(node), point));
    // It may be one of those that the lines come from, and is joined with the others then.
    const sources = sourceNodeIds.filter((id) => canvas.nodeOf(id)?.id !== target?.id);
    if (target && sources.length > 0) {
      leave();
      canvas.takeUndoSnapshot();
      for (const id of sources) void canvas.addEdge(id, target.id, 'instruction');
      return;
    }
    const place = { x: released.clientX, y: released.clientY };
    link.setState({
      preview: { starts, pointer: point },
      candidateId: null,
      drop: { point, screen: place, sourceNodeIds },
    });
    screen.setState({ insertMenuOpen: true });
  }

  return {
    move(moved) {
      const point = screenToWorld(canvas, moved);
      const boxes = document.getState().nodes.map((node) => ({ id: node.id, box: boxOf(node) }));
      const near = nearestPort(point, boxes, onlySourceId, reach);
      link.setState({ preview: { starts, pointer: point }, candidateId: near?.nodeId ?? null });
    },
    finish,
    cancel: leave,
  };
}
