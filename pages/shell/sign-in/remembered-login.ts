import { desktopBridge } from '../../core/base/desktop.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { installationKeys } from '../../core/base/storage-keys.ts';

/** This page keeps the user name only. The password is the host's, who encrypts it. */
const key = installationKeys.rememberedLogin;

const keepUsername = (username: string) => writeStoredJson(localStorage, key, { username });

/** The user name of the last sign-in. Whatever else was stored with it goes; an unreadable entry is left alone. */
export function loadRememberedLogin(): { username: string; password: '' } {
  const stored = localStorage.getItem(key);
  try {
    const { username } = recordOrEmpty(JSON.parse(stored ?? '{}'));
    const kept = typeof username === 'string' ? username : '';
    if (stored !== JSON.stringify({ username: kept })) keepUsername(kept);
    return { username: kept, password: '' };
  } catch {
    return { username: '', password: '' };
  }
}

export function saveRememberedLogin(username: string, password: string): void {
  keepUsername(username);
  if (!password) return;
  desktopBridge()
    ?.saveRememberedLogin?.({ username, password })
    .catch(() => {});
}

export function clearRememberedLogin(): void {
  localStorage.removeItem(key);
  desktopBridge()
    ?.clearRememberedLogin?.()
    .catch(() => {});
}
