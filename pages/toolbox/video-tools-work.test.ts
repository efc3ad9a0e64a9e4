/*
 * Runs the page's work without a page, against a played service, a journal in memory and a clock
 * that the test sets. The main concern is that a seller doesn't pay twice by accident: an order is
 * written to the journal, compared with the service's list and barred while the same job may be
 * under way. The tests therefore let requests fail, hang or arrive out of order and then look at
 * the cards, the notice, the journal and the number of calls. Most put a preparation straight into
 * the state, while the later ones let a film pass through upload and reading.
 */
import { expect, test, vi } from 'vitest';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { movedFile } from '../core/api/uploads/moved-file.fixture.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { ApiRequestError, transportError } from '../core/base/request-errors.ts';
import { memoryStorage } from '../core/tasks/store/memory-storage.fixture.ts';
import { countOwn } from '../core/tasks/store/own-things.ts';
import { parseVideoToolJob } from './tool-jobs.ts';
import { createToolJournal, type ToolJournal } from './tool-journal.ts';
import { createVideoToolsWork } from './video-tools-work.ts';

/**
 * It quotes a single pair, erase_standard at source resolution. A test that orders something else
 * has to bring its own quotes.
 */
const preparation = parseVideoToolJob({
  ...{ preparation_id: 'p1', status: 'ready' },
  quotes: [{ tool: 'erase_standard', resolution: 'source', points: 4 }],
});

/**
 * Each call begins a new account scope, and unless a journal is passed in, it also starts with an
 * empty one. Two calls with the same journal thus play a new sign-in, and two without play a
 * restart that has lost all local notes.
 */
function workWith(
  listVideoToolJobs: (before?: number) => Promise<unknown>,
  {
    journal = createToolJournal(memoryStorage(), 'journal'),
    now = () => 0,
    ...calls
  }: { journal?: ToolJournal; submitVideoTool?: (order: Fields) => Promise<unknown>; now?: () => number } = {},
) {
  const getVideoToolsCapabilities = async () => ({});
  // The given calls are spread last, so a test can add methods or replace the ones before them.
  const apiClient = { listVideoToolJobs, getVideoToolsCapabilities, ...calls } as unknown as ApiClient;
  // A pause ends at once, so waiting between attempts costs the tests no time, and the clock
  // stands still unless a test moves it.
  const clock = { now, pause: async () => {} };
  const account = beginAccountScope({ actor_user_id: 1 });
  const work = createVideoToolsWork({ account, apiClient, journal, clock, onTaskSettled() {} });
  // The page's dock is given the same result of films, so this counts what the seller is told he
  // already has.
  const ownCount = () => {
    const { things, own } = work.films('erase_standard', 'source');
    return countOwn(own, things);
  };
  return { ...work, ownCount };
}

test('once all jobs are there, reading the newest again offers no further ones', async () => {
  // The key is the cursor that is asked for, and undefined stands for the newest page. That page
  // offers the cursor 2 every time it is read.
  const pages = new Map([
    [undefined, { items: [{ job_id: 'new', status: 'queued' }], next_cursor: 2 }],
    [2, { items: [{ job_id: 'old', status: 'queued' }], next_cursor: null }],
  ]);
  const { view, refresh, loadMore } = workWith(async (before) => pages.get(before));

  await refresh();
  expect(view.getState().nextCursor).toBe(2);
  await loadMore();
  await refresh();
  // The second refresh brings the cursor 2 again, but what lies behind it has been read, so it
  // isn't offered. The repeated job is merged with its card, which makes two cards and not three.
  expect([view.getState().cards.length, view.getState().nextCursor]).toEqual([2, undefined]);
});

test('a list that could not be read says so until it is read', async () => {
  let isReached = false;
  const { view, refresh } = workWith(async () => {
    // This is how fetch reports in Chromium that no connection came about, so there is neither a
    // status nor a body to go by.
    if (!isReached) throw new TypeError('Failed to fetch');
    return { items: [], next_cursor: null };
  });
  await refresh();
  expect(view.getState()).toMatchObject({ isListed: false, listFailure: expect.stringMatching(/连接失败/) });
  isReached = true;
  await refresh();
  expect(view.getState()).toMatchObject({ isListed: true, listFailure: '' });
});

