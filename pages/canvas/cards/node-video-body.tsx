import { Play } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Icon, useBroken } from '../../ui/index.ts';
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
  const [isPlaying, setPlaying] = useState(false);
  const [isBroken, setBroken] = useBroken();

  function readMetadata(film: HTMLVideoElement): void {
    onDimensions(film.videoWidth, film.videoHeight);
    const seconds = film.duration;
    if (!Number.isFinite(seconds) || seconds <= 0) return;
    onDuration(seconds);
    // Otherwise the card stays black until it is played.
    film.currentTime = Math.min(0.1, seconds / 2);
  }

  // It may have been read, or have failed, before the page listens.
  const readEarly = useEffectEvent(() => {
    if (video.current?.error) setBroken();
    else if (video.current?.readyState) readMetadata(video.current);
  });
  useEffect(() => readEarly(), []);

  if (!address) return <NodeMediaFallback type="video" {...sources} />;
  if (isBroken) return <NodeMediaFallback type="video" problem="视频无法播放，请检查网络或视频编码" {...sources} />;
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
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => setPlaying(false)}
        onError={() => {
          setPlaying(false);
          setBroken();
        }}
      />
      {!isPlaying && (
        <button
          type="button"
          className={s.play}
          aria-label="播放视频"
          // It is also refused when he stops it at once. What can't be played is an error of the film.
          onClick={() => video.current?.play().catch(() => undefined)}
        >
          <Icon of={Play} size={20} />
        </button>
      )}
      {duration && <span className={s.duration}>{duration}</span>}
    </>
  );
}
