import type { Point } from '../../document/canvas-records.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { boxOf, holds } from '../boxes.ts';
import { nearestPort } from '../edge-geometry.ts';
import { type Gesture, type Pointer, screenToWorld } from './gesture.ts';

const reach = 60;

/** Draws a line from a port. On a card it joins the two; on the empty board it asks for a new card. */
export function connect(canvas: CanvasWorkspace, sourceNodeId: string, start: Point, pointer: Point): Gesture {
  const { document, link, screen } = canvas;
  canvas.dropPendingLink();
  link.setState({ preview: { start, pointer } });
  const leave = () => link.setState({ preview: null, candidateId: null });

  function finish(released: Pointer): void {
    const point = screenToWorld(canvas, released);
    // The highlighted card only shows where a port is near. What counts is the card under the pointer.
    const target = document.getState().nodes.findLast((node) => holds(boxOf(node), point));
    if (target && target.id !== canvas.nodeOf(sourceNodeId)?.id) {
      leave();
      canvas.takeUndoSnapshot();
      void canvas.addEdge(sourceNodeId, target.id, 'instruction');
      return;
    }
    const place = { x: released.clientX, y: released.clientY };
    link.setState({
      preview: { start, pointer: point },
      candidateId: null,
      drop: { point, screen: place, sourceNodeId },
    });
    screen.setState({ insertMenuOpen: true });
  }

  return {
    move(moved) {
      const point = screenToWorld(canvas, moved);
      const boxes = document.getState().nodes.map((node) => ({ id: node.id, box: boxOf(node) }));
      const near = nearestPort(point, boxes, sourceNodeId, reach);
      link.setState({ preview: { start, pointer: point }, candidateId: near?.nodeId ?? null });
    },
    finish,
    cancel: leave,
  };
}
