import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { createHotCollectorClient } from './collector-client.ts';
import { createCollectorLibrary } from './create-collector-library.ts';
import { libraryActions } from './library-actions.ts';
import { pendingCount } from './library-view.ts';
import { readAllForExport } from './read-products.ts';

interface Asked {
  side: 'local' | 'cloud';
  /**
   * Method, a space, then the decoded path with its query.
   */
  call: string;
}
/**
 * Undefined leaves the request to the default, an empty list with status 200.
 */
type Answer = (asked: Asked) => { status?: number; body: unknown } | undefined;

let asked: string[];
let answer: Answer;

beforeEach(() => {
  asked = [];
  answer = () => undefined;
  const reply = async (side: Asked['side'], method: string, target: string) => {
    // Decoded, so that tests can compare Chinese text and ids as they are written.
    const call = `${method} ${decodeURIComponent(target)}`;
    asked.push(`${side} ${call}`);
    // The spread lets an answer without a status keep 200, and an answer of undefined becomes the
    // empty list.
    const { status = 200, body } = { status: 200, ...(answer({ side, call }) ?? { body: { total: 0, items: [] } }) };
    const statusText = status === 200 ? 'OK' : '';
    // A string goes out as it is, which lets a test send HTML where JSON is expected.
    return { ok: status < 300, status, statusText, body: typeof body === 'string' ? body : JSON.stringify(body) };
  };
  const pelorin = {
    hotCollectorLocalRequest: ({ method, path }: { method: string; path: string }) => reply('local', method, path),
    // The cloud is asked by full URL. Without the host its log entries have the same form as the
    // local ones.
    apiRequest: ({ method, url }: { method: string; url: string }) =>
      reply('cloud', method, new URL(url).pathname + new URL(url).search),
  };
  vi.stubGlobal('window', { pelorin });
  // Has to come before a library is created, since that remembers the account of its moment.
  beginAccountScope({ access_token: 'token', actor_user_id: 1 });
});
afterEach(() => vi.unstubAllGlobals());

const yes = async () => true;
/**
 * The two batch names differ so that a test notices when one side gets the other's. `failed`
 * matters as well: only a batch that isn't marked `success` may be missing in the cloud.
 */
const batch = { id: '3', batch_id: 'local_3', client_batch_id: 'sent', cloud_sync_status: 'failed' };

/** The library of this computer holds so many products in one batch. */
const libraryOf =
  (count: number): Answer =>
  ({ side, call }) => {
    // Pulls and deletes get the default answer, and deleting doesn't lower the count.
    if (side === 'cloud' || !call.startsWith('GET')) return undefined;
    if (call.includes('/batches?')) return { body: { items: [batch], total: 1 } };
    // Cuts off "GET ". The host is there only because a URL can't be parsed without one.
    const { searchParams } = new URL(call.slice(4), 'http://local');
    // Pages of 100: with 250 products page 3 starts at 200 and holds 50. Behind the end the length
    // is negative, which `Array.from` takes as none. Filters aren't looked at, so the total is the
    // same under all of them.
    const start = (Number(searchParams.get('page')) - 1) * 100;
    const items = Array.from({ length: Math.min(100, count - start) }, (_, index) => ({
      id: start + index,
      rank: start + index,
    }));
    return { body: { items, total: count } };
  };

/**
 * Gives a library whose first pull is over, with a batch chosen but not yet searched for. The log
 * is emptied last, so a test sees just its own requests.
 */
async function opened(count: number) {
  answer = libraryOf(count);
  const library = createCollectorLibrary('token');
  await library.loadLibrary();
  library.setFilters({ batch: library.view.getState().batches[0] });
  asked = [];
  return { library, actions: libraryActions(library, yes) };
}

test('the first load pulls from the cloud, later ones do not', async () => {
  const library = createCollectorLibrary('token');
  await library.loadLibrary();
  // The pull's summary stands in front the first time. The second load has nothing to put there
  // and gives the plain hint.
  expect(library.view.getState().status).toBe('云端暂无需要同步到本地的新数据；暂无本地爆款商品数据');
  await library.loadLibrary();
  expect(library.view.getState().status).toBe('暂无数据，请使用 Chrome 插件采集并同步到本机软件');
  expect(asked.filter((call) => call.includes('cloud-to-local'))).toHaveLength(1);
});

