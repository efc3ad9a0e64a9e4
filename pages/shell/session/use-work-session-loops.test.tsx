/*
 * Mounts the loops in a real browser page with a service that never answers, then looks at what
 * they leave in the task store and in localStorage. Both tests wait for the text of `Loops` before
 * they go on.
 */
import { useEffect, useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import * as tasks from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import { pendingFilms } from '../../video/pending-films.ts';
import { useWorkSessionLoops } from './use-work-session-loops.ts';
import { createWorkSession, type WorkSession } from './work-session.ts';

/**
 * Every property is a function whose promise stays open, so no reply can disturb a test. That
 * holds for `accessToken` too, which therefore differs from '' as a signed-in client's does.
 */
const silentService = new Proxy({}, { get: () => () => new Promise(() => {}) }) as ApiClient;

function Loops({ work }: { work: WorkSession }) {
  const [hasBegun, setBegun] = useState(false);
  useWorkSessionLoops(work);
  // Effects of one component run in their order, so the text appears only after those of the loops
  // have started.
  useEffect(() => setBegun(true), []);
  return hasBegun && 'signed in';
}

test('a film that has ended while no video page was open does not come back once its record is gone', async () => {
  const record = { access_token: 'token', actor_user_id: 7 };
  const scope = beginAccountScope(record);
  const now = new Date().toISOString();
  const film = storedTask({ id: 'film', page: 'video', status: '生成中', createdAt: now, updatedAt: now });
  pendingFilms.add({ ...film, regenerateRequest: { submitMethod: 'generation', payload: {} } });
  tasks.upsertGenerationTask(film);
  render(<Loops work={createWorkSession(record, scope, () => {}, silentService)} />);
  await expect.element(page.getByText('signed in')).toBeVisible();

  tasks.patchGenerationTask('film', { status: '已完成' });
  // The record goes after the film has ended; tidying the pending films must then not write it
  // back.
  tasks.writeGenerationTasks([]);
  pendingFilms.tidy('domestic');
  expect(tasks.loadGenerationTasks()).toEqual([]);
});

test('what earlier versions kept of orders is gone, of every account, and nothing else', async () => {
  const record = { access_token: 'token', actor_user_id: 7 };
  const scope = beginAccountScope(record);
  // Other keys may already be there, so the end is compared with this list, not with an empty
  // storage.
  const kept = Object.keys(localStorage);
  for (const account of [7, 8]) localStorage.setItem(`plrn.orders.left.v1:white:account:actor-${account}`, '{}');
  render(<Loops work={createWorkSession(record, scope, () => {}, silentService)} />);
  await expect.element(page.getByText('signed in')).toBeVisible();
  expect(Object.keys(localStorage).toSorted()).toEqual(kept.toSorted());
});
