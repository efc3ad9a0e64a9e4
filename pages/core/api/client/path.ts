import { Refusal } from '../../base/refusal.ts';

const refusedIds = new Set(['', '.', '..']);

/**
 * An identifier as one component of a path. Empty and dotted ones are refused: the address parser would resolve them,
 * and the request would reach the whole collection.
 */
export function pathId(id: unknown): string {
  const text = String(id ?? '');
  if (refusedIds.has(text)) throw new Refusal('操作失败，请稍后重试');
  return encodeURIComponent(text);
}

/** A path with its identifiers: path`/client/templates/${id}`. */
export function path(texts: TemplateStringsArray, ...ids: unknown[]): string {
  return String.raw({ raw: texts }, ...ids.map(pathId));
}

/** The query part in the order given, without parameters that are absent or empty; '' when none is left. */
export function query(parameters: Record<string, unknown>): string {
  const filled = Object.entries(parameters).filter(([, value]) => (value ?? '') !== '');
  const text = new URLSearchParams(filled.map(([name, value]) => [name, String(value)])).toString();
  return text && `?${text}`;
}
