import { scalarText } from '../../core/base/reply-readers.ts';

/** Texts and numbers, whether they come as a list or as one value. */
export function scalarTextList(value: unknown): string[] {
  return [value].flat().map(scalarText).filter(Boolean);
}

/** Only lists count; whatever an entry holds becomes its text. */
export function trimmedTextList(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  return value.map((entry) => String(entry || '').trim()).filter(Boolean);
}

export function hashtagList(texts: readonly string[]): string[] {
  return texts.map((text) => text.trim()).map((text) => (text.startsWith('#') ? text : `#${text}`));
}
