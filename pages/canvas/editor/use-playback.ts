/*
 * Drives one video element and keeps the playhead and the playing state for the editor. `seek`
 * sets both the playhead and the element, `preview` moves the element alone, and `timeUs` reads
 * the element's own time, since the playhead does not advance during play. The caller spreads
 * `player` onto the video, whose events then set `isPlaying`.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLayerActive } from '../../ui/index.ts';
import { isEditable } from '../workspace/typing.ts';
import { clamp, second } from './editor-tracks.ts';

/** Of any film, whatever its rate. */
const frameUs = second / 30;

interface PlaybackOptions {
  sourceInUs: number;
  sourceOutUs: number;
  onChange: (span: { sourceInUs?: number; sourceOutUs?: number }) => void;
}

/** Plays the kept span of the film, by button and by key. */
export function usePlayback({ sourceInUs, sourceOutUs, onChange }: PlaybackOptions) {
  const video = useRef<HTMLVideoElement>(null);
  const [playheadUs, setPlayhead] = useState(0);
  const [isPlaying, setPlaying] = useState(false);
  const isShown = useLayerActive();

  function preview(timeUs: number): void {
    if (video.current) video.current.currentTime = timeUs / second;
  }
  function seek(timeUs: number): void {
    setPlayhead(timeUs);
    preview(timeUs);
  }
  function toggle(): void {
    // `isPlaying` follows the element's own events, so it is set here only when the browser
    // refuses to play.
    if (video.current?.paused) video.current.play().catch(() => setPlaying(false));
    else video.current?.pause();
  }

  const timeUs = () => (video.current ? Math.round(video.current.currentTime * second) : playheadUs);

  function runKey({ key, code }: KeyboardEvent): boolean {
    const step = { ArrowLeft: -frameUs, ArrowRight: frameUs }[key];
    if (key === ' ') toggle();
    else if (step) seek(clamp(playheadUs + step, sourceInUs, sourceOutUs));
    else if (code === 'KeyI') onChange({ sourceInUs: Math.min(playheadUs, sourceOutUs - frameUs) });
    else if (code === 'KeyO') onChange({ sourceOutUs: Math.max(playheadUs, sourceInUs + frameUs) });
    return key === ' ' || step !== undefined;
  }
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!isShown || isEditable(event.target) || !runKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    // In the capture phase this runs before the handlers of the focused element, so a space that
    // starts the film does not also press a button.
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);

  return {
    playheadUs,
    isPlaying,
    preview,
    seek,
    timeUs,
    /** For the video element. */
    player: {
      ref: video,
      onClick: toggle,
      onPlay: () => setPlaying(true),
      onPause: () => setPlaying(false),
      onLoadedMetadata: () => seek(0),
      onTimeUpdate() {
        // This event comes only at intervals, so the film may have run past the end by then; it is
        // paused and set back to the exact end.
        if (!isPlaying || timeUs() < sourceOutUs) return;
        video.current?.pause();
        preview(sourceOutUs);
      },
    },
  };
}
