import { maskText } from './mask-text.ts';

/** The error's own message; empty when it carries none. */
export function errorMessage(error: unknown): string {
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === 'string' ? message : '';
}

/** The message as it may be logged or handed to the page. */
export const maskedError = (error: unknown, otherwise: string): string => maskText(errorMessage(error)) || otherwise;
