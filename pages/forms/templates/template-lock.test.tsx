/*
 * Tests the template lock at three levels: the stored hash and its checks, the recovery through a
 * second sign-in, and the panel as a seller operates it. The recovery tests replace the sign-in
 * client with mocks, while hashing and browser storage are real.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import {
  readTemplateLock,
  setTemplateLibraryUnlocked,
  setTemplateLock,
  templateLibraryLocked,
  verifyTemplateLockPassword,
} from './template-lock.ts';
import { accountPhoneCandidate, recoverTemplateLock } from './template-lock-owner.ts';
import { TemplateLockPanel } from './template-lock-panel.tsx';

const session: LoginSession = { access_token: 'token', actor_user_id: 7, actor_user_name: '13800138000' };

// The lock is stored under a key of the current account, so an account has to be set before a test
// touches it.
beforeEach(() => {
  beginAccountScope(session);
});

test('the password is trimmed, and its length counts after that', async () => {
  // Seven characters as typed, but five after trimming, which is below the minimum of six.
  await expect(setTemplateLock(' abcde ')).rejects.toThrow('模板库密码至少 6 位');
  expect(readTemplateLock()).toBeUndefined();
  await setTemplateLock('abcdef');
  const { salt, hash, accountScope } = readTemplateLock() ?? {};
  // 16 random bytes make 32 hex digits, and the 32 bytes of a SHA-256 hash make 64.
  expect([salt, hash, accountScope]).toEqual([
    expect.stringMatching(/^[\da-f]{32}$/),
    expect.stringMatching(/^[\da-f]{64}$/),
    'actor-7',
  ]);
  expect(await verifyTemplateLockPassword('  abcdef ')).toBe(true);
  expect(await verifyTemplateLockPassword('abcdeF')).toBe(false);
});

test('a stored lock opens with its password', async () => {
  // Put into storage directly, this pins the key and the way of hashing: a change to either would
  // shut sellers out of locks they already have. The record has no `accountScope` or `updatedAt`,
  // and still counts as a lock.
  const hash = '3654d843a3a097026faac7195663da85d89ff3d2030fbeed36c2919424fda392';
  localStorage.setItem('plrn.template.lock.v1:account:actor-7', JSON.stringify({ salt: '00ff', hash }));
  expect(templateLibraryLocked()).toBe(true);
  expect(await verifyTemplateLockPassword('春装123')).toBe(true);
});

/**
 * `id` is the account that the proof turns out to belong to; `signOut` is the reply to signing it
 * out. An empty reply lacks `success: true` and so counts as a failed sign-out.
 */
const signInAs = (id: number, signOut: unknown = { success: true }) => ({
  login: vi.fn(async () => ({ access_token: 'temporary', actor_user_id: id })),
  logout: vi.fn(async () => signOut),
});
const newPassword = { password: 'new password', confirmation: 'new password' };

// The last row passes no client, because the account check refuses before there is a sign-in. Each
// reason is only a part of the full message.
test.each([
  ['another account signs in', () => recoverTemplateLock(session, 'secret', newPassword, signInAs(8)), '不一致'],
  ['the proof stays signed in', () => recoverTemplateLock(session, 'secret', newPassword, signInAs(7, {})), '退出失败'],
  ['the sign-in password is missing', () => recoverTemplateLock(session, '', newPassword, signInAs(7)), '请填写'],
  [
    'it is another seller',
    () => recoverTemplateLock({ ...session, actor_user_id: 8 }, 'secret', newPassword),
    '所属账号',
  ],
])('the old password stays when %s', async (_what, recover, reason) => {
  await setTemplateLock('old password');
  await expect(recover()).rejects.toThrow(reason);
  expect(await verifyTemplateLockPassword('old password')).toBe(true);
});

test('whoever proves the sign-in password sets a new one, and the proof is signed out', async () => {
  await setTemplateLock('old password');
  // Setting the lock has left the library open; closing it here lets the last expectation show
  // that recovery opens it again.
  setTemplateLibraryUnlocked(false);
  const service = signInAs(7);
  await recoverTemplateLock(session, 'secret', newPassword, service);
  const device_id = expect.stringMatching(/^plrn-template-verify-plrn-/);
  expect(service.login).toHaveBeenCalledWith({ username: '13800138000', password: 'secret', device_id });
  // The token of the proof is signed out, not the seller's own, which is "token".
  expect(service.logout).toHaveBeenCalledWith('temporary');
  expect(await verifyTemplateLockPassword('new password')).toBe(true);
  expect(templateLibraryLocked()).toBe(false);
});

// Six digits are the least for a phone number, so "12345" gives none. The record's `phone` is read
// only when the name is empty: a shop name doesn't fall back to it.
test.each([
  ['13800138000', '13800138000'],
  ['12345', ''],
  ['演示店铺', ''],
  ['', '13900139000'],
])('the account named "%s" signs in as "%s"', (actor_user_name, phone) => {
  expect(accountPhoneCandidate({ ...session, actor_user_name, phone: 13900139000 } as LoginSession)).toBe(phone);
});

test('a seller sets a lock, closes the library and opens it again', async () => {
  render(
    <Layer>
      <TemplateLockPanel session={session} />
    </Layer>,
  );
  await page.getByText('设置密码锁').click();
  await page.getByLabelText('新的模板库密码').fill('abcdef');
  // The two entries are compared as typed, so the blank at the end is refused although hashing
  // would trim it.
  await page.getByLabelText('确认模板库密码').fill('abcdef ');
  await page.getByText('确认设置').click();
  await expect.element(page.getByText('两次模板库密码不一致')).toBeVisible();
  await page.getByLabelText('确认模板库密码').fill('abcdef');
  await page.getByText('确认设置').click();
  await expect.element(page.getByText('模板库密码锁已设置')).toBeVisible();

  await page.getByText('立即锁定').click();
  await page.getByLabelText('模板库密码').fill('abcdeg');
  await page.getByText('解锁模板库').click();
  await expect.element(page.getByText('模板库密码错误')).toBeVisible();
  await page.getByLabelText('模板库密码').fill('abcdef');
  await page.getByText('解锁模板库').click();
  // This button exists only while the library is open.
  await expect.element(page.getByText('立即锁定')).toBeVisible();
});
