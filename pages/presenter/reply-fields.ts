import { type Fields, isRecord, readFirstText } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';

/** The service's reply with the members of its `data` laid over its own. */
export function mergedReply(reply: unknown): Fields {
  const own = recordOrEmpty(reply);
  return { ...own, ...recordOrEmpty(own.data) };
}

/** A text or number. What an empty one in `data` hides is found at the top level. */
export function replyField(reply: unknown, keys: readonly string[], fallback = ''): string {
  return readFirstText(mergedReply(reply), keys) || readFirstText(reply, keys) || fallback;
}

export function replyNumber(reply: unknown, keys: readonly string[], fallback: number): number {
  const text = replyField(reply, keys);
  return text !== '' && Number.isFinite(Number(text)) ? Number(text) : fallback;
}

/** Only yes and no count, no words for them. */
export function replyFlag(reply: unknown, keys: readonly string[]): boolean | undefined {
  const values = [mergedReply(reply), recordOrEmpty(reply)].flatMap((fields) => keys.map((key) => fields[key]));
  return values.find((value) => typeof value === 'boolean');
}

export const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** A list of ids, or a text that joins them with commas. */
export function idList(value: unknown): string[] {
  const list = typeof value === 'string' ? value.split(/[,，]/) : value;
  return Array.isArray(list) ? list.map((id) => String(id ?? '').trim()).filter(Boolean) : [];
}
