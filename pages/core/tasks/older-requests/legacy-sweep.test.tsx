/*
 * Runs the sweep for lost tasks against a fake service and a fake host that saves pictures. A test
 * writes records into the task store, sweeps, lets one timer turn pass for the saves that a sweep
 * leaves running, and then reads the records and the calls. Time is a variable handed in as the
 * clock, so minutes pass without waiting. The store, the account scope, the poll claims and the
 * running saves are shared by the tests, so they are reset before each test or released by the
 * test that holds them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SaveImagesRequest } from '../../../../bridge/images.ts';
import type { LegacyLookupResult } from '../../api/request-lookup/lookup.ts';
import { beginAccountScope } from '../../base/account-scope.ts';
import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { acquireBatchPollTask, releaseBatchPollTask } from '../poll-claims.ts';
import { chooseOutputDir } from '../saving/move-to-folder.ts';
import { savingHost } from '../saving/saving-host.fixture.ts';
import { runningSaves } from '../saving/saving-turns.ts';
import { type StoredChanges, storedTask } from '../store/stored-task.fixture.ts';
import {
  loadGenerationTasks,
  patchGenerationTask,
  upsertGenerationTasks,
  writeGenerationTasks,
} from '../store/task-store.ts';
import { taskParts } from '../task-parts.ts';
import { createLegacySweep } from './legacy-sweep.ts';

/**
 * The zero point for the times in the records. ago(60) lies a minute before it, and a negative
 * number lies ahead: ago(-300) is five minutes in the future, as after a clock that ran fast.
 */
const signedInAt = Date.now();
const ago = (seconds: number) => new Date(signedInAt - seconds * 1_000).toISOString();
const results = ['https://img.example/1.png', 'https://img.example/2.png', 'https://img.example/3.png'];

/**
 * A lost task, last touched a minute ago. The changes are spread last, so a test can replace the
 * status and the time as well.
 */
const task = (changes: StoredChanges) => storedTask({ status: '等待恢复', updatedAt: ago(60), ...changes });

/**
 * Replaces the time alone and keeps the other parts real. It takes a function, not a number, so
 * that a test can move its variable on after the sweep has been created.
 */
const at = (now: () => number) => ({ ...taskParts, clock: { ...taskParts.clock, now } });

const stored = () => loadGenerationTasks()[0];

const { saveGeneratedImages } = savingHost();

// The save mock is one object for the whole file, so its calls are cleared here, and the host is
// put in place again because some tests replace it. The account scope begins anew with user 7, the
// same number that the sweeps are given.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  saveGeneratedImages.mockClear();
  vi.stubGlobal('pelorin', { saveGeneratedImages });
});

/**
 * By default a finished task with three results. The lookup object is returned itself, not a copy,
 * so a test that changes it later changes the next answer.
 */
function service(lookup: Partial<LegacyLookupResult> = {}, reply: unknown = { status: 2, result_urls: results }) {
  return {
    lookupOriginalGenerationRequest: vi.fn(async () => lookup as LegacyLookupResult),
    queryTask: vi.fn(async (_taskId: string, _route?: string, _model?: string): Promise<unknown> => reply),
  };
}

/**
 * The part of a record by which a request without a task id can be looked up: its
 * client_request_id and its model.
 */
const request = (id: string) => ({
  regenerateRequest: {
    submitMethod: 'generation' as const,
    payload: { client_request_id: id, model: 'image_gpt' },
  },
});

/** A sweep doesn't wait for what it saves. */
const untilTried = () => new Promise((resolve) => setTimeout(resolve));

