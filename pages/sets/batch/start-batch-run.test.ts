/*
 * Runs whole batches on simulated pages, from upload through submission and polling to saving,
 * with a clock that the tests move themselves. The fixture records what was uploaded, sent and
 * saved, and its answers can be replaced to make a step fail or take long. The first tests are
 * about folders and names, the next about failures, lost replies and notices, and the last about
 * films and refused starts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { digest } from '../../core/base/digest.ts';
import { pageStorage } from '../../core/base/page-storage.ts';
import { ApiRequestError } from '../../core/base/request-errors.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { noFolder } from '../../core/tasks/saving/saving-host.fixture.ts';
import { batchOrder, batchPages, photo, template } from './batch-work.fixture.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * Reads the lines anew at each call, so it gives the statuses of that moment.
 */
const statuses = (pages: ReturnType<typeof batchPages>) => pages.lines().map(({ status }) => status);

// Two photos and two templates make four lines, with both templates of the first photo before
// those of the second. The slash in a template's name becomes an underscore, as it would otherwise
// open a further folder.
test('every photo with every template becomes a sheet of nine pages in a folder of its own', async () => {
  const pages = batchPages();
  const { run, messages } = pages.start();
  const scene = photo('窗台.jpg');
  const templates = [template('影棚'), template('居家/夏天', { 输出比例: '1:1' })];
  await pages.passWhile(run(batchOrder(['杯.jpg', '鞋.jpg'], { templates, materials: { sceneFiles: [scene] } })));

  // The scene is used by all four lines and yet uploaded once. Both sides are sorted because the
  // order of uploads doesn't matter.
  expect(pages.uploaded.toSorted()).toEqual(['杯.jpg', '窗台.jpg', '鞋.jpg'].toSorted());
  expect(pages.saved.map(({ subDirs, baseName, images }) => [subDirs, baseName, images.length])).toEqual([
    [['影棚', '杯'], 'domestic_detail_01', 9],
    [['居家_夏天', '杯'], 'domestic_detail_02', 9],
    [['影棚', '鞋'], 'domestic_detail_03', 9],
    [['居家_夏天', '鞋'], 'domestic_detail_04', 9],
  ]);
  expect(pages.sent.map(({ aspectRatio }) => aspectRatio)).toEqual(['3:4', '1:1', '3:4', '1:1']);
  expect(messages()).toEqual(['批量任务已全部完成，共 4 条']);
});

test('products whose photos have the same name share no folder, and one that is ordered again keeps its own', async () => {
  const pages = batchPages();
  const folders = async (productFiles: readonly File[]) => {
    // Emptied for each order, so that the result holds only this order's folders. The page is
    // started anew as well, so names have to outlast it.
    pages.saved.length = 0;
    const templates = [template('影棚'), template('居家')];
    await pages.passWhile(pages.start().run(batchOrder([], { templates, materials: { productFiles } })));
    return pages.saved.map(({ subDirs }) => subDirs?.join('/'));
  };
  // Same file name, different content: only the content tells these products apart.
  const [skirt, trousers, shoe] = ['裙', '裤子', '运动鞋'].map((what) => new File([what], '1.png')) as [
    File,
    File,
    File,
  ];
  expect(await folders([skirt, trousers])).toEqual(['影棚/1', '居家/1', '影棚/1-2', '居家/1-2']);
  expect(pages.lines().map(({ title }) => title)).toEqual(['影棚 / 1', '居家 / 1', '影棚 / 1-2', '居家 / 1-2']);
  // 1 and 1-2 belong to the first two products, and 1-3 is the real name of another photo in this
  // order. The shoe therefore gets 1-4, though it comes first.
  expect(await folders([shoe, photo('1-3.png'), trousers])).toEqual(
    ['1-4', '1-3', '1-2'].flatMap((name) => [`影棚/${name}`, `居家/${name}`]),
  );
});

test('a photo that was downloaded anew is the same product; names that an earlier version has written down stay', async () => {
  const pages = batchPages();
  /** Each time that it is downloaded, it gets another one. */
  const skirt = (lastModified: number) => new File(['裙'], '1.png', { type: 'image/png', lastModified });
  const byTime = (file: File) => digest(JSON.stringify(fileSignature(file)));
  // The earlier form of the names: folder and name in small letters, with a digest that differs
  // for each download of the same photo.
  const earlier = { 'd:\\素材\\1': byTime(skirt(1)), 'd:\\素材\\1-2': byTime(skirt(2)) };
  pageStorage.setItem(`${installationKeys.photoNames}:batch`, JSON.stringify(earlier));
  const order = (file: File) =>
    pages.passWhile(pages.start().run(batchOrder([], { materials: { productFiles: [file] } })));
  // Times 1 and 2 find the names written down for them. Times 3 and 4 were never written down, and
  // the same content then gets 1.
  for (const time of [2, 1, 2, 3, 4, 1]) await order(skirt(time));
  await order(new File(['裤子'], '1.png', { type: 'image/png', lastModified: 1 }));
  // The trousers share name and time with a skirt but not its content. As 1 and 1-2 are taken,
  // they get 1-3.
  expect(pages.saved.map(({ subDirs }) => subDirs?.at(-1))).toEqual(['1-2', '1', '1-2', '1', '1', '1', '1-3']);
});

