/*
 * Turns the service's loosely spelled upload settings into one UploadConfig and remembers the raw
 * reply for a short time. A caller either hands in settings or has them fetched through its
 * client; both ways end in normalizeUploadConfig, which fills the gaps with defaults. The cache
 * holds replies as they came, so normalizing happens anew on each call.
 */
import { firstFlagField } from '../../base/flags.ts';
import type { Fields } from '../../base/read-first.ts';
import { firstTextField } from '../../base/reply-readers.ts';
import { mergedReplyData } from './reply-fields.ts';
import { isUnauthorizedError } from './upload-errors.ts';

/** A number of bytes; null: this road takes none of these files; absent: no limit is known. */
type ByteLimit = number | null | undefined;

/** The service's upload settings. The limits for video hold for audio too. */
export interface UploadConfig {
  /** Only "server_proxy" changes the road. */
  preferredMode: string;
  directEnabled: boolean;
  serverEnabled: boolean;
  serverUploadUrl: string;
  /**
   * This limits the road over the service; directMaxBytes limits the one to storage.
   */
  maxBytes: ByteLimit;
  videoMaxBytes: ByteLimit;
  directMaxBytes: ByteLimit;
  directVideoMaxBytes: ByteLimit;
}

export function normalizeUploadConfig(reply: unknown): UploadConfig {
  const settings = mergedReplyData(reply);
  return {
    preferredMode: firstTextField(settings, ['preferredMode', 'preferred_mode']) || 'oss_direct',
    directEnabled: firstFlagField(settings, ['directUploadEnabled', 'direct_upload_enabled'], true),
    serverEnabled: firstFlagField(settings, ['serverUploadEnabled', 'server_upload_enabled'], true),
    serverUploadUrl: firstTextField(settings, ['serverUploadUrl', 'server_upload_url']) || '/client/upload/file',
    maxBytes: firstPositiveIntegerField(settings, ['maxBytes', 'max_bytes']),
    videoMaxBytes: firstPositiveIntegerField(settings, ['videoMaxBytes', 'video_max_bytes']),
    directMaxBytes: firstPositiveIntegerField(settings, ['directMaxBytes', 'direct_max_bytes']),
    directVideoMaxBytes: firstPositiveIntegerField(settings, ['directVideoMaxBytes', 'direct_video_max_bytes']),
  };
}

/**
 * The first usable spelling wins. Null ends the search at once, even if a later key has a number.
 * The text "2048" gives 2048, while 0, 1.5 or true is passed over, and with no key left the limit
 * counts as unknown.
 */
function firstPositiveIntegerField(record: Fields, keys: readonly string[]): ByteLimit {
  for (const key of keys) {
    const value = record[key];
    if (value === null) return null;
    const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : 0;
    if (Number.isSafeInteger(number) && number > 0) return number;
  }
  return undefined;
}

/**
 * Takes the largest unit that divides the number evenly and never rounds: 1048576 gives "1 MiB",
 * 1.5 GiB gives "1536 MiB", 2048 stays "2048 B". GiB must be tried first, since its multiples
 * divide by a MiB too.
 */
export function formatByteLimit(bytes: number): string {
  if (bytes % 1024 ** 3 === 0) return `${bytes / 1024 ** 3} GiB`;
  if (bytes % 1024 ** 2 === 0) return `${bytes / 1024 ** 2} MiB`;
  return `${bytes} B`;
}

const uploadConfigCacheMs = 30_000;
/**
 * Keyed by the client object, so another client never gets these settings, and an entry can go
 * when its client does.
 */
const cache = new WeakMap<object, { reply: unknown; expiresAt: number }>();

type SettingsClient = { fetchUploadConfig: () => Promise<unknown> };

/** The service's own settings for this sign-in, read anew after 30 s. Only an expired sign-in stops an upload here. */
export async function pageUploadConfig(client: SettingsClient): Promise<unknown> {
  const stored = cache.get(client);
  if (stored && Date.now() < stored.expiresAt) return stored.reply;
  const reply = await client.fetchUploadConfig().catch((error: unknown) => {
    if (isUnauthorizedError(error)) throw error;
    // The empty reply is stored like a real one: after a failed fetch the defaults hold for 30 s.
    // An expired sign-in is thrown before that and leaves nothing in the cache.
    return {};
  });
  cache.set(client, { reply, expiresAt: Date.now() + uploadConfigCacheMs });
  return reply;
}

export const cachedUploadConfig = async (client: SettingsClient, given?: unknown): Promise<UploadConfig> =>
  normalizeUploadConfig(given || (await pageUploadConfig(client)));