// A refusal can also come in a reply with the status 200, where the code in the body tells of it.
// Both forms are a certain no, unlike a lost connection.
test.each([
  ['with an HTTP status', 402],
  ['inside a reply', 200],
])('a request refused %s leaves no card, also when the list was read while it was on its way', async (_, status) => {
  // The pending request puts its reject function here, so the test decides when the refusal
  // arrives.
  let refuse = (_error: unknown) => {};
  const journal = createToolJournal(memoryStorage(), 'journal');
  const { view, notice, refresh, submit } = workWith(async () => ({ items: [] }), {
    journal,
    submitVideoTool: () => new Promise((_, reject) => (refuse = reject)),
  });
  view.setState({ preparation });
  const submission = submit('erase_standard', 'source');
  // The journal has the order before the service answers. Waiting for the entry makes sure that
  // the refresh falls into the time when the request is open.
  await expect.poll(() => journal.read().length).toBe(1);
  await refresh();
  // The list is empty, so this card stands for the order that is still on its way. A refresh
  // mustn't remove it.
  expect(view.getState().cards).toHaveLength(1);
  refuse(new ApiRequestError(status, { code: 402 }, '点数不足'));
  await submission;
  // The preparation outlives a refusal for lack of points, so the seller can order again without
  // having the film read once more.
  expect([view.getState(), notice.said.getState()]).toMatchObject([
    { cards: [], preparation },
    { message: '点数不足' },
  ]);
});

test('a request refused after the seller has signed in anew leaves no card, and doesn’t count as there', async () => {
  let refuse = (_error: unknown) => {};
  const journal = createToolJournal(memoryStorage(), 'journal');
  const listJobs = async () => ({ items: [] });
  // The earlier work keeps its open request while a second one, with the same journal, takes over
  // the account scope below.
  const earlier = workWith(listJobs, { journal, submitVideoTool: () => new Promise((_, reject) => (refuse = reject)) });
  earlier.view.setState({ preparation });
  const submission = earlier.submit('erase_standard', 'source');
  await expect.poll(() => journal.read().length).toBe(1);
  const { view, refresh, follow, ownCount } = workWith(listJobs, { journal });
  view.setState({ preparation });
  await refresh();
  expect(view.getState().cards).toHaveLength(1);
  refuse(new ApiRequestError(402, {}, '点数不足'));
  await submission;
  // The refusal reached the earlier work. The later one shares just the journal with it, and
  // learns there that its card and its count have to go.
  await follow();
  expect([view.getState().cards, ownCount()]).toEqual([[], 0]);
});

// The upload fails with the same error in both rows, so the film alone decides which sentence is
// said. A file that can't be read any more mustn't be blamed on the network.
test.each([
  ['视频上传失败，请检查网络后重试', new File(['abc'], '镜头 1.mp4')],
  ['文件已被移动或修改，请重新选择：镜头 1.mp4', movedFile('镜头 1.mp4')],
])('an upload that breaks off says "%s"', async (said, film) => {
  // The cast lets in upload calls that the options of workWith don't name.
  const { notice, chooseFile } = workWith(async () => ({ items: [] }), {
    prepareVideoToolsUpload: async () => ({ uploadUrl: 'https://up.example', objectKey: 'film' }),
    uploadVideoToolsFile: () => Promise.reject(new TypeError('Failed to fetch')),
  } as object);
  await chooseFile(film);
  expect(notice.said.getState().message).toBe(said);
});

test('a video that the service no longer holds can be read again', async () => {
  // A 404 for an order means that the prepared video is gone. Keeping the preparation would let
  // the seller press again with no chance of success.
  const gone = new ApiRequestError(404, {}, '视频需要重新读取');
  const { view, notice, submit } = workWith(async () => ({ items: [] }), {
    submitVideoTool: () => Promise.reject(gone),
  });
  view.setState({ preparation });
  await submit('erase_standard', 'source');
  expect(view.getState().preparation).toBeNull();
  expect(notice.said.getState().message).toBe('视频需要重新读取');
});