test.each([
  ['is refused', { status: 500, body: {} }],
  ['says so itself', { body: { ok: false, message: '网络异常' } }],
])('a pull that %s is not done, and later loads leave it alone', async (_, failure) => {
  answer = ({ call }) => (call.includes('cloud-to-local') ? failure : undefined);
  const library = createCollectorLibrary('token');
  await library.loadLibrary();
  await library.loadLibrary();
  // Any state but `waiting` keeps the next load from pulling, so a failure counts as an attempt
  // made.
  expect(library.view.getState().pull).toBe('failed');
  expect(asked.filter((call) => call.includes('cloud-to-local'))).toHaveLength(1);
});

test('what a refused pull says outlasts the reading that follows', async () => {
  const { actions, library } = await opened(1);
  const filled = libraryOf(1);
  // Only the pull fails. The reading after it succeeds and would otherwise replace the message.
  answer = (call) =>
    call.call.includes('cloud-to-local') ? { body: { ok: false, message: '没有权限' } } : filled(call);
  await actions.syncFromCloud();
  expect(library.view.getState()).toMatchObject({
    status: '没有权限；本地爆款库已读取',
    hasFailed: true,
    rows: { length: 1 },
  });
});

test('a delivery during an export repeats no product', async () => {
  let count = 150;
  const client = createHotCollectorClient('https://cloud.example', 'token', true);
  // Read one after the other, page one brings 150 down to 51. By then there are 160, so page two
  // brings 60 down to 1, and 60 to 51 arrive twice.
  answer = ({ call }) => {
    const page = Number(new URL(call.slice(4), 'http://local').searchParams.get('page'));
    // The newest come first, and ten more arrive after each page.
    const ids = Array.from({ length: count }, (_, index) => count - index);
    // Raised after the ids are made, so that the items and total of one answer agree.
    count += 10;
    return { body: { items: ids.slice((page - 1) * 100, page * 100).map((id) => ({ id })), total: ids.length } };
  };
  const ids = (await readAllForExport(client, {})).map(({ id }) => id);
  // Equal numbers mean that nothing came twice; 150 means that nothing was lost either.
  expect([ids.length, new Set(ids).size]).toEqual([150, 150]);
});

test('every list of the chosen days is there once, also when others arrive while they are read', async () => {
  let count = 200;
  answer = ({ call }) => {
    if (!call.includes('/batches?')) return undefined;
    const { searchParams } = new URL(call.slice(4), 'http://local');
    const [page, limit] = [Number(searchParams.get('page')), Number(searchParams.get('limit'))];
    // The newest come first. Only the oldest one has never reached the cloud.
    const lists = Array.from({ length: count }, (_, index) => ({
      id: count - index,
      cloud_sync_status: index === count - 1 ? 'failed' : 'success',
    }));
    // Pushes the older lists towards later pages between two requests, where they could be met
    // twice.
    count += 10;
    return { body: { total: lists.length, items: lists.slice((page - 1) * limit, page * limit) } };
  };
  const library = createCollectorLibrary('token');
  await library.loadLibrary();
  const { batches } = library.view.getState();
  // The oldest list is the one pending. A count of 1 shows that it was neither missed nor doubled.
  expect([batches.length, batches.at(-1)?.id, pendingCount(batches)]).toEqual([200, '1', 1]);
});

test('at most 2000 products are sorted, and the pager ends with them', async () => {
  const { library } = await opened(2500);
  // A new key starts descending, so the highest rank comes first.
  library.sortBy('rank');
  // `sortBy` doesn't hand back its reading, hence the polling. The first 2000 products have ranks
  // 0 to 1999; had all 2500 been sorted, 2499 would be on top.
  await expect.poll(() => library.view.getState().rows[0]?.rank).toBe('1999');
  expect(library.view.getState()).toMatchObject({
    total: 2500,
    status: '本地爆款库已读取，已按当前筛选前 2000 条排序',
  });
  // 2000 sorted products at 50 a page make 40 pages. Page 41 is therefore read again as page 40.
  await library.loadLibrary(41);
  expect(library.view.getState()).toMatchObject({ page: 40, rows: { length: 50 } });
});

