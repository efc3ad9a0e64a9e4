import type { HttpFetch } from '../cloud/http-client.ts';
import type { Page, PageEvent } from '../platform/platform.ts';
import { readActor } from './account-check.ts';
import { PlatformAccountSessionError } from './account-error.ts';

const MAX_PLATFORM_ACCESS_TOKEN_BYTES = 8192;

/** Who a page is bound to. Only the very record that the binding holds is current, never an equal one. */
interface PlatformAccountSnapshot {
  readonly actorId: number;
  readonly accountScope: string;
  /** Number of the bind that made it. */
  readonly epoch: number;
  readonly senderId: number;
}

interface AccountContext {
  readonly accessToken: string;
  assertCurrent(): void;
}

/** Binds pages to accounts that the service has confirmed. Every failure is a `PlatformAccountSessionError`. */
export interface PlatformAccountSession {
  bind(page: Page, accessToken: unknown): Promise<PlatformAccountSnapshot>;
  snapshot(page: Page): PlatformAccountSnapshot | undefined;
  assertCurrent(page: Page, snapshot: PlatformAccountSnapshot): void;
  clear(page: Page): void;
  /** Runs work with the account's token; its result counts only while the binding is still the same. */
  withSession<Result>(
    page: Page,
    snapshot: PlatformAccountSnapshot,
    work: (context: AccountContext) => Result | Promise<Result>,
  ): Promise<Result>;
  close(): void;
}

interface PlatformAccountSessionOptions {
  fetchAccountMe: HttpFetch;
  isTrustedSender: (page: Page) => boolean;
  timeoutMs?: number;
}

interface Binding {
  readonly senderId: number;
  readonly epoch: number;
  readonly unwatch: (() => void)[];
  /** The running account check. Aborting it with an error makes that the outcome of the bind. */
  check?: AbortController | undefined;
  account?: ConfirmedAccount | undefined;
}

interface ConfirmedAccount {
  readonly accessToken: string;
  readonly snapshot: PlatformAccountSnapshot;
}

