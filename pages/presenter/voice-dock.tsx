/*
 * Shows what the audios will cost, orders them and leads on to the videos. AudioCost prices the
 * audios that work.audiosDue() still lists, by the service's quote if that is enabled and by a
 * local estimate otherwise. Ordering and going on are held back separately: the first needs a
 * voice, text and permission, the second a selected audio.
 */
import { OwnThingsLine } from '../forms/own-things-line.tsx';
import { useServerQuoteEstimate } from '../forms/use-server-quote-estimate.ts';
import { Button, Message, Points } from '../ui/index.ts';
import { noVoiceText } from './availability.ts';
import { chosenVoice, replacingVoice } from './choices.ts';
import { NoticeLine } from './notice-line.tsx';
import { unknownOptions } from './options.ts';
import s from './presenter.module.css';
import { audioEstimateText, audioPriceText } from './prices.ts';
import type { StepProps } from './step-props.ts';

interface VoiceDockProps extends StepProps {
  /** The service's switches, which say whether it quotes audios itself. */
  permissions: unknown;
}

export function VoiceDock({ work, view, permissions, onStep }: VoiceDockProps) {
  const { busy, audios, selectedAudioIds } = view;
  const { mayVoice, lacksVoices } = work.availability();
  // Drafts count as text too, so audios can be ordered while the script field is empty.
  const hasText = view.script !== '' || view.drafts.length > 0;
  const replacing = replacingVoice(view);
  // These conditions disable the button even during its own run, whereas busy 'tts' alone leaves
  // it to show 提交中.
  const isHeldBack = !mayVoice || !chosenVoice(view) || !hasText;
  // Clears the notice first, since the view that carries it is shared with the next step.
  const goOn = () => {
    work.clearNotice();
    onStep('video');
  };
  // The hint about ticking an audio appears when there are some but none is selected, which is
  // what disables the button for the next step.
  return (
    <>
      <NoticeLine notice={view.notice} />
      {lacksVoices && (
        <Message bare tone="danger">
          {noVoiceText}
        </Message>
      )}
      <AudioCost work={work} view={view} permissions={permissions} />
      <Message bare tone="warning">
        {replacing && `所选音色已下线，将使用${replacing.name}`}
      </Message>
      <Message bare tone="warning">
        {work.leftOutText()}
      </Message>
      <OwnThingsLine {...work.ownAudios()} unit="条" />
      <Button
        kind="spend"
        size="l"
        wide
        busy={busy === 'tts' && '提交中'}
        disabled={isHeldBack || (busy !== undefined && busy !== 'tts')}
        onClick={work.submitAudioBatch}
      >
        生成音频
      </Button>
      <Button kind="primary" wide disabled={selectedAudioIds.length === 0} onClick={goOn}>
        下一步：合成视频
      </Button>
      <p className="hint">
        最终扣点以服务端返回为准
        {audios.length > 0 && selectedAudioIds.length === 0 && ' · 在左侧勾选已完成的音频。'}
      </p>
    </>
  );
}

function AudioCost({ work, view, permissions }: Pick<VoiceDockProps, 'work' | 'view' | 'permissions'>) {
  const due = work.audiosDue();
  // The body is spread last, so a task_type of its own would replace the one given here.
  const requests = due.map(({ body }) => ({ task_type: 'digital_human_tts', ...body }));
  // A hook, so it is called on each render, even when nothing is due and requests is empty. Its
  // enabled flag decides below between quote and estimate.
  const quote = useServerQuoteEstimate(work.apiClient, permissions, 'digital_human_tts', 'tts', requests);
  const { billing } = view.options ?? unknownOptions;
  const texts = due.map(({ text }) => text);
  const label = quote.enabled ? quote.label : audioEstimateText(texts, billing);
  const hasText = view.script.trim() !== '' || view.drafts.length > 0;
  // Nothing due has two meanings. With a script or drafts present, the texts were already
  // submitted and cost nothing more; without any text the plain label is shown, muted.
  return (
    <div className={s.line}>
      <span>{quote.enabled ? '服务端报价' : audioPriceText(billing)}</span>
      {due.length > 0 ? (
        <Points>{label}</Points>
      ) : (
        <span className="muted">{hasText ? '已提交，不重复扣点' : label}</span>
      )}
    </div>
  );
}
