/*
 * Holds the two halves of the video step: VideoFields collects the picture and settings, and
 * VideoDock shows the cost and orders the videos. Both read the same view and act through work, so
 * an edit in the fields reaches the dock by way of the view. The dock asks reasonAgainst for the
 * first obstacle, and that one string both disables the button and explains why.
 */
import { formatExactPoints, hasPointValue } from '../core/tasks/points.ts';
import {
  Badge,
  Button,
  Check,
  DropTarget,
  Fold,
  LinkButton,
  Message,
  Points,
  SectionHead,
  Select,
  Strip,
  Thumb,
} from '../ui/index.ts';
import { noVoiceText } from './availability.ts';
import { chosenRatio, chosenStyle, chosenVoice, offeredRatios } from './choices.ts';
import { NoticeLine } from './notice-line.tsx';
import { unknownOptions } from './options.ts';
import s from './presenter.module.css';
import { usualStyleId } from './presenter-form.ts';
import { videoPriceText } from './prices.ts';
import { replyField } from './reply-fields.ts';
import type { StepProps } from './step-props.ts';

export function VideoFields({ work, view, onStep }: StepProps) {
  const { busy, portrait, portraitCheck, selectedAudioIds, isAuthorized } = view;
  // Clearing comes before the change of step, so that a message about the videos is not carried
  // along to the audios.
  const goBack = () => {
    work.clearNotice();
    onStep('tts');
  };
  // The badge appears once portraitCheck has a result. The consent box writes isAuthorized, which
  // reasonAgainst requires before videos can be ordered.
  return (
    <>
      <SectionHead
        title="人物素材"
        note="单张正面人物图片"
        end={
          <Button
            size="xs"
            busy={busy === 'avatar_check' && '质检中'}
            disabled={
              !work.availability().mayCheckPortrait || !portrait || (busy !== undefined && busy !== 'avatar_check')
            }
            onClick={work.checkAvatarImage}
          >
            图片质检
          </Button>
        }
      />
      <Portrait work={work} view={view} />
      {portraitCheck && (
        <div>
          <Badge state={portraitCheck.hasPassed ? 'done' : 'fail'}>
            {portraitCheck.hasPassed ? '图片可用' : '需更换图片'}
          </Badge>
        </div>
      )}
      <SectionHead
        title="配音"
        note={`已选 ${selectedAudioIds.length} 条可用音频`}
        end={<LinkButton onClick={goBack}>重新选择</LinkButton>}
      />
      <p className="hint">每条生成一个视频</p>
      <VideoSettings work={work} view={view} />
      <Check checked={isAuthorized} onChange={(checked) => work.change({ isAuthorized: checked })}>
        我确认该数字人图片为本人所有或已获得授权使用。
      </Check>
    </>
  );
}

function Portrait({ work, view: { portrait, busy } }: Pick<StepProps, 'work' | 'view'>) {
  const target = {
    accept: 'image/*',
    multiple: false,
    disabled: busy !== undefined,
    // Takes the first file and ignores the rest. An empty list leaves file undefined and nothing
    // is uploaded; void drops the promise, so the handler returns no result to wait for.
    onFiles: ([file]: File[]) => file && void work.uploadAvatarImage(file),
  };
  const isUploading = busy === 'avatar';
  // Without a portrait the whole area is the drop target; with one, the target shrinks to a tile
  // beside the thumb, and a new file replaces the picture.
  if (!portrait) {
    const hint = isUploading ? '正在上传…' : '选择清晰、无遮挡的正面照片';
    return <DropTarget {...target} title="上传人物图片" hint={hint} />;
  }
  return (
    <div className={s.picked}>
      <Strip>
        <Thumb src={portrait.url} label="已就绪" />
        <DropTarget {...target} tile title="更换人物图片" />
      </Strip>
      <span className="hint">{isUploading ? '正在上传…' : `数字人图片已就绪：${portrait.name}`}</span>
    </div>
  );
}