// The second column holds the answers of the list in turn: "gone" fails, "taken" contains the job,
// and once they are used up the list is empty. A 409 alone decides nothing, since the order may
// have been taken all the same.
test.each([
  ['lacks it', [], '报价已变化', { cards: [], preparation: null }],
  ['can’t be read at first', ['gone'], '报价已变化', { cards: [], preparation: null }],
  ['has it', ['taken'], '', { cards: [{ id: 'j1' }], preparation }],
])('a request whose price has changed is refused when the list of jobs %s', async (_, lists, said, shown) => {
  const journal = createToolJournal(memoryStorage(), 'journal');
  let requestId: unknown;
  const listVideoToolJobs = async () => {
    const answer = lists.shift();
    if (answer === 'gone') throw transportError('network_error');
    return { items: answer ? [{ job_id: 'j1', client_request_id: requestId, status: 'queued' }] : [] };
  };
  const submitVideoTool = (order: Fields) => {
    // The id is kept so that the list can return a job with it. That is how an order is recognised
    // as taken.
    requestId = order.client_request_id;
    return Promise.reject(new ApiRequestError(409, {}, '报价已变化'));
  };
  const { view, notice, submit, follow } = workWith(listVideoToolJobs, { journal, submitVideoTool });
  view.setState({ preparation });
  await submit('erase_standard', 'source');
  // An order that is still in the journal after submit is undecided, as it can be when the list
  // couldn't be read. Following then asks again.
  if (journal.read().length > 0) await follow();
  expect(view.getState()).toMatchObject(shown);
  expect(notice.said.getState().message).toBe(said);
  expect(journal.read()).toEqual([]);
});

test('the same job is ordered once while it waits, and another one at any time', async () => {
  const sent: unknown[] = [];
  // The list hands out this same array, newest first, so changing a status in it is enough for the
  // next refresh to show it.
  const jobs: Fields[] = [];
  const submitVideoTool = async ({ client_request_id, tool }: Fields) => {
    sent.push(tool);
    jobs.unshift({ job_id: `j${sent.length}`, client_request_id, tool, status: 'queued' });
    return jobs[0];
  };
  const { view, notice, submit, refresh } = workWith(async () => ({ items: jobs }), { submitVideoTool });
  const quotes = ['erase_standard', 'enhance_fast'].map((tool) => ({ tool, resolution: 'source', points: 4 }));
  view.setState({ preparation: { ...preparation, quotes } });
  await submit('erase_standard', 'source');
  await submit('erase_standard', 'source');
  // The same film, chosen once more.
  view.setState({ preparation: { ...preparation, id: 'p2', quotes } });
  // The film now has the preparation p2 instead of p1, yet it is still the same job. A bar that
  // went by the preparation's id would let this one through.
  await submit('erase_standard', 'source');
  expect(notice.said.getState().message).toBe('同样的任务正在处理，完成后会显示在这里');
  await submit('enhance_fast', 'source');
  // A failed job no longer bars its order, so the last submission goes out again.
  for (const job of jobs) job.status = 'failed';
  await refresh();
  await submit('erase_standard', 'source');
  // Five submissions lead to three requests: the second and third were held back while the first
  // job waited.
  expect(sent).toEqual(['erase_standard', 'enhance_fast', 'erase_standard']);
});

