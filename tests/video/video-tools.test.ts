/*
 * Runs the tools that work on existing videos: erasing subtitles, improving a film and saving one
 * from a share link. Each test starts the program against a new service, uses VideoPage for the
 * screens and compares files on disk with the number of charges. The middle test runs twice, once
 * with a lost reply and once with a crash, and expects the same single job both times.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../service/faults.ts';
import { type Service, startService } from '../../service/service.ts';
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
  const video = new VideoPage(program);
  await video.signIn();
  return { program, video };
}

/**
 * Counts refunded charges too, so a job that was paid twice and given back once would still show.
 */
const charges = () => service.state.records.charges.length;

test('a video is freed of its subtitles and saved where the seller says', async () => {
  const { program, video } = await openProgram();
  await video.open('字幕擦除');
  // A picture in the field for videos is skipped with a message and does not stop the film that
  // follows; the single charge at the end is for that film.
  await video.add('上传视频', 'kettle.jpg');
  await video.page.getByText('格式不支持，已略过 1 个文件').waitFor();
  await video.add('上传视频', 'film.mp4');
  await video.page.getByText('去除字幕 · 标准').waitFor();
  await video.press('开始处理');
  await video.cards('已完成').waitFor();
  await video.shell.picture('video-tools');
  const target = path.join(program.home, '去字幕.mp4');
  // The answer has to be ready before the button is pressed, as the program then asks where to
  // save.
  program.seller.willAnswer(target);
  await video.press('保存视频');
  await video.page.getByText('已保存', { exact: true }).waitFor();
  expect([existsSync(target), charges()]).toEqual([true, 1]);
  expect(video.shell.errors).toEqual([]);
  await program.closeWindow();
});

/**
 * Shared by both faults below; as const keeps the method a literal, which a plain string type
 * would lose.
 */
const submission = { path: 'video/tools/submit', method: 'POST' } as const;
test.each<[name: string, fault: Fault, isKilled: boolean]>([
  ['the reply is lost', { ...submission, kind: 'drop-reply' }, false],
  ['the program is killed right after sending', { ...submission, kind: 'hold-reply' }, true],
])('when %s, there is one job and one charge', async (_name, fault, isKilled) => {
  // Declared with let, because the case with the crash puts the restarted program and its page in
  // their place.
  let { program, video } = await openProgram();
  await video.open('视频处理');
  await video.add('上传视频', 'film.mp4');
  await video.page.getByText('6 点').waitFor();
  service.faults.order(fault);
  await video.press('开始处理');
  // The service has the job by now, so what follows tests the lost answer and not a lost order.
  await expect.poll(charges).toBe(1);
  if (isKilled) {
    await program.crash();
    service.faults.clear();
    // The parentheses are needed: a statement that starts with a brace would be read as a block.
    ({ program, video } = await openProgram(program.home));
    await video.open('视频处理');
  }
  await video.cards('已完成').waitFor();
  // A job sent again as new would give two cards or two charges.
  expect([await video.cards('视频高清').count(), charges()]).toEqual([1, 1]);
  await program.closeWindow();
});

test('a share link ends as a playable file; a private one opens nothing', async () => {
  const { program, video } = await openProgram();
  const { page } = video;
  await video.open('视频去水印');
  const link = page.getByLabel('视频分享链接');
  await link.fill('http://127.0.0.1:8080/admin');
  await video.press('保存视频');
  await page.getByText('不支持本机或内网链接').waitFor();

  // The link stands in the middle of a text, as sharing apps copy it. Encoding its last part
  // leaves plain ASCII, so the link ends where 复制打开 begins, even without a space.
  await link.fill(`手冲壶开箱 https://media.pelorin.example/share/${encodeURIComponent('手冲壶开箱')}复制打开`);
  await video.press('保存视频');
  await video.cards('已保存').waitFor();
  const length = () => page.locator('li video').evaluate((film: HTMLVideoElement) => film.duration);
  // The duration is NaN until the film's metadata has loaded, and NaN is not greater than 0, so
  // this polls until the file proves playable.
  await expect.poll(length).toBeGreaterThan(0);
  await video.shell.picture('video-link');
  expect(video.films('watermark_remove')).toEqual([expect.stringMatching(/^手冲壶开箱_.+\.mp4$/)]);
  await program.closeWindow();
});
