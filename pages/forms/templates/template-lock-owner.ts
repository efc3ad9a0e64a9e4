import type { ApiClient } from '../../core/api/client/create-client.ts';
import { publicApi } from '../../core/api/client/public-api.ts';
import { accountScopeOf, currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { getDeviceId } from '../../core/base/device-id.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';
import {
  type NewTemplatePassword,
  readTemplateLock,
  refuseDifferentPasswords,
  setTemplateLock,
} from './template-lock.ts';

type SignInClient = Pick<ApiClient, 'login' | 'logout'>;

/**
 * Signs in once more to prove the account's password, and out again. The device id of its own keeps the service from
 * ending the seller's sign-in.
 */
async function verifyLoginForTemplateLock(
  client: SignInClient,
  username: string,
  password: string,
  deviceId: string,
): Promise<Pick<LoginSession, 'actor_user_id'>> {
  if (!deviceId.trim()) throw new Refusal('设备标识不可为空');
  const signIn = await client.login({ username, password, device_id: `plrn-template-verify-${deviceId}` });
  const signOut = await client.logout(recordText(signIn, ['access_token']));
  if (recordOrEmpty(signOut).success !== true) throw new Refusal('临时验证会话退出失败，请稍后重试');
  return { actor_user_id: (signIn as LoginSession).actor_user_id };
}

/** A phone number to sign in with, where the account's name is one. */
export function accountPhoneCandidate(session: LoginSession | null): string {
  const name = (session?.actor_user_name || recordText(session, ['phone', 'username'])).trim();
  return /^\d{6,}$/.test(name) ? name : '';
}

/** What the account signs in as, as far as its record tells. */
export const lockOwnerName = (session: LoginSession | null): string =>
  accountPhoneCandidate(session) || session?.actor_user_name || '';

/** Whoever knows the sign-in password of the account may set a new one for its library. */
export async function recoverTemplateLock(
  session: LoginSession | null,
  loginPassword: string,
  newPassword: NewTemplatePassword,
  client: SignInClient = publicApi,
): Promise<void> {
  const account = currentAccountScope();
  const owner = readTemplateLock()?.accountScope || account.accountScope;
  if (!owner || owner !== account.accountScope || accountScopeOf(session) !== owner) {
    throw new Refusal('请使用模板锁所属账号登录后重试');
  }
  const username = lockOwnerName(session);
  if (!username || !loginPassword) throw new Refusal('请填写登录账号和登录密码');
  refuseDifferentPasswords(newPassword);
  const proven = await verifyLoginForTemplateLock(client, username, loginPassword, getDeviceId());
  if (!isAccountScopeCurrent(account)) return;
  if (accountScopeOf(proven) !== owner) throw new Refusal('验证账号与当前模板锁所属账号不一致');
  await setTemplateLock(newPassword.password);
}
