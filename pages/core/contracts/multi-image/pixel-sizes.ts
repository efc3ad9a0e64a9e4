import { isResolutionTier } from '../image-models/pixel-sizes.ts';
import { gptImageMaxPixels, legacySizeForRatio } from '../request-rules/image-sizes.ts';

/** The pixel size that the 3.0 model is asked for, and the one by which a task is labelled. */

const tableRatios = ['1:1', '3:4', '4:3', '9:16', '16:9'];

/** What the 3.0 model really gives at 1K differs from what it is asked for. */
const standardLabels: Readonly<Record<string, string>> = {
  '1:1': '1254x1254',
  '3:4': '1086x1448',
  '4:3': '1448x1086',
  '9:16': '941x1672',
  '16:9': '1672x941',
};

const compact = (text: string) => text.replace(/\s+/g, '');

/** '' for what is no ratio, or one whose long side is more than three times the short one. */
export function gptSizeForTierAndRatio(tier: string, ratio: string): string {
  const plain = compact(ratio);
  const isInTable = tableRatios.includes(plain) && isResolutionTier(tier);
  return isInTable ? legacySizeForRatio(plain, tier) : computedSizeForRatio(tier, plain);
}

function computedSizeForRatio(tier: string, ratio: string): string {
  const [width = 0, height = 0] = /^([1-9]\d{0,2}):([1-9]\d{0,2})$/.exec(ratio)?.slice(1).map(Number) ?? [];
  const [short, long] = [Math.min(width, height), Math.max(width, height)];
  if (short === 0 || long / short > 3) return '';
  const longSide = tier === '1K' ? 1024 : tier === '2K' ? 2048 : 3840;
  const withinPixels = tier === '4K' ? Math.sqrt(gptImageMaxPixels / (width * height)) : Number.POSITIVE_INFINITY;
  const unit = Math.max(1, Math.floor(Math.min(longSide / long, withinPixels)));
  return `${width * unit}x${height * unit}`;
}

function sizeLabelForTierAndRatio(tier: string, ratio: string): string {
  const label = tier === '1K' ? standardLabels[compact(ratio)] : undefined;
  return label ?? gptSizeForTierAndRatio(tier, ratio);
}

export function multiImageSizeLabel(family: string, tier: string, ratio: string): string {
  if (family === 'nano') return `Ombrix2.0 ${tier}`;
  return ratio === 'auto' ? '自动' : sizeLabelForTierAndRatio(tier, ratio);
}
