/*
 * Runs the whole batch page in a browser against a scripted service and checks what the seller
 * sees: ticked templates, settings kept between the two kinds, chosen pictures, output folders and
 * repeated starts. Each test first prepares the stores or answers it needs, then calls show and
 * works through labels and roles. Accounts, templates and ledgers live outside the component, so
 * what is written there before show is what the page finds when it opens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { transportError } from '../../core/base/request-errors.ts';
import { imageService, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { mergeImageRecoveryRecords, readImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { pageParts } from '../../core/tasks/image-requests/page-parts.ts';
import { workflowCapability } from '../../core/tasks/image-requests/workflow-capability.ts';
import { rememberDefaultOutputRoot } from '../../core/tasks/output-folders.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { setTemplateLibraryUnlocked, setTemplateLock } from '../../forms/templates/template-lock.ts';
import { normalizeTemplateRecords } from '../../forms/templates/template-record.ts';
import { loadSavedTemplates, writeSavedTemplates } from '../../forms/templates/template-store.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { pressElsewhere } from '../../ui/second-click.fixture.ts';
import { BatchGenerationPage } from './batch-generation-page.tsx';
import { batchOrder } from './batch-work.fixture.ts';
import type { BatchWork } from './batch-work.ts';
import { buildDetailCollageRequests } from './collage-requests.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };
const omni = { model_id: 'video_google_omni', available: true, enabled: true };
/**
 * By default the service for pictures can't be reached while one film model is available. A test
 * that needs other answers passes them to show.
 */
const apiClient = {
  getGenerationV2Capabilities: () => Promise.reject(new Error('no connection')),
  fetchVideoCapabilities: async () => ({ models: [omni] }),
} as unknown as ApiClient;

/**
 * The same key is used to write the sheet down and to read it back; with another one the ledger
 * would be searched in the wrong place.
 */
const sheetLedger = { page: 'batch', workspace: 'detail' };

const templateOf = (name: string) => ({
  id: name,
  name,
  group: 'detail',
  workspace: '详情页图片',
  payload: { a: 'b' },
});

/**
 * Answers are spread last, so they replace the defaults of the same name. The key differs between
 * the two pages, so React mounts the second afresh and anything it shows of the first must come
 * from a store.
 */
function show(fixedTaskType?: 'video', answers: object = {}) {
  const client = { ...apiClient, ...answers };
  const inputs = { title: '批量任务', businessMode: 'domestic', apiClient: client, session, active: true } as const;
  render(
    <Layer>
      <BatchGenerationPage key={fixedTaskType} {...inputs} fixedTaskType={fixedTaskType} />
    </Layer>,
  );
}

beforeEach(() => {
  beginAccountScope(session);
  // Four templates are one more than the page ticks by itself, so a count of three can't be
  // mistaken for all of them.
  writeSavedTemplates(normalizeTemplateRecords(['影棚', '居家', '户外', '礼盒'].map(templateOf)));
});

// Fake timers and stubbed globals outlive a test, even one that fails halfway, so they are put
// back here and not at the end of the tests.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The message of its failure names it. */
const brokenPhoto = (name: string) => new File(['no picture'], name, { type: 'image/jpeg' });

/**
 * A locator searches again at each use, so it also finds the boxes of templates that are added
 * later.
 */
const ticks = page.getByRole('checkbox');
const ticked = () => ticks.elements().filter((box) => (box as HTMLInputElement).checked).length;

test('three templates are ticked at first, and none again once the seller has emptied the choice', async () => {
  show();
  await expect.poll(ticked).toBe(3);
  // Without pictures the row still names the rule that would apply, so the effect of the ticks can
  // be read from it.
  const emptyRow = (rule: string) => page.getByRole('row', { name: new RegExp(`暂无图片.*${rule}.*等待导入`) }).first();
  await expect.element(emptyRow('已选模板 3 个')).toBeVisible();
  for (const box of ticks.all().slice(0, 3)) await box.click();
  await expect.poll(ticked).toBe(0);
  await expect.element(emptyRow('内置规则')).toBeVisible();
  // A new template makes the page read its list again. If an emptied choice were taken for one
  // never made, three boxes would be ticked here.
  writeSavedTemplates([...loadSavedTemplates(), ...normalizeTemplateRecords([templateOf('新模板')])]);
  await expect.element(page.getByRole('checkbox', { name: '新模板' })).toBeVisible();
  expect(ticked()).toBe(0);
});

test('templates of a locked library make no lines, and are ticked as before once it is open', async () => {
  await setTemplateLock('abcdef');
  show();
  await expect.poll(ticked).toBe(3);
  setTemplateLibraryUnlocked(false);
  await expect.element(page.getByText('模板库已锁定')).toBeVisible();
  // Locked boxes have to be both unticked and disabled; either alone would leave a template in use
  // or open to choice.
  expect([ticked(), ticks.elements().every((box) => (box as HTMLInputElement).disabled)]).toEqual([0, true]);
  setTemplateLibraryUnlocked(true);
  // Nothing was clicked in between, so the three ticks come from the choice that was kept during
  // the lock.
  await expect.poll(ticked).toBe(3);
});

