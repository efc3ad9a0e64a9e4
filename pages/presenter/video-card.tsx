/*
 * Shows one video task as a card, from waiting to the finished film. The record alone decides the
 * picture: a player as soon as there is an address, otherwise a stage with the step, the failure
 * or the wait for the file. The buttons come from a table of offers, and the caller chooses which
 * of them and in what order. A failure from any button ends up in one message under them.
 */
import { CircleAlert, Clapperboard } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Badge, type BadgeState, Card, CardStage, Message, Progress } from '../ui/index.ts';
import { presenterErrorText } from './error-text.ts';
import { MediaButton } from './media-button.tsx';
import { VideoPlayer } from './players.tsx';
import s from './presenter.module.css';
import {
  audioAddressOf,
  coverAddressOf,
  failureTextOf,
  hasEnded,
  hasFailed,
  hasSucceeded,
  progressOf,
  statusLabel,
  stepTextOf,
  subtitleAddressOf,
  type TaskRecord,
  taskIdOf,
  videoAddressOf,
} from './tasks/task-record.ts';

/**
 * A status that is neither a success nor a failure shows as running, as in `hasEnded`.
 */
export function badgeState(record: TaskRecord): BadgeState {
  if (hasFailed(record)) return 'fail';
  return hasSucceeded(record) ? 'done' : 'run';
}

/** The files of a task that a card offers, in the order of its buttons. */
type MediaOffer = 'play' | 'video' | 'audio' | 'subtitle' | 'cover';

/**
 * `play` and `video` share one address: the first opens the film in the page, the second saves it.
 * `save` makes that difference, and `ending` completes the file name.
 */
const offers = {
  play: { label: '播放视频', addressOf: videoAddressOf, ending: '.mp4', save: false },
  video: { label: '下载合成视频', addressOf: videoAddressOf, ending: '.mp4', save: true },
  audio: { label: '下载音频', addressOf: audioAddressOf, ending: '.mp3', save: true },
  subtitle: { label: '下载字幕', addressOf: subtitleAddressOf, ending: '.srt', save: true },
  cover: { label: '打开封面', addressOf: coverAddressOf, ending: '.jpg', save: false },
} satisfies Record<MediaOffer, unknown>;

interface VideoCardProps {
  record: TaskRecord;
  title: string;
  accessToken: string | undefined;
  /** Names the saved files: the id of the task, or what stands for it. */
  fileId: (offer: MediaOffer) => string;
  /**
   * An offer without an address in the record gets no button, so a caller may list more than the
   * task has.
   */
  media: readonly MediaOffer[];
  /** Lines of facts. */
  children: ReactNode;
  /** More buttons beside those of the files. */
  actions?: ReactNode;
}

/** A video from its order to the saved film. */
export function VideoCard({ record, title, accessToken, fileId, media, children, actions }: VideoCardProps) {
  // Shared by the buttons, so a later failure replaces the text of an earlier one.
  const [mediaFailure, setMediaFailure] = useState('');
  const address = videoAddressOf(record);
  // The bar needs both a running task and no address: once a film can be played, the progress goes
  // even if the status lags behind.
  const isRunning = !hasEnded(record);
  return (
    <Card
      title={title}
      badge={
        <Badge state={badgeState(record)} bare>
          {statusLabel(record)}
        </Badge>
      }
      picture={
        address ? <VideoPlayer compact address={address} accessToken={accessToken} /> : <Stage record={record} />
      }
      progress={isRunning && !address && <Progress aria-label="视频生成进度" value={progressOf(record)} />}
      error={hasFailed(record) ? presenterErrorText(failureTextOf(record)) : undefined}
    >
      {children}
      <div className={s.buttons}>
        {media.map((offer) => {
          // For the offer `audio` and the file id "t1" the name is "digital-human-t1.mp3".
          const { label, addressOf, ending, save } = offers[offer];
          const file = addressOf(record);
          return (
            file && (
              <MediaButton
                key={offer}
                label={label}
                address={file}
                accessToken={accessToken}
                fileName={`digital-human-${fileId(offer)}${ending}`}
                save={save}
                onFailure={setMediaFailure}
              />
            )
          );
        })}
        {actions}
      </div>
      <Message bare tone="danger">
        {mediaFailure}
      </Message>
    </Card>
  );
}

/**
 * Drawn only while the record has no video address, which is why a success here means that the
 * file is still awaited.
 */
function Stage({ record }: { record: TaskRecord }) {
  // A failed record without a task id never became a task, so its own message is shown and not the
  // general text.
  if (hasFailed(record)) {
    return (
      <CardStage icon={CircleAlert} failed>
        {/* The service's last step reads as if the task still ran. */}
        {taskIdOf(record) ? '生成失败' : stepTextOf(record)}
      </CardStage>
    );
  }
  if (hasSucceeded(record)) {
    return <CardStage icon={Clapperboard}>视频已完成，正在等待服务端返回下载地址，请稍后刷新。</CardStage>;
  }
  // Compared with undefined below and not tested for truth, so that a progress of 0 is shown as
  // "0%".
  const progress = progressOf(record);
  return (
    <CardStage>
      {stepTextOf(record) || '视频正在生成，完成后会自动更新。'}
      {progress !== undefined && ` ${progress}%`}
    </CardStage>
  );
}
