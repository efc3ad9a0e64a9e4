/*
 * Takes a batch over a folder through a kill, a restart and a second batch, and follows its sums
 * all the way. The folder holds three readable photos, one broken one and two files that don't
 * belong, so that orders, charges and saved files come out as different numbers. The program has
 * to ask for the folder again after the restart and may go on only with the same one.
 */
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { drawings, PosePage } from './pose-page.ts';

let service: Service;
const root = mkdtempSync(path.join(tmpdir(), 'models-'));
afterAll(() => rmSync(root, { recursive: true }));

/**
 * Makes a folder under the shared root; a name can be used once, as `mkdirSync` throws if the
 * folder exists.
 */
function folderOf(name: string, ...photos: string[]): string {
  const folder = path.join(root, name);
  mkdirSync(folder);
  for (const photo of photos) copyFileSync(path.join(drawings, photo), path.join(folder, photo));
  // Nothing is paid for it.
  writeFileSync(path.join(folder, '坏图.jpg'), 'no picture');
  for (const other of ['详情.webp', 'Thumbs.db']) writeFileSync(path.join(folder, other), 'left out');
  return folder;
}
const models = folderOf('模特图', 'stand.jpg', 'side.jpg', 'back.jpg');
/**
 * As many photos as in `models` and two of the same names, so only a closer comparison can tell
 * the folders apart.
 */
const others = folderOf('其他', 'stand.jpg', 'side.jpg', 'lean.jpg');

beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.stop());

async function open(home?: string) {
  // With `home` the program starts on the folder of an earlier one and finds its unfinished batch;
  // without it the option is left out.
  const program = await launchProgram({ service, ...(home && { home }) });
  const poses = new PosePage(program);
  await poses.open();
  return { program, poses };
}

const patiently = { timeout: 200_000 };
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);

test('every photo of a folder that can be opened gets both poses, also when the program is killed half way', async () => {
  service.state.taskMs = 3_600_000;
  const { program, poses } = await open();
  await poses.selectMode('文件夹批量');
  await poses.bringFolder(models);
  await poses.page.getByText('格式不支持，已略过 1 个文件', { exact: true }).waitFor();
  await poses.choosePoses('双手叉腰', '侧身坐姿');
  // Four photos, the broken one included, times two poses.
  await poses.page.getByText('本次 8 张').waitFor();
  await poses.shell.picture('pose-folder-filled');
  // All that are sent at once: the sixth can't leave before the program ends.
  service.faults.order({ path: 'pose/generate', kind: 'hold-reply', times: 5 });
  await poses.order();
  // Five of the six orders that can be paid are charged now; the sixth has to wait for a free
  // place.
  await expect.poll(() => charges().length, patiently).toBe(5);
  await poses.shell.picture('pose-folder-busy');
  await program.crash();
  service.faults.clear();
  // The five paid tasks end while the program is away, and the remaining one gets a short task.
  service.clock.advance(3_600_000);
  service.state.taskMs = 500;

  const again = await open(program.home);
  await again.poses.page.getByText('请选择上次使用的文件夹以继续未提交的任务').waitFor();
  await again.poses.shell.picture('pose-folder-restarted');
  await again.poses.bringFolder(others);
  await again.poses.page.getByText('文件夹内容与上次批次不一致，请选择原始文件夹').waitFor();
  await again.poses.bringFolder(models);
  await again.poses.page.getByText('4 张模特图 × 2 个姿势 = 8 个独立任务，最多 5 个并发').waitFor();
  // Eight less the five already sent: one picture that can be made, and the broken photo once for
  // each pose.
  await again.poses.page.getByText('本次 3 张').waitFor();
  await again.poses.order();
  await expect.poll(() => again.poses.files().length, patiently).toBe(6);
  await expect.poll(again.poses.pictures, patiently).toBe(6);
  // `nth(1)` is the second such card, so the broken photo has to be reported for both poses.
  await again.poses.cards('图片无法读取：坏图.jpg').nth(1).waitFor();
  expect(charges()).toHaveLength(6);
  await again.poses.shell.picture('pose-folder-done');

  await again.poses.page.getByRole('button', { name: '新建批次' }).click();
  // The button in the dialog has the same name as the one that opened it, so the search is limited
  // to the dialog.
  await again.poses.page.getByRole('dialog').getByRole('button', { name: '新建批次' }).click();
  await again.poses.bringFolder(models);
  await again.poses.choosePoses('双手叉腰');
  // One pose for the same folder: each of the three readable photos already has a picture of it
  // from the first batch.
  await again.poses.page.getByText('其中 3 张已有（含处理中、未保存），再次生成会重新扣点').waitFor();
  await again.poses.shell.picture('pose-folder-anew');
  expect(again.poses.shell.errors).toEqual([]);
  await again.program.closeWindow();
});
