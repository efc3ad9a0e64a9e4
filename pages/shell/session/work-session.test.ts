/*
 * Tests a whole work session over the real API client, with only the network replaced.
 * `slowService` holds each request until the test answers it, oldest first, so the order of the
 * `answer` calls decides which question gets which reply. `signIn` opens a new account scope each
 * time, which makes the work of the sign-in before it outdated. The cases cover balances, ended
 * sign-ins, notices, tickets, hand-offs between pages and the tabs that open at the start.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { storedTask } from '../../core/tasks/store/stored-task.fixture.ts';
import { upsertGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { createWorkSession, sessionCheckPause } from './work-session.ts';

type Reply = Record<string, unknown>;

/** A service that answers when the test says so, and remembers what it was asked. */
function slowService() {
  const asked: string[] = [];
  // One resolver for each open request, in the order of asking.
  const waiting: ((reply: { status: number; body: string }) => void)[] = [];
  const apiRequest = async ({ url }: { url: string }) => {
    asked.push(new URL(url).pathname);
    const { status, body } = await new Promise<{ status: number; body: string }>((answer) => waiting.push(answer));
    return { ok: status < 300, status, statusText: '', body };
  };
  return {
    asked,
    network: { bridge: { apiRequest }, fetch },
    /** Never answers what was asked until now. */
    forget: () => void waiting.splice(0),
    /** Answers the oldest question and lets everything that follows from it happen. */
    async answer(reply: Reply, status = 200) {
      // A request may reach the network only some steps after the call that caused it, so this
      // waits until there is one to answer.
      await expect.poll(() => waiting).not.toHaveLength(0);
      waiting.shift()?.({ status, body: JSON.stringify(reply) });
      // Promise callbacks run before the next immediate, so the reply has been worked through when
      // the test goes on.
      await new Promise((done) => setImmediate(done));
    },
  };
}

const account = (id: number): LoginSession => ({ access_token: `token-${id}`, actor_user_id: id });
const ended = vi.fn<(message: string) => void>();
let service: ReturnType<typeof slowService>;

function signIn(record: LoginSession) {
  const api = createApiClient({ accessToken: record.access_token, network: service.network });
  return createWorkSession(record, beginAccountScope(record), ended, api);
}

beforeEach(() => {
  service = slowService();
  // `ended` is shared by all tests; without this, calls from one would count in the next.
  ended.mockClear();
});
afterEach(() => vi.unstubAllGlobals());

test('charges that are reported while balances are read lead to one further reading', async () => {
  const work = signIn(account(7));
  const done = work.balance.refreshAccountQuota();
  // The first call is already waiting for its reply, so these three only leave the mark for
  // another round. Four calls thus make two requests.
  for (let charge = 0; charge < 3; charge++) void work.balance.refreshAccountQuota();

  await service.answer({ image_remaining_balance: 5 });
  expect(work.balance.state.getState().refreshing).toBe(true);
  await service.answer({ image_remaining_balance: 3 });
  await done;

  expect(service.asked).toEqual(['/account/quota', '/account/quota']);
  expect(work.session.getState().record.image_remaining_balance).toBe(3);
  expect(work.balance.state.getState()).toEqual({ refreshing: false, failed: false });
});

test('what was asked for one account changes nothing for the next', async () => {
  const first = signIn(account(7));
  void first.balance.refreshAccountQuota();
  const stop = first.notices.follow();
  // From here on the first scope is no longer current, though its two questions are still open and
  // get the next two replies.
  const second = signIn(account(8));
  void second.balance.refreshAccountQuota();

  await service.answer({ image_remaining_balance: 700 });
  // For the current account this text would end the sign-in. It comes too late, so nobody is
  // signed out.
  await service.answer({ code: 401, message: '账号已在其他设备登录，本设备已下线' }, 401);
  expect(first.session.getState().record.image_remaining_balance).toBeUndefined();
  expect(ended).not.toHaveBeenCalled();

  await service.answer({ actor_user_id: 8, image_remaining_balance: 800 });
  expect(second.session.getState().record.image_remaining_balance).toBe(800);
  stop();
});

/**
 * `said` is the notice with which the sign-in ends, or undefined where it goes on and the balances
 * merely count as failed. The text decides, not the status: the same words end it with 401 and
 * with 200.
 */
