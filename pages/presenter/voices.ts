/*
 * Turns untyped replies of the service into sorted voices and into emotions, and picks the
 * emotions that a chosen voice can be given. Both parsers read alternative key spellings, drop
 * entries without an id and show the id where a name is missing. An empty id list means no limit
 * on either side, and emotionsOfVoice depends on that when it matches the two.
 */
import { type Fields, readFirstText } from '../core/base/read-first.ts';
import { finiteNumberOr, scalarText } from '../core/base/reply-readers.ts';
import { idList, recordsIn } from './reply-fields.ts';

export interface PresenterVoice {
  id: string;
  name: string;
  enabled: boolean;
  /** "female", "male", "neutral" or another word of the service. */
  gender: string;
  style: string;
  /** A code such as zh-CN. */
  language: string;
  languageName: string;
  sortOrder: number;
  /** None: the voice sets no limit. */
  supportedEmotionIds: string[];
}

export interface Emotion {
  id: string;
  name: string;
  enabled: boolean;
  /** The voices that know it; none: all of them. */
  voiceIds: string[];
}

const chineseOrder = new Intl.Collator('zh-Hans-CN');
export const byChineseName = (one: { name: string }, other: { name: string }): number =>
  chineseOrder.compare(one.name, other.name);

/**
 * A difference of 0 is falsy, so equal places go by name: 10 and 20 give -10, while 10 and 10
 * compare the names.
 */
export const byPlace = (one: PresenterVoice, other: PresenterVoice): number =>
  one.sortOrder - other.sortOrder || byChineseName(one, other);

const nameKeys = ['name', 'label', 'title'];

export function parsePresenterVoices(list: unknown): PresenterVoice[] {
  return recordsIn(list)
    .map(voiceOf)
    .filter(({ id }) => id)
    .toSorted(byPlace);
}

/**
 * Only an explicit false disables a voice, so a reply without the field leaves it enabled. Without
 * a usable place it gets 1000, which puts it behind voices with smaller numbers.
 */
function voiceOf(fields: Fields): PresenterVoice {
  const id = readFirstText(fields, ['voice_id', 'voiceId', 'id']);
  return {
    id,
    name: readFirstText(fields, nameKeys) || id,
    enabled: fields.enabled !== false,
    gender: scalarText(fields.gender).toLowerCase(),
    style: scalarText(fields.style),
    language: scalarText(fields.language),
    languageName: readFirstText(fields, ['language_name', 'languageName']),
    sortOrder: finiteNumberOr(fields.sort_order ?? fields.sortOrder, 1000),
    supportedEmotionIds: idList(fields.supported_emotions ?? fields.supportedEmotions),
  };
}

/** Emotions come as records or as plain words. */
export function parseEmotions(list: unknown): Emotion[] {
  const records = recordsIn(list);
  if (records.length === 0) return idList(list).map((id) => ({ id, name: id, enabled: true, voiceIds: [] }));
  return records
    .map((fields) => {
      const id = readFirstText(fields, ['emotion_id', 'emotionId', 'id', 'emotion', 'value', 'key']);
      return {
        id,
        name: readFirstText(fields, nameKeys) || id,
        enabled: fields.enabled !== false,
        voiceIds: idList(fields.voice_ids ?? fields.voiceIds),
      };
    })
    .filter(({ id }) => id);
}

/** What a voice can express. */
export function emotionsOfVoice(emotions: readonly Emotion[], voice: PresenterVoice | undefined): Emotion[] {
  // Without a voice nothing is known and the id compared is empty, so emotions that are bound to
  // certain voices drop out and the unbound ones remain.
  const known = voice?.supportedEmotionIds ?? [];
  return emotions.filter(
    ({ id, enabled, voiceIds }) =>
      enabled &&
      (known.length === 0 || known.includes(id)) &&
      (voiceIds.length === 0 || voiceIds.includes(voice?.id ?? '')),
  );
}