test('what may have left bars the same order, and after twenty minutes the seller reads how to place it again', async () => {
  let now = 0;
  // After a broken connection nobody knows whether the order arrived. It is therefore kept as
  // open, where a refusal would have removed it.
  const submitVideoTool = () => Promise.reject(transportError('network_error'));
  const { view, notice, submit, ownCount } = workWith(async () => ({ items: [] }), {
    submitVideoTool,
    now: () => now,
  });
  view.setState({ preparation });
  const says = async () => {
    await submit('erase_standard', 'source');
    return notice.said.getState().message;
  };
  // The first call merely creates the undecided order, and the checks begin with the second, which
  // runs into it.
  await says();
  expect(await says()).toBe('上次提交的结果正在核对，不会重复扣点，请稍候');
  // A new id plays the film being read again. Within the first twenty minutes that doesn't lift
  // the bar.
  const readAgain = () => view.setState({ preparation: { ...preparation, id: 'p2' } });
  readAgain();
  expect(await says()).toBe('上次提交的结果正在核对，不会重复扣点，请稍候');
  view.setState({ preparation });
  // This is 1,200,000 ms, exactly the limit, so reaching it is enough. The old preparation stays
  // barred, but the notice now adds how to order again and that it costs points again.
  now = 20 * 60_000;
  expect(await says()).toBe('上次提交的结果正在核对，不会重复扣点，请稍候。重新选择视频后可再次处理，会重新扣点');
  readAgain();
  // The undecided order still counts as the seller's own, so he is told of it before he pays a
  // second time.
  expect(ownCount()).toBe(1);
  await says();
  expect(view.getState().cards).toHaveLength(2);
});

/**
 * A timer without a delay runs after the promise callbacks that are already queued, which gives
 * work in progress a chance to move on.
 */
const later = () => new Promise((done) => setTimeout(done));

/** Takes any film and reads it at once. */
const reader = {
  prepareVideoToolsUpload: async () => ({ uploadUrl: 'https://up.example', objectKey: 'film' }),
  uploadVideoToolsFile: async () => {},
  completeVideoToolsUpload: async () => ({ asset_id: 'film' }),
  prepareVideoTool: async () => preparation,
};