const failures: [what: string, status: number, message: string, said: string | undefined][] = [
  ['another device', 401, '账号已在其他设备登录，本设备已下线', '账号已在其他设备登录，本设备已下线'],
  ['an expired sign-in', 401, '未登录', '登录状态已失效，请重新登录后重试'],
  ['a failure of the service', 500, '系统繁忙', undefined],
  [
    'another device, with the status of a success',
    200,
    '账号已在其他设备登录，本设备已下线',
    '账号已在其他设备登录，本设备已下线',
  ],
  ['a busy service that answers all the same', 200, '系统繁忙', undefined],
];
test.each(failures)('the balances can not be read: %s', async (_what, status, message, said) => {
  const work = signIn(account(7));
  const done = work.balance.refreshAccountQuota();
  await service.answer({ success: false, code: status, message }, status);
  await done;
  expect(ended.mock.calls).toEqual(said ? [[said]] : []);
  // An ended sign-in calls `endSession` in place of `failed`, so the flag is set only where
  // nothing was said.
  expect(work.balance.state.getState()).toEqual({ refreshing: false, failed: !said });
});

test('a sign-in without an account asks the service nothing', async () => {
  // The token is there, but actor 0 is no account, and that alone keeps all four calls below from
  // asking.
  const work = signIn({ access_token: 'token', actor_user_id: 0 });
  work.notices.follow()();
  work.notices.followTickets('tickets')();
  await work.notices.loadNotifications();
  await work.balance.refreshAccountQuota();
  expect(service.asked).toEqual([]);
});

test('the session check keeps the pace that the service names, from a minute to what a timer can hold', () => {
  // Seconds go in, milliseconds come out: 30 is raised to a minute, 0 and undefined give five
  // minutes, and 900 is kept. 3,000,000 seconds would be 3,000,000,000 ms, more than the signed 32
  // bits of a timer, which would then fire at once.
  const pauses = [30, 0, undefined, 900, 3_000_000].map(sessionCheckPause);
  expect(pauses).toEqual([60_000, 300_000, 300_000, 900_000, 2_147_483_647]);
});

test('a ticket reply shows until the tickets are opened', async () => {
  const work = signIn(account(7));
  const hasReply = () => work.notices.state.getState().ticketReply;
  const leave = work.notices.followTickets('dashboard');
  // The count comes as text here and as a number below; both are understood.
  await service.answer({ ticket_unread_count: '2' });
  expect(hasReply()).toBe(true);

  leave();
  // Opening the page takes the mark away by itself, before any reply.
  work.navigateToPage('tickets');
  expect(hasReply()).toBe(false);
  const stop = work.notices.followTickets('tickets');
  // Forgets the earlier paths, so that the read call found below must come from the open tickets
  // page.
  service.asked.length = 0;
  for (let reply = 0; reply < 3; reply++) await service.answer({ ticket_unread_count: 2 });
  expect(hasReply()).toBe(false);
  expect(service.asked).toContain('/client/notifications/read');
  stop();
});

test('pages leave requests for each other, and only the latest counts', () => {
  const work = signIn(account(7));
  const settings = { durationSeconds: 15, aspectRatio: '9:16', resolution: '720p', generateAudio: true };
  const script = { imageRefs: [], settings };
  work.applyDirectorScript('crossBorder', { ...script, scriptText: '第一稿' });
  const first = work.handOffs.state.getState().scripts['crossBorder:video'];
  work.applyDirectorScript('crossBorder', { ...script, scriptText: '第二稿' });
  expect(work.navigation.getState()).toMatchObject({ businessMode: 'crossBorder', page: 'video' });

  // The second script has replaced the first under this key, so the old id clears nothing. The
  // fallback 0 fits no script, as ids start at 1.
  work.handOffs.clearAppliedScript('crossBorder:video', first?.id ?? 0);
  const second = work.handOffs.state.getState().scripts['crossBorder:video'];
  expect(second).toMatchObject({ scriptText: '第二稿' });
  work.handOffs.clearAppliedScript('crossBorder:video', second?.id ?? 0);
  expect(work.handOffs.state.getState().scripts).toEqual({});

  work.navigateToPage('video_subtitle_erase', 'domestic');
  const request = work.handOffs.state.getState().videoTools.domestic;
  expect(request).toMatchObject({ tool: 'erase_standard', accountGeneration: work.scope.generation });

  // The same account signs in again and finds no requests left over, yet the ids go on counting. A
  // page that has applied an id would otherwise ignore a new request with the same one.
  const next = signIn(account(7));
  expect(next.handOffs.state.getState().videoTools).toEqual({});
  next.openVideoTools('domestic', { tool: 'enhance_fast' });
  expect(next.handOffs.state.getState().videoTools.domestic?.id).toBeGreaterThan(request?.id ?? 0);
});

