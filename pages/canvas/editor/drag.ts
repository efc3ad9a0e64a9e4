import type { PointerEvent as ReactPointerEvent } from 'react';

export interface Travel {
  /** From where the pointer was pressed, in pixels. */
  dx: number;
  dy: number;
  clientX: number;
}

interface Drag {
  /** Nothing happens until the pointer has gone further than this. */
  threshold?: number;
  onMove: (travel: Travel) => void;
  /** `hasMoved`: it was more than a click. */
  onEnd?: (travel: Travel, hasMoved: boolean) => void;
}

/** Follows a pressed pointer to its release and keeps it from whatever lies beneath. */
export function followDrag(press: ReactPointerEvent<HTMLElement>, { threshold = 0, onMove, onEnd }: Drag): void {
  const element: HTMLElement = press.currentTarget;
  const { clientX: fromX, clientY: fromY } = press;
  const ended = new AbortController();
  const { signal } = ended;
  let hasMoved = false;
  const travelOf = ({ clientX, clientY }: PointerEvent) => ({ dx: clientX - fromX, dy: clientY - fromY, clientX });

  press.preventDefault();
  press.stopPropagation();
  element.setPointerCapture(press.pointerId);
  element.addEventListener(
    'pointermove',
    (event) => {
      const travel = travelOf(event);
      hasMoved ||= Math.hypot(travel.dx, travel.dy) > threshold;
      if (hasMoved) onMove(travel);
    },
    { signal },
  );
  const end = (event: PointerEvent) => {
    ended.abort();
    onEnd?.(travelOf(event), hasMoved);
  };
  element.addEventListener('pointerup', end, { signal });
  element.addEventListener('pointercancel', end, { signal });
}
