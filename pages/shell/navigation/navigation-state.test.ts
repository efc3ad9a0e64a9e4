/*
 * Runs the navigation functions as pure state transitions: each call takes a navigation and gives
 * back the next one, so a test is a chain of calls from firstPage and a look at the result. The
 * table covers which mode and page a single move ends in. The other two tests follow longer
 * chains, one through the list of tabs and one through the place that the guide remembers.
 */
import { expect, test } from 'vitest';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { changeBusinessMode, firstPage, leaveGuide, openPage } from './navigation-state.ts';

type Place = [mode: BusinessMode, page: PageId];
const placeAt = ({ businessMode, page }: typeof firstPage) => [businessMode, page];
const at = ([mode, page]: Place) => openPage(firstPage, page, mode);

const moves: [what: string, from: Place, page: PageId, to: Place][] = [
  ['a page keeps the mode', ['crossBorder', 'multi_image'], 'history', ['crossBorder', 'history']],
  ['a page of one side only leads there', ['crossBorder', 'multi_image'], 'task_center', ['domestic', 'task_center']],
  ['but not the other way round', ['domestic', 'history'], 'videoBatch', ['domestic', 'videoBatch']],
  ['pages without an entry can be opened', ['domestic', 'history'], 'usage', ['domestic', 'usage']],
  ['retired pages can not', ['domestic', 'history'], 'product', ['domestic', 'history']],
  ['unknown pages neither', ['domestic', 'history'], 'poster', ['domestic', 'history']],
];
test.each(moves)('%s', (_what, from, page, to) => {
  expect(placeAt(openPage(at(from), page))).toEqual(to);
});

test('pages stay open, one per mode, and subtitle erasing shares the tab of the video tools', () => {
  const steps: Place[] = [
    ['domestic', 'video_tools'],
    ['domestic', 'video_subtitle_erase'],
    ['crossBorder', 'video_subtitle_erase'],
    ['domestic', 'dashboard'],
  ];
  // The dashboard comes first because firstPage already holds its tab, and the last step finds
  // that tab instead of adding one. A tab keeps the page that first opened it, hence
  // video_subtitle_erase under a video_tools key.
  const navigation = steps.reduce((state, [mode, page]) => openPage(state, page, mode), firstPage);
  expect(navigation.tabs.map(({ key, page }) => [key, page])).toEqual([
    ['domestic:dashboard', 'dashboard'],
    ['domestic:video_tools', 'video_tools'],
    ['crossBorder:video_tools', 'video_subtitle_erase'],
  ]);
});

test('the guide leads back to where it was opened, once', () => {
  const guide = openPage(changeBusinessMode(firstPage, 'crossBorder'), 'guide');
  expect(placeAt(guide)).toEqual(['crossBorder', 'guide']);
  // Opening the guide from the guide must not overwrite the remembered place, or leaving would
  // lead back to the guide itself.
  const back = leaveGuide(openPage(guide, 'guide'));
  expect(placeAt(back)).toEqual(['crossBorder', 'multi_image']);
  expect(placeAt(leaveGuide(back))).toEqual(['domestic', 'dashboard']);
});