test('a clear names the batch to cloud and host as they know it, and lets go of one that it has emptied', async () => {
  const { library, actions } = await opened(1);
  await actions.clearFiltered();
  // The order is part of the test: the cloud's delete has to come before the local one.
  const [cloud, local] = asked.filter((call) => call.includes('DELETE'));
  expect(cloud).toMatch(/^cloud DELETE \/client\/hot-products\?time_range=custom&start_date=.*&batch_id=sent&/);
  // Its number may be the name that the extension gave another one.
  expect(local).toMatch(/^local DELETE \/client\/hot-products\?time_range=custom&start_date=.*&batch_id=local_3&/);
  // Other filters have kept a part of it.
  expect(library.view.getState().filters.batch?.id).toBe('3');
  // Now the batch holds nothing after the clear, and the filter lets go of it.
  answer = () => undefined;
  await actions.clearFiltered();
  expect(library.view.getState().filters.batch).toBeUndefined();
});

test('a clear shows what it will delete and says how much that is', async () => {
  const { library } = await opened(15);
  // The question is asked outside `whileBusy`, so an expectation that fails in here rejects
  // `clearFiltered` and fails the test instead of ending up in the status line.
  const asks = vi.fn(async ({ body }: { body?: unknown }) => {
    expect([body, library.view.getState().total]).toEqual([expect.stringContaining('共 45 条'), 45]);
    return false;
  });
  const { clearFiltered } = libraryActions(library, asks);
  // The pull before the question fails, so the question must not come.
  answer = () => ({ status: 500, body: {} });
  library.setFilters({ batch: undefined });
  await clearFiltered();
  expect(asks).not.toHaveBeenCalled();
  // The table still knows 15. The 45 in the question can only come from a fresh reading.
  answer = libraryOf(45);
  await clearFiltered();
  expect(asks).toHaveBeenCalledOnce();
});

/** Three products of the last 30 days are here, and the cloud has 30 more. */
function libraryBehindCloud(): Answer {
  let count = 3;
  return (request) => {
    // The count rises with the pull and stays up, as if it had copied 30 products here.
    if (request.call.includes('cloud-to-local')) count = 33;
    return libraryOf(count)(request);
  };
}

test('before a clear all that it will delete is copied from the cloud and shown', async () => {
  const { library } = await opened(3);
  // Set but not searched for: the clear itself has to bring these filters into the table.
  library.setFilters({ batch: undefined, timeRange: '30d' });
  answer = libraryBehindCloud();
  const asks = vi.fn(async ({ body }: { body?: unknown }) => {
    expect([body, library.view.getState().rows.length]).toEqual([expect.stringContaining('共 33 条'), 33]);
    return false;
  });
  await libraryActions(library, asks).clearFiltered();
  expect(asks).toHaveBeenCalledOnce();
});

test('what the extension delivers while a clear is being asked about is asked about, too', async () => {
  const { library } = await opened(3);
  const bodies: unknown[] = [];
  const asks = async ({ body }: { body?: unknown }) => {
    answer = libraryOf(33);
    // `push` returns the new length, so the first question is answered yes and the second no.
    return bodies.push(body) === 1;
  };
  await libraryActions(library, asks).clearFiltered();
  expect(bodies).toEqual([expect.stringContaining('共 3 条'), expect.stringContaining('共 33 条')]);
  // After the yes, 33 are counted against the 3 that were agreed to. The clear starts over with a
  // new question instead of deleting.
  expect(asked.filter((call) => call.includes('DELETE'))).toEqual([]);
});

test.each([
  ['is refused', { status: 500, body: { detail: '没有权限' } }],
  ['says so itself', { body: { ok: false, message: '没有权限' } }],
])('when what the cloud has %s, nothing is asked or deleted, and the seller reads why', async (_what, failure) => {
  const { library } = await opened(3);
  const asks = vi.fn(yes);
  answer = (request) => (request.call.includes('cloud-to-local') ? failure : libraryOf(3)(request));
  await libraryActions(library, asks).clearFiltered();
  expect(asks).not.toHaveBeenCalled();
  expect(asked.filter((call) => call.includes('DELETE'))).toEqual([]);
  // A pull that throws is told by `whileBusy`, one that merely reports its failure by the action.
  // The seller must see the same either way, and `running` must be back at 0.
  expect(library.view.getState()).toMatchObject({ status: '没有权限', hasFailed: true, running: 0 });
});

