/*
 * Pins which values pass as a task id of the older route: 120 characters pass, 121 don't, and
 * neither do numbers.
 */
import { expect, it } from 'vitest';
import { isLegacyTaskId } from './legacy-names.ts';

it.each([
  ['task-1.a:b', true],
  ['_t', true],
  ['a'.repeat(120), true],
  ['a'.repeat(121), false],
  ['..', false],
  ['-a', false],
  ['a/b', false],
  ['任务', false],
  ['V2_1', false],
  ['_Reserve_1', false],
  [12, false],
  ['a\n', false],
])('%j is a task id of the older route: %s', (id, isOne) => {
  expect(isLegacyTaskId(id)).toBe(isOne);
});
