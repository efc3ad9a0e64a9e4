import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { loginOperations, type RememberedLogin } from '../../bridge/account.ts';
import { fieldsOf } from '../bridge/read-arguments.ts';
import { onceReleased } from '../files/replace-file.ts';
import type { Host } from '../host.ts';
import type { Platform } from '../platform/platform.ts';

type Desktop = Pick<Platform, 'folder' | 'secrets'>;

const rememberedLoginPath = (desktop: Desktop) => path.join(desktop.folder('userData'), 'remembered_login_v1.json');

export function registerRememberedLogin({ platform, serve }: Host): void {
  serve(loginOperations.readRememberedLogin, () => readRememberedLogin(platform));
  serve(loginOperations.saveRememberedLogin, (_caller, login) => writeRememberedLogin(platform, login));
  serve(loginOperations.clearRememberedLogin, () => clearRememberedLogin(platform));
}

export async function readRememberedLogin(desktop: Desktop): Promise<RememberedLogin> {
  try {
    const stored = fieldsOf(JSON.parse(await onceReleased(() => readFile(rememberedLoginPath(desktop), 'utf8'))));
    const username = typeof stored.username === 'string' ? stored.username : '';
    const encrypted = typeof stored.password === 'string' ? stored.password : '';
    if (!username || !encrypted || !desktop.secrets.available()) return { username, password: '' };
    return { username, password: desktop.secrets.decrypt(Buffer.from(encrypted, 'base64')) };
  } catch {
    return { username: '', password: '' };
  }
}

/** Keeps the pair only when the system can encrypt the password; otherwise it forgets the earlier one. */
export async function writeRememberedLogin(desktop: Desktop, login: unknown): Promise<{ ok: true }> {
  const given = fieldsOf(login);
  const username = String(given.username ?? '').trim();
  const password = String(given.password ?? '');
  if (!username || !password || !desktop.secrets.available()) return clearRememberedLogin(desktop);
  const encrypted = Buffer.from(desktop.secrets.encrypt(password)).toString('base64');
  const file = rememberedLoginPath(desktop);
  await mkdir(path.dirname(file), { recursive: true });
  await writeFile(file, JSON.stringify({ username, password: encrypted }));
  return { ok: true };
}

export async function clearRememberedLogin(desktop: Desktop): Promise<{ ok: true }> {
  await rm(rememberedLoginPath(desktop), { force: true }).catch(() => {});
  return { ok: true };
}
