/*
 * Keeps one password lock for each account and tells the screens whether the library is locked.
 * The lock, a salt and a hash, lies in localStorage; the mark that it was opened lies in
 * sessionStorage. The library is locked when the first exists without the second. Keys are worked
 * out for the current account at each use, so functions that wait check that the account is still
 * the same before they write.
 */
import { useSyncExternalStore } from 'react';
import { accountScopedKey, currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { readStoredJson } from '../../core/base/page-storage.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { accountKeys, accountRunKeys } from '../../core/base/storage-keys.ts';

/**
 * The seller's own password before the template library. It guards the screens of this computer, not the data: templates
 * are stored and synced as before.
 */
interface TemplateLock {
  accountScope: string;
  salt: string;
  /** SHA-256 of salt, ":" and the password. */
  hash: string;
  updatedAt: string;
}

/**
 * The browser's own storage event doesn't reach the window that made the change, so this one tells
 * it.
 */
const templateLockChangeEvent = 'plrn-template-lock-change';

const lockKey = () => accountScopedKey(accountKeys.templateLock);
const unlockedKey = () => accountScopedKey(accountRunKeys.templateUnlocked);

export function readTemplateLock(): TemplateLock | undefined {
  const stored = readStoredJson(localStorage, lockKey());
  const text = (name: keyof TemplateLock) => recordText(stored, [name]);
  const lock = {
    accountScope: text('accountScope'),
    salt: text('salt'),
    hash: text('hash'),
    updatedAt: text('updatedAt'),
  };
  // Without a salt or a hash there is nothing to check a password against, and the record counts
  // as no lock.
  return lock.salt && lock.hash ? lock : undefined;
}

const templateLibraryUnlocked = (): boolean => sessionStorage.getItem(unlockedKey()) === 'true';

export const templateLibraryLocked = (): boolean => readTemplateLock() !== undefined && !templateLibraryUnlocked();

/** For the current account, until the program ends or the account changes. */
export function setTemplateLibraryUnlocked(isUnlocked: boolean): void {
  if (isUnlocked) sessionStorage.setItem(unlockedKey(), 'true');
  else sessionStorage.removeItem(unlockedKey());
  window.dispatchEvent(new Event(templateLockChangeEvent));
}

/**
 * The snapshot must be a plain boolean: `readTemplateLock` builds a new object at each call, which
 * React would take for an endless change.
 */
export const useTemplateLibraryLocked = (): boolean => useSyncExternalStore(followTemplateLock, templateLibraryLocked);

/**
 * Kept outside the hook so that its identity is stable; a function made at each render would
 * subscribe anew each time.
 */
function followTemplateLock(listener: () => void): () => void {
  window.addEventListener(templateLockChangeEvent, listener);
  return () => window.removeEventListener(templateLockChangeEvent, listener);
}

/** As typed, twice. */
export interface NewTemplatePassword {
  password: string;
  confirmation: string;
}

export function refuseDifferentPasswords({ password, confirmation }: NewTemplatePassword): void {
  if (password !== confirmation) throw new Refusal('两次模板库密码不一致');
}

/** Leaves the library open. */
export async function setTemplateLock(password: string): Promise<void> {
  const account = currentAccountScope();
  if (!account.accountScope) throw new Refusal('请先登录当前账号');
  if (password.trim().length < 6) throw new Refusal('模板库密码至少 6 位');
  const salt = bytesToHex(crypto.getRandomValues(new Uint8Array(16)));
  const hash = await hashOf(salt, password);
  // `lockKey` would now name the other account, and the lock would land there.
  if (!isAccountScopeCurrent(account)) return;
  const lock: TemplateLock = { accountScope: account.accountScope, salt, hash, updatedAt: new Date().toISOString() };
  localStorage.setItem(lockKey(), JSON.stringify(lock));
  // Comes after the lock is stored, because it also wakes the listeners, which read both stores.
  setTemplateLibraryUnlocked(true);
}

export async function verifyTemplateLockPassword(password: string): Promise<boolean> {
  const lock = readTemplateLock();
  // Without a lock, whatever is typed counts as right.
  return !lock || (await hashOf(lock.salt, password)) === lock.hash;
}

/** Opens the library; does nothing when the account changes meanwhile. */
export async function unlockTemplateLibrary(password: string): Promise<void> {
  const account = currentAccountScope();
  const isRight = await verifyTemplateLockPassword(password);
  // Stands before the verdict, so a wrong password isn't reported to another account.
  if (!isAccountScopeCurrent(account)) return;
  if (!isRight) throw new Refusal('模板库密码错误');
  setTemplateLibraryUnlocked(true);
}

async function hashOf(salt: string, password: string): Promise<string> {
  // Setting and checking both pass through here, so blanks around the password never matter.
  // Another separator or order would make stored hashes useless.
  const text = new TextEncoder().encode(`${salt}:${password.trim()}`);
  return bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', text)));
}

/**
 * The padding keeps two digits for each byte: 10 becomes "0a", not "a".
 */
const bytesToHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
