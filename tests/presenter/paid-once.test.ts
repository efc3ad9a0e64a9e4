/*
 * Checks that an order on the presenter page is paid once, whatever happens to its reply: the
 * program is killed, the reply is lost, points run out or the seller signs out. Faults are set on
 * the service right before the order they should hit, and the tasks it recorded are counted
 * afterwards. The program keeps a journal of open requests in local storage; two tests use it, one
 * by spoiling it and one by waiting until it is empty.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../service/faults.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { PresenterPage } from './presenter-page.ts';

let service: Service;
beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const presenter = new PresenterPage(program);
  await presenter.open();
  return { program, presenter };
}

/**
 * One request id for each task of that model. A repeated order that made a second task would raise
 * the count.
 */
const charges = (model: string) =>
  service.state.records.tasks.filter((task) => task.model === model).map(({ clientRequestId }) => clientRequestId);

/**
 * Takes the page's methods out of their object, so `write`, `step` and `press` have to work
 * without being called on it.
 */
async function orderAudio({ page, write, step, press }: PresenterPage) {
  await write('出门也能喝一杯鲜榨果汁。');
  await step('配音');
  await press('生成音频');
  await page.getByRole('heading', { name: '音频任务' }).waitFor();
}

async function orderVideo(presenter: PresenterPage) {
  const { page } = presenter;
  // Needs a finished audio in the list, so callers wait for a playable one first.
  await page.getByRole('checkbox', { name: '音频 1' }).check();
  await presenter.step('视频');
  await presenter.addPortrait();
  await presenter.notice('数字人图片已就绪，可进行质检。').waitFor();
  await page.getByRole('checkbox', { name: /我确认/ }).check();
  await presenter.press('生成视频');
}

// The reply comes, but the program is gone; or it is lost, and the program lives on.
const paidReply = { paid: true, method: 'POST' } as const;
test.each<[name: string, fault: Fault, isKilled: boolean]>([
  ['the program is killed right after', { ...paidReply, kind: 'hold-reply' }, true],
  ['the reply is lost', { ...paidReply, kind: 'drop-reply' }, false],
])('an audio and a video are charged once and can be used when %s', async (_name, fault, isKilled) => {
  let { program, presenter } = await open();
  // Waits for the charge first: a program killed before it would prove nothing about paying twice.
  // After a restart both variables point to the new program, which has the same home.
  const afterOrder = async (model: string) => {
    await expect.poll(() => charges(model).length).toBe(1);
    if (!isKilled) return;
    await program.crash();
    service.faults.clear();
    // The parentheses are needed, because a line that starts with a brace would be read as a
    // block.
    ({ program, presenter } = await open(program.home));
  };

  service.faults.order(fault);
  await orderAudio(presenter);
  await afterOrder('presenter-audio');
  // A restarted program doesn't have to open at this step, so it is chosen again in either case.
  await presenter.step('配音');
  await expect.poll(() => presenter.playable('audio')).toHaveLength(1);

  service.faults.order(fault);
  await orderVideo(presenter);
  await afterOrder('presenter-video');
  await presenter.step('视频');
  await expect.poll(() => presenter.playable('video')).toHaveLength(1);
  // Counted again at the very end, so that a late repeat of the audio order would show as well.
  expect([charges('presenter-audio').length, charges('presenter-video').length]).toEqual([1, 1]);
  await program.closeWindow();
});

test('after a recharge the same text can be ordered', async () => {
  const { program, presenter } = await open();
  const wallet = service.state.account(1001);
  wallet.video = 0;
  await orderAudio(presenter);
  await presenter.notice('点数不足，请充值后再试。').waitFor();
  wallet.video = 1000;
  // The text is still in place from the refused order and isn't written again.
  await presenter.press('生成音频');
  await expect.poll(() => presenter.playable('audio')).toHaveLength(1);
  expect(charges('presenter-audio')).toHaveLength(1);
  await program.closeWindow();
});

test('what can’t be ordered says why, and nothing leaves', async () => {
  const { program, presenter } = await open();
  const { page } = presenter;
  await presenter.write('  ');
  await presenter.press('下一步：配音');
  await presenter.notice('请先填写、生成或加入至少一条口播文案。').waitFor();
  // A journal that isn't a list, unlike the `[]` it holds when nothing is open. The program has to
  // refuse the order and not overwrite it.
  await page.evaluate(() => localStorage.setItem('plrn.digitalHuman.pending.account-1001', '{}'));
  await orderAudio(presenter);
  await presenter.notice('本地任务记录需修复，已保留原记录，本次未提交。').waitFor();
  await presenter.step('视频');
  // Goes into the picture input although it is a sound, so the page itself has to turn it away
  // before any upload.
  const sound = { name: 'me.wav', mimeType: 'audio/wav', buffer: Buffer.from('RIFF') };
  await page.getByLabel(/人物图片/).setInputFiles(sound);
  await presenter.notice('请上传 JPG、PNG 或 WebP 图片。').waitFor();
  expect([service.state.records.charges, service.state.records.uploads]).toEqual([[], []]);
  await program.closeWindow();
});

test('signing out in the middle of ten texts stops the rest', async () => {
  const { program, presenter } = await open();
  const { page, shell } = presenter;
  await page.getByText('帮我写文案').click();
  await page.getByLabel('商品名称').fill('便携榨汁杯');
  await page.getByLabel('核心卖点').fill('三百克');
  await page.getByLabel('生成数量').fill('10');
  await presenter.press('生成文案');
  await presenter.notice(/已生成 10 条文案/).waitFor();
  await presenter.step('配音');
  // Holds each of the ten replies for 400 ms, which leaves time to sign out while texts are still
  // waiting.
  service.faults.order({ paid: true, kind: 'late', ms: 400, times: 10 });
  await presenter.press('生成音频');
  // At least three are paid by now, so the run is clearly under way but shouldn't be finished.
  await expect.poll(() => charges('presenter-audio').length).toBeGreaterThan(2);
  await shell.signOut();
  const paid = charges('presenter-audio').length;
  // Long enough for several more. One may be on its way.
  await pause(5_000);
  // With three paid at signing out, four would still pass and five would not.
  expect(charges('presenter-audio').length).toBeLessThanOrEqual(paid + 1);
  // The reply that came after signing out has settled its request.
  const journal = () => localStorage.getItem('plrn.digitalHuman.pending.account-1001');
  // Polled, since the last reply may come late; an entry left in the journal would mean a request
  // whose outcome is still open.
  await expect.poll(() => page.evaluate(journal)).toBe('[]');
  await program.closeWindow();
});

// The usual limit of a download is half a minute.
test('a film that takes long to fetch plays and can be saved', async () => {
  const { program, presenter } = await open();
  await orderAudio(presenter);
  await expect.poll(() => presenter.playable('audio')).toHaveLength(1);
  // Longer than half a minute, for two fetches of the film: playing and saving each need it. Set
  // before the order, so that the first fetch is already slow.
  service.faults.order({ path: 'media/dhv_', kind: 'late', ms: 35_000, times: 2 });
  await orderVideo(presenter);
  // The click waits for the button to appear, and saving starts before the film has been seen to
  // play.
  await presenter.page.getByRole('button', { name: '下载合成视频' }).click();
  await expect.poll(() => presenter.playable('video')).toHaveLength(1);
  await expect.poll(() => presenter.downloads()).toHaveLength(1);
  await program.closeWindow();
});
