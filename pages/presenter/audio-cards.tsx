/*
 * Shows the seller's audio tasks as cards, newest first, under a heading that counts the ticked
 * ones and can reload the history. The records and the ticked task ids live in the shared `view`;
 * a card reads them from there and asks `work` to change them, so it doesn't keep its own copy of
 * what is ticked. What a card does keep is the last failure of its download, which is shown ahead
 * of any failure of the task itself.
 */
import { AudioLines } from 'lucide-react';
import { useState } from 'react';
import { Badge, Button, Check, Empty, SectionHead } from '../ui/index.ts';
import { presenterErrorText } from './error-text.ts';
import { MediaButton } from './media-button.tsx';
import { OlderTasks } from './older-tasks.tsx';
import { AudioPlayer } from './players.tsx';
import s from './presenter.module.css';
import type { StepProps } from './step-props.ts';
import {
  audioAddressOf,
  failureTextOf,
  hasEnded,
  hasFailed,
  hasSucceeded,
  isCompleteAudio,
  isReadyAudio,
  newestFirst,
  spokenTextOf,
  statusLabel,
  type TaskRecord,
  taskIdOf,
  voiceIdOf,
} from './tasks/task-record.ts';
import { badgeState } from './video-card.tsx';
import { voiceDescription } from './voice-groups.ts';

/**
 * The empty note appears when there is no audio and `view.older.audios` isn't set either. A card's
 * number is its place from the newest, so it shifts when an audio is added or hidden; the key is
 * the task id, so that a card's own state stays with its task.
 */
export function AudioResults(props: StepProps) {
  const { work, view, accessToken } = props;
  return (
    <>
      <div className={s.head}>
        <SectionHead
          title="音频任务"
          note={`已选 ${view.selectedAudioIds.length} 条`}
          end={
            <Button
              size="xs"
              disabled={!accessToken || view.busy !== undefined}
              onClick={() => work.refreshAudioHistory()}
            >
              刷新历史音频
            </Button>
          }
        />
      </div>
      {view.audios.length === 0 && !view.older.audios ? (
        <Empty icon={AudioLines} title="还没有音频">
          选择音色后生成，或刷新历史音频。
        </Empty>
      ) : (
        <ul className={s.cards}>
          {newestFirst(view.audios).map((audio, index) => (
            <AudioCard key={taskIdOf(audio)} {...props} audio={audio} number={index + 1} />
          ))}
        </ul>
      )}
      <OlderTasks of="音频" work={work} view={view} />
    </>
  );
}

function AudioCard({ work, view, accessToken, audio, number }: StepProps & { audio: TaskRecord; number: number }) {
  const [mediaFailure, setMediaFailure] = useState('');
  const { selectedAudioIds } = view;
  const id = taskIdOf(audio);
  const address = audioAddressOf(audio);
  const isSelected = selectedAudioIds.includes(id);
  // The id is taken out first and added again when ticked, so it can't be listed twice. With ['a',
  // 'b'], ticking 'c' gives ['a', 'b', 'c'], and unticking 'a' gives ['b'].
  const others = selectedAudioIds.filter((selected) => selected !== id);
  const failure = mediaFailure || failureOf(audio);
  const voiceId = voiceIdOf(audio);
  // Undefined until the options are there, or when they don't list this voice; the card then shows
  // the bare voice id and no tooltip.
  const voice = view.options?.voices.find((known) => known.id === voiceId);
  return (
    <li className={s.card}>
      <div className={s.line}>
        <Check
          checked={isSelected}
          disabled={!isReadyAudio(audio)}
          onChange={(checked) => work.selectAudios(checked ? [...others, id] : others)}
        >
          {`音频 ${number}`}
        </Check>
        <span className={`${s.voice} hint cut`} title={voice && `${voice.name} · ${voiceDescription(voice)}`}>
          {voice?.name ?? voiceId}
        </span>
        <Badge state={badgeState(audio)} bare>
          {statusLabel(audio)}
        </Badge>
      </div>
      <p className={s.spoken} data-copyable title={spokenTextOf(audio)}>
        {spokenTextOf(audio)}
      </p>
      {address && <AudioPlayer address={address} accessToken={accessToken} />}
      {!hasEnded(audio) && <p className="hint">音频生成完成后才能进入视频合成。</p>}
      {failure && (
        <p role="alert" className={s.failure}>
          {failure}
        </p>
      )}
      <div className={s.line}>
        <span className="code hint cut" title={id}>
          {id || '等待任务编号'}
        </span>
        <span className={s.audioButtons}>
          {address && (
            <MediaButton
              label="下载音频"
              address={address}
              accessToken={accessToken}
              fileName={`digital-human-${id || number}.mp3`}
              save
              onFailure={setMediaFailure}
            />
          )}
          <Button kind="quiet" size="xs" danger onClick={() => work.hideAudioRecord(audio)}>
            删除音频
          </Button>
        </span>
      </div>
    </li>
  );
}

/**
 * A failed task gives the service's reason in the page's words. One that hasn't succeeded yet, or
 * has no address, gives ''. What remains is a finished audio with an address that
 * `isCompleteAudio` turns down, and it gets the advice to reload.
 */
function failureOf(audio: TaskRecord): string {
  if (hasFailed(audio)) return presenterErrorText(failureTextOf(audio));
  const isUsable = !hasSucceeded(audio) || !audioAddressOf(audio) || isCompleteAudio(audio);
  return isUsable ? '' : '这条音频缺少文案或音色信息，请刷新历史音频后重新选择。';
}
