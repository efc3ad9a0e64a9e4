/*
 * Checks how amounts given as numbers or strings are written, and that blank, absent or
 * non-numeric values read as a dash instead of zero.
 */
import { expect, test } from 'vitest';
import { canvasPointsText } from './points-text.ts';

test.each([
  [12, '12'],
  [12.5, '12.50'],
  ['1286.5', '1286.50'],
  [0, '0'],
  ['', '—'],
  [undefined, '—'],
  ['many', '—'],
])('%j points read %s', (points, text) => expect(canvasPointsText(points)).toBe(text));
