/*
 * Mounts the board as two nested elements: a frame that receives the pointer and shows the dots,
 * and a layer inside it that holds groups, lines, cards and the marquee. A layout effect ties both
 * to the canvas, and from then on each change of the view goes from its store straight into their
 * styles. The marquee has a store of its own, which the gestures write and only `MarqueeFrame`
 * reads.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { CanvasViewport } from '../document/canvas-records.ts';
import { CanvasGroupFrames } from '../groups/canvas-group-frames.tsx';
import { useCanvas, useScreen } from '../workspace/open-canvas.tsx';
import s from './board.module.css';
import { BoardNodes } from './board-nodes.tsx';
import { CanvasEdgesLayer, LinkPreview } from './canvas-edges-layer.tsx';
import { attachGestures, createMarquee, type Marquee } from './gestures/attach-gestures.ts';
import { createMediaFitRecord } from './media-fit-record.ts';
import { SelectionFrame } from './selection-frame.tsx';

const dotDistance = 16;
const detailZoom = 0.4;

/** Cards and lines on a layer that moves and grows as a whole. Moving it renders nothing. */
export function Board() {
  const canvas = useCanvas();
  const tool = useScreen((state) => state.tool);
  const board = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  // Cards and gestures must share one record, so it is made here and handed to both.
  const mediaFit = useMemo(() => createMediaFitRecord(canvas), [canvas]);
  const [marquee] = useState(createMarquee);

  useLayoutEffect(() => {
    const [frame, moved] = [board.current, layer.current];
    if (!frame || !moved) return undefined;
    const show = (view: CanvasViewport) => showView(frame, moved, view);
    canvas.attachBoard(frame);
    // Subscribing reports only later changes, so the present view is written once by hand, before
    // the browser paints.
    show(canvas.view.getState());
    const stopFollowing = canvas.view.subscribe(show);
    const detachGestures = attachGestures(frame, canvas, mediaFit, marquee);
    return () => {
      // Detaching cancels a gesture that is still under way, so it comes before the view and the
      // element are let go.
      detachGestures();
      stopFollowing();
      canvas.attachBoard(null);
    };
  }, [canvas, mediaFit, marquee]);

  return (
    <div ref={board} className={s.board} data-tool={tool}>
      <div ref={layer} className={s.layer}>
        <CanvasGroupFrames />
        <CanvasEdgesLayer />
        <BoardNodes mediaFit={mediaFit} />
        <SelectionFrame />
        <MarqueeFrame marquee={marquee} />
        <LinkPreview />
      </div>
    </div>
  );
}

function showView(board: HTMLElement, layer: HTMLElement, { x, y, zoom }: CanvasViewport): void {
  // The shift stands before the scale and is therefore not scaled itself: with x 100 and zoom 2, a
  // point 50 from the layer's origin shows at 100 + 50 * 2 = 200.
  layer.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
  board.style.backgroundPosition = `${x}px ${y}px`;
  const dots = `${dotDistance * zoom}px ${dotDistance * zoom}px`;
  // Panning leaves the zoom alone, so the size of the dots is written only when it differs.
  if (board.style.backgroundSize !== dots) board.style.backgroundSize = dots;
  if (zoom < detailZoom) board.dataset.canvasZoomLod = 'true';
  else delete board.dataset.canvasZoomLod;
}

function MarqueeFrame({ marquee }: { marquee: Marquee }) {
  const box = useStore(marquee, (state) => state.box);
  if (!box) return null;
  const { x, y, width, height } = box;
  return <div className={s.marquee} style={{ width, height, transform: `translate(${x}px, ${y}px)` }} />;
}
