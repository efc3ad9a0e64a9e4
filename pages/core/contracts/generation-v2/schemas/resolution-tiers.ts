import {
  gpt25ResolutionAspectRatioSizes,
  type RatioSizes,
  type ResolutionTier,
  resolutionTiers,
} from '../../image-models/pixel-sizes.ts';
import { type Schema, when } from './shapes.ts';

export const buyerShowRatios: readonly string[] = '1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9'.split(' ');

/** The ratios that a workflow offers at a tier, each with its pixel size. */
export function imageWorkflowRatioSizes(
  workflowId: string,
  tier: ResolutionTier,
  buyerShowRestricted = false,
): RatioSizes {
  const sizes = gpt25ResolutionAspectRatioSizes[tier];
  if (workflowId === 'white_bg') return pick(sizes, ['1:1']);
  if (workflowId === 'buyer_show' && buyerShowRestricted) return pick(sizes, buyerShowRatios);
  return { ...sizes };
}

/** SKU images and sets stay at 1K until the service has prices for their larger tiers. */
export function isPackageWorkflow(workflowId: string): boolean {
  return workflowId === 'sku_image' || workflowId === 'ecommerce_set';
}

/** The choice among tiers: each tier has its ratios, and each ratio one pixel size there. */
export function tierChoice(
  workflowId: string,
  expandedPackageTiers: boolean,
  buyerShowRestricted: boolean,
): { properties: Readonly<Record<string, Schema>>; allOf: readonly Schema[] } {
  const tiers = isPackageWorkflow(workflowId) && !expandedPackageTiers ? (['1K'] as const) : resolutionTiers;
  const defaultTier = workflowId === 'buyer_show' ? '4K' : '1K';
  const sizesOf = (tier: ResolutionTier) => imageWorkflowRatioSizes(workflowId, tier, buyerShowRestricted);
  return {
    properties: {
      resolution: { enum: tiers, default: defaultTier },
      aspectRatio: {
        enum: tiers.flatMap((tier) => Object.values(sizesOf(tier))),
        default: sizesOf(defaultTier)['1:1'],
      },
    },
    allOf: tiers.map((tier) => {
      // A request without a tier has the default one, so that one applies without being named.
      const named = tier === defaultTier ? {} : { required: ['resolution'] };
      return when({ ...named, properties: { resolution: { const: tier } } }, tierRule(sizesOf(tier)));
    }),
  };
}

function tierRule(sizes: RatioSizes): Schema {
  return {
    properties: { aspect_ratio: { enum: Object.keys(sizes) }, aspectRatio: { enum: Object.values(sizes) } },
    allOf: Object.entries(sizes).map(([ratio, size]) =>
      when(
        { required: ['aspect_ratio', 'aspectRatio'], properties: { aspect_ratio: { const: ratio } } },
        { properties: { aspectRatio: { const: size } } },
      ),
    ),
  };
}

function pick(sizes: RatioSizes, ratios: readonly string[]): RatioSizes {
  return Object.fromEntries(ratios.map((ratio) => [ratio, sizes[ratio] ?? '']));
}