// The record has no task id, so the lookup has to supply 't1' before the task can be queried. The
// unknown submission state must go once the task is found.
test('a request without reply is looked up, and its results are saved', async () => {
  writeGenerationTasks([task({ status: '提交任务', generationSubmissionState: 'unknown', ...request('r') })]);
  const client = service({ kind: 'accepted', taskId: 't1' });
  await createLegacySweep(client, 7).sweep();
  await untilTried();
  expect(client.lookupOriginalGenerationRequest).toHaveBeenCalledWith('r', 7, 'image_gpt');
  expect(client.queryTask).toHaveBeenCalledWith('t1', undefined, undefined);
  expect(stored()).toMatchObject({ taskId: 't1', status: '已完成', generationOriginalResultImages: results });
  expect(stored()?.generationSubmissionState).toBeUndefined();
  // The reply names three pictures, and the record keeps all three as original results, but just
  // the first is saved. With an outputCount of '3', as in the test of names below, all three are.
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ images: results.slice(0, 1) }));
});

// The route follows from the path that the lookup returns and the model of the record. The v2
// route also needs the model as third argument; the motion route gets undefined there.
test.each([
  ['video_minimax_h3', 'v2_1', '/client/generation-v2/tasks/v2_1', 'v2'],
  ['motion_transfer', 'm1', '/client/generation/video-runninghub-motion/tasks/m1', 'motion'],
])('a lost film of %s is asked about on the route of its model', async (model, taskId, queryPath, route) => {
  const film = { page: 'video', workspace: '视频生成', selectedClientModel: model, ...request('r') };
  writeGenerationTasks([task({ generationSubmissionState: 'unknown', ...film })]);
  const client = service({ kind: 'accepted', taskId, queryPath }, { status: 2, result_urls: results.slice(0, 1) });
  await createLegacySweep(client, 7).sweep();
  await untilTried();
  expect(client.queryTask).toHaveBeenCalledWith(taskId, route, route === 'v2' ? model : undefined);
  expect(stored()).toMatchObject({ taskId, generationQueryPath: queryPath, message: '已自动保存 1 个视频' });
});

// The stamp in the file names ends in the last six characters of the record's id: '000000ff' gives
// '_0000ff'. Base name and folders come from saveAs in the record.
test('results land where the page would have put them, under the same names', async () => {
  const saveAs = { baseName: 'domestic_package_main', subDirs: ['红帆布鞋', '主图'] };
  const id = 'domestic-package-main-1766635506007-000000ff';
  writeGenerationTasks([task({ id, taskId: 't1', page: 'product_package', outputCount: '3', saveAs })]);
  await createLegacySweep(service(), 7).sweep();
  await untilTried();
  const names = { stamp: expect.stringMatching(/_0000ff$/), onlyOnce: true };
  expect(saveGeneratedImages).toHaveBeenCalledWith({ images: results, outputDir: 'D:\\out', ...saveAs, ...names });
});

// The reference is the first result with '?signed' added, so it has to be recognised in spite of
// the query. Of three addresses the last two are saved. An outputCount of 4 leaves room for all
// three, so the first isn't dropped for want of room. The task stays failed although its pictures
// are kept.
test('the images that a failed task has made are saved, without the references that it repeats', async () => {
  const regenerateRequest = { submitMethod: 'generation' as const, payload: { urls: [`${results[0]}?signed`] } };
  writeGenerationTasks([
    task({ taskId: 't1', outputCount: '4', selectedClientModel: 'image_ombrix2_5', regenerateRequest }),
  ]);
  await createLegacySweep(service({}, { status: 3, message: '部分失败', result_urls: results }), 7).sweep();
  await untilTried();
  expect(saveGeneratedImages).toHaveBeenCalledWith(expect.objectContaining({ images: results.slice(1) }));
  expect(stored()?.status).toBe('生成失败');
});