test('pages whose folder goes while they are made take no other product’s name in the one that is chosen then', async () => {
  const pages = batchPages();
  const order = (what: string, outputDir: string) => {
    const productFiles = [new File([what], '1.png')];
    return pages.passWhile(pages.start().run(batchOrder([], { settings: { outputDir }, materials: { productFiles } })));
  };
  // The skirt takes the name 1 in the folder that will be chosen later, so the trousers must not
  // get it there.
  await order('裙', 'E:\\上架');
  pages.answers.save = (folder) => (folder === 'D:\\移动盘' ? noFolder : '');
  // The other folder is chosen while the pages are being made: the line was ordered for the first
  // drive, but by the time of saving another folder is remembered.
  pages.answers.query = (taskId) => {
    rememberOutputDir('batch', 'domestic', 'E:\\上架');
    return { status: 'completed', result_urls: [`https://media.example/${taskId}.png`] };
  };
  // In the folder that is gone their names are the other way round.
  for (const what of ['裤子', '裙', '裤子']) await order(what, 'D:\\移动盘');
  // Attempts that fail are recorded too, so each later order gives two entries. The trousers are
  // tried as 1 on the lost drive and come into the other folder as 1-2; for the skirt it is the
  // reverse.
  expect(pages.saved.map(({ outputDir, subDirs }) => `${outputDir}\\${subDirs?.at(-1)}`)).toEqual([
    'E:\\上架\\1',
    ...['D:\\移动盘\\1', 'E:\\上架\\1-2'],
    ...['D:\\移动盘\\1-2', 'E:\\上架\\1'],
    ...['D:\\移动盘\\1', 'E:\\上架\\1-2'],
  ]);
});

test('what has come into another folder keeps its name there, too', async () => {
  const pages = batchPages();
  const [skirt, trousers] = ['裙', '裤子'].map((what) => new File([what], '1.png')) as [File, File];
  const order = (product: File, outputDir: string) => {
    const productFiles = [product];
    return pages.passWhile(pages.start().run(batchOrder([], { settings: { outputDir }, materials: { productFiles } })));
  };
  await order(skirt, 'E:\\移动盘');
  // The drive was gone, and the seller has chosen a folder for what waited.
  pages.parts.tasks.patchGenerationTask(pages.lines()[0]?.id ?? '', { outputDir: 'D:\\素材' });
  // The skirt's task now lies in this folder under the name 1, so the trousers have to take 1-2.
  await order(trousers, 'D:\\素材');
  await order(skirt, 'D:\\素材');
  expect(pages.saved.map(({ subDirs }) => subDirs?.at(-1))).toEqual(['1', '1-2', '1']);
});

test('a line that fails says why, and the others go on', async () => {
  const pages = batchPages();
  const { run, messages, countOwn } = pages.start();
  const order = batchOrder(['杯.jpg', '坏.jpg', '鞋.jpg']);
  // Fails for one photo only, so the lines of the other two have to get past the upload.
  pages.answers.upload = async (name) => {
    if (name === '坏.jpg') throw new ApiRequestError(413, {}, '素材超过服务器直传上限');
  };
  pages.answers.submit = ({ client_request_id: id }) => {
    // Ids end in the line's place, counted from zero, so -2 is the third line, the shoe.
    if (String(id).endsWith('-2')) throw new ApiRequestError(402, {}, '点数不足');
    return { task_id: `t_${id}` };
  };
  await pages.passWhile(run(order));
  expect(pages.lines().map(({ status, message }) => [status, message])).toEqual([
    ['已完成', '已自动保存 9 张图片'],
    ['提交失败', '素材超过服务器直传上限'],
    ['提交失败', '点数不足'],
  ]);
  expect(messages()).toEqual(['批量任务完成 1 条，失败 2 条']);
  // Of the three lines only the finished one counts; the two that failed can be ordered again
  // without being taken for repeats.
  expect(countOwn(order)).toBe(1);
});

