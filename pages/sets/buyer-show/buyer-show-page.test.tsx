/*
 * Puts the page for a single product through whole orders in a browser, with a scripted image
 * service and saving host. The setup opens an account scope, remembers a folder and sets the host;
 * `open` then draws the page, `fillIn` fills the form and `orderCup` also sends it. Tests steer
 * the outcome through `service.answers` or the calls they pass to `open`, and read it from the
 * page, the task store or the number of calls. Stored tasks and records outlast a drawn page,
 * which is what the restart test builds on.
 */
import type {} from '@vitest/browser-playwright';
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope, currentAccountScope } from '../../core/base/account-scope.ts';
import type { PageId } from '../../core/base/page-id.ts';
import { pageStorage } from '../../core/base/page-storage.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { imageService, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { imageRecoveryLedgerKey } from '../../core/tasks/image-requests/ledger.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import {
  closeGenerationTask,
  loadGenerationTasks,
  patchGenerationTask,
  upsertGenerationTasks,
} from '../../core/tasks/store/task-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { BuyerShowPage } from './buyer-show-page.tsx';

const session = { access_token: 't', actor_user_id: 7 };

beforeEach(() => {
  beginAccountScope(session);
  // Page and mode must match those that `open` draws, or the page would begin without a folder.
  rememberOutputDir('buyer_show', 'domestic', 'D:\\买家秀');
  vi.stubGlobal('pelorin', savingHost());
  // Vitest runs a function returned from the setup after the test, so hosts that a test sets for
  // itself are taken away as well.
  return () => vi.unstubAllGlobals();
});

function open(apiClient: object) {
  // The cast lets a test pass just the calls it needs; one that is lacking shows up when the page
  // calls it, not in the type check.
  const inputs = { businessMode: 'domestic', apiClient: apiClient as ApiClient, session } as const;
  render(
    <Layer>
      <BuyerShowPage title="买家秀生成" {...inputs} />
    </Layer>,
  );
}

test('records that can’t be read bar new work, and the page says what to do', async () => {
  const ledger = imageRecoveryLedgerKey('domestic', currentAccountScope(), {
    page: 'buyer_show',
    workspace: 'buyer_show',
  });
  // A lone brace isn't valid JSON, so the record exists but can't be parsed. The key is built from
  // the same scope, mode and page that the drawn page uses.
  pageStorage.setItem(ledger, '{');
  open(imageService().api);
  await expect.element(page.getByText(/请保留本地数据并联系支持/)).toBeVisible();
  // Back to an empty list, so that the unreadable record doesn't outlast this test.
  pageStorage.setItem(ledger, '[]');
});

test('a service that offers only 1K can be seen to lack the 4K that the page begins with', async () => {
  open(imageService().api);
  await expect.element(page.getByLabelText('母图清晰度')).toHaveDisplayValue('4K（暂不可用）');
});

/**
 * The config names the way through the server, and that upload answers with the same address
 * whatever the file.
 */
const uploads = {
  fetchUploadConfig: async () => ({ preferred_mode: 'server_proxy' }),
  uploadViaServer: async () => ({ url: 'https://up.example/p.png' }),
};

async function fillIn(name: string) {
  const canvas = new OffscreenCanvas(8, 8);
  // Called for its effect alone: Chromium makes no blob of a canvas that has no context yet.
  canvas.getContext('2d');
  const picture = await canvas.convertToBlob();
  // As pasted: the time of such a file doesn't count.
  await page.getByLabelText('上传商品图').upload(new File([picture], 'image.png', { type: 'image/png' }));
  await page.getByLabelText('商品名称').fill(name);
  // The page begins with 4K, which the service of these tests doesn't offer, so an order needs
  // this step.
  await page.getByLabelText('母图清晰度').selectOptions('1K');
}

async function orderCup() {
  await fillIn('杯子');
  await page.getByRole('button', { name: '生成 4 张买家秀' }).click();
}

test('photos that are still being made are known again after a restart, also with a blank behind the name', async () => {
  const service = imageService();
  // A query that never settles keeps the photos in the making for the whole test.
  service.answers.query = () => new Promise(() => undefined);
  open({ ...service.api, ...uploads });
  await orderCup();
  const isKnown = page.getByText(/这份任务正在处理/);
  await expect.element(isKnown).toBeVisible();

  // Takes the page down as a restart would, while storage stays. Waiting for the text to go makes
  // sure that the later check is met by the new page and not by the old one.
  render(null);
  await expect.element(isKnown).not.toBeInTheDocument();
  open({ ...service.api, ...uploads });
  // The key of an order is made from the trimmed texts, so "杯子 " has to lead to the same photos as
  // "杯子".
  await fillIn('杯子 ');
  await expect.element(isKnown).toBeVisible();
  await expect.element(page.getByRole('button', { name: '生成 4 张买家秀' })).toBeDisabled();
});