// The first host can neither slice nor download, so nothing reaches the save call, and the record
// is marked as unfetched. The same sweep object has to pick it up again later.
test('results that could not be fetched are tried again, without a new sign-in', async () => {
  writeGenerationTasks([task({ taskId: 't1', page: 'product', workspace: '四图生成' })]);
  let now = signedInAt;
  const { sweep } = createLegacySweep(
    service(),
    7,
    at(() => now),
  );
  const sliceGeneratedImage = vi.fn(async () => ({ ok: false }));
  const downloadBinary = vi.fn(async () => ({ ok: false, status: 502 }));
  vi.stubGlobal('pelorin', { saveGeneratedImages, sliceGeneratedImage, downloadBinary });
  await sweep();
  await untilTried();
  expect(stored()).toMatchObject({ status: '保存失败', message: '结果下载失败，请稍后重试', isUnfetched: true });
  vi.stubGlobal('pelorin', {
    saveGeneratedImages,
    sliceGeneratedImage: async () => ({ ok: true, previewUrls: ['plrn-local://preview/tile'] }),
  });
  // The host works by now, but the clock hasn't moved since the failed try, so the task isn't due
  // yet and nothing may be saved.
  await sweep();
  await untilTried();
  expect(saveGeneratedImages).not.toHaveBeenCalled();
  // One minute on, the task is due again, and exactly one save follows.
  now += 60_000;
  await sweep();
  await untilTried();
  expect(saveGeneratedImages).toHaveBeenCalledTimes(1);
  expect(stored()?.status).toBe('已完成');
});

// The old failure text in the status must not count as an end. While the service reports a manual
// review, the record turns to waiting; when results are named a minute later, they are saved as
// for another lost task.
test('what an earlier version called a failure reads as lost while the service looks at it, and is saved in the end', async () => {
  writeGenerationTasks([task({ taskId: 't1', status: '操作失败，请稍后重试' })]);
  let now = signedInAt;
  const client = service({}, { status: 'awaiting_manual_review' });
  const { sweep } = createLegacySweep(
    client,
    7,
    at(() => now),
  );
  await sweep();
  await untilTried();
  expect(stored()?.status).toBe('等待恢复');
  client.queryTask.mockResolvedValue({ status: 2, result_urls: results });
  now += 60_000;
  await sweep();
  await untilTried();
  expect(stored()?.status).toBe('已完成');
});

/**
 * A record whose save failed although its picture is known, last touched a minute ago.
 */
const unsaved = (changes: StoredChanges) =>
  task({ taskId: 't1', status: '保存失败', message: '资源下载失败', resultImages: results.slice(0, 1), ...changes });

// Eighty sweeps, half a minute apart, make forty minutes without a network. The tries come with
// every sweep at first and then thin out to one in five minutes.
test('a film whose save was cut off is fetched once the network is back, and tried every five minutes until then', async () => {
  let isBack = false;
  const host = savingHost(() => (isBack ? '' : '资源下载失败，可重新保存'));
  vi.stubGlobal('pelorin', host);
  writeGenerationTasks([unsaved({ page: 'video', workspace: '视频生成' })]);
  const before = stored();
  let now = signedInAt;
  const { sweep } = createLegacySweep(
    service({}, { status: 2, result_urls: results.slice(0, 1) }),
    7,
    at(() => now),
  );
  const triedAt: number[] = [];
  for (let minute = 0; minute < 40; minute += 0.5) {
    await sweep();
    await untilTried();
    // Notes the minute of a sweep in which the number of save calls has grown; sweeps that left
    // the film alone add nothing.
    if (host.saveGeneratedImages.mock.calls.length > triedAt.length) triedAt.push(minute);
    now += 30_000;
  }
  expect(triedAt.slice(0, 4)).toEqual([0, 0.5, 1, 1.5]);
  // Turns the last three times into distances. The first has no predecessor and is taken from
  // itself, so tries at 25, 30 and 35 minutes would give 0, 5, 5.
  expect(triedAt.slice(-3).map((minute, place, times) => minute - (times[place - 1] ?? minute))).toEqual([0, 5, 5]);
  // Its place in the lists goes by its time.
  expect(stored()).toEqual({ ...before, isUnfetched: true });
  isBack = true;
  // A full five minutes, the longest pause reached above, so that the film is surely due in the
  // next sweep.
  now += 300_000;
  await sweep();
  await untilTried();
  expect(stored()).toMatchObject({ status: '已完成', message: '已自动保存 1 个视频' });
});