export function createPlatformAccountSession(options: PlatformAccountSessionOptions): PlatformAccountSession {
  const { fetchAccountMe, isTrustedSender, timeoutMs = 10_000 } = options;
  if (!Number.isInteger(timeoutMs) || timeoutMs < 1 || timeoutMs > 120_000) {
    throw new PlatformAccountSessionError('INVALID_CONFIGURATION');
  }
  const bindings = new Map<Page, Binding>();
  let bindCount = 0;
  let closed = false;

  function invalidate(page: Page, code: 'SESSION_STALE' | 'SESSION_CLOSED' = 'SESSION_STALE'): void {
    const binding = bindings.get(page);
    if (!binding) return;
    bindings.delete(page);
    binding.account = undefined;
    binding.check?.abort(new PlatformAccountSessionError(code));
    for (const unwatch of binding.unwatch) unwatch();
  }

  function isTrusted(page: Page, senderId: number): boolean {
    try {
      const isLive = () => Number.isSafeInteger(page.id) && page.id > 0 && !page.isDestroyed();
      return isLive() && isTrustedSender(page) && isLive() && page.id === senderId;
    } catch {
      return false;
    }
  }

  function assertOpen(): void {
    if (closed) throw new PlatformAccountSessionError('SESSION_CLOSED');
  }

  /** An untrusted page loses its binding before it hears of it. */
  function assertTrusted(page: Page, senderId = page.id): void {
    if (isTrusted(page, senderId)) return;
    invalidate(page);
    throw new PlatformAccountSessionError('UNTRUSTED_SENDER');
  }

  function assertHeld(page: Page, binding: Binding): void {
    assertOpen();
    assertTrusted(page, binding.senderId);
    if (bindings.get(page) !== binding) throw new PlatformAccountSessionError('SESSION_STALE');
  }

  function currentAccount(page: Page, snapshot: PlatformAccountSnapshot | undefined): ConfirmedAccount {
    assertOpen();
    assertTrusted(page);
    const binding = bindings.get(page);
    const account = binding?.account;
    if (!account || account.snapshot !== snapshot) throw new PlatformAccountSessionError('SESSION_STALE');
    assertHeld(page, binding);
    return account;
  }

  /** Any navigation may put another document in place of the one that signed in. */
  function watch(page: Page, binding: Binding): void {
    const revoke = () => {
      if (bindings.get(page) === binding) invalidate(page);
    };
    for (const event of ['destroyed', 'navigate'] as const) {
      const unwatch = () => detach(page, event, revoke);
      page.on(event, revoke);
      try {
        assertHeld(page, binding);
      } catch (error) {
        unwatch();
        throw error;
      }
      binding.unwatch.push(unwatch);
    }
  }

  async function check(binding: Binding, accessToken: string): Promise<number> {
    const running = new AbortController();
    binding.check = running;
    const timer = setTimeout(() => running.abort(new PlatformAccountSessionError('ACCOUNT_ME_TIMEOUT')), timeoutMs);
    try {
      return await readActor(fetchAccountMe, accessToken, running.signal);
    } finally {
      clearTimeout(timer);
      binding.check = undefined;
    }
  }

  return Object.freeze<PlatformAccountSession>({
    async bind(page, accessToken) {
      assertOpen();
      // First of all, so that a bind that fails never leaves the earlier account in place.
      invalidate(page);
      const epoch = ++bindCount;
      assertTrusted(page);
      if ([...bindings.values()].some(({ senderId }) => senderId === page.id)) {
        throw new PlatformAccountSessionError('UNTRUSTED_SENDER');
      }
      if (!isAccessToken(accessToken)) throw new PlatformAccountSessionError('INVALID_ACCESS_TOKEN');

      const binding: Binding = { senderId: page.id, epoch, unwatch: [] };
      bindings.set(page, binding);
      try {
        watch(page, binding);
        const actorId = await check(binding, accessToken);
        assertHeld(page, binding);
        const accountScope = `actor-${actorId}`;
        const snapshot = Object.freeze({ actorId, accountScope, epoch, senderId: binding.senderId });
        binding.account = { accessToken, snapshot };
        currentAccount(page, snapshot);
        return snapshot;
      } catch (error) {
        if (bindings.get(page) === binding) invalidate(page);
        if (error instanceof PlatformAccountSessionError) throw error;
        throw new PlatformAccountSessionError('ACCOUNT_ME_TRANSPORT_FAILED');
      }
    },

    snapshot(page) {
      try {
        return currentAccount(page, bindings.get(page)?.account?.snapshot).snapshot;
      } catch {
        return undefined;
      }
    },

    assertCurrent(page, snapshot) {
      currentAccount(page, snapshot);
    },

    clear(page) {
      assertOpen();
      invalidate(page);
      assertTrusted(page);
    },

    async withSession(page, snapshot, work) {
      const { accessToken } = currentAccount(page, snapshot);
      const assertCurrent = () => void currentAccount(page, snapshot);
      let result: Awaited<ReturnType<typeof work>>;
      try {
        result = await work(Object.freeze({ accessToken, assertCurrent }));
      } catch {
        assertCurrent();
        throw new PlatformAccountSessionError('SESSION_CALLBACK_FAILED');
      }
      assertCurrent();
      return result;
    },

    close() {
      closed = true;
      for (const page of [...bindings.keys()]) invalidate(page, 'SESSION_CLOSED');
    },
  });
}

/** Printable ASCII without blanks, so the limit of its length is one of bytes too. */
function isAccessToken(value: unknown): value is string {
  return typeof value === 'string' && /^[!-~]+$/.test(value) && value.length <= MAX_PLATFORM_ACCESS_TOKEN_BYTES;
}

/** A page that is going away may refuse. */
function detach(page: Page, event: PageEvent, listener: () => void): void {
  try {
    page.off(event, listener);
  } catch {}
}
