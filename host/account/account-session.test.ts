import { Headers, Response } from 'undici';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { HttpFetch } from '../cloud/http-client.ts';
import { TestPage } from '../desktop.fixture.ts';
import { createPlatformAccountSession } from './account-session.ts';

const confirms = (id: unknown) => new Response(JSON.stringify({ actor_user_id: id }));

/** A service whose account checks are answered by hand, in the order in which they were asked. */
function setUp() {
  const checks: {
    token: string;
    signal: AbortSignal;
    answer: (reply: Response) => void;
    fail: (error: unknown) => void;
  }[] = [];
  const fetchAccountMe: HttpFetch = (_address, init) =>
    new Promise((answer, fail) => {
      const token = new Headers(init?.headers).get('authorization') ?? '';
      checks.push({ token, signal: init?.signal as AbortSignal, answer, fail });
    });
  const untrusted = new Set<unknown>();
  const accounts = createPlatformAccountSession({ fetchAccountMe, isTrustedSender: (page) => !untrusted.has(page) });
  const page = new TestPage();
  const bound = async (id = 7) => {
    const binding = accounts.bind(page, 'token');
    checks.at(-1)?.answer(confirms(id));
    return binding;
  };
  return { accounts, page, checks, untrusted, bound };
}

afterEach(() => void vi.useRealTimers());

it('binds a page to the account that the service names for its token', async () => {
  const { accounts, page, checks, bound } = setUp();
  const snapshot = await bound(42);
  expect(snapshot).toEqual({ actorId: 42, accountScope: 'actor-42', epoch: 1, senderId: 1 });
  expect(checks[0]?.token).toBe('Bearer token');
  expect(accounts.snapshot(page)).toBe(snapshot);
  expect(() => accounts.assertCurrent(page, { ...snapshot })).toThrow('SESSION_STALE');
  await expect(accounts.withSession(page, snapshot, ({ accessToken }) => accessToken)).resolves.toBe('token');
});

describe('a reply of the account check', () => {
  const piece = new Uint8Array(40_000).fill(32);
  const endless = new ReadableStream({ pull: (body) => body.enqueue(piece) });
  const redirected = Object.defineProperty(confirms(1), 'redirected', { value: true });

  it.each<[string, Response, string]>([
    ['with another status', new Response('{}', { status: 401 }), 'ACCOUNT_ME_HTTP_REJECTED'],
    ['after a redirect', redirected, 'ACCOUNT_ME_REDIRECT_REJECTED'],
    [
      'that declares too much',
      new Response('{}', { headers: { 'content-length': '70000' } }),
      'ACCOUNT_ME_BODY_TOO_LARGE',
    ],
    ['that never ends', new Response(endless), 'ACCOUNT_ME_BODY_TOO_LARGE'],
    ['without a body', new Response(null), 'ACCOUNT_ME_INVALID_JSON'],
    ['that is no JSON', new Response('<html>'), 'ACCOUNT_ME_INVALID_JSON'],
    ['that is no UTF-8', new Response(Uint8Array.of(0x22, 0xff, 0x22)), 'ACCOUNT_ME_INVALID_JSON'],
    ['that is a list', new Response('[{"actor_user_id":1}]'), 'ACCOUNT_ME_INVALID_ACTOR'],
    ...['7', 0, -1, 1.5, 2 ** 53, undefined].map((id): [string, Response, string] => [
      `naming the account ${id}`,
      confirms(id),
      'ACCOUNT_ME_INVALID_ACTOR',
    ]),
  ])('%s leaves the page unbound', async (_what, reply, code) => {
    const { accounts, page, checks } = setUp();
    const binding = accounts.bind(page, 'token');
    checks[0]?.answer(reply);
    await expect(binding).rejects.toMatchObject({ name: 'PlatformAccountSessionError', code });
    expect(accounts.snapshot(page)).toBeUndefined();
    expect(page.listeners).toEqual([]);
  });

  it('that fails or is late ends the bind with a code of its own', async () => {
    const { accounts, page, checks } = setUp();
    const failed = accounts.bind(page, 'token');
    checks[0]?.fail(new TypeError('fetch failed'));
    await expect(failed).rejects.toThrow('ACCOUNT_ME_TRANSPORT_FAILED');

    vi.useFakeTimers();
    const late = accounts.bind(page, 'token');
    vi.advanceTimersByTime(10_000);
    await expect(late).rejects.toThrow('ACCOUNT_ME_TIMEOUT');
    expect(checks[1]?.signal.aborted).toBe(true);
  });
});

