import { type AccountSessionCode, type AccountSessionReply, accountSessionOperations } from '../../bridge/account.ts';
import type { Host } from '../host.ts';
import type { Caller, Page } from '../platform/platform.ts';
import { PlatformAccountSessionError } from './account-error.ts';
import type { PlatformAccountSession } from './account-session.ts';

/** Takes the account from a page that may no longer be the one that signed in. */
export function invalidatePlatformMainSender(accounts: PlatformAccountSession, page: Page): void {
  try {
    accounts.clear(page);
  } catch {
    // The binding is gone before the page is judged.
  }
}

type Bridge = Pick<Host, 'serve' | 'isTrusted'>;

export function registerPlatformAccountSessionHandlers(bridge: Bridge, accounts: PlatformAccountSession): void {
  bridge.serve(accountSessionOperations.bind, async (caller, accessToken): Promise<AccountSessionReply> => {
    try {
      const snapshot = await accounts.bind(caller.page, accessToken);
      accounts.assertCurrent(caller.page, snapshot);
      assertStillTrusted(bridge, accounts, caller);
      return { ok: true };
    } catch (error) {
      return { ok: false, code: codeOf(error) ?? 'ACCOUNT_ME_TRANSPORT_FAILED' };
    }
  });

  bridge.serve(accountSessionOperations.clear, (caller): AccountSessionReply => {
    try {
      accounts.clear(caller.page);
      return { ok: true };
    } catch (error) {
      return { ok: false, code: codeOf(error) ?? 'INVALID_CONFIGURATION' };
    }
  });
}

/** The guard around all work that acts for the signed-in account. */
export function accountGuard(bridge: Bridge, accounts: PlatformAccountSession): Host['serveForAccount'] {
  return (operation, handler) =>
    bridge.serve(operation, async (caller, ...args) => {
      const snapshot = accounts.snapshot(caller.page);
      if (!snapshot) throw new PlatformAccountSessionError('SESSION_STALE');
      const { actorId } = snapshot;
      const result = await accounts.withSession(caller.page, snapshot, (context) =>
        handler({ actorId, ...context }, ...args),
      );
      assertStillTrusted(bridge, accounts, caller);
      return result;
    });
}

/** After a wait the page may show another document, or the request may come from one that is gone. */
function assertStillTrusted(bridge: Bridge, accounts: PlatformAccountSession, caller: Caller): void {
  if (bridge.isTrusted(caller)) return;
  invalidatePlatformMainSender(accounts, caller.page);
  throw new PlatformAccountSessionError('UNTRUSTED_SENDER');
}

const codeOf = (error: unknown): AccountSessionCode | undefined =>
  error instanceof PlatformAccountSessionError ? error.code : undefined;
