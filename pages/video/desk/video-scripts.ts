import { apiErrorMessage, reasonForSeller } from '../../core/api/error-texts/cloud-failure.ts';
import { isRefusal, refusedPart } from '../../core/api/transport/reply-envelope.ts';
import { type BusinessMode, businessModeWireName } from '../../core/base/business-mode.ts';
import { type Fields, isRecord, readFirst, readFirstText } from '../../core/base/read-first.ts';
import { listFromReply } from '../../core/base/reply-lists.ts';
import { finiteNumberOr } from '../../core/base/reply-readers.ts';
import { scriptImageRefs } from '../../core/contracts/request-rules/script-references.ts';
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
  /** The program's own: the service may give scripts of two wishes the same. */
  id: string;
  title: string;
  /** All of it, as the video model gets it. */
  text: string;
  shots: Shot[];
  /** Absent: the script can be read, but no film can be made from it. */
  settings?: ScriptSettings;
}

/** The pictures as a wish names them: by their ids alone. One without a usable id is missing. */
export function scriptReferences(pictures: readonly UploadedMaterial[]): Fields[] {
  return pictures.flatMap(({ assetId, imageId }, index) => {
    const picture = { placeholder: pictureName(index), role: 'product_image' };
    const names = [
      { ...picture, asset_id: assetId },
      { ...picture, image_id: imageId },
    ];
    return scriptImageRefs(names).slice(0, 1);
  });
}

/** The wish for scripts. The one place that knows how the service names its fields. */
export function scriptRequest(
  form: Omit<DeskForm, 'pictures'>,
  references: readonly Fields[],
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
    image_refs: references,
  };
}

/** The scripts of a reply. What has no text is none. */
export function scriptsOfReply(reply: unknown): VideoScript[] {
  return listFromReply(reply, ['scripts', 'items', 'list'])
    .filter(isRecord)
    .map(scriptOf)
    .filter(({ text }) => text !== '');
}

/** Why a reply brings none. Some refusals, such as that of too few points, come with the status of a success. */
export function reasonWithoutScripts(reply: unknown): string {
  if (!isRefusal(reply)) return '服务端未返回脚本，请稍后重试';
  const part = refusedPart(reply);
  return reasonForSeller(part) || apiErrorMessage(200, part);
}

function scriptOf(fields: Fields, index: number): VideoScript {
  const shots = listFromReply(fields, ['shots', 'scenes']).filter(isRecord).map(shotOf);
  const written = readFirstText(fields, ['script_text', 'scriptText', 'script', 'content', 'text']);
  const settings = settingsOf(readFirst(fields, ['parameters', 'params', 'video_settings']));
  return {
    id: crypto.randomUUID(),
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
