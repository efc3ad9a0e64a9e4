/*
 * Joins the pieces of `jsonPieces` and compares them with what `JSON.stringify` writes for the
 * same record.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './json-pieces.ts';

// With 500 entries to a piece, 1001 leave a last piece of one, and 1000 end exactly on a boundary.
test.each([
  [{}],
  [
    {
      count: 1,
      none: undefined,
      empty: [],
      '"name"': [1],
      list: Array.from({ length: 1001 }, (_, a) => ({ a, b: ['\n'] })),
    },
  ],
  [{ list: Array(1000).fill(null), last: { a: {} } }],
])('a record in pieces reads as if it were written at once', async (record) => {
  let text = '';
  for await (const piece of jsonPieces(record)) text += piece;
  expect(text).toBe(JSON.stringify(record, null, 2));
});
