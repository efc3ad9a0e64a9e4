/*
 * Declares the channels by which a page binds or clears its account and keeps a remembered login.
 * The tables are plain data: the session pair ends up under `platformAccountSession`, the login
 * operations directly in `pelorin`.
 */
import { operation } from './operation.ts';

/** Why an account could not be bound to the window, or why its binding no longer holds. */
export type AccountSessionCode =
  | 'SESSION_CLOSED'
  | 'UNTRUSTED_SENDER'
  | 'SESSION_STALE'
  | 'INVALID_ACCESS_TOKEN'
  | 'INVALID_CONFIGURATION'
  | 'ACCOUNT_ME_TIMEOUT'
  | 'ACCOUNT_ME_TRANSPORT_FAILED'
  | 'ACCOUNT_ME_HTTP_REJECTED'
  | 'ACCOUNT_ME_REDIRECT_REJECTED'
  | 'ACCOUNT_ME_INVALID_JSON'
  | 'ACCOUNT_ME_INVALID_ACTOR'
  | 'ACCOUNT_ME_BODY_TOO_LARGE'
  | 'SESSION_CALLBACK_FAILED';

export type AccountSessionReply = { ok: true } | { ok: false; code: AccountSessionCode };

export interface RememberedLogin {
  username: string;
  password: string;
}

/**
 * Both session operations resolve with this for an untrusted sender, so a caller has to check `ok`
 * and can't rely on a rejection.
 */
const refused: AccountSessionReply = { ok: false, code: 'UNTRUSTED_SENDER' };

export const accountSessionOperations = {
  bind: operation<[accessToken: string], AccountSessionReply>('bind-platform-account', { refused }),
  clear: operation<[], AccountSessionReply>('clear-platform-account', { refused }),
};

/**
 * Without a `refused` answer, an untrusted sender makes these promises reject.
 */
export const loginOperations = {
  readRememberedLogin: operation<[], RememberedLogin>('read-remembered-login'),
  saveRememberedLogin: operation<[login: RememberedLogin], { ok: true }>('save-remembered-login'),
  clearRememberedLogin: operation<[], { ok: true }>('clear-remembered-login'),
};
