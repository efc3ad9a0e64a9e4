import { Response } from 'undici';
import { expect, it } from 'vitest';
import { accountSessionOperations } from '../../bridge/account.ts';
import { operation } from '../../bridge/operation.ts';
import { createBridgeServer } from '../bridge/serve.ts';
import { TestDesktop } from '../desktop.fixture.ts';
import { createMainClient } from '../window/main-client.ts';
import {
  accountGuard,
  invalidatePlatformMainSender,
  registerPlatformAccountSessionHandlers,
} from './account-bridge.ts';
import { createPlatformAccountSession } from './account-session.ts';

const startPage = 'file:///pages/index.html';
const download = operation<[id: string], string>('download');
const { bind, clear } = accountSessionOperations;

/** A window whose page can sign in; `during` happens while the bound work runs. */
async function signedIn(during: (desktop: TestDesktop) => void = () => {}) {
  const desktop = new TestDesktop();
  const window = desktop.openMainWindow({ title: '', icon: '', width: 1, height: 1, minWidth: 1, minHeight: 1 });
  const client = createMainClient(startPage);
  const accounts = createPlatformAccountSession({
    fetchAccountMe: async () => new Response('{"actor_user_id":7}'),
    isTrustedSender: client.isTrustedPlatformMainSender,
  });
  client.registerPlatformMainWindow(window, (page) => invalidatePlatformMainSender(accounts, page));
  const isTrusted = client.isTrustedPlatformMainEvent;
  const bridge = { serve: createBridgeServer(desktop, isTrusted).serve, isTrusted };
  registerPlatformAccountSessionHandlers(bridge, accounts);
  accountGuard(bridge, accounts)(download, async ({ actorId, accessToken, assertCurrent }, id) => {
    assertCurrent();
    during(desktop);
    return `${id} of ${actorId} with ${accessToken}`;
  });
  await window.load(startPage);
  expect(await desktop.call(bind, ['token'])).toEqual({ ok: true });
  return desktop;
}

it('runs work for the account that the page is bound to, until it signs out', async () => {
  const desktop = await signedIn();
  expect(await desktop.call(download, ['pose'])).toBe('pose of 7 with token');
  expect(await desktop.call(clear)).toEqual({ ok: true });
  await expect(desktop.call(download, ['pose'])).rejects.toThrow('SESSION_STALE');
});

it.each<[string, string, (desktop: TestDesktop) => void]>([
  ['the page began to navigate', 'SESSION_STALE', ({ mainPage }) => mainPage.emit('navigate')],
  ['the window was closed', 'UNTRUSTED_SENDER', ({ windows }) => windows[0]?.close()],
  ['another document asked', 'UNTRUSTED_SENDER', ({ mainPage }) => mainPage.replaceDocument()],
])('drops a result when %s meanwhile', async (_what, code, during) => {
  const desktop = await signedIn(during);
  await expect(desktop.call(download, ['pose'])).rejects.toThrow(code);
  await expect(desktop.call(download, ['pose'])).rejects.toThrow();
});

it('answers a failed bind with its code', async () => {
  const desktop = await signedIn();
  expect(await desktop.call(bind, ['a b'])).toEqual({ ok: false, code: 'INVALID_ACCESS_TOKEN' });
  const binding = desktop.call(bind, ['token']);
  desktop.mainPage.replaceDocument();
  expect(await binding).toEqual({ ok: false, code: 'UNTRUSTED_SENDER' });
  await expect(desktop.call(download, ['pose'])).rejects.toThrow('SESSION_STALE');
});