test('a batch of which nothing has left tells of no end, also when the seller signs in anew while its photos upload', async () => {
  const pages = batchPages();
  pages.answers.upload = async () => {
    throw new ApiRequestError(413, {}, '素材超过服务器直传上限');
  };
  const { run, messages, countOwn } = pages.start();
  const order = batchOrder(['杯.jpg']);
  await pages.passWhile(run(order));
  expect(countOwn(order)).toBe(0);
  // Uploads now take five seconds, and the new sign-in comes after one, so both lines are caught
  // before anything was sent.
  pages.answers.upload = () => pages.parts.clock.pause(5_000);
  const running = run(batchOrder(['鞋.jpg', '灯.jpg']));
  await pages.pass(1_000);

  const { sweep } = pages.signInAnew();
  const later = pages.start();
  await pages.passWhile(running);
  await pages.pass(1_000);
  await sweep();
  // The first failure is the line from the order before. Neither the old page nor the new one
  // announces an end, as no request has left.
  expect([statuses(pages), messages(), later.messages()]).toEqual([['提交失败', '提交失败', '提交失败'], [], []]);
});

test('while photos upload, no page calls a line failed or the batch ended; then one notice comes, once for good', async () => {
  const pages = batchPages();
  const { run, messages, lookAfter, follower } = pages.start();
  pages.answers.upload = () => pages.parts.clock.pause(40_000);
  const running = run(batchOrder(['杯.jpg', '鞋.jpg']));
  // Two looks at 15 and 30 seconds both fall into the 40 seconds of uploading, when a line without
  // a request could be mistaken for a lost one.
  for (let times = 0; times < 2; times += 1) {
    await pages.pass(15_000);
    await lookAfter();
    expect([statuses(pages), messages()]).toEqual([['上传素材', '上传素材'], []]);
  }
  await pages.passWhile(running);
  expect(messages()).toEqual(['批量任务已全部完成，共 2 条']);

  // Closing the notice has to hold for good: neither a new page nor a further change to one of the
  // tasks may bring it back.
  follower.close(follower.notices.getState()[0]?.key ?? '');
  const later = pages.start();
  pages.parts.tasks.patchGenerationTask(pages.lines()[0]?.id ?? '', {});
  expect([messages(), later.messages()]).toEqual([[], []]);
});

test('a lost reply is no failure: nothing is sent again, and the batch ends once the line was found', async () => {
  const pages = batchPages();
  const { run, messages, lookAfter } = pages.start();
  pages.answers.submit = ({ client_request_id: id }) => {
    // The reply to the second line is lost, so it is unknown whether the service took the request.
    // The line waits, and no end is announced.
    if (String(id).endsWith('-1')) throw new ApiRequestError(502, {}, '');
    return { task_id: `t_${id}` };
  };
  await pages.passWhile(run(batchOrder(['杯.jpg', '鞋.jpg'])));
  expect([statuses(pages), messages()]).toEqual([['已完成', '等待恢复'], []]);

  // The sweep has looked its request up.
  pages.parts.tasks.patchGenerationTask(pages.lines()[1]?.id ?? '', { taskId: 't_found', status: '正在恢复连接' });
  await pages.passWhile(lookAfter());
  // Still the two requests from the start: looking after the line fetches its result but doesn't
  // order it again.
  expect(pages.sent).toHaveLength(2);
  expect(pages.saved.map(({ subDirs }) => subDirs)).toEqual([
    ['详情页图片', '杯'],
    ['详情页图片', '鞋'],
  ]);
  expect(messages()).toEqual(['批量任务已全部完成，共 2 条']);
});

test('what could not be saved keeps its pictures, and is tried again ever more rarely', async () => {
  const pages = batchPages();
  // Any text that isn't empty stands for a failed save, and an empty one for success.
  pages.answers.save = () => '磁盘空间不足';
  const { run, lookAfter } = pages.start();
  await pages.passWhile(run(batchOrder(['杯.jpg'])));
  expect(pages.lines()).toMatchObject([{ status: '保存失败', message: expect.stringContaining('磁盘空间不足') }]);
  expect(pages.lines()[0]?.resultImages).toHaveLength(9);

  for (let times = 0; times < 20; times += 1) {
    await pages.pass(15_000);
    await lookAfter();
  }
  // Twenty looks within five minutes lead to fewer than twelve attempts in all, so not each look
  // may try again.
  expect(pages.saved.length).toBeLessThan(12);
  pages.answers.save = () => '';
  // Long enough for the next attempt to be due, however far the pauses have grown.
  await pages.pass(300_000);
  await lookAfter();
  expect(pages.lines()).toMatchObject([{ status: '已完成' }]);
  // Saving again uses the pictures that are kept, so the line is paid for once.
  expect(pages.sent).toHaveLength(1);
});

