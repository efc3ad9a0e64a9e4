import { addressesExcept, isHttpUrl } from '../../core/base/http-url.ts';
import { isRecord } from '../../core/base/read-first.ts';

const listNames = ['result_urls', 'resultUrls', 'image_urls', 'imageUrls'];

/**
 * The images that a reply brings. Only its lists count, and the first one decides, also when it is empty: elsewhere the
 * service repeats the reference images of the request.
 */
export function resultImageUrls(reply: unknown, references: readonly string[]): string[] {
  const outer = isRecord(reply) ? reply : {};
  const data = isRecord(outer.data) ? outer.data : outer;
  const list = listNames.flatMap((name) => [data[name], outer[name]]).find(Array.isArray) ?? [];
  return addressesExcept(list.filter(isHttpUrl), references);
}
