import { Check, Clapperboard } from 'lucide-react';
import { useId } from 'react';
import { classes, Empty, Icon, Skeleton } from '../../ui/index.ts';
import s from './desk.module.css';
import type { DirectorDeskWork } from './use-director-desk.ts';
import type { VideoScript } from './video-scripts.ts';

/** The scripts side by side, to be compared. One of them is chosen. Each press begins a line of its own. */
export function ScriptCards({ written, chosenId, choose, isWriting }: DirectorDeskWork) {
  const group = useId();
  if (written.length === 0 && !isWriting) {
    return (
      <Empty icon={Clapperboard} title="暂无脚本">
        填写想拍什么，脚本会显示在这里。
      </Empty>
    );
  }
  return (
    <div className={s.scripts} role="radiogroup" aria-label="脚本">
      {isWriting && (
        <>
          <Skeleton ref={keepInSight} className={s.waiting} />
          <Skeleton className={s.waiting} />
        </>
      )}
      {written.map(({ scripts }) =>
        scripts.map((script, place) => (
          <ScriptCard
            key={script.id}
            group={group}
            script={script}
            isFirst={place === 0}
            isChosen={script.id === chosenId}
            onChoose={() => choose(script.id)}
          />
        )),
      )}
    </div>
  );
}

/** The new scripts come above all others, wherever he has scrolled to. */
const keepInSight = (place: HTMLElement | null) => place?.scrollIntoView({ block: 'nearest' });

type ScriptCardProps = {
  group: string;
  script: VideoScript;
  /** Of its press. */
  isFirst: boolean;
  isChosen: boolean;
  onChoose: () => void;
};

function ScriptCard({ group, script, isFirst, isChosen, onChoose }: ScriptCardProps) {
  const { title, text, shots, settings } = script;
  const facts = [
    settings && `${settings.durationSeconds} 秒`,
    settings?.aspectRatio,
    shots.length > 0 && `${shots.length} 个镜头`,
  ].filter(Boolean);
  return (
    <label className={classes(s.script, isFirst ? s.first : undefined)}>
      <span className={s.name}>
        <b className="cut" title={title}>
          {title}
        </b>
        {/* A press on the chosen one is a choice, too, and changes nothing. For the space bar, the browser reports none. */}
        <input
          type="radio"
          className="sr"
          name={group}
          checked={isChosen}
          aria-label={title}
          readOnly
          onClick={onChoose}
          onKeyDown={({ key }) => key === ' ' && onChoose()}
        />
        <span className={s.tick}>{isChosen && <Icon of={Check} size={12} />}</span>
      </span>
      <span className="hint">{facts.join(' · ')}</span>
      {shots.map(({ time, picture, voice }) => (
        <span key={time + picture} className={s.shot}>
          <span className="hint num">{time}</span>
          <span>
            {picture}
            {voice && <span className={s.voice}>旁白：{voice}</span>}
          </span>
        </span>
      ))}
      {shots.length === 0 && <span className={s.text}>{text}</span>}
    </label>
  );
}
