/*
 * Checks how versions are split and compared, when a record counts as an update, and how size and
 * change notes are worded.
 */
import { expect, test } from 'vitest';
import { changeNotes, hasAppUpdate, isNewerVersion, updateSizeText, versionParts } from './app-version.ts';

test('versions are compared number by number', () => {
  // In "V2..1rc2" the empty middle part counts as 0 and "1rc2" is cut at its first letter.
  expect(['v2.2.015', '2.3.0-beta', 'V2..1rc2'].map(versionParts)).toEqual([
    [2, 2, 15],
    [2, 3, 0],
    [2, 0, 1],
  ]);
  // Leading zeros don't matter, a missing place counts as 0, and 10 is above 9 as a number though
  // not as text.
  const pairs = [
    ['2.2.15', '2.2.015'],
    ['2.2.15.1', '2.2.15'],
    ['2.10', '2.9.9'],
    ['2.1', '2.1.1'],
  ] as const;
  expect(pairs.map(([version, than]) => isNewerVersion(version, than))).toEqual([false, true, true, false]);
});

test('a record without a newer version offers nothing, even when forced', () => {
  // Holds as long as the client's own version is at least 2.2.15 and below 2.3.0.
  const records = [{}, { latest_version: ' ' }, { latestVersion: '2.2.15' }, { latest_version: '2.3.0' }];
  expect(records.map((record) => hasAppUpdate({ ...record, force_update: true }))).toEqual([false, false, false, true]);
});

test('size and change notes read well', () => {
  const sizes = [52_428_800, 0, '180 MB', undefined];
  expect(sizes.map((size) => updateSizeText({ size }))).toEqual(['安装包约 50.0 MB', '', '安装包大小：180 MB', '']);
  expect(changeNotes({ changelog: '一\r\n\n二' })).toEqual(['一', '二']);
});
