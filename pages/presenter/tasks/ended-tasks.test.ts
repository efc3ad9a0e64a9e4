/*
 * Checks what the page does once a task has ended: the history and the points are read anew once
 * for each end, whichever way it was found. Each test opens a page on the fixture, orders tasks,
 * then changes what the service answers and asks again. page.answers steers the replies,
 * page.tasks holds the service's own records, and page.balance counts how often the points were
 * read. The calls to settled matter, as the follow-up work runs on after the awaited call.
 */
import { expect, test, vi } from 'vitest';
import { draftsOf, lostReply, presenterPage, refusal, settled } from '../presenter-page.fixture.ts';
import { failureTextOf } from './task-record.ts';

const never = new AbortController().signal;

/** The page with an audio that is ticked and a person to speak it, before the film is ordered. */
async function pageBeforeFilm() {
  const page = presenterPage();
  const work = await page.open();
  work.change({ script: '甲' });
  await work.submitAudioBatch();
  await settled();
  work.selectAudios(['dhtts_1']);
  await work.uploadAvatarImage([new File([''], 'me.webp')]);
  work.change({ isAuthorized: true });
  page.answers.status = 'running';
  // Readings that the audio caused are wiped, so the tests count from the film on.
  page.balance.readings = 0;
  // Spied on only now, so that list calls made while the page opened stay out of the count.
  const listVideos = vi.spyOn(work.apiClient, 'listDigitalHumanHistory');
  const shownInHistory = () => work.view.getState().history.map(({ status }) => status);
  return { page, work, listVideos, shownInHistory };
}

test.each(['queryUnfinished', 'queryCurrentVideo'] as const)(
  'a film whose end %s finds is finished in the history, too, though the service’s list lags behind',
  async (query) => {
    const { page, work, listVideos, shownInHistory } = await pageBeforeFilm();
    await work.submitVideoBatch();
    await settled();
    expect(shownInHistory()).toEqual([]);
    // The service's records are held at running while a question about the task itself says
    // succeeded: that is the list lagging behind.
    for (const task of page.tasks) task.status = 'running';
    page.answers.status = 'succeeded';
    await work[query]();
    await settled();
    // Two more questions about the same film must add neither a list call nor a reading.
    await work.queryUnfinished();
    await work.queryCurrentVideo();
    expect([shownInHistory(), listVideos.mock.calls.length, page.balance.readings]).toEqual([['succeeded'], 1, 1]);
    // The reload brings the lagging list again, and the film must not fall back to running.
    await work.reloadVideos();
    await work.queryUnfinished();
    expect([shownInHistory(), page.balance.readings]).toEqual([['succeeded'], 1]);
  },
);

test('on a bad line the history stays, with the film that has just ended, until the seller himself asks for it', async () => {
  const { page, work, listVideos, shownInHistory } = await pageBeforeFilm();
  await work.submitVideoBatch();
  await settled();
  for (const task of page.tasks) task.status = 'running';
  // Puts the film into the history as running, so that its later change to succeeded can't come
  // from the list, which fails from then on.
  await work.reloadVideos();
  expect(shownInHistory()).toEqual(['running']);
  listVideos.mockRejectedValue(lostReply());
  page.answers.status = 'succeeded';
  await work.queryUnfinished();
  await work.loadOptions();
  await settled();
  expect(shownInHistory()).toEqual(['succeeded']);
  // The seller's own reload fails as well, but this time the history is emptied.
  await work.reloadVideos();
  expect(shownInHistory()).toEqual([]);
});

test('a refused film keeps its card when a busy service says no to a question about another one', async () => {
  const { page, work } = await pageBeforeFilm();
  await work.submitVideoBatch();
  page.answers.refuse = () => {
    throw refusal(402);
  };
  await work.submitVideoBatch();
  await settled();
  work.show('数字人图片已就绪，可进行质检。', 'success');
  const shown = () => [work.view.getState().notice?.text, ...work.view.getState().videos.map(failureTextOf)];
  const before = shown();
  // Makes sure that the refused card is there with its reason; without it the comparison at the
  // end would prove little.
  expect(before).toContain('内容未通过审核。');
  // A refusal without a task id counts as a passing network failure, so it may neither touch a
  // card nor replace a notice that says something else.
  const answer = { success: false, message: '服务维护中' };
  vi.spyOn(work.apiClient, 'getDigitalHumanTask').mockResolvedValueOnce(answer);
  await work.queryUnfinished();
  expect(shown()).toEqual(before);
});

test('points that come back for a failed audio show at once, also when a list tells of it or its order got no reply', async () => {
  const page = presenterPage();
  const work = await page.open();
  page.answers.status = 'running';
  page.answers.reply = async ({ script_text: text }) => {
    // Only the reply is lost: the service still has the task, which is dhtts_3 below.
    if (text === '丙') throw lostReply();
  };
  work.change({ drafts: draftsOf('甲', '乙', '丙') });
  await work.submitAudioBatch();
  await settled();
  expect(page.balance.readings).toBe(0);
  const fail = (id: string) => {
    for (const task of page.tasks) if (task.task_id === id) Object.assign(task, { status: 'failed', result: {} });
  };
  fail('dhtts_1');
  await work.refreshAudioHistory();
  expect(page.balance.readings).toBe(1);
  fail('dhtts_3');
  // No reply ever named this task to the page, so its end is found by the search for open
  // requests.
  await work.recoverDigitalHumanPending(never);
  expect(page.balance.readings).toBe(2);
  page.answers.status = 'failed';
  await work.queryUnfinished();
  // dhtts_2 was just found by the question; the list tells of all three ends again, and the count
  // must stop at 3.
  await work.refreshAudioHistory();
  expect(page.balance.readings).toBe(3);
});