test('both pages begin with the last settings for films; pictures go with a change of the kind', async () => {
  show();
  const photo = new File([''], '杯.jpg', { type: 'image/jpeg' });
  // The label with these words belongs to the field while it is empty, so finding it again later
  // shows that the photo is gone.
  const drop = () => page.getByLabelText(/就创建多少条线路/);
  await drop().upload(photo);
  await expect.element(page.getByRole('cell', { name: '杯.jpg' })).toBeVisible();
  await page.getByText('视频批量', { exact: true }).click();
  // The option is chosen by its text "10秒", while the value checked on the other page is the bare
  // "10".
  await page.getByLabelText('视频时长').selectOptions('10秒');
  await page.getByLabelText('视频任务 02').fill('镜头上升');
  await page.getByText('详情页批量', { exact: true }).click();
  await expect.element(drop()).toBeInTheDocument();

  // This page is fixed to films and mounted anew, so the duration and the second script can't come
  // from the state of the first page.
  show('video');
  await expect.element(page.getByLabelText('视频时长')).toHaveValue('10');
  await expect.element(page.getByLabelText('视频任务 02')).toHaveValue('镜头上升');
  await expect.element(page.getByRole('row', { name: /视频任务 02.*已填写脚本/ })).toBeVisible();
});

test.each([
  ['普通匹配', '场景'],
  ['精确匹配', '模特'],
])('with %s a corrected choice of %s图 takes the place of the first one', async (match, kind) => {
  show();
  const photo = (name: string) => new File([''], name, { type: 'image/jpeg' });
  await page.getByLabelText(/就创建多少条线路/).upload(photo('杯.jpg'));
  await page.getByText(match, { exact: true }).click();
  // Two wrong photos go in and one right photo replaces them, which shows that the new choice
  // takes the place of the whole old one and isn't added to it.
  await page.getByLabelText(`${kind}图`, { exact: true }).upload([photo('错.jpg'), photo('也错.jpg')]);
  const change = page.getByLabelText(`更换${kind}图`);
  await change.upload(photo('对.jpg'));
  await expect.element(page.getByTitle('对.jpg')).toBeVisible();
  // The pattern isn't anchored, so it finds both "错.jpg" and "也错.jpg".
  expect(page.getByTitle(/错.jpg/).elements()).toEqual([]);

  // With force the click doesn't wait until the button counts as visible and free to be hit.
  await page.getByRole('button', { name: `删除${kind}1` }).click({ force: true });
  await expect.element(page.getByLabelText(`${kind}图`, { exact: true })).toBeInTheDocument();
  await expect.element(change).not.toBeInTheDocument();
});

test('a new default folder is used by both kinds of batch', async () => {
  // Set before the page opens, so the old folder is the one it starts with and a stale value would
  // show up at the end.
  rememberDefaultOutputRoot('D:\\旧');
  show();
  await page.getByText('视频批量', { exact: true }).click();
  // A changed duration gives the films settings of their own. They must survive the return, while
  // the folder among them gives way to the new default.
  await page.getByLabelText('视频时长').selectOptions('8秒');
  await page.getByText('详情页批量', { exact: true }).click();
  // The default changes while the detail kind is shown, so the films can learn of it only when the
  // seller goes back to them.
  rememberDefaultOutputRoot('E:\\新');
  await page.getByText('视频批量', { exact: true }).click();
  await expect.element(page.getByLabelText('视频时长')).toHaveValue('8');
  await expect.element(page.getByText(/^E:.*新/)).toBeVisible();
});

test('while the service is asked again before a start, what the seller has chosen is not called closed', async () => {
  const { getGenerationV2Capabilities } = imageService().api;
  // The first answer lets the page open normally. The second never settles and holds the page in
  // the middle of its check for as long as the test looks.
  const answers = [getGenerationV2Capabilities(), new Promise<never>(() => undefined)];
  // The last answer is never taken out: the first call shifts one of two, and later calls all get
  // the one that is pending.
  show(undefined, { getGenerationV2Capabilities: async () => (answers.length > 1 ? answers.shift() : answers[0]) });
  await page.getByLabelText('图片模型').selectOptions('Ombrix3.5');
  await page.getByRole('button', { name: '开始生成' }).click();
  await expect.element(page.getByRole('button', { name: '处理中' })).toBeVisible();
  // Asked only after the button shows that work is under way; before the press these words would
  // prove nothing about the second query.
  expect(page.getByText(/不可用|待选择有效比例|正在读取/).elements()).toEqual([]);
});

