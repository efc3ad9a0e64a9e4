import { firstPresentField, recordOrEmpty } from '../core/base/reply-readers.ts';
import { mergedReply, recordsIn } from './reply-fields.ts';

const folder = 'digital-human/voice-previews/';

/** The clip of each voice that has one. */
export type VoicePreviews = ReadonlyMap<string, string>;

/** Reads which clip belongs to which voice; nothing outside the folder of the clips can be named. */
export function parseVoicePreviewManifest(manifest: unknown): VoicePreviews {
  const fields = mergedReply(manifest);
  const listed = recordsIn(fields.voices ?? fields.items).map((voice): [string, unknown] => [
    firstPresentField(voice, ['voice_id', 'voiceId', 'id']),
    firstPresentField(voice, ['file', 'filename', 'audio', 'path']),
  ]);
  const pairs = [...listed, ...Object.entries(recordOrEmpty(fields.previews))];
  const found = pairs.length > 0 ? pairs : Object.entries(fields).filter(([, value]) => typeof value === 'string');
  return new Map(found.map(([id, file]) => [id.trim(), cleanFile(file)] as const).filter(([id, file]) => id && file));
}

function cleanFile(value: unknown): string {
  const file = String(value ?? '')
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\/+/, '');
  return file.includes('..') || /^[a-z][a-z\d+.-]*:/i.test(file) ? '' : file;
}

/** Undefined: the voice can't be tried yet. */
export function previewAddress(previews: VoicePreviews, voiceId: string): string | undefined {
  const file = previews.get(voiceId);
  return file && (file.startsWith(folder) ? file : folder + file);
}

/** Clips are a convenience: without their list the page only lacks the buttons that play them. */
export async function loadVoicePreviews(): Promise<VoicePreviews> {
  try {
    const reply = await fetch(`${folder}manifest.json`, { cache: 'no-store' });
    return parseVoicePreviewManifest(reply.ok ? await reply.json() : undefined);
  } catch {
    return new Map();
  }
}
