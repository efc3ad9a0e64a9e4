/*
 * Renders the dock in a browser over a scripted designer page and checks which sentences, prices
 * and buttons the seller gets. Each test sets functions in answers for what the service and the
 * disk reply, drives the work directly or by clicks, and replaces a function midway where later
 * calls must end differently.
 */
import { expect, test } from 'vitest';
import { type Locator, page } from 'vitest/browser';
import { ApiRequestError, transportError } from '../../core/base/request-errors.ts';
import { lookupAnswer, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { PlanPage } from '../../ui/index.ts';
import { box, render } from '../../ui/render.fixture.ts';
import { designerPage, fill, materialOf } from './designer.fixture.ts';
import { SetDock } from './set-dock.tsx';
import { SetSettings } from './set-settings.tsx';

test('a hint that bars nothing hides neither the price nor what bars the press', async () => {
  const { answers, ...designer } = designerPage();
  const work = designer.open();
  fill(work, { model: 'image_nanoBanana2_1' });
  // This pair makes isRatioAnalysed false: the model is one of the two that are checked, and 16:9
  // is not among 1:1, 4:5 and 3:4.
  work.changeChoice({ ratio: '16:9' });
  render(<SetDock work={work} folder="D:\out" onFolder={() => {}} />);
  await expect.element(page.getByText(/^当前比例暂不支持自动分析/)).toBeVisible();
  // The price line is drawn only while nothing bars the press, so seeing it shows that the hint is
  // no blocker.
  await expect.element(page.getByText(/^4 张，预计/)).toBeVisible();
  // From here each save fails, which leaves finished images without files and so bars the next
  // press.
  answers.save = () => '目录没有写入权限，请重新选择目录';
  await Promise.all([work.startSetGeneration(), designer.pass(30)]);
  await expect.element(page.getByText('图片已生成，重新保存到本地后可再次生成')).toBeVisible();
  // This check doesn't retry. It relies on the blocker awaited just above, which comes with the
  // same render that drops the price.
  expect(page.getByText(/预计/).elements()).toEqual([]);
});

test('what never left can be sent while the main button waits for an image that got lost', async () => {
  const { answers, sentNewer, ...designer } = designerPage();
  answers.lookup = (id) => lookupAnswer(id, 'not_found');
  // Only the image numbered 1 may have reached the service. Of four images that leaves one lost
  // and three that surely never left.
  answers.submit = (id) => Promise.reject(transportError('network_error', { neverLeft: !id.endsWith('-1') }));
  const work = designer.open();
  await designer.pass(1);
  fill(work);
  render(<SetDock work={work} folder="D:\out" onFolder={() => {}} />);
  await Promise.all([page.getByRole('button', { name: '生成套图' }).click(), designer.pass(5)]);
  answers.submit = (id) => taskReply(id, 'running');
  await page.getByRole('button', { name: '继续生成上次的 3 张' }).click();
  // Four attempts of the first press and three of the second make seven; the lost image is not
  // sent again.
  await expect.poll(() => sentNewer.length).toBe(7);
});

test('what a press for another product leaves alone is called that of the last time', async () => {
  const { answers, ...designer } = designerPage();
  // Images 1 and 2 are taken, 3 and 4 are refused, so two requests stay unsent.
  answers.submit = (id) => {
    if (/-[12]$/.test(id)) return taskReply(id, 'running');
    throw new ApiRequestError(409, { error_code: 'QUOTE_CHANGED' }, '');
  };
  const work = designer.open();
  await designer.pass(1);
  fill(work);
  render(<SetDock work={work} folder="D:\out" onFolder={() => {}} />);
  await Promise.all([work.startSetGeneration(), designer.pass(30)]);
  // The anchors matter here: they rule out the longer wording with "上次的", which is right only once
  // the main button no longer sends these two.
  await expect.element(page.getByText('2 张尚未提交')).toHaveTextContent(/^2 张/);
  await expect.element(page.getByRole('button', { name: '继续生成' })).toHaveTextContent(/^继续生成$/);
  // With another product on the page the main button leaves the two alone, so the dock has to
  // offer them in a row of its own.
  work.updateMaterials(() => [materialOf('shoe', 'product')]);
  await expect.element(page.getByRole('button', { name: '继续生成上次的 2 张' })).toBeVisible();
  await expect.element(page.getByText('上次的 2 张尚未提交')).toBeVisible();
});

test('what only lacks its folder can be saved again while another image was never sent', async () => {
  const { answers, saved, ...designer } = designerPage();
  answers.submit = (id) => {
    if (id.endsWith('-2')) throw transportError('network_error', { neverLeft: true });
    return taskReply(id, 'running');
  };
  // Image 1 is made but finds no folder, and image 2 was never sent: both troubles stand side by
  // side.
  answers.save = (image) => (image.includes('-1.') ? noFolder : '');
  const work = designer.open();
  await designer.pass(1);
  fill(work);
  render(<SetDock work={work} folder="D:\out" onFolder={() => {}} />);
  await Promise.all([work.startSetGeneration(), designer.pass(60)]);
  await expect.element(page.getByText('图片已生成，重新保存到本地后可再次生成')).toBeVisible();
  answers.save = () => '';
  // Taken after the disk works again and before the click, so one more save means that only the
  // image without a file was repeated.
  const count = saved.length;
  await page.getByRole('button', { name: '重新保存到本地' }).click();
  await expect.poll(() => saved.length).toBe(count + 1);
});

test('all that a press during an analysis brings about is read before it, and leaves room for the settings in a low window', async () => {
  const { answers, ...designer } = designerPage();
  // One of four images fails, which gives the "3 张已有" expected below.
  answers.query = (id) => taskReply(id, id.endsWith('-2') ? 'failed' : 'completed');
  const work = designer.open();
  await designer.pass(1);
  fill(work);
  await Promise.all([work.startAnalysis(), designer.pass(3)]);
  // promptWarnings says nothing while an analysis is attached, so the prompts have to become the
  // seller's own first.
  work.writeByHand();
  // The new product makes the prompts those of another one, and the room is a second picture that
  // no prompt names.
  work.updateMaterials(() => [materialOf('lamp', 'product'), materialOf('room')]);
  work.changeNotes('图片里不要出现任何文字');
  box.style.cssText = 'display: flex; width: 1084px; height: 564px';
  render(
    <PlanPage
      title="商品套图"
      materials="素材"
      fields={<SetSettings work={work} businessMode="domestic" />}
      dock={<SetDock work={work} folder="D:\out" onFolder={() => {}} />}
    >
      逐图提示词
    </PlanPage>,
  );
  await Promise.all([work.startSetGeneration(), designer.pass(60)]);
  // The second analysis never finishes, so the warning about its lost result stays while the
  // sentences are read.
  answers.queryAnalysis = () => ({ status: 'running' });
  await Promise.all([work.startAnalysis(), designer.pass(3)]);
  for (const sentence of [
    '分析结果不再显示',
    '其中 3 张已有（含处理中、未保存），再次生成会重新扣点',
    '提示词来自之前商品图的分析',
    '提示词未引用 @图片2，',
    '补充说明只用于分析',
  ]) {
    await expect.element(page.getByText(sentence)).toBeVisible();
  }
  const button = page.getByRole('button', { name: '生成套图' });
  await expect.element(button).toBeEnabled();
  const placeOf = (locator: Locator) => locator.element().getBoundingClientRect();
  expect(placeOf(button).bottom).toBeLessThan(564);
  // The last setting must end above the message with the cancel button, or the dock would cover
  // it.
  expect(placeOf(page.getByLabelText('格式')).bottom).toBeLessThan(
    placeOf(page.getByRole('button', { name: '取消等待' })).top,
  );
});
