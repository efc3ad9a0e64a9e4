/*
 * Checks that pressing, signing in or failing at an awkward moment neither repeats a paid request
 * nor loses the record by which one can be found. Each test opens a page from the fixture, holds
 * back or replaces a service answer where it needs to, submits, and then compares the bodies sent
 * with the task records that remain. Several cases run for both entries of `roads`, because one
 * request for all images and one for each go through different sending code.
 */
import { expect, test } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { settled } from '../../core/tasks/moved-clock.fixture.ts';
import { imagePage, submission } from './image-page.fixture.ts';

// One request for all images, and one for each.
const roads = [
  { model: 'image_nanoBanana2', requests: 1 },
  { model: 'image_gpt', requests: 2 },
];

/** The page while a file is being uploaded. */
async function uploadingPage(model: string) {
  // The submission is left hanging in its upload, so a test can act in between and then call
  // `finishUpload`. `sending` must not be awaited before that, or the test would wait for an
  // upload that nothing ends.
  const page = imagePage();
  const work = page.open();
  let finishUpload = () => {};
  page.answers.upload = () =>
    new Promise((resolve) => {
      finishUpload = resolve;
    });
  const submitted = submission(model, { count: 2 }, ['cup.png']);
  const sending = work.submitImageRequest(submitted);
  await settled();
  // The arrow looks the variable up when it is called, so it reaches the resolver that the upload
  // put there and not the empty function from the start.
  return { page, work, submitted, sending, finishUpload: () => finishUpload() };
}

test.each(roads)('pressing again while a file is uploaded sends nothing more of $model', async (road) => {
  const { page, work, submitted, sending, finishUpload } = await uploadingPage(road.model);
  // These two presses must return while the upload is still open, which they do because the page
  // is busy. If they began uploads of their own, this line would never finish.
  await Promise.all([work.submitImageRequest(submitted), work.submitImageRequest(submitted)]);
  finishUpload();
  await sending;
  // With a count of 2, the first road sends one body and the second sends two, but both must save
  // two images.
  expect([page.sent.length, page.saved.flatMap(({ images }) => images).length]).toEqual([road.requests, 2]);
});

test.each(roads)('nothing of $model leaves for an account that has gone or a card that was removed', async (road) => {
  const removed = await uploadingPage(road.model);
  removed.page.remove(removed.page.tasks()[0]?.id ?? '');
  removed.finishUpload();
  await removed.sending;
  expect(removed.work.view.getState().message).toBe('任务卡片已关闭，本次未提交');

  const left = await uploadingPage(road.model);
  beginAccountScope({ actor_user_id: 8 });
  left.finishUpload();
  await left.sending;
  expect([removed.page.sent, left.page.sent]).toEqual([[], []]);
});

test.each(roads)(
  'signing in anew while a file of $model uploads leaves its record to whoever ends it',
  async (road) => {
    const { page, sending, finishUpload } = await uploadingPage(road.model);
    const before = page.tasks();
    // The new scope begins while the old run is still waiting. The records must equal the snapshot
    // taken before, so the old run may not write an ending into them.
    beginAccountScope({ actor_user_id: 7 });
    finishUpload();
    await sending;
    expect([page.tasks(), page.sent]).toEqual([before, []]);
  },
);

test.each([
  ['a gateway that gave up', 502, {}],
  ['a service that broke off', 500, {}],
  ['a proxy that waited too long', 524, {}],
  ['a refusal that names a task', 200, { code: 1001, data: { task_id: 'old_1' } }],
])('after %s the request may have been charged, and can be looked up', async (_what, status, payload) => {
  // `toMatchObject` also compares array lengths: a count of 2 must leave one open record on the
  // first road and two on the second.
  for (const { model, requests } of roads) {
    const page = imagePage();
    page.answers.submitOlder = () => {
      throw new ApiRequestError(status, payload, '服务异常');
    };
    await page.open().submitImageRequest(submission(model, { count: 2 }));
    const open = { status: '等待恢复', generationSubmissionState: 'unknown' };
    expect(page.tasks()).toMatchObject(Array(requests).fill(open));
  }
});

test('both markets send at the same time, and each gets its own images', async () => {
  const page = imagePage();
  const works = [page.open('domestic'), page.open('crossBorder')];
  await Promise.all(works.map((work) => work.submitImageRequest(submission('image_gpt', { count: 2 }))));
  expect(page.tasks().map(({ businessMode, status }) => [businessMode, status])).toEqual([
    ['crossBorder', '已完成'],
    ['crossBorder', '已完成'],
    ['domestic', '已完成'],
    ['domestic', '已完成'],
  ]);
  expect([page.sent.length, page.saved.length]).toEqual([4, 4]);
});

test('a store that fills up while replies are out keeps what finds their requests', async () => {
  // Stepping the room from 2,000 to 16,000 makes the store fill up at a different write in each
  // round.
  for (let room = 2_000; room <= 16_000; room += 250) {
    const page = imagePage();
    const work = page.open();
    page.storage.room = room;
    page.answers.submitOlder = () => {
      throw new ApiRequestError(502, {}, '服务异常');
    };
    await work.submitImageRequest(submission('image_gpt', { count: 3 }));
    await work.submitImageRequest(submission('image_nanoBanana2', { count: 3 }));
    const findable = page
      .tasks()
      .filter((task) => task.generationSubmissionState === 'unknown' && task.regenerateRequest)
      .map(({ id }) => id);
    // Every id that was sent must belong to a findable record. Where the room was too small for
    // anything to be sent, the list is empty and the check passes.
    expect(findable).toEqual(expect.arrayContaining(page.sent.map((body) => body.client_request_id)));
  }
});
