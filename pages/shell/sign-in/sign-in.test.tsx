/*
 * Runs the sign-in view in a browser against a host that the tests install on window. The host's
 * two kinds of answers are held back: the remembered login until a test calls remembered, and
 * service replies until it calls answer. That lets a test type, leave the view or look at storage
 * before an answer arrives. Each test gets a new host, but the waiting list is shared, so a test
 * has to answer the requests it starts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { RememberedLogin } from '../../../bridge/account.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';
import { render } from '../../ui/render.fixture.ts';
import { AuthShell } from './auth-shell.tsx';
import { loadRememberedLogin } from './remembered-login.ts';

const entered = vi.fn();
const switched = vi.fn();
const forgotten = vi.fn(async () => ({ ok: true }));
const kept = vi.fn(async (_login: RememberedLogin) => ({ ok: true }));
/**
 * Resolves the promise of the host installed last.
 */
let remembered: (login: RememberedLogin) => void;
/**
 * The resolvers of requests that have no answer yet.
 */
const waiting: ((reply: object) => void)[] = [];

/** The service's answer to the sign-in that waits for it. */
async function answer(status: number, reply: object) {
  // The request starts some time after the click, hence the poll. Exactly one may wait; pop then
  // empties the list, so the next call can't take an old request for its own.
  await expect.poll(() => waiting).toHaveLength(1);
  waiting.pop()?.({ ok: status < 300, status, statusText: '', body: JSON.stringify(reply) });
}

/** The host as far as signing in needs it; the test gives its answers. */
function installHost() {
  // A promise runs its executor at once, so remembered is set before installHost returns.
  const login = new Promise<RememberedLogin>((give) => {
    remembered = give;
  });
  const apiRequest = () => new Promise((give) => waiting.push(give));
  const pelorin = { readRememberedLogin: () => login, saveRememberedLogin: kept, clearRememberedLogin: forgotten };
  Object.assign(window, { pelorin: { ...pelorin, apiRequest } });
}

const show = (prefillPhone = '') =>
  render(
    <AuthShell
      view="login"
      prefillPhone={prefillPhone}
      initialMessage={undefined}
      onSwitch={switched}
      onEnter={entered}
    />,
  );
const username = page.getByLabelText('账号');
const password = page.getByPlaceholder('密码', { exact: true });
const tick = page.getByLabelText('记住密码');

beforeEach(() => {
  // Forgets the calls but keeps the implementations given to vi.fn, so forgotten and kept still
  // resolve.
  vi.clearAllMocks();
  installHost();
});
afterEach(() => {
  // The page is without a bridge again, so a host can't leak into what runs next.
  Object.assign(window, { pelorin: undefined });
});

test('what was typed before the remembered sign-in arrives keeps its name, but not its password', async () => {
  show();
  // Typed while the host's answer is still held back: the name is no longer empty when demo
  // arrives, so demo is dropped.
  await username.fill('another');
  await password.fill('half');
  remembered({ username: 'demo', password: 'secret' });
  await expect.element(password).toHaveValue('secret');
  await expect.element(username).toHaveValue('another');
  await expect.element(tick).toBeChecked();

  await tick.click();
  // Nobody has signed in here; taking the tick away is enough to call the host.
  expect(forgotten).toHaveBeenCalledOnce();
});

test('only a successful sign-in changes what is remembered', async () => {
  localStorage.setItem(installationKeys.rememberedLogin, '{"username":"demo","password":"old"}');
  show();
  await expect.element(username).toHaveValue('demo');
  // Reading the entry has already rewritten it without its password.
  expect(localStorage.getItem(installationKeys.rememberedLogin)).toBe('{"username":"demo"}');

  // The spaces are there to show that the name is stored and sent to the host as typed, not
  // trimmed.
  await username.fill(' seller ');
  await password.fill('secret');
  await tick.click();
  await userEvent.keyboard('{Enter}');
  await answer(401, { detail: '账号或密码错误' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('账号或密码错误');
  await page.getByRole('button', { name: '登录' }).click();
  // Status 200 and code 0 don't make a sign-in: a reply with a message in place of a session has
  // to end as an error.
  await answer(200, { code: 0, data: { message: '账号已被停用' } });
  await expect.element(page.getByRole('alert')).toHaveTextContent('账号已被停用');
  // After two failed attempts storage still holds demo, although the field says otherwise.
  expect(loadRememberedLogin().username).toBe('demo');
  expect(entered).not.toHaveBeenCalled();

  const session = { access_token: 't', actor_user_id: 7 };
  await page.getByRole('button', { name: '登录' }).click();
  await answer(200, { code: 0, data: session });
  await expect.poll(() => entered).toHaveBeenCalledWith(session);
  expect(loadRememberedLogin().username).toBe(' seller ');
  expect(kept).toHaveBeenCalledWith({ username: ' seller ', password: 'secret' });
});

test('a reply that comes after the view was left signs nobody in', async () => {
  show('13800138000');
  await page.getByRole('button', { name: '登录' }).click();
  await page.getByRole('button', { name: '忘记密码' }).click();
  expect(switched).toHaveBeenCalledWith('forgot', '13800138000');
  // Unmounts the view while its request is still in the waiting list.
  render(null);
  await expect.element(username).not.toBeInTheDocument();
  await answer(200, { access_token: 't', actor_user_id: 7 });
  // A timer fires after the promise callbacks already queued, so a wrong call of onEnter would
  // have happened by now.
  await new Promise((done) => setTimeout(done));
  expect(entered).not.toHaveBeenCalled();
});
