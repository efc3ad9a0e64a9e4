import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { TestDesktop, testSecrets } from '../desktop.fixture.ts';
import { clearRememberedLogin, readRememberedLogin, writeRememberedLogin } from './remembered-login.ts';

const setUp = () => {
  const desktop = new TestDesktop();
  return { desktop, file: path.join(desktop.folder('userData'), 'remembered_login_v1.json') };
};
const nobody = { username: '', password: '' };
const seller = { username: ' seller ', password: ' s3cret ' };

it('remembers the pair with the password encrypted, until it is told to forget', async () => {
  const { desktop, file } = setUp();
  await writeRememberedLogin(desktop, seller);
  expect(readFileSync(file, 'utf8')).not.toContain('s3cret');
  expect(await readRememberedLogin(desktop)).toEqual({ username: 'seller', password: ' s3cret ' });
  await clearRememberedLogin(desktop);
  expect(existsSync(file)).toBe(false);
  expect(await readRememberedLogin(desktop)).toEqual(nobody);
});

it.each([
  ['an empty password', true, { ...seller, password: '' }],
  ['no argument', true, undefined],
  ['no secret store', false, seller],
])('forgets the earlier pair on saving with %s', async (_what, secretStore, login) => {
  const { desktop, file } = setUp();
  await writeRememberedLogin(desktop, seller);
  desktop.secrets = testSecrets(secretStore);
  expect(await writeRememberedLogin(desktop, login)).toEqual({ ok: true });
  expect(existsSync(file)).toBe(false);
});

it.each([
  ['no password', '{"username":"seller"}', { username: 'seller', password: '' }],
  ['a password that is no text', '{"username":"seller","password":5}', { username: 'seller', password: '' }],
  ['no JSON', 'seller', nobody],
  ['no record', 'null', nobody],
])('reads a file with %s', async (_what, text, login) => {
  const { desktop, file } = setUp();
  writeFileSync(file, text);
  expect(await readRememberedLogin(desktop)).toEqual(login);
});

it('reads as nobody what another user of the machine has encrypted', async () => {
  const { desktop } = setUp();
  await writeRememberedLogin(desktop, seller);
  const decrypt = () => {
    throw new Error('not your key');
  };
  desktop.secrets = { ...testSecrets(true), decrypt };
  expect(await readRememberedLogin(desktop)).toEqual(nobody);
});