test('a clear is about the filters and days of its press, whatever is chosen and however late it gets meanwhile', async () => {
  // Only the date is faked, so promises and timers go on as usual. Months count from 0: this is 18
  // March, a minute before midnight, and yesterday is the 17th.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 18, 23, 59) });
  const { library } = await opened(3);
  library.setFilters({ batch: undefined, timeRange: 'yesterday', keyword: '鞋' });
  asked = [];
  answer = (request) => {
    // Plays a seller who picks other filters while the pull is under way.
    if (request.call.includes('cloud-to-local')) library.setFilters({ timeRange: '30d', keyword: '' });
    return libraryOf(3)(request);
  };
  const asks = vi.fn(async () => {
    // While the question stands, the controls show what it is about, not the later choice.
    expect(library.view.getState().filters).toMatchObject({ timeRange: 'yesterday', keyword: '鞋' });
    // Past midnight yesterday would be the 18th. The requests must still name the 17th.
    vi.setSystemTime(new Date(2026, 2, 19, 0, 1));
    // None is not more than the 3 agreed to, so the clear goes on without asking again.
    answer = libraryOf(0);
    return true;
  });
  await libraryActions(library, asks).clearFiltered();
  vi.useRealTimers();
  expect(asks).toHaveBeenCalledOnce();
  // A log entry is side, method and target, so the target is the third word.
  const about = (call: string) => {
    const { searchParams } = new URL(call.split(' ')[2] ?? '', 'http://local');
    return ['start_date', 'end_date', 'keyword'].map((name) => searchParams.get(name));
  };
  const deleted = asked.findIndex((call) => call.includes('DELETE'));
  // The last local listing before the first delete is the recount that follows the yes.
  const counted = asked.slice(0, deleted).findLast((call) => call.startsWith('local GET /client/hot-products?'));
  // Recount, cloud delete and local delete must agree. If the recount is missing, the empty string
  // yields nulls and the comparison fails.
  for (const call of [counted ?? '', ...asked.slice(deleted, deleted + 2)])
    expect(about(call)).toEqual(['2026-03-17', '2026-03-17', '鞋']);
  // His own choice is there again.
  expect(library.view.getState().filters).toMatchObject({ timeRange: '30d', keyword: '' });
});

// A 404 lets the local delete go on only if the batch wasn't marked as uploaded. With `success`,
// or with an error that doesn't say the batch is missing, everything stays here.
test.each([
  ['failed', 404, ['cloud', 'local'], '当前批次云端无记录，本地已删除'],
  ['success', 404, ['cloud'], '采集批次不存在'],
  ['failed', 500, ['cloud'], '删除批次失败'],
])('a batch that was "%s" is deleted while the cloud answers %i', async (cloudSyncStatus, status, sides, text) => {
  const { library, actions } = await opened(1);
  const chosen = library.view.getState().filters.batch;
  if (chosen) library.setFilters({ batch: { ...chosen, cloudSyncStatus } });
  const said: string[] = [];
  // Each status is collected because the reading after a delete writes its own over the one that
  // is looked for.
  library.view.subscribe((view) => said.push(view.status));
  answer = ({ side }) =>
    side === 'cloud' ? { status, body: status === 404 ? { detail: '采集批次不存在' } : '<html>' } : undefined;
  await actions.deleteCurrentBatch();
  expect(asked.filter((call) => call.includes('DELETE')).map((call) => call.split(' ')[0])).toEqual(sides);
  expect(said).toContain(text);
});

// Both answers have HTTP status 200 and refuse in the body. Without a message the action's own
// text is shown.
test.each([
  [{ success: false, message: '系统繁忙，请稍后重试' }, '系统繁忙，请稍后重试'],
  [{ code: 500, data: null }, '清空全部失败，请稍后重试'],
])('nothing is deleted here when the cloud answers %j', async (body, status) => {
  const { library, actions } = await opened(1);
  answer = () => ({ body });
  await actions.clearAll();
  // A single request: neither a local delete nor a new reading follows.
  expect(asked).toEqual(['cloud DELETE /client/hot-products']);
  expect(library.view.getState()).toMatchObject({ status, hasFailed: true });
});

