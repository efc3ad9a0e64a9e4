/*
 * Runs the picker's filter over one imported photo and one generated film, then checks the short
 * texts for date, size and length.
 */
import { expect, test } from 'vitest';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { durationText } from '../cards/duration-text.ts';
import { assetFactsText, filterPickerAssets } from './pick-filter.ts';

/**
 * Name, original name and tags have defaults because the filter joins them, and spreading missing
 * tags would throw.
 */
const asset = (fields: Partial<LibraryAsset>) =>
  ({ name: '', originalFileName: '', tags: [], ...fields }) as LibraryAsset;

const assets = [
  asset({ id: 'photo', kind: 'image', source: 'imported', name: '白鞋', tags: ['春季上新'] }),
  asset({ id: 'film', kind: 'video', source: 'generated', name: '上脚', originalFileName: 'SHOE.mp4' }),
];

test.each([
  ['all', 'all', '', ['photo', 'film']],
  ['imported', 'all', '', ['photo']],
  ['all', 'video', '', ['film']],
  ['all', 'all', ' 上新 ', ['photo']],
  ['all', 'all', 'shoe', ['film']],
])('the picker lists source %s, kind %s, "%s"', (source, kind, query, ids) =>
  expect(filterPickerAssets(assets, { source, kind, query }).map(({ id }) => id)).toEqual(ids),
);

test('facts and lengths are short, and silent about what nobody knows', () => {
  // Built and read in local time, so month index 2 gives "3/5" in any time zone.
  const createdAt = new Date(2026, 2, 5).toISOString();
  expect([900, 2048, 1_572_864, 0].map((size) => assetFactsText({ createdAt, size }))).toEqual([
    '3/5 · 900B',
    '3/5 · 2KB',
    '3/5 · 1.5MB',
    '3/5',
  ]);
  // '59.6' rounds up to a full minute; zero and unreadable values give an empty text.
  expect([75, '59.6', 0, 'x', undefined].map(durationText)).toEqual(['1:15', '1:00', '', '', '']);
});
