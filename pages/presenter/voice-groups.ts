/*
 * Sorts voices into titled groups and puts their language, gender and style into Chinese words.
 * groupPresenterVoices first filters and orders the voices, then gives each to the first group
 * that takes it. The language names serve both the voice descriptions and the filter's options, so
 * the two agree.
 */
import { byChineseName, byPlace, type PresenterVoice } from './voices.ts';

const languageNames: Record<string, string> = {
  'zh-CN': '中文普通话',
  'zh-HK': '粤语',
  en: '英文',
  ja: '日文',
  ko: '韩文',
  es: '西班牙语',
  pt: '葡萄牙语',
  fr: '法语',
  de: '德语',
  it: '意大利语',
  ru: '俄语',
  th: '泰语',
  vi: '越南语',
  id: '印尼语',
  hi: '印地语',
};

/**
 * Looked up before the brackets are stripped, which would turn '中文 (粤语)' into '中文粤语' instead of
 * '粤语'.
 */
const namesByServiceName: Record<string, string> = { '中文 (普通话)': '中文普通话', '中文 (粤语)': '粤语' };

function presenterLanguageName(code: string, name: string): string {
  // Removes the brackets and spaces but keeps what they enclose: '英文 (美国)' becomes '英文美国'.
  const shown = namesByServiceName[name] ?? name.replace(/[()（）\s]/g, '');
  // Without a name the code decides: 'en' gives 英文, an unlisted code is shown as it is.
  return shown || languageNames[code] || code || '未知语言';
}

const genderLabels: Record<string, string> = { female: '女声', male: '男声', neutral: '中性' };
export const genderOptions = Object.entries(genderLabels).map(([value, label]) => ({ value, label }));

export function voiceDescription({ gender, style, language, languageName }: PresenterVoice): string {
  // Without this guard a voice with neither code nor name would be described as 未知语言 rather than
  // by its other parts.
  const hasLanguage = language || languageName;
  const parts = [genderLabels[gender], style, hasLanguage && presenterLanguageName(language, languageName)];
  return parts.filter(Boolean).join(' · ') || '服务端音色';
}

const languageOrder = ['zh-CN', 'zh-HK', 'en', 'ja', 'ko'];

/** The languages that the enabled voices speak, the usual ones first. */
export function languageOptions(voices: readonly PresenterVoice[]): { value: string; label: string }[] {
  const names = new Map<string, string>();
  for (const { enabled, language, languageName } of voices) {
    // The first enabled voice of a language names it; later ones with another spelling add no
    // second entry.
    if (enabled && language && !names.has(language)) names.set(language, presenterLanguageName(language, languageName));
  }
  // Codes outside the list share the place 5, after 'ko' at 4, and are then ordered by name.
  const place = (code: string) => (languageOrder.includes(code) ? languageOrder.indexOf(code) : languageOrder.length);
  return [...names]
    .map(([value, name]) => ({ value, name }))
    .toSorted((one, other) => place(one.value) - place(other.value) || byChineseName(one, other))
    .map(({ value, name }) => ({ value, label: name }));
}

const recommendedNames = [
  '少女音色',
  '御姐音色',
  '成熟女性音色',
  '甜美女性音色',
  '新闻女声',
  '播报男声',
  '温润男声',
  '甜美女声',
];

/**
 * The group 中性 relies on this alone, so it also takes Mandarin voices whose gender is missing or
 * unknown.
 */
const isMandarin = ({ language }: PresenterVoice) => language === 'zh-CN';

/** The first group that takes a voice has it. */
const groups: readonly [title: string, takes: (voice: PresenterVoice) => boolean][] = [
  ['推荐口播', ({ name }) => recommendedNames.includes(name)],
  ['男声', (voice) => isMandarin(voice) && voice.gender === 'male'],
  ['女声', (voice) => isMandarin(voice) && voice.gender === 'female'],
  ['中性', isMandarin],
  ['粤语', ({ language }) => language === 'zh-HK'],
  ['更多语言', () => true],
];

export interface VoiceFilter {
  search: string;
  /** '' for all. */
  language: string;
  gender: string;
}

export function groupPresenterVoices(
  voices: readonly PresenterVoice[],
  { search, language, gender }: VoiceFilter,
): { title: string; voices: PresenterVoice[] }[] {
  const wanted = search.trim().toLowerCase();
  // A blank search matches each text, because every string includes ''. Otherwise one of the three
  // texts must contain it, in any case.
  const left = voices
    .filter(
      (voice) =>
        voice.enabled &&
        (!language || voice.language === language) &&
        (!gender || voice.gender === gender) &&
        [voice.name, voice.style, voice.languageName].some((text) => text.toLowerCase().includes(wanted)),
    )
    .toSorted(byPlace);
  // The last group takes everything, so the index is never -1 and no voice is dropped.
  const groupOf = (voice: PresenterVoice) => groups.findIndex(([, takes]) => takes(voice));
  const byRecommendation = (one: PresenterVoice, other: PresenterVoice) =>
    recommendedNames.indexOf(one.name) - recommendedNames.indexOf(other.name);
  return groups
    .map(([title], index) => {
      // A recommended male voice appears under 推荐口播 and not again under 男声. That group follows the
      // order of recommendedNames; the others keep byPlace.
      const members = left.filter((voice) => groupOf(voice) === index);
      return { title, voices: index === 0 ? members.toSorted(byRecommendation) : members };
    })
    .filter((group) => group.voices.length > 0);
}
