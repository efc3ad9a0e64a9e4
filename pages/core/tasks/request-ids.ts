import { accountScopeOf, rememberTaskScope } from '../base/account-scope.ts';
import type { LoginSession } from '../base/login-session.ts';

/** Names a piece of work before it leaves, and ties it to the account that pays for it. */
export function makeClientRequestId(prefix: string, session?: Pick<LoginSession, 'actor_user_id'> | null): string {
  const [random = 0] = crypto.getRandomValues(new Uint32Array(1));
  const id = `${prefix}-${Date.now()}-${random.toString(16).padStart(8, '0')}`;
  rememberTaskScope(id, session ? accountScopeOf(session) : undefined);
  return id;
}

/** What the requests of a batch, and the records of the pictures of one request, have in common. */
export function batchStorageGroupId(id: string): string {
  return id.replace(/-\d+$/, '');
}
