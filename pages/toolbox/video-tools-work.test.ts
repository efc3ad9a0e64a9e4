import { expect, test } from 'vitest';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { ToolJournal } from './tool-journal.ts';
import { createVideoToolsWork } from './video-tools-work.ts';

function workWith(listVideoToolJobs: (before?: number) => Promise<unknown>) {
  const apiClient = { listVideoToolJobs, getVideoToolsCapabilities: async () => ({}) } as unknown as ApiClient;
  const journal: ToolJournal = { read: () => [], add() {}, remove() {} };
  const clock = { now: () => 0, pause: async () => {} };
  const account = beginAccountScope({ actor_user_id: 1 });
  return createVideoToolsWork({ account, apiClient, journal, clock, onTaskSettled() {} });
}

test('once all jobs are there, reading the newest again offers no further ones', async () => {
  const pages = new Map([
    [undefined, { items: [{ job_id: 'new', status: 'queued' }], next_cursor: 2 }],
    [2, { items: [{ job_id: 'old', status: 'queued' }], next_cursor: null }],
  ]);
  const { view, refresh, loadMore } = workWith(async (before) => pages.get(before));

  await refresh();
  expect(view.getState().nextCursor).toBe(2);
  await loadMore();
  await refresh();
  expect([view.getState().cards.length, view.getState().nextCursor]).toEqual([2, undefined]);
});

test('a list that could not be read says so until it is read', async () => {
  let isReached = false;
  const { view, refresh } = workWith(async () => {
    if (!isReached) throw new TypeError('Failed to fetch');
    return { items: [], next_cursor: null };
  });
  await refresh();
  expect(view.getState()).toMatchObject({ isListed: false, listFailure: expect.stringMatching(/连接失败/) });
  isReached = true;
  await refresh();
  expect(view.getState()).toMatchObject({ isListed: true, listFailure: '' });
});
