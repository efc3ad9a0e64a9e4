/*
 * These tests pin down how a stored record is read again when its results are to be cut. The table
 * runs a changed record through sliceSpecForStoredTask and compares grid, tile count and base
 * name; the two other tests cover the ratio taken from a size and the ids of older records.
 * Nothing is shared between cases.
 */
import { expect, test } from 'vitest';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { storedTask } from '../store/stored-task.fixture.ts';
import {
  aspectRatioFromOutputSize,
  normalizeStoredTaskForRecovery,
  sliceSpecForStoredTask,
} from './stored-task-spec.ts';

type Changes = Partial<StoredGenerationTask>;

/**
 * 'generation' is not 'generation-v2', so collageOfRequest returns undefined and the page decides
 * the grid; the params can then only supply the tile ratio.
 */
const request = (params: object) => ({ submitMethod: 'generation' as const, payload: { params } });

// A grid that ends in a blank has an empty tileRatio: neither page nor request named one. A count
// of 'x' becomes NaN and falls back to 1.
test.each<[what: string, changes: Changes, grid: string, count: number, name: string]>([
  ['nine detail tiles', { page: 'detail', outputCount: '9' }, '3x3 ', 9, 'detail_source'],
  ['six of them', { page: 'batch', workspace: '详情页', outputCount: '6' }, '2x3 ', 6, 'detail_source'],
  ['a detail collage that counts as one', { page: 'detail', outputCount: '1' }, '3x3 ', 9, 'detail_source'],
  ['a product collage', { page: 'product', outputCount: '4' }, '2x2 ', 4, 'product_source'],
  [
    'the ratio it was ordered with',
    { page: 'product', regenerateRequest: request({ tile_ratio: '3:4' }) },
    '2x2 3:4',
    4,
    'product_source',
  ],
  [
    'several pictures at once',
    { page: 'product', selectedClientModel: 'image_gpt_fast', outputCount: '4', targetOutputSize: '1536x2048' },
    '1x1 3:4',
    4,
    'product_fast_result',
  ],
  ['single pictures', { page: 'multi_image', outputCount: 'x' }, '1x1 1:1', 1, 'multi_image_result'],
  [
    'one picture of a set',
    { page: 'ecommerce_set_designer', workspace: '商品套图', outputCount: '1' },
    '1x1 1:1',
    1,
    'ecommerce_set_designer_result',
  ],
  ['a batch of them', { page: 'batch', workspace: '买家秀', outputCount: '3' }, '1x1 1:1', 3, 'batch_result'],
  ['a batch of sheets', { page: 'batch', workspace: '批量主图' }, '2x2 ', 4, 'product_source'],
  ['a batch of who knows what', { page: 'batch', workspace: 'batch' }, '1x1 1:1', 1, 'batch_result'],
  ['a white ground', { page: 'batch', workspace: '白底图' }, '1x1 1:1', 1, 'white_source'],
])('%s', (_, changes, grid, count, name) => {
  const spec = sliceSpecForStoredTask(storedTask(changes));
  expect(`${spec.rows}x${spec.cols} ${spec.tileRatio}`).toBe(grid);
  expect([spec.displayOutputCount, spec.sourceBaseName]).toEqual([count, name]);
});

// 2048 and 1536 share the divisor 512, which leaves 4:3. "0x5" matches the pattern but is turned
// down for its zero width, while "abc" never matches.
test.each([
  ['2048x1536', '4:3'],
  ['1024*1536', '2:3'],
  ['0x5', ''],
  ['abc', ''],
])('the ratio of %s is "%s"', (size, ratio) => {
  expect(aspectRatioFromOutputSize(size)).toBe(ratio);
});

test('older records name their image in the id of the task', () => {
  // Only records of the page multi_image without a resultIndex are rewritten, so both must come
  // from the defaults of storedTask.
  const record = (taskId: string, selectedClientModel: string) =>
    storedTask({ taskId, selectedClientModel, details: { 结果序号: '1/4' } });
  expect(normalizeStoredTaskForRecovery(record('T#1', 'image_gpt'))).toMatchObject({ taskId: 'T', resultIndex: 0 });
  expect(normalizeStoredTaskForRecovery(record('T#3', 'image_nanoBanana2'))).toMatchObject({ resultIndex: 2 });
  // From the second image on, any model but image_nanoBanana2 is refused.
  expect(() => normalizeStoredTaskForRecovery(record('T#3', 'image_gpt'))).toThrow('缺少原始任务号');
});
