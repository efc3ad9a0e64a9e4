/*
 * Checks which names, stamps and folders resultFiles gives to a task's results, by route, page
 * layout, form of id and copy. Each row lists only what differs; images and folder are the same
 * throughout.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { storedTask } from '../store/stored-task.fixture.ts';
import { type CopyName, resultFiles } from './result-files.ts';

/**
 * Months count from 0, so 11 is December. The stamp spells this local time down to the
 * milliseconds, 007, and ends with the last six characters of the id.
 */
const submitted = new Date(2026, 11, 25, 4, 5, 6, 7).getTime();
const stamp = '20261225040506007_0000ff';
const id = `package-${submitted}-000000ff`;
const saveAs = { baseName: 'domestic_package_main', subDirs: ['红帆布鞋', '主图'] };

test.each<[what: string, changes: Partial<StoredGenerationTask>, copy: CopyName | undefined, files: object]>([
  ['a record of the older road', {}, undefined, { baseName: 'domestic_poster', stamp, onlyOnce: true, subDirs: [] }],
  ['one of the newer road', { generationRoute: 'v2' }, undefined, { baseName: id, onlyOnce: true, subDirs: [] }],
  ['names and folders of its page', { saveAs }, undefined, { ...saveAs, stamp, onlyOnce: true }],
  ['an id without a time', { id: 'r', saveAs }, undefined, { baseName: 'r', subDirs: saveAs.subDirs, onlyOnce: true }],
  ['a copy', { saveAs }, { baseName: 'resave_r' }, { baseName: 'resave_r', subDirs: saveAs.subDirs }],
])('%s decides about the files', (_, changes, copy, files) => {
  const images = ['https://img.example/1.png'];
  // Equality covers the whole object, so a stamp or onlyOnce that slipped into the copy would fail
  // its row.
  expect(resultFiles(storedTask({ id, page: 'poster', ...changes }), images, copy)).toEqual({
    images,
    outputDir: 'D:\\out',
    ...files,
  });
});
