import { createStore } from 'zustand/vanilla';
import type { CanvasNode, CanvasViewport, Point, Size } from '../document/canvas-records.ts';
import { type Box, boxOf, holds } from './boxes.ts';
import { centredOn, clampZoom, firstViewport, fitViewport, showsAny, visibleBox, zoomAbout } from './viewport.ts';

/** Stands in for a board that can't be measured. */
const unmeasured = { left: 0, top: 0, width: 1200, height: 800 };

interface BoardViewParts {
  nodes: () => readonly CanvasNode[];
  /** Of groups, with their titles. */
  frames: () => readonly Box[];
  saveView: (view: CanvasViewport) => void;
}

/** Which part of the board shows, and the element that shows it. */
export function createBoardView({ nodes, frames, saveView }: BoardViewParts) {
  const view = createStore<CanvasViewport>(() => firstViewport);
  const stage = createStore<Size>(() => ({ width: 0, height: 0 }));
  let board: HTMLElement | null = null;
  let isChecked = false;

  const observer =
    typeof ResizeObserver === 'undefined'
      ? undefined
      : new ResizeObserver(([entry]) => {
          if (entry) stage.setState({ width: entry.contentRect.width, height: entry.contentRect.height });
        });

  const boardRect = () => board?.getBoundingClientRect() ?? unmeasured;
  const show = ({ x, y, zoom }: CanvasViewport) => view.setState({ x, y, zoom: clampZoom(zoom) });

  function setViewport(next: CanvasViewport): void {
    show(next);
    saveView(view.getState());
  }

  const centreOn = (point: Point) => setViewport(centredOn(view.getState(), point, boardRect()));

  const fitToView = () => setViewport(fitViewport([...nodes().map(boxOf), ...frames()], boardRect()));

  return {
    view,
    stage,
    boardRect,
    setViewport,
    fitToView,

    attachBoard(element: HTMLElement | null): void {
      observer?.disconnect();
      board = element;
      if (element) observer?.observe(element);
    },

    /** About the middle of the board. */
    zoomBy(factor: number): void {
      const { width, height } = boardRect();
      setViewport(zoomAbout(view.getState(), factor, { x: width / 2, y: height / 2 }));
    },

    resetViewport: () => setViewport(firstViewport),
    centreOn,

    /** The places of new cards may lie outside of the board's window. */
    bringIntoSight(node: CanvasNode): void {
      const { x, y, width, height } = boxOf(node);
      const middle = { x: x + width / 2, y: y + height / 2 };
      if (!holds(visibleBox(view.getState(), boardRect()), middle)) centreOn(middle);
    },

    /** As the canvas was left. When none of its cards would be in sight, all of them are, once. */
    showStoredView(stored: CanvasViewport | null | undefined): void {
      if (stored) show(stored);
      const boxes = nodes().map(boxOf);
      if (isChecked || boxes.length === 0) return;
      isChecked = true;
      const { width, height } = boardRect();
      if (width > 0 && height > 0 && !showsAny(view.getState(), boxes, { width, height })) fitToView();
    },
  };
}
