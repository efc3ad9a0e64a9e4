/** Counted as a reader counts: an emoji is one character. */
export const promptMaxCharacters = 5000;

export function characterCount(text: string): number {
  return [...text].length;
}

export function clampPromptText(text: string, most = promptMaxCharacters): string {
  // No text has more characters than 16-bit units.
  if (text.length <= most) return text;
  return [...text].slice(0, most).join('');
}

/** Stands below a text as long as it may be, whose end may be cut off. */
export const fullTextNotice = (length: number, most: number) => length >= most && `已写满 ${most} 字，更多内容不会保留`;

export function normalizePromptText(text: string): string {
  return clampPromptText(text.replaceAll('\u00a0', ' ').replace(/\n{4,}/g, '\n\n\n'));
}

/** Puts a token in place of a range, with a blank on each side where a word would touch it. */
export function insertTokenAt(text: string, token: string, start: number, end = start): string {
  const from = Math.min(Math.max(start, 0), text.length);
  const to = Math.min(Math.max(end, from), text.length);
  const before = text.slice(0, from);
  const after = text.slice(to);
  return [before, /\S$/.test(before) && ' ', token, /^\S/.test(after) && ' ', after].filter(Boolean).join('');
}
