/*
 * Checks which files count as pictures and which type they end up with.
 */
import { expect, test } from 'vitest';
import { acceptedImageFiles } from './picked-pictures.ts';

test.each([
  ['a.webp', '', 'image/webp'],
  ['a.jfif', '', 'image/jpeg'],
  ['a.JPG', 'application/octet-stream', 'image/jpeg'],
  ['scan', 'IMAGE/PNG', 'image/png'],
  ['a.gif', 'image/gif', undefined],
  ['a.txt', '', undefined],
])('%s of the type "%s" is taken as %s', (name, type, taken) => {
  // A retyped picture is a new File, which would get the current time if lastModified weren't
  // passed on.
  const [file] = acceptedImageFiles([new File(['x'], name, { type, lastModified: 5 })]);
  expect(file?.type).toBe(taken);
  if (file) expect([file.name, file.lastModified]).toEqual([name, 5]);
});
