/*
 * Checks that finished pictures can be fetched again later, after a hold-up, a crash or work on
 * another computer, without a second charge. Each test gets a fresh service, and `open` ties a
 * launched program to its page helpers and to views of its output folder. Faults and clock jumps
 * on the service bring about the awkward moments, and the history page or a restart has to recover
 * from them. Results are judged from outside: files on the disk on one side, the service's list of
 * charges on the other.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { ImagePage } from '../images/image-page.ts';
import { letTasksAge } from '../images/stored-tasks.ts';
import { launchProgram } from '../program/launch.ts';
import { HistoryPage } from './history-page.ts';
import { listedTasks } from './mixed-tasks.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  // Tasks take half a second unless a test sets a longer time before it orders.
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

const patiently = { timeout: 200_000 };
const charges = () => service.state.records.charges;

/**
 * Given the home of an earlier program, the new one starts with what that one left on the disk.
 * Without it the key is left out altogether, not passed as undefined.
 */
async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const images = new ImagePage(program);
  const history = new HistoryPage(images.shell);
  // Without `force` this throws when the folder is missing, so call it only after something has
  // been saved.
  const deleteResults = () => rmSync(path.join(program.home, 'Pictures/Pelorin/domestic'), { recursive: true });
  /** What is being written has a hidden folder. */
  const isHidden = (name: string) => name.startsWith('.');
  const files = () => images.files().filter((name) => !isHidden(name));
  const isWriting = () => images.files().some(isHidden);
  return { program, images, history, files, isWriting, deleteResults };
}

test.each([
  ['older', 'Ombrix2.0'],
  ['newer', 'Ombrix3.5'],
])('results of the %s route are saved as often as the seller wants, and paid once', async (_, model) => {
  const { program, images, history, files, isWriting, deleteResults } = await open();
  await images.open();
  await images.fill({ model, count: 1 });
  // One for the preview, one for the file.
  service.faults.order({ path: 'media/', kind: 'hold-reply', times: 2 });
  await images.generate();
  // An empty list means that both holds have been taken by the page's own downloads. Only then can
  // the resave below fetch the picture without being held itself.
  await expect.poll(() => service.faults.list().length, patiently).toBe(0);

  await history.open();
  await history.resave(history.rows('演示店铺').first());
  // The page is still saving it, and nobody knows for how long.
  await expect.poll(() => files().length, patiently).toBe(1);
  // The one visible file therefore came from the history, while the page's own copy is still
  // unfinished.
  expect(isWriting()).toBe(true);
  service.faults.release();
  await expect.poll(isWriting, patiently).toBe(false);

  // This computer's own record, and the same task as the service lists it.
  await expect.poll(() => history.rows('演示店铺').count(), patiently).toBe(2);
  for (const row of await history.rows('演示店铺').all()) {
    // Emptying the folder first makes the count of one prove a new save for each row, not a
    // leftover from the row before.
    deleteResults();
    await history.resave(row);
    await expect.poll(() => files().length, patiently).toBe(1);
  }
  expect(charges()).toHaveLength(1);
  await program.closeWindow();
});

test('lost tasks of the older road are found and saved after the next sign-in', async () => {
  const { program, images } = await open();
  await images.open();
  await images.fill({ model: 'Ombrix2.0', count: 1 });
  // An hour per task, so none of the three can finish before the crash.
  service.state.taskMs = 3_600_000;
  await images.generate();
  await images.cards('任务尾号').waitFor();
  service.faults.order({ path: 'generation/submit', kind: 'drop-reply' });
  await images.generate();
  await images.cards('正在恢复连接').waitFor();
  service.faults.order({ path: 'generation/submit', kind: 'hold-reply' });
  await images.generate();
  // All three requests were accepted and charged, though the page got a reply to just the first:
  // the second was dropped and the third is still held.
  await expect.poll(() => charges().length, patiently).toBe(3);
  await program.crash();
  service.faults.clear();
  // The jump equals the task time set above, so all three tasks are due when the next program
  // asks.
  service.clock.advance(3_600_000);

  const later = await open(program.home);
  await letTasksAge(later.program.page);
  await later.images.open();
  await expect.poll(() => later.files().length, patiently).toBe(3);
  expect(charges()).toHaveLength(3);
  await later.program.closeWindow();
});

test('what was made on another computer arrives whole', async () => {
  const one = { width: 600, height: 800, rows: 1, cols: 1 };
  // Each output is a sheet of rows by cols that is saved as separate pieces. A 600x800 sheet of 2
  // by 2 gives four files of 300x400, and 600x1200 of 3 by 3 gives nine of 200x400. Two sheets of
  // 1 by 1 stay whole.
  const made = [
    { workspace: 'image', folder: 'sku_image', outputs: [one, one], files: Array(2).fill('600x800') },
    {
      workspace: 'product_main',
      folder: 'product',
      outputs: [{ ...one, rows: 2, cols: 2 }],
      files: Array(4).fill('300x400'),
    },
    {
      workspace: 'detail',
      folder: 'detail',
      outputs: [{ ...one, height: 1200, rows: 3, cols: 3 }],
      files: Array(9).fill('200x400'),
    },
  ];
  for (const [index, task] of listedTasks(made.length).entries()) {
    const { workspace = '', outputs = [] } = made[index] ?? {};
    const own = { id: `task_${workspace}`, accountId: 1001, outcome: 'complete' } as const;
    // Later spreads win, so the listed task lends its other fields while id, account, outcome,
    // workspace and outputs come from here.
    service.state.records.tasks.push({ ...task, ...own, workspace, outputs });
  }
  const { program, images, history } = await open();
  await images.open();
  await history.open();
  for (const { workspace, folder, files } of made) {
    // The last six characters are 'image', 't_main' and 'detail', each the end of that task's id
    // and different enough to pick one row.
    await history.resave(history.rows(workspace.slice(-6)));
    const saved = path.join(program.home, 'Pictures/Pelorin/domestic', folder);
    // The folder does not exist before the first save, and hidden names are writes in progress.
    // Both count as nothing yet, so the poll goes on.
    const names = () => (existsSync(saved) ? readdirSync(saved) : []).filter((name) => !name.startsWith('.'));
    await expect.poll(names, patiently).toHaveLength(files.length);
    const sizes = await Promise.all(names().map((name) => sharp(path.join(saved, name)).metadata()));
    expect(sizes.map(({ width, height }) => `${width}x${height}`)).toEqual(files);
  }
  await program.closeWindow();
});
