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

/** False when there is nothing to copy. Throws when the clipboard refuses. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  if (!text.trim()) return false;
  await navigator.clipboard.writeText(text);
  return true;
}

/** Also where the clipboard refuses: the page then copies a selection. False when neither works. */
export async function copyByAnyMeans(text: string): Promise<boolean> {
  try {
    return await copyTextToClipboard(text);
  } catch {
    return copySelection(text);
  }
}

function copySelection(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  field.style.left = '-9999px';
  document.body.append(field);
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}