test.each([
  ['can’t be read at first', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['are still being read', later],
  ['can’t be read after a while', () => later().then(() => Promise.reject(new TypeError('Failed to fetch')))],
])('a film whose job waits is known also where the jobs %s', async (_, begin) => {
  // The job names neither a preparation nor a request of this work, so the film has to be
  // recognised by name and size. The text abc makes 3 bytes, as the metadata says.
  const metadata = { file_name: '镜头 1.mp4', size: 3 };
  const job = { job_id: 'j1', tool: 'erase_standard', resolution: 'source', status: 'queued', metadata };
  const jobs = async () => ({ items: [job] });
  // Just the first read behaves as the row says, and later ones succeed at once. Where begin
  // rejects, the jobs after it are skipped and the read fails.
  const listJobs = vi.fn(jobs).mockImplementationOnce(() => begin().then(jobs));
  const submitVideoTool = vi.fn(async () => ({ job_id: 'j2', status: 'queued' }));
  const { notice, chooseFile, refresh, submit } = workWith(listJobs, { ...reader, submitVideoTool });
  // This isn't awaited, so the film is chosen while the first read is still open or has only just
  // failed.
  void refresh();
  await chooseFile(new File(['abc'], '镜头 1.mp4'));
  await submit('erase_standard', 'source');
  expect(notice.said.getState().message).toBe('同样的任务正在处理，完成后会显示在这里');
  expect(submitVideoTool).not.toHaveBeenCalled();
});

const hour = 3_600_000;
/**
 * The name carries the age, so film(20) is the film of the order placed twenty hours ago.
 */
const film = (hoursAgo: number) => new File(['abc'], `${hoursAgo}.mp4`);

/** The service's list after an order in each of the last thirty hours. */
function busyDay(status = 'queued', { hasTimes = true } = {}) {
  // The clock stands at hour 48. Place 19 belongs to film(20) and was made at hour 47 - 19 = 28,
  // twenty hours earlier. The slice cuts off milliseconds and zone, which leaves a bare local time
  // that the reader has to take as China's.
  const jobs = Array.from({ length: 30 }, (_, place) => ({
    ...{ job_id: `j${place}`, tool: 'erase_standard', resolution: 'source', status },
    metadata: { file_name: film(place + 1).name, size: 3 },
    outputs: [{ kind: 'video', url: 'https://media.example/1.mp4' }],
    // The clocks of China are eight hours ahead.
    ...(hasTimes && { created_at: new Date((47 - place + 8) * hour).toISOString().slice(0, 19) }),
  }));
  // Each page has three jobs. The default 31 gives places 0 to 2 and the cursor 28, which gives
  // places 3 to 5. The tenth page, asked for with 4, ends at place 29 and returns null.
  const listJobs = vi.fn(async (before = 31): Promise<unknown> => {
    const items = jobs.slice(31 - before, 34 - before);
    return { items, next_cursor: before > 4 ? before - 3 : null };
  });
  const work = workWith(listJobs, { ...reader, now: () => 48 * hour });
  return { ...work, listJobs, barred: () => work.whyBarred('erase_standard', 'source') };
}

const sameIsMade = '同样的任务正在处理，完成后会显示在这里';

// A finished job doesn't bar a new order but counts as something the seller has. A failed one does
// neither.
test.each([
  ['queued', sameIsMade, 1],
  ['succeeded', '', 1],
  ['failed', '', 0],
])(
  'after a restart a film whose job is %s is known before its price shows, however many came later',
  async (status, bar, count) => {
    const { view, refresh, chooseFile, barred, ownCount, listJobs } = busyDay(status);
    await refresh();
    const atPrice: unknown[] = [];
    // This looks at the bar and the count in the very change that brings the preparation. A search
    // that finished only after the price had appeared would be caught here.
    view.subscribe(({ preparation }) => preparation && atPrice.push([barred(), ownCount()]));
    await chooseFile(film(20));
    expect(atPrice).toEqual([[bar, count]]);
    // The seventh page has one of more than twenty hours ago.
    expect(listJobs).toHaveBeenCalledTimes(7);
    await refresh();
    await chooseFile(film(19));
    // The refresh is the eighth call. The film of nineteen hours ago lies in the pages already
    // read, so choosing it costs no further one.
    expect([barred(), listJobs.mock.calls.length]).toEqual([bar, 8]);
  },
);

test('the price also shows where a page of jobs can’t be read, and the next film goes on from there', async () => {
  const { view, refresh, chooseFile, barred, listJobs } = busyDay();
  await refresh();
  // The newest page has been read, so this failure meets the second one. The price must still
  // appear, though the waiting job isn't known yet and nothing bars the order.
  listJobs.mockRejectedValueOnce(transportError('network_error'));
  await chooseFile(film(20));
  expect([view.getState().preparation, barred(), listJobs.mock.calls.length]).toEqual([preparation, '', 2]);
  await chooseFile(film(20));
  // The failed read was call two. The next choice starts again at that page and reads pages two to
  // seven, six calls, which makes eight.
  expect([barred(), listJobs.mock.calls.length]).toEqual([sameIsMade, 8]);
});

test('the list is read on to its end where no job has a time, and no further where the service repeats a page', async () => {
  const timeless = busyDay('queued', { hasTimes: false });
  // The oldest film is on the tenth page. Without times nothing shows that the remaining jobs are
  // too old to matter, so all ten pages are read.
  await timeless.chooseFile(film(30));
  expect([timeless.barred(), timeless.listJobs.mock.calls.length]).toEqual([sameIsMade, 10]);
  const { chooseFile, view, listJobs } = busyDay();
  const newest = await listJobs();
  // Clearing forgets the call just made to get the page. From here each cursor gets the newest
  // page again, and its repeated cursor ends the reading after two calls instead of looping.
  listJobs.mockClear().mockResolvedValue(newest);
  await chooseFile(film(20));
  expect([view.getState().preparation, listJobs.mock.calls.length]).toEqual([preparation, 2]);
});

test('neither another film nor a new look at the newest jobs ends the reading of the others', async () => {
  const { view, refresh, chooseFile, barred, listJobs } = busyDay();
  await refresh();
  let answer = () => {};
  // The second look at the newest jobs hangs until answer is called, and then fails.
  listJobs.mockImplementationOnce(
    () => new Promise((_, reject) => (answer = () => reject(new TypeError('Failed to fetch')))),
  );
  const looking = refresh();
  const first = chooseFile(film(3));
  // The first choice gets time to start its search before the second film takes its place.
  await later();
  const second = chooseFile(film(20));
  await later();
  // No price shows while the second look is unanswered, since the waiting job of this film isn't
  // known yet.
  expect(view.getState().preparation).toBeNull();
  answer();
  await Promise.all([looking, first, second]);
  // The eight calls are the first look, the failed one and pages two to seven. Both films share
  // that reading, and the one chosen last is the one shown.
  expect([view.getState().fileName, barred(), listJobs.mock.calls.length]).toEqual(['20.mp4', sameIsMade, 8]);
});

test('on a busy day a few jobs are asked about at a time, and an answer that makes no sense holds up none of the others', async () => {
  const items = Array.from({ length: 20 }, (_, place) => ({ job_id: `j${place}`, status: 'queued' }));
  // The first number is how many requests are open now, the second the highest that it has
  // reached.
  let [underWay, most] = [0, 0];
  const getVideoToolJob = async (id: string) => {
    most = Math.max(most, ++underWay);
    await later();
    underWay--;
    // The answer for j0 has neither an id nor a status, so its card stays queued to be asked about
    // again. The other nineteen end in the same round.
    return id === 'j0' ? {} : { job_id: id, status: 'failed' };
  };
  const { view, refresh, follow } = workWith(async () => ({ items }), { getVideoToolJob } as object);
  await refresh();
  await follow();
  const open = view.getState().cards.filter(({ status }) => status === 'queued');
  expect([open.map(({ id }) => id), most]).toEqual([['j0'], 4]);
});

test('a film that comes from the canvas again is known while its job waits, also after a restart', async () => {
  const jobs: Fields[] = [];
  let metadata: Fields = {};
  const service = {
    ...reader,
    // The service remembers name and size from the upload and puts them on the job below. They are
    // what the film is recognised by in the second round.
    async prepareVideoToolsUpload({ fileName, size }: Fields) {
      metadata = { file_name: fileName, size };
      return { uploadUrl: 'https://up.example', objectKey: 'film' };
    },
    async submitVideoTool(order: Fields) {
      jobs.unshift({ ...order, job_id: `j${jobs.length}`, status: 'queued', metadata });
      return jobs[0];
    },
  };
  // The same name and 3 bytes come back each time, so both rounds upload what looks like the same
  // film.
  const readPublicMediaFile = async ({ name }: Fields) => ({ ok: true, name: `${name}.mp4`, bytes: new Uint8Array(3) });
  vi.stubGlobal('window', { pelorin: { readPublicMediaFile } });
  // Each round has a new work with an empty journal, so in the second one just the service's list
  // can tell that the job is waiting.
  for (const said of ['', '同样的任务正在处理，完成后会显示在这里']) {
    const { notice, chooseRemote, refresh, submit } = workWith(async () => ({ items: jobs }), service);
    await refresh();
    await chooseRemote({ url: 'https://media.example/1.mp4', name: '镜头 1' });
    await submit('erase_standard', 'source');
    expect(notice.said.getState().message).toBe(said);
  }
  expect(jobs).toHaveLength(1);
  vi.unstubAllGlobals();
});

test('a job that never ends bars its film for a day, and then the seller reads that it is paid for again', async () => {
  let now = 0;
  // The status says succeeded, but there is no output, so the job still counts as under way. Its
  // time is China's and lies one second after the clock's 0.
  const jobs: Fields[] = [
    {
      ...{ job_id: 'j1', tool: 'erase_standard', resolution: 'source' },
      ...{ status: 'succeeded', created_at: '1970-01-01T08:00:01' },
    },
  ];
  const submitVideoTool = async () => ({ job_id: 'j2', status: 'queued' });
  const { view, notice, refresh, submit, ownCount } = workWith(async () => ({ items: jobs }), {
    submitVideoTool,
    now: () => now,
  });
  await refresh();
  view.setState({ preparation });
  await submit('erase_standard', 'source');
  expect(notice.said.getState().message).toBe('同样的任务正在处理，完成后会显示在这里');
  // A full day has passed on the clock and the job hasn't changed. It no longer bars the order,
  // but it is still counted, so the seller learns of it before paying again.
  now = 86_400_000;
  expect(ownCount()).toBe(1);
  await submit('erase_standard', 'source');
  expect(view.getState().cards).toHaveLength(2);
});
