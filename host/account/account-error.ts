import type { AccountSessionCode } from '../../bridge/account.ts';

/** Why a page has no account, or no longer the same. The code is the whole message: pages see nothing else of it. */
export class PlatformAccountSessionError extends Error {
  override readonly name = 'PlatformAccountSessionError';
  readonly code: AccountSessionCode;

  constructor(code: AccountSessionCode) {
    super(code);
    this.code = code;
    Object.freeze(this);
  }
}