test('scripts become films, which take the pictures in turn; the picture that was sent is no film', async () => {
  const pages = batchPages();
  const { run, lookAfter } = pages.start();
  const film = 'https://media.example/film.mp4';
  pages.answers.query = () => ({ status: 'running' });
  // The count of 4 leaves out the fifth script, and the blank second one makes no film. Three
  // films remain, and they keep the numbers 01, 03 and 04.
  const settings = { videoScripts: ['杯子', ' ', '鞋子', '台灯', '不在范围'], videoTaskCount: 4 };
  const order = batchOrder(['一.jpg', '二.jpg'], { taskType: 'video', settings });
  // Films are asked for during nine minutes, and then by whoever looks after lost lines.
  await pages.passWhile(run(order));
  // None has failed: a film that takes longer than the run asks for is left to be looked after
  // later.
  expect(statuses(pages)).toEqual(['等待恢复', '等待恢复', '等待恢复']);

  // The reply also names the picture that was sent in; only the address among the videos may be
  // saved.
  pages.answers.query = () => ({ status: 'completed', image_urls: ['https://up.example/一.jpg'], video_urls: [film] });
  await pages.passWhile(lookAfter('video'));
  // Pictures go round among the films that are made, so the blank script uses none up: first,
  // second, then the first again.
  expect(Object.fromEntries(pages.sent.map(({ prompt, urls }) => [prompt, urls]))).toEqual({
    杯子: ['https://up.example/一.jpg'],
    鞋子: ['https://up.example/二.jpg'],
    台灯: ['https://up.example/一.jpg'],
  });
  expect(pages.saved.map(({ subDirs, images }) => [subDirs, [...images]])).toEqual([
    [['视频脚本', '视频任务 01'], [film]],
    [['视频脚本', '视频任务 03'], [film]],
    [['视频脚本', '视频任务 04'], [film]],
  ]);
});

// Commas part the scripts, and an empty place is a blank script. In the last row 杯 and 灯 already
// have 一 and 二; the new scripts go on from there with 三, 一 and 二.
test.each<[what: string, presses: string[], pictures: object]>([
  ['is made again alone', ['杯,鞋,灯', ',鞋'], { 鞋: '二' }],
  ['is made again with another text', ['杯,鞋,灯', ',靴'], { 靴: '二' }],
  ['was tried alone before the others', ['杯', ',鞋,灯'], { 鞋: '二', 灯: '三' }],
  ['is made again with new ones', ['杯,,灯', '杯,鞋,灯,瓶,碗'], { 杯: '一', 鞋: '三', 灯: '二', 瓶: '一', 碗: '二' }],
])('a film that %s keeps its picture', async (_what, presses, pictures) => {
  const pages = batchPages();
  const { run, work } = pages.start();
  const productFiles = ['一', '二', '三'].map(photo);
  const sentPictures = async (scripts: string) => {
    pages.sent.length = 0;
    const settings = { videoScripts: scripts.split(','), videoTaskCount: 5 };
    await pages.passWhile(run(batchOrder([], { taskType: 'video', settings, materials: { productFiles } })));
    // The photos have names of one character, so the last character of the address tells which one
    // was sent.
    return Object.fromEntries(pages.sent.map(({ prompt, urls }) => [prompt, String(urls).at(-1)]));
  };
  const sent = [];
  for (const scripts of presses) sent.push(await sentPictures(scripts));
  expect(sent.at(-1)).toEqual(pictures);

  // The seller chooses pictures anew.
  work.clearTable();
  // With the table cleared the turn begins anew: 鞋 gets the first picture, whatever it had before.
  expect(await sentPictures(',鞋')).toEqual({ 鞋: '一' });
});

// One row for each reason: no product, no reference picture, no script, and too many lines, for
// which 121 photos are enough.
test.each([
  [batchOrder([]), '请先上传商品'],
  [batchOrder([], { taskType: 'video' }), '请先上传参考图'],
  [batchOrder(['一.jpg'], { taskType: 'video' }), '请先填写至少一个视频脚本文案'],
  [batchOrder(Array.from({ length: 121 }, (_, index) => `${index}.jpg`)), '一次提交的任务过多，请减少商品或模板'],
])('a start that is refused says why and uploads nothing', async (order, reason) => {
  const pages = batchPages();
  const { run, work } = pages.start();
  await run(order);
  expect(work.notice.said.getState()).toMatchObject({ message: reason, hasFailed: true });
  // The order is checked before any work begins, so a refusal leaves no uploads and no lines
  // behind.
  expect([pages.uploaded, pages.lines()]).toEqual([[], []]);
});
