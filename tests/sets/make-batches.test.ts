/*
 * Makes whole batches through the page and compares the saved files with the charges at the
 * service. Each test starts with a fresh service that holds two templates and finishes tasks after
 * half a second. The tests cover photos with templates, a model without them, films from scripts,
 * and what happens when photos change, pages are switched or single lines fail. Faults are used
 * mostly to hold an upload open, so that the test can act while the batch is under way.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { closedVideoModel } from '../../service/control-page/ready-faults.ts';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { BatchPage, samples, saveTemplates } from './batch-page.ts';

const photos = ['thermos-white.jpg', 'shoe-white.jpg', 'lamp-white.jpg'];
const scripts = ['热水注入时冒起白气', '踩过晨光里的台阶', '灯光慢慢亮起'];

let service: Service;
beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
  // The templates must be in the service before the program asks for them.
  saveTemplates(service, '影棚', '居家');
});
afterEach(() => service.stop());

/**
 * Given a home, the program continues with what an earlier run saved there.
 */
async function openProgram(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const batch = new BatchPage(program);
  await batch.signIn();
  return { program, batch };
}

const charges = () => service.state.records.charges.length;
/** How many files lie in each folder. */
const countByFolder = (files: readonly string[]) => {
  const counts: Record<string, number> = {};
  // Two files in `影棚/shoe-white` give that folder the count 2. Files directly in the batch folder
  // are counted under `.`.
  for (const file of files) counts[path.dirname(file)] = (counts[path.dirname(file)] ?? 0) + 1;
  return counts;
};

test('three photos with two templates become six sheets, cut into nine pages each', async () => {
  const { program, batch } = await openProgram();
  await batch.open();
  await batch.addPhotos(...photos);
  // The templates have come from the service.
  await program.page.getByText('线路 6').waitFor();
  await batch.press('开始批量生成');
  await batch.notice().getByText('批量任务已全部完成，共 6 条').waitFor();
  await batch.press('知道了');
  await batch.shell.picture('batch');
  // Each pair of template and photo gets a folder of nine pages, so 2 × 3 pairs make 54 files. The
  // paths are joined by the platform's rules, to match what `files` returns.
  const folders = ['影棚', '居家'].flatMap((template) =>
    photos.map((photo) => [path.join(template, path.parse(photo).name), 9]),
  );
  expect(countByFolder(batch.files())).toEqual(Object.fromEntries(folders));
  // Six sheets are paid for but only three photos uploaded: both templates share the upload of a
  // photo.
  expect([charges(), service.state.records.uploads.length, batch.shell.errors]).toEqual([6, 3, []]);
  await program.closeWindow();
});

test('the 3.5 model makes one sheet of each photo, also while the seller looks at films', async () => {
  const { program, batch } = await openProgram();
  await batch.open();
  await batch.choose('图片模型', 'Ombrix3.5');
  await batch.addPhotos(...photos);
  // The delay of a second for each of three upload requests keeps the batch busy while the tab is
  // changed.
  service.faults.order({ path: 'upload/', kind: 'late', ms: 1_000, times: 3 });
  await batch.press('开始生成');
  await batch.show('视频批量');
  await batch.notice().getByText('批量任务已全部完成，共 3 条').waitFor();
  // Three sheets of nine pages make 27 files, which lie directly in the batch folder because no
  // template names one.
  expect(countByFolder(batch.files())).toEqual({ '.': 27 });
  expect([charges(), batch.shell.errors]).toEqual([3, []]);
  await program.closeWindow();
});

test('photos that are replaced while they are uploaded become no sheets, and the table shows the new ones', async () => {
  const { program, batch } = await openProgram();
  await batch.open();
  await batch.choose('图片模型', 'Ombrix3.5');
  await batch.addPhotos('bag-white.jpg');
  service.faults.order({ path: 'upload/', kind: 'hold-reply' });
  await batch.press('开始生成');
  // An empty list means that the upload has reached the service and its reply is now held.
  // Replacing the photos any earlier would not test a change during the upload.
  await expect.poll(() => service.faults.list()).toEqual([]);
  await batch.addPhotos(...photos);
  // Only now does the old upload finish, and the program has to notice that its photos are no
  // longer the chosen ones.
  service.faults.release();
  await program.page.getByText('生成参数已变化，尚未提交').waitFor();
  // Three waiting lines are those of the new photos; the single old one is gone and nothing was
  // charged.
  expect([await batch.lines('等待创建').count(), charges()]).toEqual([3, 0]);
  await program.closeWindow();
});

test('three scripts become three films that play', async () => {
  const { program, batch } = await openProgram();
  const { page } = batch;
  await batch.open();
  await batch.show('视频批量');
  await batch.addPhotos('thermos-white.jpg', 'shoe-white.jpg');
  await batch.write(...scripts);
  await batch.press('开始批量生成');
  await batch.notice().getByText('批量任务已全部完成，共 3 条').waitFor();
  await batch.press('知道了');
  await batch.shell.picture('batch-video');
  const films = batch.files();
  expect(countByFolder(films)).toEqual({
    '视频脚本/视频任务 01': 1,
    '视频脚本/视频任务 02': 1,
    '视频脚本/视频任务 03': 1,
  });
  // `files` returns paths below the batch folder, but the page needs full ones.
  const paths = films.map((film) => path.join(program.home, 'Pictures/Pelorin/domestic/batch', film));
  // The films are played in the program's own page, which shows more than that the files exist.
  const seconds = await page.evaluate(async (saved) => {
    const addresses = await window.pelorin?.fileUrls?.(saved);
    const lengthOf = (src: string) =>
      new Promise<number>((resolve, reject) => {
        const film = Object.assign(document.createElement('video'), { src, muted: true });
        // Resolves only once playback has moved past zero, so a film that merely loads doesn't
        // count. Later events call `resolve` again without effect.
        film.ontimeupdate = () => film.currentTime > 0 && resolve(film.duration);
        film.onerror = () => reject(new Error(film.error?.message));
        void film.play();
      });
    return Promise.all((addresses ?? []).map(lengthOf));
  }, paths);
  expect(seconds.every((length) => length > 0)).toBe(true);
  // `every` is also true for an empty list, so the number of films has to be checked as well.
  expect(seconds).toHaveLength(3);
  await program.closeWindow();
});

