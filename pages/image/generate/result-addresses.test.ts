/*
 * Checks which addresses of a reply count as result images, for replies of different shapes.
 */
import { expect, test } from 'vitest';
import { resultImageUrls } from './result-addresses.ts';

const image = 'https://media.example/1.png';

test.each<[what: string, reply: unknown, images: string[]]>([
  ['a list inside the data', { data: { result_urls: [image] } }, [image]],
  ['a list beside the data', { data: { status: 2 }, resultUrls: [image, 'blob:x', 7] }, [image]],
  ['an empty list, which decides', { result_urls: [], image_urls: [image] }, []],
  ['single addresses, which are no results', { result_url: image, url: image }, []],
  ['reference images named again', { result_urls: ['https://up.example/cup.png?signature=2#x', image] }, [image]],
])('%s', (_what, reply, images) => {
  // The reference differs from the one in the last reply only by its query and fragment, and must
  // be left out all the same.
  expect(resultImageUrls(reply, ['https://up.example/cup.png?signature=1'])).toEqual(images);
});
