/*
 * Draws each track as a row of clips as wide as their display time, under a ruler and with a
 * cursor at the playhead. It holds no copy of the tracks: a trim, split or removal is only
 * reported through the callbacks, and the parent passes the changed tracks back in. One scale,
 * pixels per second, turns times into pixels for the ruler, the clips and the cursor, and turns
 * pixels back into time while a clip's edge is dragged.
 */
import { X } from 'lucide-react';
import { type PointerEvent, useEffect, useEffectEvent } from 'react';
import { Button, IconButton, useLayerActive } from '../../ui/index.ts';
import { isEditable } from '../workspace/typing.ts';
import { followDrag } from './drag.ts';
import s from './editor.module.css';
import {
  clamp,
  clipDisplayDuration,
  type EditorClip,
  type EditorTrack,
  second,
  secondsText,
  trackDuration,
} from './editor-tracks.ts';
import { TimelineRuler } from './timeline-ruler.tsx';

interface MultiTrackTimelineProps {
  tracks: readonly EditorTrack[];
  selectedClipId: string;
  playheadUs: number;
  readOnly?: boolean;
  pixelsPerSecond?: number;
  onSelectClip: (clipId: string) => void;
  onTrimClip?: (trackId: string, clipId: string, sourceInUs: number, sourceOutUs: number) => void;
  onRemoveClip?: (trackId: string, clipId: string) => void;
  onSplitClip?: (trackId: string, clipId: string, atUs: number) => void;
}

/** The clips of each track, one after the other. */
export function MultiTrackTimeline(props: MultiTrackTimelineProps) {
  const { tracks, selectedClipId, playheadUs, pixelsPerSecond = 48, onRemoveClip } = props;
  // The longest track decides. The one second beside it keeps the length finite when there are no
  // tracks, as `Math.max` of nothing is minus infinity.
  const totalUs = Math.max(second, ...tracks.map(trackDuration));
  // Clips are drawn at least 8 pixels wide further down, so at 48 pixels per second one shorter
  // than a sixth of a second looks longer than it is.
  const pixels = (timeUs: number) => (timeUs / second) * pixelsPerSecond;
  const isShown = useLayerActive();

  // An effect event sees the latest props at each key press, so the listener below can be
  // registered just once. The keys are left alone while this layer is not active, and in editable
  // elements, where Backspace has to delete text. The selection holds no track id, so the track is
  // looked up by its clip; if none has it, nothing happens.
  const removeSelected = useEffectEvent((event: KeyboardEvent) => {
    if (!isShown || !['Delete', 'Backspace'].includes(event.key) || isEditable(event.target)) return;
    const track = tracks.find(({ clips }) => clips.some(({ id }) => id === selectedClipId));
    if (track) onRemoveClip?.(track.id, selectedClipId);
  });
  useEffect(() => {
    const press = (event: KeyboardEvent) => removeSelected(event);
    window.addEventListener('keydown', press);
    // Must be given the same function that was added, or the listener would outlive the component.
    return () => window.removeEventListener('keydown', press);
  }, []);

  return (
    <div className={s.tracks}>
      <div style={{ width: Math.max(pixels(totalUs) + 80, 320) }}>
        <TimelineRuler totalUs={totalUs} pixelsPerSecond={pixelsPerSecond} />
        {tracks.map((track) => (
          <div key={track.id} className={s.track}>
            {track.clips.length === 0 && <span className="hint">这个轨道还没有片段</span>}
            {track.clips.map((clip) => (
              <TimelineClip
                {...props}
                key={clip.id}
                trackId={track.id}
                clip={clip}
                width={Math.max(8, pixels(clipDisplayDuration(clip)))}
                pixelsPerSecond={pixelsPerSecond}
              />
            ))}
          </div>
        ))}
        <i className={s.cursor} style={{ left: pixels(playheadUs) }} />
      </div>
    </div>
  );
}

/**
 * In microseconds, so 0.1 s: the least that a trim leaves between the two edges.
 */
const shortestClip = 100_000;

type TimelineClipProps = MultiTrackTimelineProps & {
  trackId: string;
  clip: EditorClip;
  width: number;
  pixelsPerSecond: number;
};

/**
 * One clip, with an edge to drag at either end and, while selected, its buttons. The split falls
 * in the middle of the clip's source span, not at the playhead: a clip from 2 s to 6 s is split at
 * 4 s.
 */
function TimelineClip(props: TimelineClipProps) {
  const { trackId, clip, width, pixelsPerSecond, selectedClipId, readOnly, onTrimClip, onRemoveClip, onSplitClip } =
    props;
  const { id, name, poster, sourceInUs, sourceOutUs } = clip;
  const isSelected = id === selectedClipId;

  // Makes the press handler for one edge. The closure keeps the clip's times from the render in
  // which the press came, and `dx` is added to those, not to the result of the previous move.
  const drag = (edge: 'left' | 'right') => (event: PointerEvent<HTMLElement>) => {
    followDrag(event, {
      threshold: 2,
      onMove({ dx }) {
        // At 48 pixels per second, a move of 24 pixels is half a second.
        const by = Math.round((dx / pixelsPerSecond) * second);
        if (edge === 'left') {
          // The left edge can go back to the start of the source, and forward until the shortest
          // clip is left.
          onTrimClip?.(trackId, id, clamp(sourceInUs + by, 0, sourceOutUs - shortestClip), sourceOutUs);
        } else {
          onTrimClip?.(trackId, id, sourceInUs, Math.max(sourceOutUs + by, sourceInUs + shortestClip));
        }
      },
    });
  };

  return (
    <div className={s.clip} style={{ width }} data-selected={isSelected || undefined}>
      {poster && <img src={poster} alt="" draggable={false} />}
      <button type="button" title={readOnly ? name : '移动片段'} onClick={() => props.onSelectClip(id)}>
        <b className="cut">{name}</b>
        <span className="num">{secondsText(clipDisplayDuration(clip))}s</span>
      </button>
      {!readOnly && (
        <>
          <i title="裁剪左端" onPointerDown={drag('left')} />
          <i title="裁剪右端" onPointerDown={drag('right')} />
        </>
      )}
      {isSelected && (
        <div className={s.clipActions}>
          {onSplitClip && (
            <Button size="xs" onClick={() => onSplitClip(trackId, id, Math.round((sourceInUs + sourceOutUs) / 2))}>
              分割
            </Button>
          )}
          {onRemoveClip && <IconButton icon={X} size="xs" label="删除片段" onClick={() => onRemoveClip(trackId, id)} />}
        </div>
      )}
    </div>
  );
}
