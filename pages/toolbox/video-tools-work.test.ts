import { expect, test } from 'vitest';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { ApiRequestError } from '../core/base/request-errors.ts';
import { memoryStorage } from '../core/tasks/store/memory-storage.fixture.ts';
import { parseVideoToolJob } from './tool-jobs.ts';
import { createToolJournal, type ToolJournal } from './tool-journal.ts';
import { createVideoToolsWork } from './video-tools-work.ts';

const preparation = parseVideoToolJob({
  ...{ preparation_id: 'p1', status: 'ready' },
  quotes: [{ tool: 'erase_standard', resolution: 'source', points: 4 }],
});

function workWith(
  listVideoToolJobs: (before?: number) => Promise<unknown>,
  {
    journal = createToolJournal(memoryStorage(), 'journal'),
    submitVideoTool,
  }: { journal?: ToolJournal; submitVideoTool?: () => Promise<unknown> } = {},
) {
  const getVideoToolsCapabilities = async () => ({});
  const apiClient = { listVideoToolJobs, getVideoToolsCapabilities, submitVideoTool } as unknown as ApiClient;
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

test.each([
  ['with an HTTP status', 402],
  ['inside a reply', 200],
])('a request refused %s leaves no card, also when the list was read while it was on its way', async (_, status) => {
  let refuse = (_error: unknown) => {};
  const journal = createToolJournal(memoryStorage(), 'journal');
  const { view, refresh, submit } = workWith(async () => ({ items: [] }), {
    journal,
    submitVideoTool: () => new Promise((_, reject) => (refuse = reject)),
  });
  view.setState({ preparation });
  const submission = submit('erase_standard', 'source');
  await expect.poll(() => journal.read().length).toBe(1);
  await refresh();
  expect(view.getState().cards).toHaveLength(1);
  refuse(new ApiRequestError(status, { code: 402 }, '点数不足'));
  await submission;
  expect(view.getState()).toMatchObject({ cards: [], notice: '点数不足', preparation });
});

test('a video that the service no longer holds can be read again', async () => {
  const gone = new ApiRequestError(404, {}, '视频需要重新读取');
  const { view, submit } = workWith(async () => ({ items: [] }), { submitVideoTool: () => Promise.reject(gone) });
  view.setState({ preparation });
  await submit('erase_standard', 'source');
  expect(view.getState()).toMatchObject({ preparation: null, notice: '视频需要重新读取' });
});
