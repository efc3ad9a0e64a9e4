/*
 * Checks how snapshots, storage keys, task ownership and session merging follow the current
 * account. The module keeps its current snapshot and its task registry between tests, so each test
 * that needs an account signs in first, and generations are compared with an earlier one instead
 * of a fixed number.
 */
import { expect, test } from 'vitest';
import {
  accountScopedKey,
  accountScopeOf,
  beginAccountScope,
  currentAccountScope,
  isAccountScopeCurrent,
  mergeSessionForScope,
  registeredTaskScope,
  rememberTaskScope,
  taskAccountScope,
} from './account-scope.ts';

const signIn = (id: number) => beginAccountScope({ access_token: `token-${id}`, actor_user_id: id });

// Only a positive safe integer counts: 2 ** 53 is one past the largest, and the text '42' isn't
// converted.
test.each([[0], [-3], [1.5], [2 ** 53], ['42'], [undefined]])('the account id %j is none', (id) => {
  expect(accountScopeOf({ actor_user_id: id })).toBe('');
});

test('a sign-in to the same account ends the work of the earlier one', () => {
  const first = signIn(7);
  expect(isAccountScopeCurrent(first)).toBe(true);
  // A copy with equal fields fails, because the comparison is by identity.
  expect(isAccountScopeCurrent({ ...first })).toBe(false);

  const signedOut = beginAccountScope();
  // This snapshot is the current one, yet its empty scope keeps it from counting.
  expect(isAccountScopeCurrent(signedOut)).toBe(false);

  const second = signIn(7);
  // Two more, since the sign-out in between raised the generation as well.
  expect(second).toEqual({ accountScope: first.accountScope, generation: first.generation + 2 });
  expect(isAccountScopeCurrent(first)).toBe(false);
  expect(currentAccountScope()).toBe(second);
});

test('account data has a key per account', () => {
  const first = signIn(42);
  beginAccountScope();
  expect(accountScopedKey('plrn.tasks')).toBe('plrn.tasks:account:unclaimed-session');
  expect(accountScopedKey('plrn.tasks', first)).toBe('plrn.tasks:account:actor-42');
});

test('members of a set belong to the account of the whole', () => {
  signIn(7);
  rememberTaskScope('set-1700-ab12cd34');
  signIn(8);
  expect(registeredTaskScope('set-1700-ab12cd34-2')).toBe('actor-7');
  // Found in two steps: "-11" is cut off, then "-2", which leaves the remembered id.
  expect(registeredTaskScope('set-1700-ab12cd34-2-11')).toBe('actor-7');
  // The trailing "x" leaves no number to cut off, so the search ends at once.
  expect(registeredTaskScope('set-1700-ab12cd34x')).toBe('');
  expect(registeredTaskScope('other-2-1')).toBe('');
  expect(taskAccountScope({ id: 'set-1700-ab12cd34-2' })).toBe('actor-7');
  expect(taskAccountScope({ id: 'set-1700-ab12cd34-2', storageAccountScope: 'actor-9' })).toBe('actor-9');
  // An empty stored scope and an unregistered id fall through to the current account.
  expect(taskAccountScope({ id: 'never seen', storageAccountScope: '' })).toBe('actor-8');
});

test('refreshed balances reach only the sign-in that asked for them', () => {
  const session = { access_token: 'mine', actor_user_id: 7, balance: 1 };
  const update = { access_token: 'forged', balance: 5 };
  const scope = signIn(7);
  expect(mergeSessionForScope(session, update, scope)).toEqual({ access_token: 'mine', actor_user_id: 7, balance: 5 });
  expect(mergeSessionForScope(session, { ...update, actor_user_id: 8 }, scope)).toBe(session);
  // Here the record itself belongs to account 8 while the snapshot is for 7, so the old balance
  // stays.
  expect(mergeSessionForScope({ ...session, actor_user_id: 8 }, update, scope)).toMatchObject({ balance: 1 });
  expect(mergeSessionForScope(null, update, scope)).toBeNull();
  signIn(7);
  expect(mergeSessionForScope(session, update, scope)).toBe(session);
});
