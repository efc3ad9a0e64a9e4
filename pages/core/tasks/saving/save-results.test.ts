/*
 * Checks how a host's reply to a save becomes an outcome and a line for the seller. A fake host
 * gives a fixed reply, saveResultsForPreview turns it into paths, failures and previews by
 * position, and saveOutcomeMessage words the result. The last test calls saveResultImages
 * directly, where a save without any file throws instead of giving an outcome.
 */
import { expect, test, vi } from 'vitest';
import type { SaveImagesRequest } from '../../../../bridge/images.ts';
import { saveOutcomeMessage, saveResultImages, saveResultsForPreview } from './save-results.ts';

const images = ['https://cdn.example/1', 'data:image/png;base64,AA', 'plrn-local://tile/3', 'https://cdn.example/4'];
const results = { images, outputDir: 'D:\\out', baseName: 'product' };
const paths = ['D:\\out\\1.png', 'D:\\out\\2.png', 'D:\\out\\3.png', 'D:\\out\\4.png'];
const previewOf = (path: string) => `plrn-local://preview/${path}`;
/**
 * The numbered prefix is cut off in an outcome where nothing was saved, but stays in the error
 * that saveResultImages throws.
 */
const noFourth = '第 4 个结果：目录没有写入权限，请重新选择目录';

/** A host that answers every save in the same way. */
const hostThat = (reply: unknown) => ({
  saveGeneratedImages: vi.fn(async (_request: SaveImagesRequest) => reply as never),
  fileUrls: async (saved: string[]) => saved.map(previewOf),
});

const replyOf = (savedPaths: string[], failures: string[] = []) => ({
  savedPaths,
  failures,
  savedCount: savedPaths.filter(Boolean).length,
  expectedCount: 4,
});

// The empty path keeps the third and fourth files from moving up. Preview addresses are asked for
// the three saved paths and put back by position, so the second place keeps its data address. The
// blank failure is dropped.
test('saved files keep the places of their images; an image that was not saved stays in its own place', async () => {
  const [first = '', , third = '', fourth = ''] = paths;
  const host = hostThat(replyOf([first, '', third, fourth], ['', '第 2 个结果：磁盘空间不足']));
  const outcome = await saveResultsForPreview({ ...results, imageNumbers: [1, 2, 3, 4] }, host);
  expect(outcome).toEqual({
    savedPaths: [first, '', third, fourth],
    failures: ['第 2 个结果：磁盘空间不足'],
    savedCount: 3,
    expectedCount: 4,
    complete: false,
    failureMessage: '第 2 个结果：磁盘空间不足',
    previewImages: [previewOf(first), images[1], previewOf(third), previewOf(fourth)],
  });
  expect(host.saveGeneratedImages).toHaveBeenCalledWith({ ...results, subDirs: [], imageNumbers: [1, 2, 3, 4] });
  expect(saveOutcomeMessage(outcome, '张图片')).toBe('本地保存部分失败：已保存 3/4');
});

// An older host replies with a bare list of paths, so the counts come from its non-empty entries
// and the number of images: three of four makes 3/4. An empty list gives 0/4, and that text then
// serves as the reason.
test.each<[string, unknown, boolean, string]>([
  ['everything saved', replyOf(paths), true, '已自动保存 4 张图片'],
  ['an older host', paths, true, '已自动保存 4 张图片'],
  ['an older host that missed one', [...paths.slice(1), ''], false, '本地保存部分失败：已保存 3/4'],
  ['nothing saved', replyOf(['', '', '', ''], [noFourth]), false, '目录没有写入权限，请重新选择目录'],
  ['nothing saved, no reason', [], false, '本地保存部分失败：已保存 0/4'],
])('%s', async (_name, reply, complete, message) => {
  const outcome = await saveResultsForPreview(results, hostThat(reply));
  expect([outcome.complete, saveOutcomeMessage(outcome, '张图片')]).toEqual([complete, message]);
  // The results keep their own addresses, so they can be saved again without being generated
  // again.
  if (outcome.savedCount === 0) expect(outcome.previewImages).toEqual(images);
});

test('what was noticed while cutting follows the line about saving, also after a failure', async () => {
  // The notice is a property of the array, so it is put on a copy; on the shared list it would
  // show up in other tests.
  const tiles = Object.assign([...images], { processingNotice: '已完整四切' });
  const saved = await saveResultsForPreview({ ...results, images: tiles }, hostThat(replyOf(paths)));
  expect(saveOutcomeMessage(saved, '张买家秀')).toBe('已自动保存 4 张买家秀；已完整四切');
  const failed = await saveResultsForPreview({ ...results, images: tiles }, hostThat(replyOf([], ['磁盘空间不足'])));
  expect(saveOutcomeMessage(failed)).toBe('磁盘空间不足，请清理空间或重新选择目录；已完整四切');
});

// The files are on disk by then, so a failed request for preview addresses must not turn the save
// into a failure.
test('without preview addresses the results stand in their place', async () => {
  const host = { ...hostThat(replyOf(paths)), fileUrls: () => Promise.reject(new Error('host error')) };
  expect(await saveResultsForPreview(results, host)).toMatchObject({ complete: true, previewImages: images });
});

// The empty list is answered before the bridge is looked at; with one image, this empty host would
// be refused.
test('saving nothing is complete and asks nobody', async () => {
  const outcome = await saveResultsForPreview({ ...results, images: [] }, {});
  expect(outcome).toMatchObject({ complete: true, expectedCount: 0, previewImages: [] });
  expect(saveOutcomeMessage(outcome)).toBe('已自动保存 0 个结果');
});

test('a save of which nothing is left fails with its reason', async () => {
  await expect(saveResultImages(results, hostThat(replyOf([], [noFourth])))).rejects.toThrow(noFourth);
  await expect(saveResultImages(results, {})).rejects.toThrow('本地保存模块不可用，请重启软件后重试');
});
