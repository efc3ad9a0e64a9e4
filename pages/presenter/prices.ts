/*
 * Reads the service's billing rules into plain numbers and words them as the price hints of the
 * page. `presenterBillingRules` comes first and fills gaps with usual prices; the text functions
 * take its result and do no checks of their own.
 */
import { inBothSpellings } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { compactPointText } from '../core/tasks/points.ts';

export interface PresenterBillingRules {
  scriptGeneratePoints: number;
  ttsCharsPerUnit: number;
  ttsPointsPerUnit: number;
  /** Absent: the service names the price with the task. */
  videoPointsPerSecond: number | undefined;
}

/**
 * The order within a list matters: the first name that holds a finite number wins, and the later
 * ones are not looked at.
 */
const keys = {
  scriptGeneratePoints: inBothSpellings('script_generate_points', 'script_generation_points', 'script_points_per_task'),
  ttsCharsPerUnit: inBothSpellings(
    'tts_chars_per_unit',
    'tts_chars_per_step',
    'audio_chars_per_unit',
    'audio_chars_per_point',
  ),
  ttsPointsPerUnit: inBothSpellings(
    'tts_points_per_unit',
    'tts_points_per_step',
    'audio_points_per_unit',
    'tts_points_per_200_chars',
  ),
  videoPointsPerSecond: inBothSpellings('video_points_per_second', 'video_points_per_sec'),
} as const;

export function presenterBillingRules(rules: unknown): PresenterBillingRules {
  // Numbers may come as text: '0.3' is read as 0.3, while a missing field becomes NaN and is
  // passed over.
  const fields = recordOrEmpty(rules);
  /** A rule that is null costs nothing; only a missing one has the usual price. */
  const amount = (rule: keyof typeof keys) => keys[rule].map((key) => Number(fields[key])).find(Number.isFinite);
  // Characters per unit are divided by later on, so they are kept whole and at least 1: a rule of
  // 0 becomes 1.
  return {
    scriptGeneratePoints: amount('scriptGeneratePoints') ?? 0.2,
    ttsCharsPerUnit: Math.max(1, Math.round(amount('ttsCharsPerUnit') ?? 200)),
    ttsPointsPerUnit: amount('ttsPointsPerUnit') ?? 0.5,
    videoPointsPerSecond: amount('videoPointsPerSecond'),
  };
}

export const scriptPriceText = (rules: PresenterBillingRules): string =>
  `口播文案 ${compactPointText(rules.scriptGeneratePoints)} 点/次`;

export const audioPriceText = ({ ttsCharsPerUnit, ttsPointsPerUnit }: PresenterBillingRules): string =>
  `正式音频每 ${ttsCharsPerUnit} 字 ${compactPointText(ttsPointsPerUnit)} 点`;

export const videoPriceText = ({ videoPointsPerSecond }: PresenterBillingRules): string =>
  videoPointsPerSecond === undefined
    ? '视频画面按服务端确认扣点'
    : `视频画面 ${compactPointText(videoPointsPerSecond)} 点/秒`;

/**
 * Spaces and line breaks aren't counted. The length is in UTF-16 units, so most emoji count as two
 * or more.
 */
export const spokenLength = (text: string): number => text.replace(/\s/g, '').length;

/** Every text is billed by itself, in whole units. */
export function audioEstimateText(texts: readonly string[], rules: PresenterBillingRules): string {
  // With 200 characters per unit, texts of 201 and 30 take 2 + 1 = 3 units, which is 1.5 points at
  // 0.5 each. Joined they would take only 2.
  const units = texts.reduce((sum, text) => sum + Math.ceil(spokenLength(text) / rules.ttsCharsPerUnit), 0);
  const points = units * rules.ttsPointsPerUnit;
  return points > 0 ? `当前约 ${compactPointText(points)} 点` : '填写文案后显示预估';
}
