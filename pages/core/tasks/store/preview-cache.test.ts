/*
 * Checks which pictures the cache gives back for a record, and when it keeps none. Each test has
 * its own storage, but the account scope is shared, so it is set before anything is cached.
 */
import { expect, test } from 'vitest';
import { beginAccountScope, rememberTaskScope } from '../../base/account-scope.ts';
import { memoryStorage } from './memory-storage.fixture.ts';
import { cachedResultImagesForTask, cacheResultImages, loadCachedResultImages } from './preview-cache.ts';

/**
 * Two more than the cache keeps for one id.
 */
const images = Array.from({ length: 14 }, (_, index) => `https://cdn.example/${index}`);
const record = { id: 'r', businessMode: 'domestic', workspace: '多图', taskId: 't' } as const;

test('a record about one output of a task shows only that picture', () => {
  const storage = memoryStorage();
  beginAccountScope({ actor_user_id: 7 });
  rememberTaskScope('t');
  cacheResultImages('t', images, undefined, storage);
  expect(cachedResultImagesForTask({ ...record, resultIndex: 2 }, storage)).toEqual(['https://cdn.example/2']);
  expect(cachedResultImagesForTask(record, storage)).toEqual(images.slice(0, 12));

  // The record's own id is looked up before `taskId`, and its pictures are not cut by
  // `resultIndex`: index 2 of this single picture would give nothing.
  cacheResultImages('r', ['https://cdn.example/own'], 'actor-7', storage);
  expect(cachedResultImagesForTask({ ...record, resultIndex: 2 }, storage)).toEqual(['https://cdn.example/own']);
});

test('pictures of another account, of no task and of no account are not kept', () => {
  const storage = memoryStorage();
  beginAccountScope({ actor_user_id: 8 });
  // `t` was remembered under account 7 in the test above.
  cacheResultImages('t', images, undefined, storage);
  cacheResultImages('never-seen', images, undefined, storage);
  cacheResultImages('', images, 'actor-8', storage);
  expect(storage.texts.size).toBe(0);
  // Any text now makes `setItem` throw, and the call must still return.
  storage.room = 0;
  cacheResultImages('x', images, 'actor-8', storage);
  expect(loadCachedResultImages('x', storage)).toEqual([]);
});