// Three records share task 't1' and differ in resultIndex, so each must save its own picture and
// not the whole reply. The count in the message comes from the details: '3/4' stays, though three
// records are all that is stored. The reply's failed status must not turn saved pictures into a
// failure.
test('pictures of one order are saved again together, each its own, and say what is missing', async () => {
  const records = results.map((image, resultIndex) =>
    unsaved({ id: `r-${resultIndex + 1}`, resultIndex, resultImages: [image], details: { 成功张数: '3/4' } }),
  );
  writeGenerationTasks(records);
  // Some models call it a failure when one is missing.
  await createLegacySweep(service({}, { status: 3, result_urls: results }), 7).sweep();
  await untilTried();
  expect(saveGeneratedImages.mock.calls.map(([{ images }]) => images)).toEqual(results.map((image) => [image]));
  const said = { status: '部分完成', message: '部分成功：成功 3/4 张，已自动保存' };
  expect(loadGenerationTasks()).toMatchObject(Array(3).fill(said));
});

// Three tasks hang in their saves: in the first row records that failed to save before, in the
// second lost ones that are queried first. A fourth task, stored after them, must still be
// finished in the same sweep.
test.each([
  ['a drive that has gone', (changes: StoredChanges) => unsaved(changes)],
  ['a slow line over which films are fetched', (changes: StoredChanges) => task(changes)],
])('%s keeps no lost task from being found', async (_what, make) => {
  const hanging = savingHost();
  vi.stubGlobal('pelorin', {
    ...hanging,
    // Saves to the held folder never settle; others go to the working host.
    saveGeneratedImages: (request: SaveImagesRequest) =>
      request.outputDir === 'X:\\stick' ? new Promise(() => {}) : hanging.saveGeneratedImages(request),
  });
  const held = ['a', 'b', 'c'].map((id) => make({ id, taskId: id, outputDir: 'X:\\stick' }));
  writeGenerationTasks([...held, task({ taskId: 't1' })]);
  await createLegacySweep(service(), 7).sweep();
  await untilTried();
  expect(loadGenerationTasks().find(({ id }) => id === 'r')?.status).toBe('已完成');
  // A save that never settles gives nothing back by itself. Claims and running saves outlive a
  // test, so they are released here for the tests that follow.
  for (const { id } of held) releaseBatchPollTask(id);
  runningSaves.clear();
});

// With 5, the sweep is created on a clock five minutes ahead. Records written afterwards then
// carry times before its start, so a comparison of times alone would take them for remains of an
// earlier run.
test.each([0, 5])(
  'what was begun or taken up since the sign-in is left alone, though the clock was put back %i minutes since',
  async (minutes) => {
    writeGenerationTasks([task({ id: 'taken up', taskId: 't1', status: '生成中' })]);
    let now = signedInAt + minutes * 60_000;
    const client = service();
    const { sweep } = createLegacySweep(
      client,
      7,
      at(() => now),
    );
    now = signedInAt;
    patchGenerationTask('taken up', { progress: 60 });
    const waiting = { status: '上传素材', generationSubmissionState: 'unconfirmed' } as const;
    upsertGenerationTasks([
      task({ id: 'waits for its turn', ...waiting, updatedAt: ago(0) }),
      task({ id: 'ordered', taskId: 't2', status: '生成中', updatedAt: ago(0) }),
      task({ id: 'lost a moment ago', taskId: 't3', updatedAt: ago(0) }),
      task({ id: 'lost before the clock was put back', taskId: 't4', updatedAt: ago(-600) }),
    ]);
    await sweep();
    expect(loadGenerationTasks().find(({ id }) => id === 'waits for its turn')?.status).toBe('上传素材');
    // 't4' is stamped ten minutes ahead of the clock. A time in the future must not pass for a
    // recent one, or the task would wait until the clock caught up.
    expect(client.queryTask.mock.calls.map(([taskId]) => taskId)).toEqual(['t4']);
  },
);

