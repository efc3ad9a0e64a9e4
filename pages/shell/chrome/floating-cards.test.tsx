/*
 * Checks in a real browser when the floating cards appear, go away and return. The first test
 * drives the storage warning by really filling localStorage; the second switches the ticket flag
 * in the notices state by hand.
 */
import { flushSync } from 'react-dom';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { render } from '../../ui/render.fixture.ts';
import { createWorkSession } from '../session/work-session.ts';
import { FloatingCards } from './floating-cards.tsx';

/** Leaves no room for a task. */
function fillStore() {
  // Tries 4,000,000 characters, then 2,000,000, and so on down to 1, so that the ever smaller
  // pieces use up the gaps the larger ones could not fill.
  for (let size = 4_000_000; size > 0; size = Math.floor(size / 2)) {
    // setItem throws once a piece exceeds the quota; the loop has to go on with the next smaller
    // one.
    try {
      localStorage.setItem(`filling-${size}`, 'x'.repeat(size));
    } catch {}
  }
}

test('the seller hears once that tasks can not be stored, and again when it comes back', async () => {
  const record = { access_token: 'token', actor_user_id: 7 };
  const work = createWorkSession(record, beginAccountScope(record), () => {});
  // flushSync commits the cards before the first store call, so that their listeners are there to
  // hear it fail.
  flushSync(() => render(<FloatingCards work={work} />));
  const store = (message: string) =>
    upsertGenerationTask({ id: 'set-1', businessMode: 'domestic', workspace: '图片生成', message });
  const warning = page.getByText('任务进度未能保存');

  fillStore();
  expect(store('生成中')).toBe(false);
  await expect.element(warning).toBeVisible();
  await page.getByRole('button', { name: '查看历史记录' }).click();
  expect(work.navigation.getState().page).toBe('history');
  // This failure comes after the warning was read and must not raise it again.
  expect(store('生成中')).toBe(false);
  // Waits a frame, so that a card wrongly raised by the second failure would have had time to
  // appear.
  await new Promise((shown) => requestAnimationFrame(shown));
  await expect.element(warning).not.toBeInTheDocument();

  localStorage.clear();
  // A successful write ends the read state, which lets the next failure warn again.
  expect(store('生成中')).toBe(true);
  fillStore();
  // The message is 400 characters long, so it can't fit into the room of the short one stored
  // before.
  expect(store('仍在生成'.repeat(100))).toBe(false);
  await expect.element(warning).toBeVisible();
  localStorage.clear();
});

test('the card about a reply can be put aside, and comes back with the next one', async () => {
  const record = { access_token: 'token', actor_user_id: 7 };
  const work = createWorkSession(record, beginAccountScope(record), () => {});
  flushSync(() => render(<FloatingCards work={work} />));
  const setReply = (ticketReply: boolean) => flushSync(() => work.notices.state.setState({ ticketReply }));
  const card = page.getByText('工单有新回复');

  setReply(true);
  await page.getByRole('button', { name: '知道了' }).click();
  await expect.element(card).not.toBeInTheDocument();
  // Going through false unmounts the card and with it the memory of having been put aside.
  setReply(false);
  setReply(true);
  await expect.element(card).toBeVisible();
});
