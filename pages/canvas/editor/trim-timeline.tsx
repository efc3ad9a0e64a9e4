/*
 * Shows the film as a strip on which the kept span, its two edges and the playhead can be dragged.
 * Times are drawn as percentages of the film's length, so they hold at any width; pointer
 * positions are turned back into time through the measured width of the strip. The span and the
 * playhead's time belong to the parent, which hears of each drag through the callbacks. Only the
 * marker's `left` is written straight to its element.
 */
import { type PointerEvent, useLayoutEffect, useRef } from 'react';
import { followDrag } from './drag.ts';
import s from './editor.module.css';
import { clamp, second } from './editor-tracks.ts';
import { draggedSpan, type TrimHandle } from './trim-span.ts';

interface TrimTimelineProps {
  durationUs: number;
  sourceInUs: number;
  sourceOutUs: number;
  playheadUs: number;
  isPlaying: boolean;
  frameUrls: readonly string[];
  selectionActive?: boolean;
  minimumDurationUs?: number;
  maximumDurationUs?: number;
  /** Read with every frame while the film plays. */
  getPlaybackTimeUs: () => number;
  onDragStart?: (timeUs: number) => void;
  onDragChange: (sourceInUs: number, sourceOutUs: number, seekToUs: number) => void;
  onDragEnd?: () => void;
  onPreviewSeek: (timeUs: number) => void;
  onSeek: (timeUs: number) => void;
}

/**
 * At most this many pictures are shown, and the starting note stays until as many have come.
 */
const frameCount = 12;

/** The film as a strip of pictures, and the part of it that is kept between two handles. */
export function TrimTimeline(props: TrimTimelineProps) {
  const { durationUs, sourceInUs, sourceOutUs, playheadUs, isPlaying, frameUrls, getPlaybackTimeUs } = props;
  const { selectionActive = true, minimumDurationUs = second, maximumDurationUs = Number.POSITIVE_INFINITY } = props;
  const strip = useRef<HTMLDivElement>(null);
  const playhead = useRef<HTMLButtonElement>(null);
  // Never 0, as times are divided by it.
  const lengthUs = Math.max(1, durationUs);
  const share = (timeUs: number) => `${(timeUs / lengthUs) * 100}%`;

  // Holds the marker inside the kept span, whatever time comes in. The marker's `left` is set only
  // here and not in the markup, so a render does not overwrite it.
  const showPlayhead = (timeUs: number) => {
    if (playhead.current) playhead.current.style.left = share(clamp(timeUs, sourceInUs, sourceOutUs));
  };
  // While the film plays this is written directly: rendering sixty times a second would make it stutter.
  useLayoutEffect(() => {
    // There is no dependency list, so this runs after every render: the pending frame is cancelled
    // and the loop starts anew with the current span and length.
    let frame = 0;
    const follow = () => {
      showPlayhead(getPlaybackTimeUs());
      frame = requestAnimationFrame(follow);
    };
    // `follow` places the marker at once and then asks for the next frame. While paused, one
    // placement from the playhead's time is enough.
    if (isPlaying) follow();
    else showPlayhead(playheadUs);
    return () => cancelAnimationFrame(frame);
  });

  // At least one pixel, so a strip without a width causes no division by zero.
  const widthOf = () => Math.max(1, strip.current?.offsetWidth ?? 1);
  // On a strip 600 pixels wide, for a film of 10 s, a pointer 150 pixels from the left is a
  // quarter of the way, so 2.5 s. That time is then held inside the kept span.
  const timeAt = (clientX: number) => {
    const left = strip.current?.getBoundingClientRect().left ?? 0;
    const timeUs = Math.round(clamp((clientX - left) / widthOf(), 0, 1) * lengthUs);
    return clamp(timeUs, sourceInUs, sourceOutUs);
  };

  // While the marker moves, the parent is asked only for a preview; the final time is reported
  // once, at the end, through `onSeek`.
  const movePlayhead = (event: PointerEvent<HTMLElement>) =>
    followDrag(event, {
      threshold: 1,
      onMove: ({ clientX }) => {
        showPlayhead(timeAt(clientX));
        props.onPreviewSeek(timeAt(clientX));
      },
      onEnd: ({ clientX }) => props.onSeek(timeAt(clientX)),
    });

  const drag = (handle: TrimHandle) => (event: PointerEvent<HTMLElement>) => {
    // Kept from the press. The parent's span changes during the drag, and adding `dx` to the
    // changed one would count the same distance again.
    const from = { sourceInUs, sourceOutUs };
    const limits = { lengthUs, minimumUs: minimumDurationUs, maximumUs: maximumDurationUs };
    let hasBegun = false;
    followDrag(event, {
      threshold: 1,
      onMove({ dx }) {
        const next = draggedSpan(handle, from, Math.round((dx / widthOf()) * lengthUs), limits);
        // Sent once in a drag, with the first move instead of the press, and before the first
        // change is reported.
        if (!hasBegun) props.onDragStart?.(next.seekToUs);
        hasBegun = true;
        props.onDragChange(next.sourceInUs, next.sourceOutUs, next.seekToUs);
      },
      onEnd: () => props.onDragEnd?.(),
    });
  };

  return (
    <div ref={strip} className={s.strip}>
      {frameUrls.slice(0, frameCount).map((url) => (
        <img key={url} src={url} alt="" draggable={false} />
      ))}
      {frameUrls.length < frameCount && <span className={s.starting}>初始化</span>}
      {selectionActive && (
        <>
          <i className={s.dimmed} style={{ left: 0, width: share(sourceInUs) }} />
          <i className={s.dimmed} style={{ left: share(sourceOutUs), right: 0 }} />
          <div
            className={s.kept}
            style={{ left: share(sourceInUs), width: share(sourceOutUs - sourceInUs) }}
            onPointerDown={drag('span')}
          >
            <button type="button" aria-label="调整起点" onPointerDown={drag('start')} />
            <button type="button" aria-label="调整终点" onPointerDown={drag('end')} />
          </div>
          <button
            ref={playhead}
            type="button"
            className={s.playhead}
            aria-label="调整播放位置"
            onPointerDown={movePlayhead}
          />
        </>
      )}
    </div>
  );
}
