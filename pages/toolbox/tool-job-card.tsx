/*
 * Draws one job as a card: its status while there is nothing to show, then a film that opens in a
 * viewer, or sounds with a player each. The picture, badge and texts are derived from `job` on
 * each render. The card's own state is the open film and, in `useSave`, the kind being saved and
 * the outcome of the last save. The save buttons share that one `save`, so a card fetches one file
 * at a time.
 */
import { CircleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { Film, filmLength } from '../tasks/cards/film.tsx';
import { Badge, Button, Card, CardStage, Points, Progress, Viewer } from '../ui/index.ts';
import {
  resolutionLabel,
  videoToolFailure,
  videoToolJobPending,
  videoToolOutputs,
  videoToolStatusText,
} from './job-states.ts';
import { serverTimeMs } from './server-time.ts';
import { billingOf } from './tool-cards.ts';
import { tabOf } from './tool-choice.ts';
import type { VideoToolJob, VideoToolOutput } from './tool-jobs.ts';
import s from './toolbox.module.css';

/** One job with its results: a film, or two sounds. */
export function ToolJobCard({ job }: { job: VideoToolJob }) {
  const { tool, resolution, status, metadata } = job;
  const isPending = videoToolJobPending(job);
  const hasFailed = status === 'failed';
  // Holds the address of the film in the viewer; '' means closed.
  const [openFilm, setOpenFilm] = useState('');
  const outputs = videoToolOutputs(job);
  // A tool that no tab lists still gets a card, under this general name.
  const label = tabOf(tool)?.label ?? '视频处理';
  const { saving, outcome, save } = useSave(job, label);
  const title = metadata.fileName || label;
  // 0 stands for a missing or unreadable time, and the card then shows none.
  const submittedAt = serverTimeMs(job.createdAt);
  // The first video wins; without one `film` is undefined and the card turns to the sounds.
  const [film] = outputs.filter(({ kind }) => kind === 'video');
  // Compares kinds, so of two sounds the one being saved shows as busy and the other doesn't.
  const saveButton = (output: VideoToolOutput, word: string) => (
    <Button kind="quiet" size="xs" busy={saving === output.kind && '保存中'} onClick={() => save(output)}>
      {word}
    </Button>
  );

  // Kept when there is neither a film nor a sound. A job that succeeded but has no result yet
  // reads 结果同步中 here.
  let picture: ReactNode = (
    <CardStage {...(hasFailed && { icon: CircleAlert, failed: true })}>{videoToolStatusText(job)}</CardStage>
  );
  if (film) picture = <Film src={film.url} alt={`${title}处理结果`} onOpen={() => setOpenFilm(film.url)} />;
  else if (outputs.length > 0) {
    picture = (
      <div className={s.sounds}>
        {outputs.map((output) => (
          <div key={output.kind} className={s.sound}>
            <span>
              {nameOf(output)}
              {saveButton(output, '保存')}
            </span>
            {/* biome-ignore lint/a11y/useMediaCaption: the seller's own video has none */}
            <audio controls controlsList="nodownload noplaybackrate" preload="none" src={output.url} />
          </div>
        ))}
      </div>
    );
  }
  // A failure takes precedence in the badge, and a job that is neither failed nor pending counts
  // as done. Points appear for a number above 0: an empty text converts to 0 and a text that is no
  // number to NaN, and neither passes.
  return (
    <Card
      title={title}
      picture={picture}
      progress={isPending && <Progress aria-label="处理进度" />}
      badge={
        <Badge state={hasFailed ? 'fail' : isPending ? 'run' : 'done'} bare>
          {videoToolStatusText(job)}
        </Badge>
      }
      error={hasFailed ? videoToolFailure(job) : undefined}
      outcome={outcome}
      waiting={film !== undefined}
      actions={film && saveButton(film, '保存视频')}
    >
      <p className="num">
        {[label, resolutionLabel(resolution), metadata.seconds > 0 && filmLength(metadata.seconds)]
          .filter(Boolean)
          .join(' · ')}
      </p>
      <p className="num">
        {submittedAt > 0 && <span>{timeText(submittedAt)}</span>}
        {Number(billingOf(job)) > 0 && <Points>{`${billingOf(job)} 点`}</Points>}
      </p>
      {openFilm && (
        <Viewer title={title} onClose={() => setOpenFilm('')}>
          {/* biome-ignore lint/a11y/useMediaCaption: the seller's own video has none */}
          <video src={openFilm} controls autoPlay />
        </Viewer>
      )}
    </Card>
  );
}

const outputLabels: Record<string, string> = { video: '处理后视频', voice: '人声', background: '背景声' };

/**
 * The service's own label goes first; a kind outside the table that has no label gives undefined.
 */
const nameOf = ({ kind, label }: VideoToolOutput) => label || outputLabels[kind];

/**
 * Uses the time zone of the seller's machine, whatever zone the service wrote.
 */
const timeText = (time: number) =>
  new Date(time).toLocaleString('zh-CN', {
    ...{ year: 'numeric', month: 'numeric', day: 'numeric' },
    ...{ hour: '2-digit', minute: '2-digit' },
  });

/** The host asks where to, and fetches the file. */
function useSave({ createdAt }: VideoToolJob, label: string) {
  const [saving, setSaving] = useState('');
  const [outcome, setOutcome] = useState<string>();

  async function save(output: VideoToolOutput) {
    const { kind, url } = output;
    // A press during a running save is dropped, also one on the other sound. `kind` is a plain
    // string in the job, so it is narrowed to the three known kinds before it goes to the host.
    if (saving || (kind !== 'video' && kind !== 'voice' && kind !== 'background')) return;
    setSaving(kind);
    // Clears the last outcome so that it doesn't stand beside a running save.
    setOutcome(undefined);
    try {
      const bridge = desktopBridge();
      refuseUnless(bridge?.saveVideoToolResult !== undefined, '当前环境无法保存文件');
      const extension = kind === 'video' ? 'mp4' : 'mp3';
      // A voice without a label, from a tool without a tab, becomes 视频处理-人声- followed by the
      // milliseconds of submission and .mp3. The time helps to keep results of different jobs
      // apart.
      const fileName = `${label}-${nameOf(output)}-${serverTimeMs(createdAt)}.${extension}`;
      const { ok, canceled, error } = await bridge.saveVideoToolResult({ url, kind, fileName });
      // A card of two sounds names the one.
      if (!canceled) setOutcome(ok ? `${kind === 'video' ? '' : nameOf(output)}已保存` : error);
    } catch (error) {
      setOutcome(messageForSeller(error, '文件保存未完成，请检查网络和保存位置后重试'));
    } finally {
      // Resets after a failure too, or the guard at the top would drop each later press.
      setSaving('');
    }
  }
  return { saving, outcome, save };
}
