import { isHttpUrl } from '../core/base/http-url.ts';

/** An address that may be shown or opened. */
export const httpUrlOrEmpty = (text: string): string => (isHttpUrl(text) ? text : '');

export function firstOnListLabel(firstOnList: unknown): string {
  if (firstOnList === true) return '首次上榜';
  return firstOnList === false ? '非首次' : '-';
}

const mostChoices = 80;

/** The choices of a filter, in the order in which they first appear. */
export function uniqueTrimmedList(texts: readonly string[]): string[] {
  return [...new Set(texts.map((text) => text.trim()).filter(Boolean))].slice(0, mostChoices);
}

/** Today on this computer, as a date field takes it. */
export function todayDateText(now = new Date()): string {
  const digits = (value: number) => String(value).padStart(2, '0');
  return `${now.getFullYear()}-${digits(now.getMonth() + 1)}-${digits(now.getDate())}`;
}
