/*
 * Shows what the ticked videos will cost, what speaks against ordering them, and the button that
 * orders them. The estimate in the view is for the text in the field, so it is shown only when
 * exactly one audio is ticked and speaks that text; otherwise general price lines stand there. The
 * first obstacle found disables the button and is written below it.
 */
import { formatExactPoints, hasPointValue } from '../core/tasks/points.ts';
import { OwnThingsLine } from '../forms/own-things-line.tsx';
import { Button, Message, Points } from '../ui/index.ts';
import { noVoiceText } from './availability.ts';
import { chosenStyle, chosenVoice, replacingVoice } from './choices.ts';
import { NoticeLine } from './notice-line.tsx';
import { unknownOptions } from './options.ts';
import s from './presenter.module.css';
import type { PresenterView } from './presenter-base.ts';
import { videoPriceText } from './prices.ts';
import { replyField } from './reply-fields.ts';
import type { StepProps } from './step-props.ts';
import { spokenTextOf, taskIdOf } from './tasks/task-record.ts';

export function VideoDock({ work, view, accessToken }: StepProps) {
  const { busy, options = unknownOptions } = view;
  // The button is disabled by any reason, except while its own batch runs: then it shows that it
  // is busy instead.
  const reason = reasonAgainst({ work, view, accessToken });
  const isForTicked = speaksText(view);
  // False hides an estimate that is in the view but doesn't fit the ticked audios. The error is
  // hidden by the same rule.
  const estimate = isForTicked && view.estimate;
  const estimateError = isForTicked && view.estimateError;
  // The waiting text needs an estimate that may be asked for and has neither come nor failed.
  // Otherwise the line says that the ticked audios decide.
  const isAsked = isForTicked && work.availability().mayEstimate && !estimate && !estimateError;
  const estimated = replyField(estimate, ['estimated_points', 'estimatedPoints']);
  // A part that the estimate lacks shows as "-", so it isn't mistaken for 0 points.
  const part = (...keys: string[]) => replyField(estimate, keys, '-');
  return (
    <>
      <NoticeLine notice={view.notice} />
      <div className={s.line}>
        <span>预计扣点</span>
        {hasPointValue(estimated) ? (
          <Points>{`${formatExactPoints(estimated)} 点`}</Points>
        ) : (
          <span className="muted">{isAsked ? '等待服务端估算' : '按勾选的音频扣点，以实际为准'}</span>
        )}
      </div>
      <p className="hint">
        {estimate
          ? `画面 ${part('video_points', 'videoPoints')} 点 · 音频 ${part('audio_points', 'audioPoints')} 点 · 计费时长 ${part('billable_seconds', 'billableSeconds')} 秒`
          : `${videoPriceText(options.billing)}，最终扣点以服务端返回为准`}
      </p>
      {hasPointValue(estimated) && <p className="hint">按当前文案估算，实际按勾选的音频扣点</p>}
      <Message bare tone="danger">
        {estimateError}
      </Message>
      <Message bare tone="warning">
        {unvoicedText({ work, view })}
      </Message>
      <OwnThingsLine {...work.ownFilms()} unit="条" />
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
      <p className={`${s.reason} hint`}>{reason}</p>
    </>
  );
}

/** The service estimates one video of the text in the field, while the ticked audios are what is paid for. */
function speaksText({ audios, selectedAudioIds, script }: PresenterView): boolean {
  // None ticked leaves `audio` undefined, two leave one in `others`; both give false. The field is
  // trimmed before the comparison, so blanks around the script don't hide the price.
  const [audio, ...others] = audios.filter((record) => selectedAudioIds.includes(taskIdOf(record)));
  return audio !== undefined && others.length === 0 && spokenTextOf(audio) === script.trim();
}

/** Films speak the ticked audios, whatever the seller has written or chosen since. */
function unvoicedText({ work, view }: Pick<StepProps, 'work' | 'view'>): string {
  // Warns when the text or voice now chosen has no audio yet. If the text is voiced by "a" only
  // and "b" is chosen, the warning names the voice; with no audio of the text at all it names the
  // text.
  const { script, voiceId, selectedAudioIds } = view;
  const replacing = replacingVoice(view);
  const text = script.trim();
  if (!text || selectedAudioIds.length === 0) return '';
  // The voices of those audios that speak exactly the trimmed text; the same voice may occur
  // twice.
  const voices = work.voiced().flatMap((audio) => (audio.text === text ? [audio.voiceId] : []));
  // Only a voice that he has chosen: the first of the list says nothing about audios of earlier days. For one that was
  // withdrawn another speaks.
  const isOtherVoice = voiceId !== '' && !voices.some((id) => id === voiceId || id === replacing?.id);
  // The text is tested first, because without any voices `isOtherVoice` is true for every chosen
  // voice as well.
  const missing = voices.length === 0 ? '当前文案' : isOtherVoice && '当前音色';
  return missing ? `${missing}还没有配音，视频仍按勾选的音频生成` : '';
}

/** The first thing that holds the videos back, '' when they can be ordered. */
function reasonAgainst({ work, view, accessToken }: Pick<StepProps, 'work' | 'view' | 'accessToken'>): string {
  const { isClosed, closedText, lacksVoices, mayMakeVideos, videoClosedText } = work.availability();
  const { audios, selectedAudioIds, portrait, hasSubtitles, isAuthorized, busy } = view;
  // Tells a seller with audios to tick one, and one without to make or load some.
  const noAudioText = audios.length > 0 ? '请选择一个已完成的音频。' : '请先生成或刷新历史音频。';
  // The order is the order of the advice, since only the first that holds is shown. Without a
  // login and without a portrait, the seller reads about the login. The options come before voices
  // and styles, which are chosen from them.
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
  return reasons.find(([holds]) => holds)?.[1] ?? '';
}
