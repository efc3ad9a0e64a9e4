/*
 * Checks the start times that `startsOf` fills in around the typed ones.
 */
import { expect, test } from 'vitest';
import { startsOf } from './motion-form.ts';

/**
 * Left blank, since the start times don't depend on the picture itself.
 */
const material = { id: '', kind: 'image', name: '' } as const;

test.each([
  ['whole seconds', 7, [0, 1, 2], ['', '', '']],
  ['whole seconds before the film is chosen', Number.NaN, [0, 1, 2, 3], ['', '', '', '']],
  ['evenly in a short film', 4, [0, 0.5, 1.1, 1.7, 2.2, 2.8, 3.4], ['', '', '', '', '', '', '']],
  ['around what was typed', 4, [0, 2.5, 3], ['', 2.5, '']],
  ['evenly between what was typed', 4, [0, 1, 1.3, 1.6, 2, 3], ['', 1, '', '', 2, '']],
  ['after a second beyond the film', 4, [0, 30, 31], ['', 30, '']],
])('pictures begin %s', (_, seconds, starts, typed) => {
  // An empty text stands for a start that wasn't typed, so `startSeconds` is left out altogether.
  const references = typed.map((start) => ({ material, ...(start !== '' && { startSeconds: Number(start) }) }));
  expect(startsOf({ references, seconds })).toEqual(starts);
});