test('the batch that is chosen while another one is deleted stays', async () => {
  const { library, actions } = await opened(1);
  const [first] = library.view.getState().batches;
  answer = ({ side }) => {
    // Chosen between the cloud's delete and the local one. The batch list that is read afterwards
    // is empty, and the choice has to survive that as well.
    if (side === 'cloud' && first) library.setFilters({ batch: { ...first, id: '4' } });
    return undefined;
  };
  await actions.deleteCurrentBatch();
  expect(library.view.getState().filters.batch?.id).toBe('4');
});

test('another account that signs in during a clear keeps its products', async () => {
  const { actions } = await opened(1);
  answer = () => {
    // The cloud has done its part, but the account is compared once more before anything local is
    // deleted.
    beginAccountScope({ access_token: 'other', actor_user_id: 2 });
    return { body: {} };
  };
  await actions.clearAll();
  expect(asked).toEqual(['cloud DELETE /client/hot-products']);
});

test('no id and no empty query reaches the whole library', async () => {
  const client = createHotCollectorClient('https://cloud.example', 'token', false);
  // As a path segment, ".." would climb to the parent path and so address more than one batch.
  await expect(client.deleteBatch('..')).rejects.toThrow();
  await expect(client.deleteProduct('')).rejects.toThrow();
  await expect(client.clearProducts({})).rejects.toThrow();
  // The refusal has to come before a request is sent, not from the server.
  expect(asked).toEqual([]);
});

test('a failed reading keeps what was there', async () => {
  const { library } = await opened(1);
  // `detail` is a list and no text for a reader, so `message` has to be used.
  answer = () => ({ status: 500, body: { detail: [{ loc: ['path'] }], message: '磁盘空间不足' } });
  await library.loadLibrary();
  expect(library.view.getState()).toMatchObject({
    status: '磁盘空间不足',
    readFailed: true,
    running: 0,
    rows: { length: 1 },
  });
});

test('whoever comes back sees what was delivered, under the filters of his last search', async () => {
  const { library } = await opened(0);
  // Called as soon as anything counts as running, which would put the controls to rest.
  const rested = vi.fn();
  const stop = library.view.subscribe(({ running }) => running > 0 && rested());
  const comeBack = async (found: Answer) => {
    answer = found;
    await library.readAgain();
    const { status, rows, readFailed } = library.view.getState();
    return [status, rows.length, readFailed];
  };
  const failure: Answer = () => ({ status: 500, body: {} });

  // The total goes from 0 to 130, which is news and is told. One page shows 50 of them.
  expect(await comeBack(libraryOf(130))).toEqual(['本地爆款库已读取', 50, false]);
  // A batch is chosen, but nothing was searched for since.
  expect(asked.filter((call) => call.includes('batch_id='))).toEqual([]);
  // Neither the failure nor the unchanged total that follow may replace this message.
  library.say('已导出 130 条');
  expect(await comeBack(failure)).toEqual(['已导出 130 条', 50, false]);
  expect(await comeBack(libraryOf(130))).toEqual(['已导出 130 条', 50, false]);
  expect(rested).not.toHaveBeenCalled();
  // The load below does raise `running`, so the watching has to end here.
  stop();

  answer = failure;
  await library.loadLibrary();
  expect(library.view.getState().readFailed).toBe(true);
  // The total is still 130, but the failure that was shown is over, and that has to be told.
  expect(await comeBack(libraryOf(130))).toEqual(['本地爆款库已读取', 50, false]);
});

test('a search counts more than the reading for whoever comes back, whichever began first', async () => {
  const { library } = await opened(130);
  // Begins first and is overtaken: the search takes a later turn, so this result is dropped.
  const before = library.readAgain();
  const search = library.loadLibrary(2);
  // The second `readAgain` finds the search running and asks for nothing, so it can't overtake it.
  await Promise.all([before, library.readAgain()]);
  expect(await search).toBe(true);
  // Page one holds ranks 0 to 49, so 50 on top proves that page two is shown.
  expect(library.view.getState().rows[0]?.rank).toBe('50');
});