describe('an earlier binding', () => {
  it.each([
    ['a blank in the token', 'a b'],
    ['a token that is too long', 'x'.repeat(8193)],
    ['no token', undefined],
  ])('is gone after a bind with %s', async (_what, token) => {
    const { accounts, page, bound } = setUp();
    await bound();
    await expect(accounts.bind(page, token)).rejects.toThrow('INVALID_ACCESS_TOKEN');
    expect(accounts.snapshot(page)).toBeUndefined();
  });

  it('is gone when the page is no longer trusted', async () => {
    const { accounts, page, untrusted, bound } = setUp();
    await bound();
    untrusted.add(page);
    expect(() => accounts.clear(page)).toThrow('UNTRUSTED_SENDER');
    untrusted.clear();
    expect(accounts.snapshot(page)).toBeUndefined();
    expect((await bound()).epoch).toBe(2);
  });

  it.each(['navigate', 'destroyed'] as const)('is revoked by the event "%s"', async (event) => {
    const { accounts, page, bound } = setUp();
    await bound();
    page.emit(event);
    expect(accounts.snapshot(page)).toBeUndefined();
    expect(page.listeners).toEqual([]);
  });
});

describe('a running check', () => {
  it.each<[string, string, (at: ReturnType<typeof setUp>) => unknown]>([
    ['a navigation', 'SESSION_STALE', ({ page }) => page.emit('navigate')],
    ['clearing', 'SESSION_STALE', ({ accounts, page }) => accounts.clear(page)],
    ['closing', 'SESSION_CLOSED', ({ accounts }) => accounts.close()],
  ])('is cancelled by %s', async (_what, code, cancel) => {
    const at = setUp();
    const binding = at.accounts.bind(at.page, 'token');
    cancel(at);
    expect(at.checks[0]?.signal.aborted).toBe(true);
    await expect(binding).rejects.toThrow(code);
    at.checks[0]?.answer(confirms(7));
    expect(at.accounts.snapshot(at.page)).toBeUndefined();
  });

  it('gives way to a later bind', async () => {
    const { accounts, page, checks } = setUp();
    const first = accounts.bind(page, 'first');
    const second = accounts.bind(page, 'second');
    checks[0]?.answer(confirms(1));
    checks[1]?.answer(confirms(2));
    await expect(first).rejects.toThrow('SESSION_STALE');
    expect((await second).actorId).toBe(2);
    expect(accounts.snapshot(page)?.actorId).toBe(2);
  });

  it('is given up when the page stopped qualifying meanwhile', async () => {
    const { accounts, page, checks, untrusted } = setUp();
    const binding = accounts.bind(page, 'token');
    untrusted.add(page);
    checks[0]?.answer(confirms(1));
    await expect(binding).rejects.toThrow('UNTRUSTED_SENDER');
    untrusted.clear();
    expect(accounts.snapshot(page)).toBeUndefined();
  });

  it('keeps another page of the same number out', async () => {
    const { accounts, page, bound } = setUp();
    await bound();
    await expect(accounts.bind(new TestPage(page.id), 'token')).rejects.toThrow('UNTRUSTED_SENDER');
    expect(accounts.snapshot(page)).toBeDefined();
  });
});

it('binds nobody whose page navigates while it is being watched', async () => {
  const { accounts, page, checks } = setUp();
  const on = page.on;
  page.on = (event, listener) => {
    on(event, listener);
    listener('', '');
  };
  await expect(accounts.bind(page, 'token')).rejects.toThrow('SESSION_STALE');
  expect([checks, page.listeners]).toEqual([[], []]);
});

describe('work under a binding', () => {
  it('loses its result when the binding changed', async () => {
    const { accounts, page, bound } = setUp();
    const work = accounts.withSession(page, await bound(), async () => page.emit('navigate'));
    await expect(work).rejects.toThrow('SESSION_STALE');
  });

  it('fails with one code of its own', async () => {
    const { accounts, page, bound } = setUp();
    const work = accounts.withSession(page, await bound(), () => Promise.reject(new Error('secret detail')));
    await expect(work).rejects.toThrow(/^SESSION_CALLBACK_FAILED$/);
  });
});