/** A sheet that was written down, and that the program has sent no more. */
async function leftSheet(api: ReturnType<typeof imageService>['api']) {
  // The upload is replaced by a fixed address, so the sheet can be prepared without sending a
  // file.
  const upload = async () => ['https://up.example/1.png'];
  const work = { businessMode: 'domestic', parts: { ...pageParts, upload }, session: () => session, begin() {} };
  const capability = workflowCapability(await api.getGenerationV2Capabilities(), 'detail');
  const requests = await buildDetailCollageRequests(work as unknown as BatchWork, batchOrder(['杯.jpg']), capability);
  // Merged into the ledger and not submitted, which is the state that the page offers to continue.
  // The id returned lets a test recognise the sheet when it is sent.
  mergeImageRecoveryRecords('domestic', requests, undefined, sheetLedger);
  return requests[0]?.id;
}

test('a sheet that got no connection is sent by the next press, without those that are paid for', async () => {
  vi.stubGlobal('pelorin', savingHost());
  const { api, answers, sent } = imageService();
  // The sheet has to be in the ledger before the page is shown, because the tests expect it to
  // offer the continuation from the start.
  const id = await leftSheet(api);
  // The failure says that the request never left, so sending the same sheet again can't order it
  // twice.
  answers.submit = () => Promise.reject(transportError('network_error', { neverLeft: true }));
  show(undefined, api);
  await page.getByLabelText('图片模型').selectOptions('Ombrix3.5');
  // After the first press the list is one id, after the second the same id twice. Comparing the
  // whole list also shows that no other sheet went out.
  for (const presses of [1, 2]) {
    pressElsewhere();
    await page.getByRole('button', { name: '继续生成' }).click();
    await expect.poll(() => sent).toEqual(Array(presses).fill(id));
  }
});

test('a sheet that is sent later comes into the folder that the page shows by then', async () => {
  vi.stubGlobal('pelorin', { ...savingHost(), selectDirectory: async () => 'E:\\新' });
  const { api, answers, sent } = imageService();
  await leftSheet(api);
  // The sheet stays running, so the test ends before any result is saved and looks at the folder
  // alone.
  answers.query = (id) => taskReply(id, 'running');
  show(undefined, api);
  await page.getByLabelText('图片模型').selectOptions('Ombrix3.5');
  await page.getByRole('button', { name: '选择输出目录' }).click();
  await expect.element(page.getByText('E:\\新')).toBeVisible();
  await page.getByRole('button', { name: '继续生成' }).click();
  // The ledger is read after the request has gone out, since the folder may be written down only
  // in the course of the press.
  await expect.poll(() => sent.length).toBe(1);
  const [sheet] = readImageRecoveryLedger('domestic', undefined, sheetLedger);
  expect(sheet?.outputDir).toBe('E:\\新');
});

test('films can be ordered once the service answers again, without leaving the page', async () => {
  // Only these two functions are faked. The clock and other timers stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The first call fails and later ones fall through to the working answer, so the button can
  // become usable only if the page asks again.
  const fetchVideoCapabilities = vi
    .fn(apiClient.fetchVideoCapabilities)
    .mockRejectedValueOnce(new Error('no connection'));
  show('video', { fetchVideoCapabilities });
  const start = page.getByRole('button', { name: '开始批量生成' });
  await expect.element(page.getByText('无法读取视频模型状态，请稍后重试。')).toBeVisible();
  await expect.element(start).toBeDisabled();
  // Thirty seconds pass without any action of the seller, so the new query has to come from a
  // timer of the page.
  vi.advanceTimersByTime(30_000);
  await expect.element(start).toBeEnabled();
});

test('a film that is made again alone begins with its own photo, until others are chosen', async () => {
  show('video');
  // The field has one label while empty and another once photos are chosen; the pattern matches
  // both, so the helper also serves for the second choice.
  const choose = (...names: string[]) => page.getByLabelText(/就创建多少条线路|已选择/).upload(names.map(brokenPhoto));
  const start = page.getByRole('button', { name: '开始批量生成' });
  const film = (name: string) => page.getByRole('row', { name });
  // The photos can't be read, so each film fails with a message that names its photo. That is how
  // the test sees which photo a film began with.
  await choose('杯.jpg', '鞋.jpg');
  for (const name of ['视频任务 01', '视频任务 02']) await page.getByLabelText(name).fill('转动');
  await start.click();
  await expect.element(film('视频任务 02')).toHaveTextContent('图片无法读取：鞋.jpg');

  // With its script emptied the first film is no longer ordered, and the second is made alone.
  await page.getByLabelText('视频任务 01').fill('');
  pressElsewhere();
  await start.click();
  await expect.element(film('视频任务 01')).not.toBeInTheDocument();
  // A film counted by its place among those ordered would now begin with 杯.jpg; it must keep
  // 鞋.jpg, its own from the first run.
  await expect.element(film('视频任务 02')).toHaveTextContent('图片无法读取：鞋.jpg');

  await choose('灯.jpg', '瓶.jpg');
  pressElsewhere();
  await start.click();
  // New photos end that tie. The film made alone now takes the first of them, 灯.jpg, and not 瓶.jpg
  // at its old place.
  await expect.element(film('视频任务 02')).toHaveTextContent('图片无法读取：灯.jpg');
});
