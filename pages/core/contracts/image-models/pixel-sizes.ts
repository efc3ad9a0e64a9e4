/** The three resolution tiers of the service. */
export const resolutionTiers = ['1K', '2K', '4K'] as const;
export type ResolutionTier = (typeof resolutionTiers)[number];

/** From a ratio such as "3:4" to its pixel size such as "864x1152", in the order in which ratios are offered. */
export type RatioSizes = Readonly<Record<string, string>>;

// The service takes exactly these sizes. Several are not the exact ratio, so none can be worked out.
export const gpt25RatioSizes: RatioSizes = {
  '1:1': '1024x1024',
  '16:9': '1280x720',
  '9:16': '720x1280',
  '4:3': '1152x864',
  '3:4': '864x1152',
  '3:2': '1536x1024',
  '2:3': '1024x1536',
  '5:4': '1120x896',
  '4:5': '896x1120',
  '21:9': '1456x624',
  '9:21': '624x1456',
  '1:3': '688x2048',
  '3:1': '2048x688',
  '2:1': '1536x768',
  '1:2': '768x1536',
};

export const gpt25ResolutionAspectRatioSizes: Readonly<Record<ResolutionTier, RatioSizes>> = {
  '1K': gpt25RatioSizes,
  '2K': {
    '1:1': '2048x2048',
    '16:9': '2048x1152',
    '9:16': '1152x2048',
    '4:3': '2304x1728',
    '3:4': '1728x2304',
    '3:2': '2048x1360',
    '2:3': '1360x2048',
    '5:4': '2240x1792',
    '4:5': '1792x2240',
    '21:9': '2912x1248',
    '9:21': '1248x2912',
    '2:1': '3072x1536',
    '1:2': '1536x3072',
  },
  '4K': {
    '1:1': '2880x2880',
    '16:9': '3840x2160',
    '9:16': '2160x3840',
    '4:3': '3264x2448',
    '3:4': '2448x3264',
    '3:2': '3504x2336',
    '2:3': '2336x3504',
    '5:4': '3200x2560',
    '4:5': '2560x3200',
    '21:9': '3840x1648',
    '9:21': '1648x3840',
    '2:1': '3840x1920',
    '1:2': '1920x3840',
  },
};

export const gpt25Ratios: readonly string[] = Object.keys(gpt25RatioSizes);

export function isResolutionTier(value: unknown): value is ResolutionTier {
  return resolutionTiers.some((tier) => tier === value);
}

/** The sizes registered for a tier; none for anything that is no tier. */
export function ratioSizesOfTier(tier: unknown): RatioSizes {
  return isResolutionTier(tier) ? gpt25ResolutionAspectRatioSizes[tier] : {};
}
