/*
 * Runs the client session against a bridge of mocks on a stubbed `window`, with a clock that the
 * first test moves by hand. Checked are the calls that reach the host and the state that the
 * window would show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AccountSessionReply } from '../../../bridge/account.ts';
import { movedClock, settled } from '../../core/tasks/moved-clock.fixture.ts';
import { memoryStorage } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createClientSession } from './client-session.ts';

const bind = vi.fn<(token: string) => Promise<AccountSessionReply>>();
const clear = vi.fn(async () => ({ ok: true }));

beforeEach(() => {
  const window = Object.assign(new EventTarget(), { pelorin: { platformAccountSession: { bind, clear } } });
  vi.stubGlobal('window', window);
  vi.stubGlobal('sessionStorage', memoryStorage());
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const account = (id: number) => ({ access_token: `token-${id}`, actor_user_id: id });

test('an account that the host could not check is checked again, more and more seldom, while it is signed in', async () => {
  const { clock, pass } = movedClock();
  const session = createClientSession(clock);
  bind.mockResolvedValue({ ok: false, code: 'ACCOUNT_ME_TIMEOUT' });
  session.signIn(account(7));
  await settled();
  // The sign-in itself makes the first call and each of the eight pauses one more, which gives
  // nine. The pause doubles from 1 to 32 seconds; the next would be 64 and is held at 60.
  for (const pause of [1, 2, 4, 8, 16, 32, 60, 60]) await pass(pause * 1_000);
  expect(bind.mock.calls).toEqual(Array(9).fill(['token-7']));

  session.signIn(account(8));
  // The first call for token-8 has already gone out with the failing answer. The one a second
  // later succeeds and ends the loop, so the second minute adds nothing.
  bind.mockResolvedValue({ ok: true });
  await pass(60_000);
  await pass(60_000);
  expect(bind.mock.calls.slice(9)).toEqual([['token-8'], ['token-8']]);

  session.endSession('');
  await settled();
  expect(clear).toHaveBeenCalledOnce();
});

test('after a way back to the work, the phone of whoever has registered meanwhile is forgotten', () => {
  const onRegisterSuccess = vi.fn<(listener: (account: { phone: string }) => void) => void>();
  // Must come before the session is made, which registers its listener at once.
  Object.assign(window, { pelorin: { onRegisterSuccess } });
  const session = createClientSession();
  session.signIn(account(7));
  onRegisterSuccess.mock.lastCall?.[0]({ phone: '13900139000' });
  expect(session.state.getState()).toMatchObject({ view: 'login', prefillPhone: '13900139000' });
  session.returnToWork();
  session.endSession('登录状态已失效，请重新登录后重试');
  expect(session.state.getState()).toMatchObject({ view: 'login', prefillPhone: '' });
});
