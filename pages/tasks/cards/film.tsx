import { Play, VideoOff } from 'lucide-react';
import { useState } from 'react';
import { CardStage, Icon, Picture, useBroken } from '../../ui/index.ts';
import s from './film.module.css';

type FilmProps = {
  src: string;
  /** What a press opens, for screen readers. */
  alt: string;
  onOpen: () => void;
  /** Stands in its place when it can't be read. */
  problem?: string | false;
};

/** A film on the wall: its first picture, whole, with its length. It plays in the viewer only. */
export function Film({ src, alt, onOpen, problem }: FilmProps) {
  const [seconds, setSeconds] = useState(0);
  const [isBroken, setBroken] = useBroken();
  const note = (film: HTMLVideoElement | null) => {
    if (film?.duration) setSeconds(film.duration);
    if (film?.error) setBroken();
  };
  if (problem && isBroken) {
    return (
      <CardStage icon={VideoOff} failed>
        {problem}
      </CardStage>
    );
  }
  return (
    <span className={s.film}>
      <Picture alt={alt} onOpen={onOpen}>
        <video
          // It may have been read, or have failed, before the page listens.
          ref={note}
          src={src}
          muted
          preload="metadata"
          onLoadedMetadata={({ currentTarget: film }) => note(film)}
          onError={setBroken}
        />
      </Picture>
      {Number.isFinite(seconds) && seconds > 0 && (
        <span className={s.length}>
          <Icon of={Play} size={12} />
          <span className="num">{filmLength(seconds)}</span>
        </span>
      )}
    </span>
  );
}

/** As players write it: 0:05, 12:40. */
export function filmLength(seconds: number): string {
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
