import { httpUrlList } from './http-url.ts';
import { inBothSpellings } from './read-first.ts';
import { responseRecord, standardDataRecord } from './reply-readers.ts';

const singleKeys = inBothSpellings('result_url', 'image_url', 'output_url', 'download_url', 'url');

function addressesIn(value: unknown): string[] {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return httpUrlList(value);
  return firstWithAddresses(value, singleKeys, addressesIn);
}

function firstWithAddresses(record: object, keys: readonly string[], read: (value: unknown) => string[]): string[] {
  const fields = responseRecord(record);
  for (const key of keys) {
    const addresses = read(fields[key]);
    if (addresses.length > 0) return [...new Set(addresses)];
  }
  return [];
}

/** The result addresses of a task reply, each once, in the order of the outputs. */
export function resultUrlsFromResponse(reply: unknown): string[] {
  const record = standardDataRecord(reply);
  const listed = firstWithAddresses(record, ['result_urls', 'image_urls', 'video_urls', 'result'], addressesIn);
  return listed.length > 0 ? listed : addressesIn(record);
}

export function payloadHasResultUrls(reply: unknown): boolean {
  return resultUrlsFromResponse(reply).length > 0;
}

/** Batch video lines: only lists made for results count, never a single address beside them. */
export function videoUrlsFromResponse(reply: unknown): string[] {
  const keys = ['video_urls', 'videoUrls', 'result_urls', 'resultUrls'];
  return firstWithAddresses(standardDataRecord(reply), keys, httpUrlList);
}

export const batchVideoResultUrls = videoUrlsFromResponse;
