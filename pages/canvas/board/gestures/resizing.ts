/*
 * Makes the gesture that resizes a card by one of its handles. Each move turns the way since the
 * press into a new box, which may change the position as well as the size. The media fit is on
 * hold from the press until the gesture ends.
 */
import type { CanvasNode } from '../../document/canvas-records.ts';
import type { CanvasWorkspace } from '../../workspace/workspace.ts';
import { boxOf } from '../boxes.ts';
import type { MediaFitRecord } from '../media-fit-record.ts';
import { type ResizeHandle, resizeFreely, resizeKeepingAspect } from '../resize-node.ts';
import { distance, type Gesture, isMove, type Pointer, screenToWorld } from './gesture.ts';

/** A card that has the shape of its media keeps that shape. */
export function resize(
  canvas: CanvasWorkspace,
  mediaFit: MediaFitRecord,
  node: CanvasNode,
  handle: ResizeHandle,
  start: Pointer,
): Gesture {
  const grip = screenToWorld(canvas, start);
  const before = boxOf(node);
  // Both endings must call this, or the hold would outlast the gesture.
  const release = mediaFit.holdDuringResize(node.id);
  let hasMoved = false;
  return {
    move(pointer) {
      const by = distance(grip, screenToWorld(canvas, pointer));
      hasMoved ||= isMove(by);
      // Read anew, as the card may be gone by now or its fit may have changed; `before` stays the
      // box at the press.
      const now = canvas.nodeOf(node.id);
      if (!hasMoved || !now) return;
      const change = mediaFit.isFitted(now) ? resizeKeepingAspect : resizeFreely;
      const { x, y, width, height } = change(before, handle, by);
      canvas.moveNodes(new Map([[node.id, { position: { x, y }, size: { width, height } }]]));
    },
    finish() {
      release();
      if (hasMoved) void canvas.flushLayout();
    },
    cancel: release,
  };
}