test('photos that the seller has saved from another place are done, and their failure is no longer told', async () => {
  open({ ...imageService().api, ...uploads });
  await orderCup();
  const failure = page.getByText(/原结果已保留，系统会重试保存/);
  await expect.element(failure.first()).toBeVisible();
  // Acts as the other place: it changes the store directly and the page has to follow without a
  // click.
  for (const { id } of loadGenerationTasks()) patchGenerationTask(id, { status: '已完成', message: '' });
  await expect.element(failure).not.toBeInTheDocument();
  await expect.element(page.getByText(/个任务处理中/)).not.toBeInTheDocument();
});

test('a style that needs a person gives way while none is wanted, and the same photos are not ordered again unread', async () => {
  const service = imageService();
  service.answers.query = () => new Promise(() => undefined);
  open({ ...service.api, ...uploads });
  const style = page.getByLabelText('画面风格');
  const person = page.getByLabelText('真人出镜');
  await style.selectOptions('手持展示');
  await person.click();
  // Only the shown style changes; the seller's own choice is kept and comes back further down when
  // a person is wanted again.
  await expect.element(style).toHaveDisplayValue('自然商品展示');
  const closed = [...style.element().querySelectorAll('option:disabled')].map(({ textContent }) => textContent);
  expect(closed).toEqual(['手持展示（需真人出镜）', '穿搭上身（需真人出镜）']);
  // Comments are on from the start, so this turns them off. The photos are then the only thing
  // ordered, which makes the last check speak of 1.
  await page.getByLabelText('同时生成评语').click();
  await orderCup();
  await expect.element(page.getByText(/这份任务正在处理/)).toBeVisible();

  await person.click();
  await expect.element(style).toHaveDisplayValue('手持展示');
  // Another style that needs a person. With the person off, both styles come down to the same
  // shown one, so `thingOfShow` finds the photos ordered before.
  await style.selectOptions('穿搭上身');
  await person.click();
  await expect.element(page.getByText('其中 1 项已有')).toBeVisible();
});

test('a comment that the seller no longer wants when the photos are sent on is not paid for', async () => {
  const service = imageService();
  const { submit } = service.answers;
  // Refuses the first send, so that the request stays unsent and the button offers to go on. The
  // working answer was set aside above and is put back before the second try.
  service.answers.submit = () => Promise.reject(new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, ''));
  service.answers.query = () => new Promise(() => undefined);
  const generateContentPackage = vi.fn(async () => ({ data: { body: '很好看' } }));
  open({
    ...service.api,
    ...uploads,
    generateContentPackage,
  });
  await orderCup();
  const goOn = page.getByRole('button', { name: '继续生成' });
  await expect.element(goOn).toBeEnabled();

  service.answers.submit = submit;
  await page.getByLabelText('同时生成评语').click();
  await goOn.click();
  await expect.element(page.getByText(/这份任务正在处理/)).toBeVisible();
  // The refused send and the repeated one make 2. The comment was turned off in between, so it was
  // asked for 0 times.
  expect([service.sent.length, generateContentPackage.mock.calls.length]).toEqual([2, 0]);
});

test('what the seller types while a comment is being written stays, also in an input method, and the comment stands below', async () => {
  const service = imageService();
  service.answers.query = () => new Promise(() => undefined);
  // Filled in by the promise below, whose executor runs at once; the empty function only gives the
  // variable a value until then.
  let answer = (_reply: object) => {};
  const reply = new Promise<object>((resolve) => {
    answer = resolve;
  });
  open({ ...service.api, ...uploads, generateContentPackage: () => reply });
  await orderCup();
  const box = page.getByLabelText('买家秀评语');
  await expect.element(box).toHaveAttribute('placeholder', '正在生成评语…');
  await box.fill('很合手，');
  // Opens a composition of three letters with the cursor behind them. The comment arrives while it
  // is still open, the moment at which a changed value could break the input.
  await cdp().send('Input.imeSetComposition', { text: 'bei', selectionStart: 3, selectionEnd: 3 });
  answer({ data: { body: '颜色也好看' } });
  // This placeholder shows that the reply has been dealt with, so the character is committed only
  // afterwards. The typed parts join to "很合手，杯子不重。" and the comment follows on a line of its own.
  await expect.element(box).toHaveAttribute('placeholder', '暂无评语');
  await cdp().send('Input.insertText', { text: '杯' });
  await userEvent.keyboard('子不重。');
  await expect.element(box).toHaveValue('很合手，杯子不重。\n颜色也好看');
});

test('a comment without photos stays with the seller, and is made and charged again only when he wants it', async () => {
  const service = imageService();
  // The photos fail while the comment succeeds, which leaves the comment as the 1 thing that the
  // seller already has.
  service.answers.query = (id) => taskReply(id, 'failed');
  const generateContentPackage = vi.fn(async () => ({ data: { body: '很好看' } }));
  open({ ...service.api, ...uploads, generateContentPackage });
  await orderCup();
  const ownComment = page.getByText('其中 1 项已有');
  await expect.element(ownComment).toBeVisible();
  await page.getByLabelText('买家秀评语').fill('很好看，也不重');
  // With the comment no longer wanted, the new order holds photos alone and nothing in it is owned
  // yet.
  await page.getByLabelText('同时生成评语').click();
  await expect.element(ownComment).not.toBeInTheDocument();
  pressElsewhere();
  await page.getByRole('button', { name: '生成 4 张买家秀' }).click();
  await expect.poll(() => service.sent.length).toBe(2);
  // Still the single call of the first order, though two orders were sent.
  expect(generateContentPackage).toHaveBeenCalledOnce();
  await expect.poll(() => loadGenerationTasks().filter(isMadeGood)).toHaveLength(1);
  const kept = page.getByLabelText('买家秀评语').last();
  await expect.element(kept).toHaveValue('很好看，也不重');
  // Emptied before it is filled anew: neither the generated comment nor the earlier edit may come
  // back.
  await kept.fill('');
  await kept.fill('手感很好');
  await expect.element(kept).toHaveValue('手感很好');
});