test('both pages are open while a batch uploads: one notice tells of its end, and stays away once it is closed', async () => {
  const { program, batch } = await openProgram();
  const { page, shell } = batch;
  await page.getByText('跨境电商', { exact: true }).click();
  await batch.open('跨境批量');
  await batch.show('跨境视频批量');
  await batch.addPhotos('thermos-white.jpg', 'shoe-white.jpg');
  await batch.write(...scripts);
  // One upload reply is held, so one line stays unfinished while the others can be saved.
  service.faults.order({ path: 'upload/', kind: 'hold-reply' });
  await batch.press('开始批量生成');

  // The second page shows the same batch while the first one is still working on it.
  await shell.navigation().getByRole('button', { name: '跨境视频批量' }).click();
  await batch.lines('已保存 1 个结果').first().waitFor();
  // A look at lost lines, which also comes by itself.
  await page.getByRole('main').getByRole('button', { name: '刷新' }).click();
  await batch.lines('上传中').first().waitFor();
  // The refresh must neither take the held line for a lost one nor report the batch as finished.
  // `count` doesn't wait, which is why the line in upload is awaited first.
  expect([await batch.lines(/失败/).count(), await batch.notice().count()]).toEqual([0, 0]);
  service.faults.release();
  await batch.notice().getByText('批量任务已全部完成，共 3 条').waitFor();
  await batch.press('知道了');
  await batch.open('跨境批量');
  // The notice was closed on the other page, and opening this one must not bring it back.
  expect(await batch.notice().count()).toBe(0);
  expect([charges(), batch.files('cross_border').length]).toEqual([3, 3]);
  await program.closeWindow();

  const later = await openProgram(program.home);
  await later.batch.page.getByText('跨境电商', { exact: true }).click();
  await later.batch.shell.navigation().getByRole('button', { name: '跨境视频批量' }).click();
  // `nth(2)` is the third such row, so this waits until all three lines have been restored. Only
  // then does the absence of a notice mean anything.
  await later.batch.lines('已保存 1 个结果').nth(2).waitFor();
  expect(await later.batch.notice().count()).toBe(0);
  await later.program.closeWindow();
});

test('whatever keeps a line back is told, and the others go on', async () => {
  const { program, batch } = await openProgram();
  const { page } = batch;
  await batch.open();
  const document = Buffer.from('%PDF-1.7');
  // The sample is read only if no content is passed, so names that aren't samples must bring their
  // own. The type follows the ending: the renamed PDF is therefore announced as a JPEG and gets
  // past the first selection.
  const fileOf = (name: string, buffer = readFileSync(path.join(samples, name))) => ({
    ...{ name, buffer },
    mimeType: name.endsWith('.pdf') ? 'application/pdf' : 'image/jpeg',
  });
  const renamed = fileOf('改了名字.jpg', document);
  // Five files are chosen. The PDF is skipped at once, which leaves three photos and the renamed
  // file. The arrow function keeps `map` from passing its index as the content.
  await batch.uploads().setInputFiles([...photos.map((name) => fileOf(name)), fileOf('报价单.pdf', document), renamed]);
  await page.getByText('仅支持 JPG、PNG、WEBP 图片，已略过 1 个文件').waitFor();
  // Switches this template off, so the four files make four lines and not eight.
  await page.getByRole('checkbox', { name: '居家' }).click();
  const refusal = { detail: '点数不足，请充值后再试' };
  // A single refusal hits one of the three readable photos. Together with the unreadable file that
  // makes two failures, and two lines are completed.
  service.faults.order({ path: 'detail/submit', kind: 'refuse', status: 402, body: refusal });
  await batch.press('开始批量生成');
  await batch.notice().getByText('批量任务完成 2 条，失败 2 条').waitFor();
  await batch.press('知道了');
  await batch.lines('图片无法读取：改了名字.jpg').waitFor();
  await batch.lines('点数不足').waitFor();
  await page.getByText('其中 2 条已有').waitFor();
  await batch.shell.picture('batch-failures');

  // The high count keeps the model closed however often the page asks, until the faults are
  // cleared.
  service.faults.order({ ...closedVideoModel, times: 100 });
  await batch.show('视频批量');
  await page.getByText('服务端当前没有开放批量视频模型，请稍后再试。').waitFor();
  expect(await page.getByRole('button', { name: '开始批量生成' }).isDisabled()).toBe(true);
  service.faults.clear();
  // Leaving the tab and coming back is what lets the page see that the model is open again.
  await batch.show('详情页批量');
  await batch.show('视频批量');
  await batch.addPhotos('thermos-white.jpg');
  await batch.press('开始批量生成');
  await page.getByText('请先填写至少一个视频脚本文案').waitFor();
  // Still the two completed sheets: neither the refused line nor the batch without scripts has
  // cost anything.
  expect(charges()).toBe(2);
  await program.closeWindow();
});
