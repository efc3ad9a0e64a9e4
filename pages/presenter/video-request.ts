import type { Fields } from '../core/base/read-first.ts';
import { chosenEmotion, chosenRatio, chosenVoice, sentStyle } from './choices.ts';
import type { PresenterView } from './presenter-base.ts';
import { builtInRatios, sentNumbers } from './presenter-form.ts';
import { makeDigitalHumanRequestId } from './request-journal.ts';
import { emotionIdOf, speedOf, spokenTextOf, type TaskRecord, voiceIdOf, volumeOf } from './tasks/task-record.ts';

/** A number of the audio's own request; those outside the service's limits give way to the form's. */
function ownNumber(text: string, [min, max]: readonly [number, number], otherwise: number): number {
  const number = text === '' ? Number.NaN : Number(text);
  return number >= min && number <= max ? number : otherwise;
}

/** The order of the fields belongs to the signature of the request and must stay. */
export function videoRequest(view: PresenterView, audio: TaskRecord) {
  const script = spokenTextOf(audio) || view.script.trim();
  const { speed, volume } = sentNumbers(view);
  const emotionId = emotionIdOf(audio) || chosenEmotion(view)?.id;
  return {
    client_request_id: makeDigitalHumanRequestId('dh-video'),
    script,
    script_text: script,
    voice_id: voiceIdOf(audio) || chosenVoice(view)?.id,
    speed: ownNumber(speedOf(audio), [0.5, 2], speed),
    volume: ownNumber(volumeOf(audio), [0.1, 2], volume),
    ...(emotionId && { emotion_id: emotionId }),
    avatar_image_url: view.portrait?.url.trim(),
    aspect_ratio: chosenRatio(view) || builtInRatios[0],
    subtitle_enabled: view.hasSubtitles,
    subtitle_style: sentStyle(view),
    authorization_confirmed: true,
  };
}

/** Stands in the list until the service has named the task. */
export function placeholderOf({ authorization_confirmed: _, ...request }: Fields, signature: string): TaskRecord {
  return { ...request, signature, task_type: 'video', status: 'queued', progress: 2, current_step: '等待服务端接收' };
}
