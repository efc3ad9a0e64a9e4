/**
 * Which account the program works for. Work that waits takes the snapshot when it begins and asks after every wait
 * whether it is still the current one: a sign-in or sign-out in between makes its late result worthless.
 */
export interface AccountScopeSnapshot {
  /** "actor-" and the account id; '' while nobody is signed in. */
  readonly accountScope: string;
  /** Rises with every sign-in and sign-out. */
  readonly generation: number;
}

interface AccountRecord {
  access_token?: unknown;
  actor_user_id?: unknown;
}

let current: AccountScopeSnapshot = Object.freeze({ accountScope: '', generation: 0 });

/** Entries of earlier accounts stay: they keep foreign tasks from being taken for the current account's. */
const scopeOfId = new Map<string, string>();

export function accountScopeOf(session: AccountRecord | null | undefined): string {
  const id = session?.actor_user_id;
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0 ? `actor-${id}` : '';
}

export function beginAccountScope(session?: AccountRecord | null): AccountScopeSnapshot {
  current = Object.freeze({ accountScope: accountScopeOf(session), generation: current.generation + 1 });
  return current;
}

export function currentAccountScope(): AccountScopeSnapshot {
  return current;
}

/** Decided by identity: signing in again to the same account ends everything that began before. */
export function isAccountScopeCurrent(snapshot: AccountScopeSnapshot): boolean {
  return snapshot.accountScope !== '' && snapshot === current;
}

export function accountScopedKey(key: string, snapshot: AccountScopeSnapshot = current): string {
  return `${key}:account:${snapshot.accountScope || 'unclaimed-session'}`;
}

export function rememberTaskScope(id: string, scope: string = current.accountScope): void {
  if (scope) scopeOfId.set(id, scope);
}

/** Members of a set append "-2" or "-2-1" to the id of the whole and belong to its account. */
export function registeredTaskScope(id: string): string {
  for (let rest = id; rest; ) {
    const scope = scopeOfId.get(rest);
    if (scope) return scope;
    const shorter = rest.replace(/-\d+$/, '');
    if (shorter === rest) return '';
    rest = shorter;
  }
  return '';
}

export function taskAccountScope(task: { id: string; storageAccountScope?: string }): string {
  return task.storageAccountScope || registeredTaskScope(task.id) || current.accountScope;
}

/** Lays refreshed balances and permissions over the sign-in record, but only over that of the same account. */
export function mergeSessionForScope<Session extends AccountRecord | null>(
  session: Session,
  update: AccountRecord,
  snapshot: AccountScopeSnapshot,
): Session {
  if (!session || !isAccountScopeCurrent(snapshot)) return session;
  const named = update.actor_user_id === undefined ? session : update;
  if (accountScopeOf(session) !== snapshot.accountScope || accountScopeOf(named) !== snapshot.accountScope) {
    return session;
  }
  return { ...session, ...update, access_token: session.access_token, actor_user_id: session.actor_user_id };
}
