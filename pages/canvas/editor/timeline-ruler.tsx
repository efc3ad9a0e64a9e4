/*
 * Draws the marks in seconds above the tracks, on the same scale as the clips.
 */
import s from './editor.module.css';
import { second } from './editor-tracks.ts';

/**
 * The step grows as the scale shrinks, to keep the labels apart: 48 pixels per second gives 2 s,
 * so 96 pixels between marks.
 */
function stepOf(pixelsPerSecond: number): number {
  if (pixelsPerSecond >= 80) return 1;
  if (pixelsPerSecond >= 40) return 2;
  return pixelsPerSecond >= 20 ? 5 : 10;
}

export function TimelineRuler({ totalUs, pixelsPerSecond }: { totalUs: number; pixelsPerSecond: number }) {
  const step = stepOf(pixelsPerSecond);
  // The extra one is the mark at 0: 7 s in steps of 2 gives 0, 2, 4 and 6.
  const ticks = Array.from({ length: Math.floor(totalUs / second / step) + 1 }, (_, index) => index * step);
  return (
    <div className={s.ruler}>
      {ticks.map((tick) => (
        <span key={tick} className="num" style={{ left: tick * pixelsPerSecond }}>
          {tick}s
        </span>
      ))}
    </div>
  );
}
