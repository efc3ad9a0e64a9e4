import { type BusinessMode, businessModeWireName } from '../../core/base/business-mode.ts';
import { type Fields, isRecord, readFirst, readFirstText } from '../../core/base/read-first.ts';
import { listFromReply } from '../../core/base/reply-lists.ts';
import { finiteNumberOr } from '../../core/base/reply-readers.ts';
import type { ScriptSettings } from '../../forms/workspace-page.ts';
import type { UploadedMaterial } from '../materials/upload-material.ts';
import { type DeskForm, pictureName } from './desk-form.ts';

/** One take of a script. */
interface Shot {
  time: string;
  picture: string;
  voice: string;
}

export interface VideoScript {
  id: string;
  title: string;
  /** All of it, as the video model gets it. */
  text: string;
  shots: Shot[];
  /** Absent: the script can be read, but no film can be made from it. */
  settings?: ScriptSettings;
}

/** The wish for scripts. The one place that knows how the service names its fields. */
export function scriptRequest(
  form: Omit<DeskForm, 'pictures'>,
  pictures: readonly UploadedMaterial[],
  own: { clientRequestId: string; businessMode: BusinessMode },
): Fields {
  return {
    client_request_id: own.clientRequestId,
    business_mode: businessModeWireName(own.businessMode),
    prompt: form.prompt.trim(),
    duration_seconds: form.durationSeconds,
    aspect_ratio: form.aspectRatio,
    resolution: form.resolution,
    generate_audio: form.generateAudio,
    // No address: a picture that carries one is left out of the request.
    image_refs: pictures.map(({ assetId }, index) => ({
      placeholder: pictureName(index),
      role: 'product_image',
      asset_id: assetId,
    })),
  };
}

/** The scripts of a reply. What has no text is none. */
export function scriptsOfReply(reply: unknown): VideoScript[] {
  return listFromReply(reply, ['scripts', 'items', 'list'])
    .filter(isRecord)
    .map(scriptOf)
    .filter(({ text }) => text !== '');
}

function scriptOf(fields: Fields, index: number): VideoScript {
  const shots = listFromReply(fields, ['shots', 'scenes']).filter(isRecord).map(shotOf);
  const written = readFirstText(fields, ['script_text', 'scriptText', 'script', 'content', 'text']);
  const settings = settingsOf(readFirst(fields, ['parameters', 'params', 'video_settings']));
  return {
    id: readFirstText(fields, ['script_id', 'scriptId', 'id']) || String(index + 1),
    title: readFirstText(fields, ['title', 'name']) || `脚本 ${index + 1}`,
    text: written || shots.map(({ time, picture, voice }) => [time, picture, voice].join(' ').trim()).join('\n'),
    shots,
    ...(settings && { settings }),
  };
}

function shotOf(fields: Fields): Shot {
  const [start, end] = [
    ['start_seconds', 'start'],
    ['end_seconds', 'end'],
  ].map((names) => readFirstText(fields, names));
  return {
    time: start && end ? `${start}–${end} 秒` : readFirstText(fields, ['time']),
    picture: readFirstText(fields, ['picture', 'visual', 'description']),
    voice: readFirstText(fields, ['voice_over', 'voiceOver', 'narration']),
  };
}

function settingsOf(parameters: unknown): ScriptSettings | undefined {
  if (!isRecord(parameters)) return undefined;
  return {
    durationSeconds: finiteNumberOr(readFirst(parameters, ['duration', 'duration_seconds']), 0),
    aspectRatio: readFirstText(parameters, ['aspect_ratio', 'aspectRatio', 'ratio']),
    resolution: readFirstText(parameters, ['resolution']),
    generateAudio: readFirst(parameters, ['generate_audio', 'generateAudio']) === true,
  };
}
