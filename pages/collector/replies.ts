import { safeUserMessage } from '../core/api/error-texts/technical-text.ts';
import { looseField, looseNumberField } from '../core/base/loose-fields.ts';
import { collectorReplyData, recordOrEmpty } from '../core/base/reply-readers.ts';

/** A total of 0 beside a filled list is wrong: then the list is counted. */
export function totalFromReply(reply: unknown, counted: number): number {
  return looseNumberField(collectorReplyData(reply), ['total', 'count', 'total_count']) || counted;
}

/** The reply itself, or the list under one of the keys, there or inside `data`. */
export function listFromReply(reply: unknown, keys: readonly string[]): unknown[] {
  const fields = recordOrEmpty(reply);
  const data = recordOrEmpty(fields.data);
  const places = [reply, ...keys.map((key) => fields[key]), fields.data, ...keys.map((key) => data[key])];
  return places.find(Array.isArray) ?? [];
}

/** What a refused call says about itself. Some services list what is wrong, for programs only. */
export function collectorErrorText(reply: unknown, fallback: string): string {
  const { detail, message, reason, error } = recordOrEmpty(reply);
  const texts = [detail, message, reason, error].filter((value) => typeof value === 'string');
  return texts.find(Boolean) ?? fallback;
}

/** The failure as the seller may read it; technical texts give way to the fallback. */
export function collectorSafeErrorText(error: unknown, fallback: string): string {
  return safeUserMessage(error instanceof Error ? error.message : '', fallback);
}

/** Lets the browser extension in. */
export interface PluginTokenRecord {
  id: string;
  name: string;
  /** Its start, to tell it from others. */
  tokenPrefix: string;
  createdAt: string;
  expiresAt: string;
  lastUsedAt: string;
  status: string;
}

const plainTokenNames = ['token', 'plain_token', 'plugin_token'];

/** `position` counts from 0. */
export function parsePluginTokenRecord(record: unknown, position: number): PluginTokenRecord {
  const token = looseField(record, plainTokenNames);
  return {
    id: looseField(record, ['id', 'token_id']) || `token-${position + 1}`,
    name: looseField(record, ['name', 'label', 'remark']) || `授权码 ${position + 1}`,
    tokenPrefix:
      looseField(record, ['token_prefix', 'prefix', 'token_preview']) || (token ? `${token.slice(0, 8)}...` : '-'),
    createdAt: looseField(record, ['created_at']),
    expiresAt: looseField(record, ['expires_at', 'valid_until']),
    lastUsedAt: looseField(record, ['last_used_at', 'used_at']),
    status: looseField(record, ['status', 'state']) || 'active',
  };
}

/** The only reply that holds the whole token. */
export function parseCreatedPluginToken(reply: unknown): { token: string; record: PluginTokenRecord } {
  const data = collectorReplyData(reply);
  return {
    token: looseField(data, ['plain_token', 'token', 'plugin_token', 'secret']),
    record: parsePluginTokenRecord(data, 0),
  };
}