/** Settled ones without photos. */
function makeNewer(count: number, page: PageId): void {
  // A minute ahead of now, so these rank as newer than what the test has just ordered.
  const updatedAt = new Date(Date.now() + 60_000).toISOString();
  upsertGenerationTasks(
    Array.from({ length: count }, (_, place) =>
      storedTask({ page, id: `newer-${place}`, updatedAt, status: '已完成' }),
    ),
  );
}

function passDays(days: number): void {
  // A day has 86,400,000 ms, so `passDays(2)` moves a time back by 172,800,000 ms.
  const earlier = (time: string) => new Date(Date.parse(time) - days * 86_400_000).toISOString();
  for (const [key, text] of Object.entries(localStorage)) {
    // Finds times by their keys: a value behind a name that ends in "At" and begins with four
    // digits and a hyphen is moved, up to its closing quote. Other stored text stays as it was.
    localStorage.setItem(key, text.replaceAll(/(?<=At":")\d{4}-[^"]+(?=")/g, earlier));
  }
  // One more task, of another page, is written through the store after the times have been
  // shifted.
  makeNewer(1, 'poster');
}

// The number is how many tasks of the order the store still holds afterwards. The page must show
// its 4 photos in each case, also where that number is 0.
test.each([
  ['other pages have made 120 pictures', 0, () => makeNewer(120, 'poster')],
  ['two days are over', 0, () => passDays(2)],
  ['thirty newer photos are there', 1, () => makeNewer(30, 'buyer_show')],
])(
  'a comment stays as long as the page, with its photos and what he has written, also when %s',
  async (_, left, pass) => {
    const host = savingHost();
    const saves = () => host.saveGeneratedImages.mock.calls.length;
    vi.stubGlobal('pelorin', {
      ...host,
      sliceGeneratedImage: async () => ({ ok: true, previewUrls: ['a', 'b', 'c', 'd'] }),
    });
    open({ ...imageService().api, ...uploads, generateContentPackage: async () => ({ data: { body: '很好看' } }) });
    await orderCup();
    const box = page.getByLabelText('买家秀评语').last();
    await expect.element(box).toHaveValue('很好看');
    // Counts only tasks that carry a request, which leaves out those added by `makeNewer`.
    const states = () =>
      loadGenerationTasks().flatMap(({ regenerateRequest, status }) => (regenerateRequest ? status : []));
    await expect.poll(states).toEqual(['已完成']);
    await box.fill('很好看，也不重');
    // Read before `pass`, while the order's task is the first in the store; afterwards it may be
    // gone.
    const [{ id } = { id: '' }] = loadGenerationTasks();
    pass();
    // An edit after the store has changed, to see that the page still takes it.
    await box.fill('很好看，也不重。');
    const photos = page.getByRole('button', { name: /^查看买家秀第 \d 张$/ });
    expect([states().length, photos.elements().length]).toEqual([left, 4]);

    const before = saves();
    await page.getByRole('button', { name: '保存图片' }).last().click();
    await expect.poll(saves).toBeGreaterThan(before);
    // Closing the task is what finally takes the photos off the page, also when the store no
    // longer holds it.
    closeGenerationTask(id);
    await expect.poll(() => photos.elements()).toEqual([]);
  },
);

test('photos whose comment is still being written are not ordered twice without a word', async () => {
  vi.stubGlobal('pelorin', {
    ...savingHost(),
    sliceGeneratedImage: async () => ({ ok: true, previewUrls: ['a', 'b', 'c', 'd'] }),
  });
  // The photos are finished and cut while the comment never arrives; both count as owned, hence 2.
  open({ ...imageService().api, ...uploads, generateContentPackage: () => new Promise(() => undefined) });
  await orderCup();
  await expect.element(page.getByText('其中 2 项已有')).toBeVisible();
});

test('whoever has moved the folder of his photos reads that he can save them again', async () => {
  // Only opening a folder is offered by this host, and it fails. The finished task is put into the
  // store directly, so no order is needed.
  vi.stubGlobal('pelorin', { openPath: () => Promise.reject(new Error('no such folder')) });
  const resultImages = ['plrn-local://preview/moved'];
  upsertGenerationTasks([storedTask({ page: 'buyer_show', status: '已完成', resultImages })]);
  open(imageService().api);
  await page.getByRole('button', { name: '打开目录' }).click();
  await expect.element(page.getByText('找不到文件，可重新保存')).toBeVisible();
});
