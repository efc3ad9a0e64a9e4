/*
 * Turns the service's upload settings into the two rules a file is checked against, its size and
 * its extension.
 */
import { mergedReplyData } from '../../api/uploads/reply-fields.ts';
import { normalizeUploadConfig } from '../../api/uploads/settings.ts';

const defaultExtensions = [
  ...['.bmp', '.jpeg', '.jpg', '.png', '.webp', '.gif', '.avif', '.heic', '.heif'],
  ...['.mp4', '.mov', '.pdf', '.txt', '.log', '.zip'],
];

interface FileRules {
  /** 0: no limit. */
  maxBytes: number;
  /** In lower case, with their point. */
  extensions: readonly string[];
}

export function fileRulesOf(config: unknown): FileRules {
  const { allowedExtensions, allowed_extensions } = mergedReplyData(config);
  // The first list with entries wins. An empty one counts as missing, so `[]` leads to the default
  // extensions instead of refusing every file.
  const listed = [allowedExtensions, allowed_extensions].find((list) => Array.isArray(list) && list.length > 0);
  return {
    maxBytes: normalizeUploadConfig(config).maxBytes ?? 0,
    extensions: Array.isArray(listed) ? listed.map((entry) => String(entry).toLowerCase()) : defaultExtensions,
  };
}
