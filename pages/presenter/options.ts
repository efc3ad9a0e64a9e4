/*
 * Turns the service's reply into one complete record of what the page may offer. The reply is
 * flattened first, each field is then looked up under its possible names, and voices, emotions and
 * prices go on to their own parsers. Missing parts get defaults, so an empty reply also gives a
 * usable record, which serves until the real one has come.
 */
import { type Fields, readFirstText } from '../core/base/read-first.ts';
import { finiteNumberOr, recordOrEmpty } from '../core/base/reply-readers.ts';
import { type PresenterBillingRules, presenterBillingRules } from './prices.ts';
import { idList, mergedReply, recordsIn } from './reply-fields.ts';
import { type Emotion, type PresenterVoice, parseEmotions, parsePresenterVoices } from './voices.ts';

interface SubtitleStyle {
  id: string;
  name: string;
  enabled: boolean;
}

/** What the service offers on this page. */
export interface PresenterOptions {
  isOpen: boolean;
  /** Why it is closed, in the service's words. */
  reason: string;
  writesScripts: boolean;
  checksPortraits: boolean;
  estimates: boolean;
  /**
   * Needs an explicit true, while the switches above are on unless the reply says false.
   */
  makesVideos: boolean;
  voices: PresenterVoice[];
  emotions: Emotion[];
  /**
   * Not empty even when the reply names none, since the built-in styles then stand in.
   */
  subtitleStyles: SubtitleStyle[];
  ratios: string[];
  /**
   * Each number falls back by itself, to 50, 800 and 300.
   */
  scriptLimits: { min: number; max: number; recommended: number };
  billing: PresenterBillingRules;
}

/**
 * Replaced as a whole: a reply with a single style leaves none of these three.
 */
const builtInStyles: SubtitleStyle[] = [
  { id: 'clean_white', name: '简洁白字', enabled: true },
  { id: 'black_bar', name: '黑底白字', enabled: true },
  { id: 'ecommerce', name: '电商口播', enabled: true },
];

export function readPresenterOptions(reply: unknown): PresenterOptions {
  const fields = mergedReply(reply);
  // Skips null and undefined only. False, 0 and an empty list count as found, so an empty
  // voice_list hides a filled voices.
  const first = (...keys: string[]) =>
    keys.map((key) => fields[key]).find((value) => (value ?? undefined) !== undefined);
  /** Open unless one of its names says otherwise. */
  const isOpen = (...keys: string[]) => keys.every((key) => fields[key] !== false);
  const limits = recordOrEmpty(first('script_limits', 'scriptLimits'));
  // The map also hands over the place in the list, from which a style without an id gets one.
  const styles = recordsIn(first('subtitle_styles', 'subtitleStyles')).map(subtitleStyle);
  return {
    isOpen: isOpen('enabled'),
    reason: readFirstText(fields, ['unavailable_reason', 'unavailableReason', 'message']),
    writesScripts: isOpen('script_enabled', 'scriptEnabled'),
    checksPortraits: isOpen('avatar_check_enabled', 'avatarCheckEnabled'),
    estimates: isOpen('estimate_enabled', 'estimateEnabled'),
    makesVideos: fields.video_generation_enabled === true || fields.videoGenerationEnabled === true,
    voices: parsePresenterVoices(first('voice_list', 'voiceList', 'voices')),
    emotions: parseEmotions(
      first(
        'emotion_list',
        'emotionList',
        'emotions',
        'emotion_options',
        'emotionOptions',
        'voice_emotions',
        'voiceEmotions',
      ),
    ),
    subtitleStyles: styles.length > 0 ? styles : builtInStyles,
    ratios: idList([fields.aspect_ratios, fields.aspectRatios].find(Array.isArray)),
    scriptLimits: {
      min: finiteNumberOr(limits.min_chars, 50),
      max: finiteNumberOr(limits.max_chars, 800),
      recommended: finiteNumberOr(limits.recommended_chars, 300),
    },
    billing: presenterBillingRules(first('billing_rules', 'billingRules', 'pricing')),
  };
}

function subtitleStyle(fields: Fields, index: number): SubtitleStyle {
  // The third style without an id becomes subtitle_3, and without a name it is shown under that id
  // as well. Such an id changes when the service reorders its list.
  const id = readFirstText(fields, ['id', 'style_id', 'styleId']) || `subtitle_${index + 1}`;
  return { id, name: readFirstText(fields, ['name', 'label', 'title']) || id, enabled: fields.enabled !== false };
}

/** What holds until the service has answered. */
export const unknownOptions = readPresenterOptions({});