// The order matters: the record starts saving after the sweep was created, so somebody in this
// session is at work on it. A record already in that state beforehand is asked about, as the table
// further down shows.
test('what is being saved since this sign-in is left to whoever does it, however long that takes', async () => {
  let now = signedInAt;
  const client = service();
  const { sweep } = createLegacySweep(
    client,
    7,
    at(() => now),
  );
  writeGenerationTasks([task({ taskId: 't1', status: '保存中', resultImages: results })]);
  now += 600_000;
  await sweep();
  await untilTried();
  expect(client.queryTask).not.toHaveBeenCalled();
});

// One record failed to save and the other is still being made. Both were stored before the sweep
// was created, and both must end in the new folder, whichever of the two calls below saves them.
test('what an earlier start has left in work comes into the folder that the seller chooses then', async () => {
  const inWork = task({ id: 'w', taskId: 't2', status: '生成中' });
  writeGenerationTasks([unsaved({}), inWork]);
  const client = service({}, { status: 2, result_urls: results.slice(0, 1) });
  const { sweep } = createLegacySweep(client, 7);
  chooseOutputDir('multi_image', 'E:\\new', { apiClient: client, businessMode: 'domestic' });
  await untilTried();
  await sweep();
  await untilTried();
  expect(loadGenerationTasks()).toMatchObject(Array(2).fill({ status: '已完成', outputDir: 'E:\\new' }));
});

test('what could not be saved is fetched once for the folder that the seller chooses then, also while a sweep is due', async () => {
  // Waits one turn before it saves, so that the saves begun by the choice of folder are still
  // running when the sweep starts.
  const slowly = vi.fn(async (request: SaveImagesRequest) => {
    await untilTried();
    return saveGeneratedImages(request);
  });
  vi.stubGlobal('pelorin', { saveGeneratedImages: slowly });
  const records = ['a', 'b', 'c', 'd', 'e'].map((id) => unsaved({ id, taskId: id }));
  writeGenerationTasks(records);
  const client = service({}, { status: 2, result_urls: results.slice(0, 1) });
  chooseOutputDir('multi_image', 'E:\\new', { apiClient: client, businessMode: 'domestic' });
  await createLegacySweep(client, 7).sweep();
  const saved = records.map(() => ({ status: '已完成', outputDir: 'E:\\new' }));
  // Five slow saves may take longer than one timer turn, so the store is read repeatedly until it
  // fits. The count below then proves that the sweep added no second save: five calls, not ten.
  await expect.poll(loadGenerationTasks).toMatchObject(saved);
  expect(slowly).toHaveBeenCalledTimes(records.length);
});

/** Sweeps so many minutes after the last time, each time in another start of the program. */
function startsWith(client: ReturnType<typeof service>) {
  // Time is kept across the calls while the sweep is created anew in each, so what has to survive
  // a restart can come from the stored record but not from the sweep object.
  let now = signedInAt;
  return async (minutes: number) => {
    now += minutes * 60_000;
    const parts = at(() => now);
    await createLegacySweep(client, 7, parts).sweep();
    return stored()?.status;
  };
}

test('a request that never reached the service ends after a while, and is asked for all the same', async () => {
  writeGenerationTasks([task({ status: '提交任务', generationSubmissionState: 'unknown', ...request('r') })]);
  const lookup: Partial<LegacyLookupResult> = { kind: 'unresolved', reason: 'not_found' };
  const client = service(lookup, { status: 1 });
  const sweepAfter = startsWith(client);
  const said = [];
  // The pauses add up to 0, 2, 19 and 21 minutes since the first sweep. The request is still
  // waited for at 19 and given up at 21.
  for (const minutes of [0, 2, 17, 2]) said.push(await sweepAfter(minutes));
  expect(said).toEqual(['等待恢复', '等待恢复', '等待恢复', '提交失败']);
  const kept = { generationSubmissionState: 'unknown', ...request('r') };
  expect(stored()).toMatchObject({ message: '服务端没有收到，可重新生成', chargedPoints: '0', ...kept });
  // Changes the object that the fake service returns, so the next lookup finds the task. The
  // record had kept its request and its unknown state, without which it couldn't be looked up
  // again.
  Object.assign(lookup, { kind: 'accepted', taskId: 't1' });
  await sweepAfter(2);
  // Nobody should order it once more while it is being made.
  const found = { taskId: 't1', status: '正在恢复连接', message: '已找到原任务，正在继续查询结果' };
  expect(stored()).toMatchObject(found);
  // The zero charge was true while the service had no such request. Now that a task exists it must
  // go.
  expect(stored()).not.toHaveProperty('chargedPoints');
  // This reply has no status; the named result alone is enough to finish the task.
  client.queryTask.mockResolvedValue({ result_urls: results.slice(0, 1) });
  await sweepAfter(2);
  await untilTried();
  expect(stored()).toMatchObject({ taskId: 't1', status: '已完成', message: '已自动保存 1 张图片' });
});

