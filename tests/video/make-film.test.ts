/*
 * Orders films from the program's video pages and checks that each is paid for and saved as often
 * as it should be, also after a crash, a moved folder or a refused order. VideoPage handles the
 * screens and lists the saved films; charges and tasks are read from the service's records. Tests
 * that restart the program pass on the home of the first one, since its stored tasks are what the
 * second has to continue. Faults are ordered before the step they should hit and cleared before
 * the restart.
 */
import { renameSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { letTasksAge } from '../images/stored-tasks.ts';
import { launchProgram } from '../program/launch.ts';
import { VideoPage } from './video-page.ts';

let service: Service;
beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function openProgram(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  // Only a start on a former home has stored tasks to age, and it is done before the sign-in.
  if (home) await letTasksAge(program.page);
  const video = new VideoPage(program);
  await video.signIn();
  return { program, video };
}

/** Of films; scripts are paid for without a record. */
const charges = () => service.state.records.charges.filter(({ taskId }) => !taskId.startsWith('script_'));

/**
 * Goes from photo and wish to script to film order, and returns once the order button is pressed.
 * Callers wait for the card or the charge, which lets one of them kill the program in between.
 */
async function orderFromScript(video: VideoPage) {
  const { page, shell } = video;
  await video.open('Ombrix编导台');
  await video.add('上传参考图', 'thermos-white.jpg');
  await page.getByLabel('想拍什么').fill('墨绿色保温杯，一只手能拧开');
  await video.press('生成脚本');
  await page.getByRole('radiogroup', { name: '脚本' }).getByText('它到底有多能装').click();
  await shell.picture('video-desk');
  await video.press('应用到视频生成');
  // Polls, because the form is filled only after the change to the other page.
  await expect.poll(() => page.getByLabel('提示词').inputValue()).toContain('墨绿色保温杯从上方落下');
  // Fifteen seconds are more than the model can.
  await page.getByText(/不支持脚本中的：15 秒时长/).waitFor();
  // The warning about the length does not block the order.
  await video.press('立即生成视频');
}

test('a script from the desk becomes a film in the seller’s folder', async () => {
  const { program, video } = await openProgram();
  await orderFromScript(video);
  await video.cards('生成完成').waitFor();
  await video.shell.picture('video');
  expect(video.films()).toEqual([expect.stringMatching(/^domestic_video_.+\.mp4$/)]);
  expect(charges()).toHaveLength(1);
  // Picks the task by its film, so it does not matter what else the service has recorded. Its one
  // image is the photo added at the desk, which has come along with the script.
  const order = service.state.records.tasks.find(({ film }) => film);
  expect(order?.body.image_urls).toHaveLength(1);
  expect(video.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('when the program is killed right after sending, the film is charged once and saved once', async () => {
  const first = await openProgram();
  service.faults.order({ path: 'generation/submit', kind: 'hold-reply' });
  await orderFromScript(first.video);
  // The charge proves that the service has accepted the order. A crash before that would only test
  // an order that was never sent.
  await expect.poll(() => charges().length).toBe(1);
  await first.program.crash();
  // Otherwise requests of the restarted program to that path could be held as well.
  service.faults.clear();

  const { program, video } = await openProgram(first.program.home);
  // The film is saved before the video page is opened, so finishing the order does not depend on
  // that page.
  await expect.poll(() => video.films()).toHaveLength(1);
  await video.open('视频生成');
  await video.cards('生成完成').waitFor();
  expect([charges().length, video.films().length]).toEqual([1, 1]);
  await program.closeWindow();
});

test('whoever has moved his films reads so after a restart, and gets them back without paying again', async () => {
  const first = await openProgram();
  await first.video.open('视频生成');
  await first.video.page.getByLabel('提示词').fill('绕手冲壶一圈');
  await first.video.press('立即生成视频');
  await first.video.cards('生成完成').waitFor();
  await first.program.closeWindow();
  const { home } = first.program;
  // Moves the whole folder away, the film included. Since films() looks in the old place, the one
  // film counted at the end is the newly saved one.
  renameSync(path.join(home, 'Pictures/Pelorin/domestic'), path.join(home, 'Pictures/2026'));

  const program = await launchProgram({ service, home });
  const video = new VideoPage(program);
  await video.signIn();
  await video.open('视频生成');
  await video.cards('找不到文件，可重新保存').hover();
  await video.press('重新保存');
  // The length stands on the film.
  await video.cards('0:04').waitFor();
  // Still one charge: saving again fetches the film that was already paid for.
  expect([charges().length, video.films().length]).toEqual([1, 1]);
  await program.closeWindow();
});

test('MiniMax H3 films the photos of another model, or two frames, at the price that the service has named', async () => {
  const { program, video } = await openProgram();
  const { page } = video;
  await video.open('视频生成');
  await video.add('添加参考图', 'kettle.jpg', 'kettle-tall.jpg');
  // The photos were added under the model chosen before; the two references in the order show that
  // they survive the change.
  await page.getByLabel('模型').selectOption({ label: 'MiniMax H3' });
  await page.getByLabel('提示词').fill('绕手冲壶一圈');
  await video.press('立即生成视频');
  await video.cards('生成完成').filter({ hasText: 'kettle.jpg绕手冲壶一圈' }).waitFor();
  // Read while there is a single task. Its id later tells the second order apart, whatever the
  // order of the records.
  const [photos] = service.state.records.tasks;
  expect(photos?.body.image_refs).toMatchObject([{ role: 'reference_image' }, { role: 'reference_image' }]);

  await page.getByText('首尾帧').click();
  await video.press('切换');
  await video.add('上传首帧', 'kettle.jpg');
  await video.add('上传尾帧', 'kettle-tall.jpg');
  await page.getByLabel('提示词').fill('绕手冲壶半圈');
  await page.getByText('预计消耗 5 点').waitFor();
  await video.press('立即生成视频');
  // The index starts at 0, so this waits until two cards have finished.
  await video.cards('生成完成').nth(1).waitFor();
  // The records count in hundredths of a point: the 5 points shown on the page are 500 here. Both
  // orders cost the same, with reference photos or with frames.
  const cost = [500, 'video'];
  expect(charges().map(({ points, wallet }) => [points, wallet])).toEqual([cost, cost]);
  const task = service.state.records.tasks.find(({ id }) => id !== photos?.id);
  expect(task?.body.image_refs).toMatchObject([{ role: 'first_frame' }, { role: 'last_frame' }]);
  await program.closeWindow();
});

test('two pictures copy the movement of a film; a wrong start second sends nothing', async () => {
  const { program, video } = await openProgram();
  const { page } = video;
  await video.open('动作迁移');
  await video.add('上传动作视频', 'film.mp4');
  await video.add('添加参考图', 'shoe-blue.jpg', 'shoe-white.jpg');
  // The start second of the second picture; the first keeps its own.
  const second = page.getByLabel('开始时间').nth(1);
  await second.fill('30');
  await page.getByText(/预计消耗 \d/).waitFor();
  await video.press('立即生成视频');
  await page.getByText('参考图开始时间必须为非负数且小于视频时长').waitFor();
  // The start second is checked before anything is uploaded, so a wrong one costs neither a
  // transfer nor points.
  expect([service.state.records.uploads.length, charges().length]).toEqual([0, 0]);

  await second.fill('2');
  await video.press('立即生成视频');
  await video.cards('生成完成').filter({ hasText: 'shoe-blue.jpg' }).waitFor();
  await video.shell.picture('video-motion');
  expect(video.films('motion_transfer')).toHaveLength(1);
  // The very same order again is a new film, once the first one has ended.
  await video.press('立即生成视频');
  // Pressing again with an unchanged form must not be taken for a repeat of the finished order,
  // hence a second charge.
  await expect.poll(() => charges().length).toBe(2);
  await program.closeWindow();
});

test('a seller without points reads so, and nothing is looked for afterwards', async () => {
  const { program, video } = await openProgram();
  const { page } = video;
  // Empties the video wallet directly in the service's state, after the sign-in and before the
  // order.
  service.state.account(1001).video = 0;
  await video.open('视频生成');
  await page.getByLabel('模型').selectOption({ label: 'OMNI' });
  await page.getByLabel('提示词').fill('绕手冲壶半圈');
  await video.press('立即生成视频');
  await page.getByRole('alert').getByText('点数不足，请充值后再试').waitFor();
  await video.cards('生成失败').waitFor();
  // The refused order ends as a failed card and leaves no charge behind.
  expect(charges()).toEqual([]);
  await program.closeWindow();
});
