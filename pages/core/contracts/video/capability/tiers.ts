import { isRecord, readFirst } from '../../../base/read-first.ts';
import { isCapabilityUsable } from './availability.ts';
import { isHiddenVideoCapability } from './model-ids.ts';
import { firstNonEmpty, type VideoCapability } from './read-record.ts';

/** Per-second video models come in three editions, each at two resolutions. This is the order in which they are shown. */
export const videoTierTable = [
  { key: '480-mini', resolution: '480', tier: 'mini' },
  { key: '720-mini', resolution: '720', tier: 'mini' },
  { key: '480-fast', resolution: '480', tier: 'fast' },
  { key: '720-fast', resolution: '720', tier: 'fast' },
  { key: '480-full', resolution: '480', tier: 'full' },
  { key: '720-full', resolution: '720', tier: 'full' },
] as const;

export type VideoTierSlot = (typeof videoTierTable)[number];
export type VideoResolution = VideoTierSlot['resolution'];
export type VideoTier = VideoTierSlot['tier'];

export interface VideoTierOption {
  key: VideoTierSlot['key'];
  resolution: VideoResolution;
  tier: VideoTier;
  /** May be empty. */
  label: string;
  capability: VideoCapability;
}

const resolutionKeys = ['resolution', 'output_resolution', 'outputResolution'];
const tierKeys = ['variant', 'version', 'tier', 'speed_tier', 'speedTier', 'model_tier', 'modelTier', 'edition'];

export function capabilityDisplayName(capability: VideoCapability): string {
  return String(firstNonEmpty(capability, ['display_name', 'displayName', 'name']) ?? '').trim();
}

/** Fields of the record come first, then its limits and choices; the name decides only when they say nothing. */
export function videoResolutionOf(capability: VideoCapability): VideoResolution | undefined {
  const enumOptions = firstNonEmpty(capability, ['enum_options', 'enumOptions']);
  const choices = isRecord(enumOptions) && Array.isArray(enumOptions.resolution) ? enumOptions.resolution : [];
  return firstWord(
    [
      readFirst(capability, resolutionKeys),
      readFirst(capability.limits, resolutionKeys),
      ...choices,
      capabilityDisplayName(capability),
    ],
    resolutionWord,
  );
}

function resolutionWord(text: string): VideoResolution | undefined {
  return /(?<!\d)(?:480|720)(?!\d)/.exec(text)?.[0] as VideoResolution | undefined;
}

const tierMarker = String.raw`(?:(?:mini|fast|full|pro|standard|normal|max)\b|满血|正式)`;
const nameWithTier = new RegExp(String.raw`^(?:(?:480|720)p?\s*${tierMarker}|${tierMarker}.*(?:480|720)p?$)`, 'is');

/** Any model may have "fast" or "pro" in its name: the name counts only when it is built of resolution and edition. */
export function videoTierOf(capability: VideoCapability): VideoTier | undefined {
  const name = capabilityDisplayName(capability);
  return firstWord(
    [readFirst(capability, tierKeys), readFirst(capability.limits, tierKeys), nameWithTier.test(name) ? name : ''],
    videoTierWord,
  );
}

function videoTierWord(text: string): VideoTier | undefined {
  if (/\bmini\b|迷你|轻量/i.test(text)) return 'mini';
  if (/满血|正式|\b(?:full(?:[-_\s]?power)?|pro|max|standard|normal)\b/i.test(text)) return 'full';
  if (/\b(?:fast|turbo)\b|极速|快速/i.test(text)) return 'fast';
  return undefined;
}

/** What the first candidate that yields a word yields. */
function firstWord<Word>(candidates: unknown[], wordOf: (text: string) => Word | undefined): Word | undefined {
  for (const candidate of candidates) {
    const word = wordOf(String(candidate ?? ''));
    if (word) return word;
  }
  return undefined;
}

/** The display name without the family name, which all editions share. */
export function videoTierLabel(capability: VideoCapability): string {
  return capabilityDisplayName(capability)
    .replaceAll('正式版', '满血版')
    .replace(/\bseedance(?:[-\s]*\d+(?:\.\d+)*)?\b/gi, '')
    .replace(/\s{2,}/g, ' ')
    .replace(/^[-·：:\s]+|[-·：:\s]+$/g, '');
}

export function videoTierOptionOf(capability: VideoCapability | null | undefined): VideoTierOption | undefined {
  if (!capability || isHiddenVideoCapability(capability)) return undefined;
  const resolution = videoResolutionOf(capability);
  const tier = videoTierOf(capability);
  const slot = videoTierTable.find((row) => row.resolution === resolution && row.tier === tier);
  return slot && { ...slot, label: videoTierLabel(capability), capability };
}

/** One option for each slot: the first usable model, or the first at all when none can be used. */
export function videoTierOptions(capabilities: readonly VideoCapability[]): VideoTierOption[] {
  const options = capabilities.map(videoTierOptionOf).filter((option) => option !== undefined);
  return videoTierTable.flatMap(({ key }) => {
    const candidates = options.filter((option) => option.key === key);
    return candidates.find((option) => isCapabilityUsable(option.capability)) ?? candidates[0] ?? [];
  });
}