// The sweeps come 0, 10 and 610 minutes after the start. The service says done but names nothing,
// and the twenty minutes after which stateOfLateResults gives up don't end the task here.
test('results that are not named yet are waited for, however late they come', async () => {
  writeGenerationTasks([task({ taskId: 't1' })]);
  const client = service({}, { status: 2 });
  const sweepAfter = startsWith(client);
  const said = [];
  for (const minutes of [0, 10, 600]) said.push(await sweepAfter(minutes));
  expect(said).toEqual(['等待恢复', '等待恢复', '等待恢复']);
  client.queryTask.mockResolvedValue({ status: 2, result_urls: results });
  await sweepAfter(1);
  await untilTried();
  expect(stored()?.status).toBe('已完成');
});

// None of these answers brings a task id, so there is nothing to query. A rejection ends the
// record; the other two leave it waiting for a later sweep.
test.each<[what: string, lookup: Partial<LegacyLookupResult>, status: string]>([
  ['refused', { kind: 'rejected' }, '提交失败'],
  ['still deciding about', { kind: 'accepting' }, '等待恢复'],
  ['has never seen', { kind: 'unresolved' }, '等待恢复'],
])('a request that the service %s is queried no further', async (_, lookup, status) => {
  writeGenerationTasks([task(request('r'))]);
  const client = service(lookup);
  await createLegacySweep(client, 7).sweep();
  await untilTried();
  expect(client.queryTask).not.toHaveBeenCalled();
  expect(stored()?.status).toBe(status);
});

// What was running before the sweep was created is asked about even if touched a second ago,
// because nobody follows it any more. A failed save has to rest first, so the same second keeps it
// back. The newer route and pages with their own care are left out whatever the state.
test.each<[what: string, changes: StoredChanges, isAsked: boolean]>([
  ['has lost its connection', {}, true],
  ['was looked at by hand, in the words of an earlier version', { status: '操作失败，请稍后重试' }, true],
  ['ran when the program ended', { status: '生成中', updatedAt: ago(1) }, true],
  ['ran when the program ended, with the clock ahead', { status: '生成中', updatedAt: ago(-300) }, true],
  ['is of the newer road', { generationRoute: 'v2' }, false],
  ['belongs to a page that looks after it', { page: 'outfit_batch' }, false],
  ['was being saved when the program ended', { status: '保存中', resultImages: results }, true],
  ['could not be saved', { status: '保存失败', resultImages: results }, true],
  ['could be saved in part', { status: '保存部分失败', resultImages: results }, true],
  ['could not be saved a moment ago', { status: '保存失败', updatedAt: ago(1) }, false],
  ['could not be saved by a page that looks after it', { status: '保存失败', page: 'outfit_batch' }, false],
  ['is done', { status: '已完成', resultImages: results }, false],
])('a task that %s is asked about: %s', async (_, changes, isAsked) => {
  writeGenerationTasks([task({ taskId: 't1', ...changes })]);
  const client = service();
  await createLegacySweep(
    client,
    7,
    at(() => signedInAt),
  ).sweep();
  // Needs no extra turn before it: the sweep waits for its queries and leaves just the saves
  // running.
  expect(client.queryTask).toHaveBeenCalledTimes(isAsked ? 1 : 0);
});

