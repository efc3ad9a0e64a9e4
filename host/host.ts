import type { Operation } from '../bridge/operation.ts';
import type { Caller, Platform } from './platform/platform.ts';

/** Page arguments are outside input: a handler reads each one before it relies on it. */
type Unread<Args extends readonly unknown[]> = { [Index in keyof Args]: unknown };

export type Handler<Args extends readonly unknown[], Reply> = (
  caller: Caller,
  ...args: Unread<Args>
) => Reply | Promise<Reply>;

/** What a host feature is given when it registers its operations. */
export interface Host {
  readonly platform: Platform;
  /**
   * Serves one bridge operation to the trusted page; everyone else gets the operation's refusal. `refused` completes a
   * refusal record that only the host can fill (the library's root folder, say).
   */
  serve<Args extends readonly unknown[], Reply>(
    operation: Operation<Args, Reply>,
    handler: Handler<Args, Reply>,
    refused?: (...args: Unread<Args>) => Reply,
  ): void;
  /** Whether a request still comes from the main frame of the main window showing its own start page. */
  isTrusted(caller: Caller): boolean;
}
