import type { Operation } from '../bridge/operation.ts';
import type { Caller, MainWindow, Page, Platform } from './platform/platform.ts';
import type { HostSettings } from './start/settings.ts';

/** Page arguments are outside input: a handler reads each one before it relies on it. */
export type Unread<Args extends readonly unknown[]> = { [Index in keyof Args]: unknown };

export type Handler<Args extends readonly unknown[], Reply> = (
  caller: Caller,
  ...args: Unread<Args>
) => Reply | Promise<Reply>;

/** The signed-in account as host work sees it that acts in its name. The token never crosses the bridge. */
interface BoundAccount {
  readonly actorId: number;
  readonly accessToken: string;
  /** Throws when the page is no longer bound to this account; the work calls it around its own waits. */
  assertCurrent(): void;
}

type AccountHandler<Args extends readonly unknown[], Reply> = (
  account: BoundAccount,
  ...args: Unread<Args>
) => Reply | Promise<Reply>;

/** What a host feature is given when it registers its operations. The members need no `this`. */
export interface Host {
  readonly platform: Platform;
  readonly settings: HostSettings;
  /** None before the window is opened and after it was closed. */
  mainWindow(): MainWindow | undefined;
  /**
   * Serves one bridge operation to the trusted page; everyone else gets the operation's refusal. `refused` completes a
   * refusal record that only the host can fill (the library's root folder, say).
   */
  serve<Args extends readonly unknown[], Reply>(
    operation: Operation<Args, Reply>,
    handler: Handler<Args, Reply>,
    refused?: (...args: Unread<Args>) => Reply,
  ): void;
  /**
   * Serves an operation that acts for the signed-in account. It rejects without a binding, and drops the result when the
   * binding or the page's document changed while the work ran.
   */
  serveForAccount<Args extends readonly unknown[], Reply>(
    operation: Operation<Args, Reply>,
    handler: AccountHandler<Args, Reply>,
  ): void;
  /** Whom the page works for: another record after each sign-in, none while nobody is bound to it. */
  accountOf(page: Page): object | undefined;
  /** Whether a request still comes from the main frame of the main window showing its own start page. */
  isTrusted(caller: Caller): boolean;
  /** Whether the page is the main window's and shows its own start page: the test before each event that is sent to it. */
  isTrustedPage(page: Page): boolean;
}
