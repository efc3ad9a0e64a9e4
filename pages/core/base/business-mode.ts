/** The market that a page works for. The service writes "cross" for `crossBorder`. */
export type BusinessMode = 'domestic' | 'crossBorder';

const isCross = (text: string) => text === 'cross' || text === 'crossborder' || text.includes('跨境');

const lowerText = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() : '');

/** The mode that stored records and replies of any age name. */
export function clientBusinessMode(value: unknown): BusinessMode {
  return isCross(lowerText(value).replace(/[\s_-]/g, '')) ? 'crossBorder' : 'domestic';
}

export function serverBusinessMode(mode: BusinessMode): 'domestic' | 'cross' {
  return mode === 'crossBorder' ? 'cross' : 'domestic';
}

/** The mode of a request body, whichever form the page filled in. */
export function businessModeWireName(value: unknown): 'domestic' | 'cross' {
  return isCross(lowerText(value).trim()) ? 'cross' : 'domestic';
}

/** Leaves names that it doesn't know, so that rows of an unknown mode appear on no page. */
export function normalizeHistoryBusinessMode(text: string): string {
  return text === 'cross' ? 'crossBorder' : text;
}