test('a task that somebody follows is left to him', async () => {
  writeGenerationTasks([task({ taskId: 't1' })]);
  // Stands for a page that already polls the task. The claim goes by task id, and many tests here
  // use 't1', so it is released at the end.
  acquireBatchPollTask('t1');
  const client = service();
  await createLegacySweep(client, 7).sweep();
  await untilTried();
  expect(client.queryTask).not.toHaveBeenCalled();
  releaseBatchPollTask('t1');
});

// The first query marks the fourth record as done while the sweep is under way. 't3' must then not
// be queried, so a record has to be read afresh when its turn comes, not taken from the list made
// at the start.
test('a task that was saved elsewhere before its turn came is left alone', async () => {
  writeGenerationTasks(Array.from({ length: 4 }, (_, index) => task({ id: `r${index}`, taskId: `t${index}` })));
  const client = service({}, { status: 1 });
  client.queryTask.mockImplementationOnce(async () => {
    patchGenerationTask('r3', { status: '已完成', resultImages: results });
    return { status: 1 };
  });
  await createLegacySweep(client, 7).sweep();
  await untilTried();
  expect(client.queryTask.mock.calls.map(([taskId]) => taskId)).toEqual(['t0', 't1', 't2']);
});

test('with many lost tasks, those asked about least recently come first', async () => {
  writeGenerationTasks(Array.from({ length: 25 }, (_, index) => task({ id: `r${index}`, taskId: `t${index}` })));
  const client = service({}, { status: 1 });
  const { sweep } = createLegacySweep(client, 7);
  await sweep();
  await untilTried();
  expect(client.queryTask).toHaveBeenCalledTimes(20);
  await sweep();
  await untilTried();
  // The first sweep stops at 20 of 25 tasks. Calls 21 to 25 have to be the five left over; if the
  // second sweep began at the top again, the first 25 calls would hold just 20 different ids.
  expect(new Set(client.queryTask.mock.calls.slice(0, 25).map(([id]) => id)).size).toBe(25);
});

test('another sign-in ends the sweep, and its late answer is dropped', async () => {
  writeGenerationTasks([task({ taskId: 't1' })]);
  const client = service();
  const { sweep } = createLegacySweep(client, 7);
  client.queryTask.mockImplementationOnce(async () => {
    // The new sign-in is of the same user, so comparing user numbers wouldn't notice it. The reply
    // that arrives after it must not touch the record, and the old sweep asks nothing more.
    beginAccountScope({ actor_user_id: 7 });
    return { status: 2, result_urls: results };
  });
  await sweep();
  await untilTried();
  await sweep();
  await untilTried();
  expect(client.queryTask).toHaveBeenCalledTimes(1);
  expect(stored()?.status).toBe('等待恢复');
});

// An unconfirmed request from an earlier sign-in never left, so it can be ended whatever its age
// or clock. An unknown one may have been sent, and the last two are recorded elsewhere, so ending
// them here could invite a second order.
test.each<[what: string, changes: Partial<StoredGenerationTask>, status: string]>([
  ['an earlier sign-in has prepared', {}, '提交失败'],
  ['an earlier sign-in has prepared days ago', { createdAt: ago(3 * 86_400) }, '提交失败'],
  ['an earlier sign-in has prepared with the clock ahead', { updatedAt: ago(-300) }, '提交失败'],
  ['may have left', { generationSubmissionState: 'unknown' }, '上传素材'],
  ['stands in a ledger', { generationRoute: 'v2' }, '上传素材'],
  ['stands in the journal of its page', { page: 'outfit_batch' }, '上传素材'],
])('a request that %s is ended only when it can’t have been sent', async (_, changes, status) => {
  writeGenerationTasks([task({ status: '上传素材', generationSubmissionState: 'unconfirmed', ...changes })]);
  await createLegacySweep(
    service({ kind: 'accepting' }),
    7,
    at(() => signedInAt),
  ).sweep();
  expect(stored()?.status).toBe(status);
});
