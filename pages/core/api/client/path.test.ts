/*
 * Checks that an identifier can't leave its path segment, that one which would change the address
 * is refused, and that a query drops empty parameters.
 */
import { expect, it } from 'vitest';
import { path, query } from './path.ts';

it('keeps an identifier inside its own segment', () => {
  expect(path`/client/canvas/${'a/../b?c#d'}/nodes/${7}`).toBe('/client/canvas/a%2F..%2Fb%3Fc%23d/nodes/7');
});

it.each(['', '.', '..', undefined, null])('refuses the identifier %j, which would name another resource', (id) => {
  expect(() => path`/client/templates/${id}`).toThrow('操作失败，请稍后重试');
});

it('leaves empty parameters out of a query', () => {
  // An offset of 0 stays: zero isn't empty.
  expect(query({ limit: 20, cursor: '', offset: 0, kind: undefined, name: '图 1' })).toBe(
    '?limit=20&offset=0&name=%E5%9B%BE+1',
  );
  expect(query({ cursor: null })).toBe('');
});
