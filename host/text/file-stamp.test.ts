/*
 * Pins both stamp formats with a fixed date whose single-digit parts must come out zero-padded.
 */
import { expect, it } from 'vitest';
import { compactLocalTimestamp, uniqueStamp } from './file-stamp.ts';

it('stamps names with the local time', () => {
  const now = new Date(2026, 0, 2, 3, 4, 5, 6);
  expect(compactLocalTimestamp(now)).toBe('20260102_030405');
  expect(uniqueStamp(now)).toMatch(/^20260102030405006_[0-9a-f]{6}$/);
});