function VideoSettings({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  const { options = unknownOptions, hasSubtitles } = view;
  // An unset choice falls back to the first ratio on offer, so the summary and the select show the
  // same value.
  const ratio = chosenRatio(view) || offeredRatios(view)[0];
  const styles = options.subtitleStyles.map(({ id, name, enabled }) => ({
    value: id,
    label: name,
    disabled: !enabled,
  }));
  // Switching subtitles off disables the style but does not reset it, so the earlier choice is
  // there when they are switched on again.
  return (
    <Fold title="视频设置" summary={`${ratio} · ${hasSubtitles ? '开启字幕' : '无字幕'}`}>
      <Select
        label="比例"
        value={ratio}
        options={offeredRatios(view)}
        onChange={(chosen) => work.change({ ratio: chosen })}
      />
      <Select
        label="字幕样式"
        value={chosenStyle(view) || usualStyleId}
        options={styles}
        disabled={!hasSubtitles}
        onChange={(subtitleStyle) => work.change({ subtitleStyle })}
      />
      <Check checked={hasSubtitles} onChange={(checked) => work.change({ hasSubtitles: checked })}>
        开启字幕
      </Check>
    </Fold>
  );
}

export function VideoDock({ work, view, accessToken }: StepProps) {
  const { busy, estimate, estimateError, options = unknownOptions } = view;
  // Worked out anew on each render, so the button follows the view without an effect or state.
  const reason = reasonAgainst({ work, view, accessToken });
  // The reply may spell its fields with underscores or in camel case, so both names are passed.
  const estimated = replyField(estimate, ['estimated_points', 'estimatedPoints']);
  // For the breakdown in the hint: a field found under none of its names shows as '-', and the
  // sentence stays whole.
  const part = (...keys: string[]) => replyField(estimate, keys, '-');
  // While 'video' runs, reasonAgainst still returns its text for a running operation. The
  // exception for that value keeps the button from being disabled, so it shows 提交中; with busy
  // 'avatar' the same text disables it. Before an estimate arrives, the hint gives the price from
  // the options instead of the breakdown.
  return (
    <>
      <NoticeLine notice={view.notice} />
      <div className={s.line}>
        <span>预计扣点</span>
        {hasPointValue(estimated) ? (
          <Points>{`${formatExactPoints(estimated)} 点`}</Points>
        ) : (
          <span className="muted">等待服务端估算</span>
        )}
      </div>
      <p className="hint">
        {estimate
          ? `画面 ${part('video_points', 'videoPoints')} 点 · 音频 ${part('audio_points', 'audioPoints')} 点 · 计费时长 ${part('billable_seconds', 'billableSeconds')} 秒`
          : `${videoPriceText(options.billing)}，最终扣点以服务端返回为准`}
      </p>
      {estimateError && (
        <Message bare tone="danger">
          {estimateError}
        </Message>
      )}
      <Button
        kind="spend"
        size="l"
        wide
        busy={busy === 'video' && '提交中'}
        disabled={reason !== '' && busy !== 'video'}
        onClick={work.submitVideoBatch}
      >
        生成视频
      </Button>
      {reason && <p className={s.failure}>{reason}</p>}
    </>
  );
}

/** The first thing that holds the videos back, '' when they can be ordered. */
function reasonAgainst({ work, view, accessToken }: Pick<StepProps, 'work' | 'view' | 'accessToken'>): string {
  const { isClosed, closedText, lacksVoices, mayMakeVideos, videoClosedText } = work.availability();
  const { audios, selectedAudioIds, portrait, hasSubtitles, isAuthorized, busy } = view;
  // With audios in the list the user just has to pick one; with none they must first be made or
  // loaded.
  const noAudioText = audios.length > 0 ? '请选择一个已完成的音频。' : '请先生成或刷新历史音频。';
  // The order is the priority: without a token and without a portrait, the user is told to log in.
  // The options come before the voice because a voice cannot be found while they are loading, and
  // the text would then blame the voices. Each text must be non-empty, since '' means that nothing
  // holds the videos back.
  const reasons: readonly [holds: boolean, text: string][] = [
    [!accessToken, '请先登录后再提交生成。'],
    [isClosed, closedText],
    [!view.options, view.optionsError || '正在读取服务配置，请稍候。'],
    [lacksVoices || !chosenVoice(view), noVoiceText],
    [!mayMakeVideos, videoClosedText],
    [selectedAudioIds.length === 0, noAudioText],
    [!portrait, '请先上传数字人图片。'],
    [hasSubtitles && !chosenStyle(view), '服务端未返回可用字幕样式，请先关闭字幕或等待配置返回。'],
    [!isAuthorized, '请确认该人物图片为本人或已获得合法授权后再提交生成。'],
    [busy !== undefined, '当前操作处理中，请稍后再提交。'],
  ];
  // find gives the first row that holds; when none does, the optional access yields undefined,
  // which becomes ''.
  return reasons.find(([holds]) => holds)?.[1] ?? '';
}