test('pages with paid work that nobody else follows open behind the first one', () => {
  // An empty storage keeps records of other tests from opening tabs here.
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('window', new EventTarget());
  const newer = { generationRoute: 'v2', taskId: 'v2_1', status: '生成中' } as const;
  const lost = { generationSubmissionState: 'unknown', status: '等待恢复' } as const;
  const set = (id: string) => ({ id, generationBatchId: id, page: 'ecommerce_set_designer' });
  const olderSet = (saved: string) =>
    ({ selectedClientModel: 'image_gpt', status: '部分成功', details: { 自动保存: saved } }) as const;
  // Five of these open a tab: the first, the unknown submissions on `white` and `outfit_batch`,
  // the failed save of `pose_generation`, and the half-finished set whose saving failed. The
  // second record shares the page of the first and adds no tab; the others open none.
  const left: Partial<StoredGenerationTask>[] = [
    newer,
    { ...newer, id: 'second' },
    { ...newer, page: 'white', taskId: undefined, ...lost },
    { page: 'outfit_batch', businessMode: 'crossBorder', ...lost },
    { ...newer, page: 'pose_generation', status: '保存失败' },
    { ...newer, page: 'sku_image', status: '已完成' },
    { ...newer, page: 'buyer_show', taskId: undefined, generationSubmissionState: 'unconfirmed' },
    { ...newer, page: 'hot_clone', details: { agentRunId: 'run' } },
    { ...newer, page: 'of a later version' },
    { page: 'product_package', taskId: 't1', status: '生成中' },
    { ...set('half'), ...olderSet('失败'), businessMode: 'crossBorder' },
    { ...set('half, and saved'), ...olderSet('成功') },
    { ...set('unsent, of the newer road'), status: '等待继续生成' },
  ];
  const poses = (status: string) => JSON.stringify({ items: [{ status, body: { clientRequestId: 'a' } }] });
  localStorage.setItem('pose:pending:actor-7', poses('accepted'));
  // The accepted pose of actor 7 opens `pose_studio`, while a changed quote opens nothing for
  // actor 8.
  localStorage.setItem('pose:pending:actor-8', poses('quote_changed'));
  beginAccountScope(account(7));
  upsertGenerationTasks(left.map((task, place) => storedTask({ id: `r${place}`, ...task })));
  const { page, tabs } = signIn(account(7)).navigation.getState();
  expect([page, tabs.map(({ key }) => key)]).toEqual([
    'dashboard',
    [
      'domestic:dashboard',
      'domestic:multi_image',
      'domestic:white',
      'crossBorder:outfit_batch',
      'domestic:pose_generation',
      'crossBorder:ecommerce_set_designer',
      'domestic:pose_studio',
    ],
  ]);
  // Only the first page is left: the records of account 7 don't count for account 8.
  expect(signIn(account(8)).navigation.getState().tabs).toHaveLength(1);
});

test('a list of notices that left before 全部已读 marks nothing as unread again', async () => {
  const { notices } = signIn(account(7));
  const unread = { items: [{ id: 1, title: '新价格' }], unread_count: 1 };
  const count = () => notices.state.getState().unreadCount;
  const first = notices.loadNotifications();
  await service.answer(unread);
  await first;
  expect(count()).toBe(1);

  // Three overlapping calls: a list asked for before the marking, the marking itself, and a list
  // asked for while it runs. Neither list may bring the count back to 1.
  const older = notices.loadNotifications();
  const marked = notices.markAllNotificationsRead();
  const whileMarking = notices.loadNotifications();
  await service.answer(unread);
  // Already 0 although the marking has no answer yet, and the older list with its count of 1 has
  // not changed that.
  expect(count()).toBe(0);
  await service.answer({});
  await service.answer({});
  await service.answer(unread);
  await Promise.all([older, marked, whileMarking]);
  expect(count()).toBe(0);

  // Asked for after the marking has settled, so its count is believed again.
  const next = notices.loadNotifications();
  await service.answer(unread);
  await next;
  expect(count()).toBe(1);
});

test('whoever opens the tickets while the notices are read gets them all the same', async () => {
  const { notices } = signIn(account(7));
  const read = notices.loadNotifications();
  // Seeing the tickets must not make the list under way count as outdated, as marking all notices
  // does.
  notices.ticketsSeen();
  await service.answer({ items: [{ id: 1, title: '新价格' }], unread_count: 1 });
  await service.answer({});
  await read;
  expect(notices.state.getState().unreadCount).toBe(1);
});

test('a mark that the service never answers holds back later notices for half a minute', async () => {
  const { notices } = signIn(account(7));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  void notices.markAllNotificationsRead();
  await vi.advanceTimersByTimeAsync(30_000);
  // Real timers return before `answer`, whose polling needs them.
  vi.useRealTimers();
  // Drops the unanswered mark, or the next reply would go to it and not to the list.
  service.forget();
  const loaded = notices.loadNotifications();
  // The reply names no `unread_count`; the one item still gives 1.
  await service.answer({ items: [{ id: 2, title: '新价格' }] });
  await loaded;
  expect(notices.state.getState().unreadCount).toBe(1);
});
