import { Play } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Icon } from '../../ui/index.ts';
import s from './node-card.module.css';
import { type MediaSources, NodeMediaFallback } from './node-media-fallback.tsx';

type NodeVideoBodyProps = MediaSources & {
  /** Another one needs another key. */
  address: string;
  /** '' when the length isn't known. */
  duration: string;
  onDimensions: (width: number, height: number) => void;
  onDuration: (seconds: number) => void;
};

export function NodeVideoBody({ address, duration, onDimensions, onDuration, ...sources }: NodeVideoBodyProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [state, setState] = useState<'idle' | 'playing' | 'failed'>('idle');

  function readMetadata(film: HTMLVideoElement): void {
    onDimensions(film.videoWidth, film.videoHeight);
    const seconds = film.duration;
    if (!Number.isFinite(seconds) || seconds <= 0) return;
    onDuration(seconds);
    // Otherwise the card stays black until it is played.
    film.currentTime = Math.min(0.1, seconds / 2);
  }

  // They may be there before the page listens.
  const readEarly = useEffectEvent(() => video.current?.readyState && readMetadata(video.current));
  useEffect(() => void readEarly(), []);

  if (!address) return <NodeMediaFallback type="video" {...sources} />;
  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: the seller's own film has none */}
      <video
        ref={video}
        className={s.media}
        src={address}
        controls
        playsInline
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) => readMetadata(currentTarget)}
        onPlay={() => setState('playing')}
        onPause={() => setState('idle')}
        onEnded={() => setState('idle')}
        onError={() => setState('failed')}
      />
      {state === 'idle' && (
        <button
          type="button"
          className={s.play}
          aria-label="播放视频"
          onClick={() => video.current?.play().catch(() => setState('failed'))}
        >
          <Icon of={Play} size={20} />
        </button>
      )}
      {state === 'failed' && (
        <p className={s.mediaError} role="alert">
          视频无法播放，请检查网络或视频编码
        </p>
      )}
      {duration && <span className={s.duration}>{duration}</span>}
    </>
  );
}
