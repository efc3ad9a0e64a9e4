/*
 * Draws the crop frame over the picture, with its handles, its size in pixels of the source and
 * the ratio buttons. It keeps no rectangle of its own: a press on the frame or a handle goes to
 * followDrag, draggedCrop works out the new frame, and onChange hands that to the parent, whose
 * next rect moves the frame.
 */
import { type PointerEvent, useRef } from 'react';
import { Button } from '../../ui/index.ts';
import { type CropHandle, cropHandles, draggedCrop } from './crop-frame.ts';
import { followDrag } from './drag.ts';
import s from './editor.module.css';
import type { CropRect } from './editor-tracks.ts';

interface CropOverlayProps {
  rect: CropRect;
  sourceWidth: number;
  sourceHeight: number;
  disabled?: boolean;
  ratios?: readonly string[];
  activeRatio?: string;
  onChange: (rect: CropRect) => void;
  onInteractionStart?: () => void;
  onInteractionEnd?: () => void;
  onRatioChange?: (ratio: string) => void;
}

const percent = (share: number) => `${share * 100}%`;

/** Lies over the picture and says which part of it is kept. */
export function CropOverlay(props: CropOverlayProps) {
  const { rect, sourceWidth, sourceHeight, disabled, ratios = [], activeRatio } = props;
  const box = useRef<HTMLDivElement>(null);
  const drag = (handle: CropHandle) => (event: PointerEvent<HTMLElement>) => {
    if (disabled || !box.current) return;
    const { width, height } = box.current.getBoundingClientRect();
    props.onInteractionStart?.();
    // The rect is the one shown at the press and the travel counts from there too, so moves don't
    // add up: 50 pixels in a box 200 wide are 0.25 of the picture. followDrag also stops the press
    // from rising, or a handle would drag the body as well.
    followDrag(event, {
      onMove: ({ dx, dy }) => props.onChange(draggedCrop(handle, rect, dx / width, dy / height)),
      onEnd: () => props.onInteractionEnd?.(),
    });
  };
  // At least 1: 0.02 of a source 20 pixels wide is 0.4, which would round to 0.
  const pixels = (share: number, length: number) => Math.max(1, Math.round(share * length));
  return (
    <div ref={box} className={s.crop}>
      <div
        className={s.cropFrame}
        style={{
          left: percent(rect.x),
          top: percent(rect.y),
          width: percent(rect.width),
          height: percent(rect.height),
        }}
        onPointerDown={drag('body')}
      >
        {cropHandles.map((handle) => (
          <i key={handle} data-handle={handle} onPointerDown={drag(handle)} />
        ))}
      </div>
      <footer className={s.cropBar}>
        <span className="num">
          {pixels(rect.width, sourceWidth)} × {pixels(rect.height, sourceHeight)}
        </span>
        {ratios.map((ratio) => (
          <Button
            key={ratio}
            kind="quiet"
            size="xs"
            aria-pressed={ratio === activeRatio}
            onClick={() => props.onRatioChange?.(ratio)}
          >
            {ratio}
          </Button>
        ))}
        <span className="hint">拖动调整裁剪范围</span>
      </footer>
    </div>
  );
}
