/*
 * Drives the launched program through its agent page against a local service, then checks both
 * what the page shows and what the service has recorded. Each test gets its own service through
 * the shared variable, opens a program on it, sends a request in the conversation and waits for
 * the named steps to finish. Two tests kill the program at a chosen moment and open it again on
 * the same home, to see what survives and that work isn't done twice.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { HistoryPage } from '../history/history-page.ts';
import { launchProgram } from '../program/launch.ts';
import { AgentPage } from './agent-page.ts';

let service: Service;

// The tests compare exact numbers of charges, tasks and turns, so records must not carry over from
// one test to the next.
beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

/**
 * Fits both expect.poll and a locator's waitFor, as each takes a timeout in milliseconds.
 */
const patiently = { timeout: 200_000 };
/**
 * A function, because the service is replaced before each test and the list has to be read from
 * the current one.
 */
const charges = () => service.state.records.charges;

/**
 * Pass the home of an earlier program to start again on what it left behind; without it the key is
 * left out of the launch options altogether.
 */
async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const agent = new AgentPage(program);
  await agent.open();
  return { program, agent };
}

test('a seller has pictures made in a conversation, goes on with one, and saves it from the history', async () => {
  const { program, agent } = await open();
  await agent.shell.picture('agent-new');
  await agent.addFile('shoe-white.jpg');
  await agent.materials().getByText('1 个').waitFor();
  await agent.say('用这双鞋做三张春季品牌图');
  await expect.poll(() => agent.pictures(), patiently).toBe(3);
  await agent.step('生成图片').getByText('已完成').waitFor();
  await agent.log().getByText('做好了').waitFor();
  // Read before the history is opened: the part after the first "、" picks the history rows to save
  // from further down.
  const place = await agent.step('生成图片').getByText('可在国内电商的历史记录中保存到文件夹').textContent();
  await agent.shell.picture('agent-pictures');
  // Points that were spent elsewhere are told by the top bar.
  service.state.account(1001).image = 12_345;
  // The 12_345 set in the service has to appear as 123.45, so the page shows the stored number
  // divided by 100.
  await agent.page.getByTitle('刷新账户额度').click();
  await agent.page.getByText('余额 123.45').waitFor();

  // nth counts from 0, so this takes the second picture, the one the page calls 生成结果 2.
  await agent.step('生成图片').getByTitle('继续使用这张图片').nth(1).click();
  await agent.page.getByRole('button', { name: '取消引用 生成结果 2' }).waitFor();
  await agent.say('再画一张俯拍的');
  await expect.poll(() => agent.pictures(), patiently).toBe(4);
  // The first request made tasks 0 to 2 and the follow-up made task 3. Its only url must contain
  // the id of task 1, which proves that the chosen picture was the one sent along.
  const [, second, , last] = service.state.records.tasks;
  expect(last?.body.urls).toEqual([expect.stringContaining(String(second?.id))]);
  expect(charges()).toHaveLength(4);

  const history = new HistoryPage(agent.shell);
  await history.open();
  await history.resave(history.rows(place?.split('、')[1] ?? ''));
  // Reads the folder anew on every poll and includes subfolders, whose own entries the .png filter
  // drops.
  const saved = () => readdirSync(path.join(program.home, 'Pictures/Pelorin'), { recursive: true }).map(String);
  await expect.poll(() => saved().filter((name) => name.endsWith('.png')).length, patiently).toBe(1);
  expect(agent.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('a program that is killed right after sending shows the whole answer later, paid for once', async () => {
  const { program, agent } = await open();
  service.faults.order({ path: '/messages', kind: 'hold-reply' });
  await agent.say('做一张图');
  // The charge shows that the service has taken the request while its reply is held back. Killing
  // the program any earlier could test a message that never arrived.
  await expect.poll(() => charges().length, patiently).toBe(1);
  await program.crash();
  service.faults.clear();

  const later = await open(program.home);
  await expect.poll(() => later.agent.pictures(), patiently).toBe(1);
  await later.agent.log().getByText('做好了').waitFor();
  // The sent text must not come back as a draft, where it could be sent a second time.
  await expect.poll(() => later.agent.box().inputValue()).toBe('');
  expect(charges()).toHaveLength(1);
  expect(service.state.records.agent?.turns).toHaveLength(1);
  await later.program.closeWindow();
});

test('a film is cut on this computer, and a cut that the program was killed in is told and not repeated', async () => {
  const { program, agent } = await open();
  await agent.addFile('film.mp4');
  await agent.materials().getByText('1 个').waitFor();
  await agent.say('把这段视频裁短');
  const cut = agent.step('裁剪视频');
  await cut.getByTitle('继续使用这段视频').waitFor(patiently);
  const film = cut.locator('video');
  // The duration is NaN until the video's metadata has loaded, so the poll simply goes on;
  // rounding then accepts a length such as 1.96 as 2.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => Math.round(video.duration)), patiently).toBe(2);
  await agent.shell.picture('agent-cut');

  // The clip is made, and its way to the service isn't over.
  service.faults.order({ path: 'upload/prepare', kind: 'hold-reply' });
  await agent.say('再裁一次');
  // An empty list means that the held upload request has been reached, so the kill falls after the
  // cut and before the upload is through.
  await expect.poll(() => service.faults.list().length, patiently).toBe(0);
  await program.crash();
  service.faults.clear();
  const uploads = service.state.records.uploads.length;

  const later = await open(program.home);
  // The first cut is still in the conversation, so last() picks the interrupted one. Waiting for
  // its message also gives the new program time to act before the uploads are counted again.
  await later.agent.step('裁剪视频').last().getByText('上次本地执行中断，结果未确认，请重新发起').waitFor();
  expect(service.state.records.uploads).toHaveLength(uploads);
  await later.program.closeWindow();
});

test('files of the library are found for the agent', async () => {
  const { program, agent } = await open();
  // The callback below runs inside the page and can't see this test's variables, so the bytes
  // travel as a plain array of numbers and become a Uint8Array there.
  const bytes = [...readFileSync(path.join(import.meta.dirname, '../../service/samples/lamp-white.jpg'))];
  await program.page.evaluate(
    (picture) => window.pelorin?.importLocalAssets?.({ files: [{ name: '灯.jpg', bytes: Uint8Array.from(picture) }] }),
    bytes,
  );
  await agent.say('在素材库里找一找');
  await agent.step('查找素材').getByTitle('继续使用这张图片').click();
  await agent.page.getByRole('button', { name: '取消引用 灯' }).waitFor();
  await program.closeWindow();
});

test('an outfit is planned on this computer and drawn by the service', async () => {
  const { program, agent } = await open();
  // entries() counts from 0, hence count + 1: the page must show 1, 2 and then 3 files, each
  // before the next is added.
  for (const [count, name] of ['bag-white.jpg', 'shoe-white.jpg', 'lamp-white.jpg'].entries()) {
    await agent.addFile(name);
    await agent
      .materials()
      .getByText(`${count + 1} 个`)
      .waitFor();
  }
  await agent.say('给两位模特换上这件衣服，做 3 张，姿势不要重复');
  // All three plans must be made even though no reliable pose is found in either of the two model
  // pictures.
  await agent.step('准备换装配对').getByText('已准备 3 张换装计划，生成结果会逐项显示。').waitFor();
  // Nobody stands in these photos.
  await agent.step('准备换装配对').getByText('2张模特图未识别出可靠姿势').waitFor();
  await agent.step('换装生成').getByText('共 3 张 · 已完成 3 张 · 失败 0 张').waitFor();
  await expect.poll(() => agent.pictures(), patiently).toBe(3);
  await agent.shell.picture('agent-outfit');
  await program.closeWindow();
});
