/*
 * Checks the folder and image numbers that an e-commerce set gets, and the base names that
 * pictures of a changed pose get from their garment. The cases vary the fields of a stored task
 * and the image count, and compare the computed names without saving a file.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { storedTask } from '../store/stored-task.fixture.ts';
import { ecommerceSetSaveLayout, poseGarmentImageBaseNames } from './save-layouts.ts';

const taskOf = (page: string, fields: Partial<StoredGenerationTask>) => storedTask({ id: 'own', page, ...fields });

const place = { 结果序号: '3/8' };

// Result indexes count from 0 and file numbers from 1: [5, 6] gives 6 and 7, and the third image,
// having no index, falls back to its position, 3. The place before the slash counts for a single
// image whose batch id differs from its task id.
test.each<[string, Partial<StoredGenerationTask>, number, string, number[]]>([
  ['the images of a set', { generationBatchId: 'set/01', generationResultIndexes: [5, 6] }, 3, 'set_01', [6, 7, 3]],
  ['one image of a set', { generationBatchId: 'set/01', details: place }, 1, 'set_01', [3]],
  ['one image without a place', { generationBatchId: 's', details: { 结果序号: '第3张' } }, 1, 's', [1]],
  ['a set of one', { generationBatchId: 'own', details: place, generationResultIndexes: [1] }, 1, 'own', [2]],
  ['a task without a set', { id: 'a:b', details: place }, 2, 'a_b', [1, 2]],
])('%s share a folder and are named by their place', (_name, fields, count, folder, imageNumbers) => {
  const layout = { subDirs: [`商品套图_${folder}`], imageNumbers };
  expect(ecommerceSetSaveLayout(taskOf('ecommerce_set_designer', fields), count)).toEqual(layout);
});

test('other pages leave folders and names to the host', () => {
  expect(ecommerceSetSaveLayout(taskOf('product', { generationBatchId: 's' }), 1)).toEqual({ subDirs: [] });
  expect(poseGarmentImageBaseNames(taskOf('product', { details: { poseGarmentName: '风衣' } }), 1)).toBeUndefined();
  expect(poseGarmentImageBaseNames(taskOf('pose_generation', { details: {} }), 1)).toBeUndefined();
});

// The number '0' is no count, so numbering starts at 1. Padding widens 9 to 09 but leaves 100
// whole. In the last case the cut at 70 code units splits the emoji, and its left half is dropped,
// leaving 69 characters.
test.each([
  ['D:\\衣服\\风衣.png', '9', 3, ['风衣_09', '风衣_10', '风衣_11']],
  ['a/b/外套 .v2.jpg', '0', 1, ['外套 .v2_01']],
  ['.png', '99', 2, ['服装_99', '服装_100']],
  [`${'长'.repeat(69)}👗裙.png`, undefined, 1, [`${'长'.repeat(69)}_01`]],
])('garment %j from number %j gives %d names', (poseGarmentName, poseGarmentOutputNumber, count, names) => {
  const details = { poseGarmentName, ...(poseGarmentOutputNumber && { poseGarmentOutputNumber }) };
  expect(poseGarmentImageBaseNames(taskOf('pose_generation', { details }), count)).toEqual(names);
});
