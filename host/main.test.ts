/*
 * Starts the whole host on a test desktop, which records what the program asks of the platform,
 * and plays the part of the system and of the page: launches, activations, closed windows and
 * calls over the bridge. The assertions read those records, often as complete lists, so an extra
 * or reordered step fails too. Start-up takes its input from the process arguments and
 * environment, which is why both are set before a start and restored after each test.
 */
import path from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { accountSessionOperations } from '../bridge/account.ts';
import { collectorOperations } from '../bridge/collector.ts';
import { windowOperations } from '../bridge/desktop.ts';
import { operations } from '../bridge/desktop-bridge.ts';
import type { Operation } from '../bridge/operation.ts';
import { TestDesktop, TestPage } from './desktop.fixture.ts';
import { startHost } from './main.ts';

const launchArguments = process.argv;
afterEach(() => {
  process.argv = launchArguments;
  vi.unstubAllEnvs();
});

/**
 * The two leading entries stand where Node puts the program and its script. The start reads the
 * list again after the window has opened, so it has to stay in place until startHost resolves.
 */
async function start(desktop = new TestDesktop(), ...argv: string[]) {
  process.argv = ['node', 'pelorin', ...argv];
  await startHost(desktop);
  return desktop;
}

describe('the start', () => {
  it('opens the window at the sign-in size, named after its edition, and loads the start page', async () => {
    const desktop = await start();
    expect(desktop.asked).toEqual(['links plrn', 'window Pelorin开发版 1.2.3']);
    expect(desktop.mainPage.url).toMatch(/^file:.*\/dist\/pages\/index\.html$/);
  });

  it('ends at once, without a window, when the program already runs', async () => {
    const desktop = new TestDesktop();
    // The lock is refused here, so the start must end before any link scheme is registered or a
    // window created.
    desktop.isFirstLaunch = false;
    await start(desktop);
    expect(desktop.asked).toEqual(['quit']);
  });

  it('fails with a page that cannot be loaded, but not with a window that was closed meanwhile', async () => {
    const desktop = new TestDesktop();
    desktop.prepareWindow = (window) => {
      window.load = () => Promise.reject(new Error('no page'));
    };
    await expect(start(desktop)).rejects.toThrow('no page');
    // The same failure to load counts differently now, because the window is closed before the
    // error is thrown: the start resolves.
    desktop.prepareWindow = (window) => {
      window.load = async () => {
        window.close();
        throw new Error('closed');
      };
    };
    await expect(start(desktop)).resolves.toBe(desktop);
  });

  it('hands a link among its arguments to the page', async () => {
    // Only the first link among the arguments is taken, so the page for the second one is never
    // sent.
    const desktop = await start(undefined, '--flag', 'plrn://navigate?page=history', 'plrn://navigate?page=second');
    expect(desktop.mainPage.sent).toEqual([['navigate-page', { page: 'history' }]]);
  });

  it('takes the link of a later launch and comes forward', async () => {
    const desktop = await start();
    const window = desktop.windows[0];
    desktop.launch('pelorin.exe', 'plrn://account/register-success?phone=138');
    expect(window?.page.sent).toEqual([['register-success', { phone: '138' }]]);
    desktop.launch('pelorin.exe');
    // One reveal comes from each launch, with or without a link. The link for a registration does
    // not reveal the window by itself, unlike one that navigates.
    expect(window?.done.filter((step) => step === 'reveal')).toHaveLength(2);
  });

  it('keeps the latest link of each kind until its window has loaded', async () => {
    const desktop = new TestDesktop();
    // The launch listener is in place before the platform is ready, but no window exists yet, so
    // the links have to wait. Each kind keeps one payload: phone 2 replaces phone 1, while the
    // password link is kept beside it.
    desktop.ready = async () => {
      desktop.launch('plrn://account/password-success?scene=reset_password');
      desktop.launch('plrn://account/register-success?phone=1');
      desktop.launch('plrn://account/register-success?phone=2');
    };
    await start(desktop);
    // The order is the fixed one in which the kinds are sent, not that of arrival: the password
    // link came first.
    const links = [
      ['register-success', { phone: '2' }],
      ['password-success', { scene: 'reset_password', phone: '' }],
    ];
    expect(desktop.mainPage.sent).toEqual(links);
    // What was sent is no longer pending, so loading the page again must not repeat it.
    desktop.mainPage.emit('loaded');
    expect(desktop.mainPage.sent).toEqual(links);
  });

  it('opens a closed window again when it is launched or activated', async () => {
    const desktop = await start();
    desktop.windows[0]?.close();
    // Two listeners share this launch: one keeps the link, as there is no window, and the other
    // opens a window, which gets the link once loaded. The activation right after it finds that
    // window and must not open another, hence two in all.
    desktop.launch('plrn://navigate?page=history');
    desktop.activate();
    expect(desktop.windows).toHaveLength(2);
    expect(desktop.mainPage.sent).toEqual([['navigate-page', { page: 'history' }]]);
    desktop.windows[1]?.close();
    desktop.activate();
    expect(desktop.windows).toHaveLength(3);
  });
});

describe('the edition', () => {
  const serverAddress = 'http://localhost:5173';
  const release = { packaged: true };

  // The columns are label, data folder, whether links are taken, changes to the desktop, and
  // environment. A profile extends the folder name, but Shop_2 is not accepted and leaves the
  // plain one. A packaged program counts as a development edition only with a server address;
  // without one it ignores the profile.
  it.each([
    ['开发版', 'Pelorin-dev', true, {}, {}],
    ['开发版', 'Pelorin-dev-shop-2', true, {}, { PLRN_DEV_PROFILE: 'shop-2' }],
    ['开发版', 'Pelorin-dev', true, {}, { PLRN_DEV_PROFILE: 'Shop_2' }],
    ['画布验收版', 'Pelorin-dev-canvas-20260926', false, {}, { PLRN_DEV_PROFILE: 'canvas-20260926' }],
    ['开发版', 'Pelorin-dev', true, release, { PLRN_DEV_SERVER_URL: serverAddress }],
    ['正式版', 'userData', true, release, { PLRN_DEV_PROFILE: 'canvas-20260926' }],
  ])('%s keeps its data in %s (takes links: %s) with %j and %j', async (label, folder, takesLinks, build, settings) => {
    for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
    const desktop = await start(Object.assign(new TestDesktop(), build));
    expect(desktop.asked).toEqual([...(takesLinks ? ['links plrn'] : []), `window Pelorin${label} 1.2.3`]);
    expect(path.basename(desktop.folder('userData'))).toBe(folder);
  });

  it('loads the pages of a development server, which may then use the bridge', async () => {
    vi.stubEnv('PLRN_DEV_SERVER_URL', serverAddress);
    const desktop = await start();
    expect(desktop.windows[0]?.done).toEqual([`load ${serverAddress}`]);
    // An untrusted page would be rejected here, so even an empty answer shows that the server's
    // page is accepted.
    await expect(desktop.call(operations.fileUrls, [[]])).resolves.toEqual([]);
  });
});

describe('the window', () => {
  it('takes the size of the two modes and ignores any other', async () => {
    const desktop = await start();
    // Every plain object inherits toString, so a careless lookup of the mode would find something
    // under that name. The first recorded step is the loading of the page and is left out below.
    for (const mode of ['workspace', 'auth', 'toString', undefined]) {
      await desktop.call(windowOperations.setWindowMode, [mode]);
    }
    expect(desktop.windows[0]?.done.slice(1)).toEqual([
      'resize 1440x900, at least 1100x720',
      'resize 600x740, at least 580x700',
    ]);
  });

  it('answers the page before an update ends the program', async () => {
    const desktop = await start();
    await desktop.call(windowOperations.quitAppForUpdate);
    expect(desktop.asked).not.toContain('quit');
    // Quitting is put off until the call has been answered; one turn of the event loop lets it
    // happen.
    await new Promise((resolve) => setImmediate(resolve));
    expect(desktop.asked).toContain('quit');
  });
});

describe('the collector', () => {
  it.each(['gone', 'closed'])('works for nobody once the window is %s, but through every navigation', async (end) => {
    // Both outcomes are failures, and the text tells them apart: with a session the request gets
    // as far as the network and fails at this address, without one it stops at not_logged_in.
    vi.stubEnv('PLRN_API_BASE_URL', 'http://127.0.0.1:9');
    const desktop = await start();
    const pull = async () => {
      const request = { method: 'POST', path: '/client/hot-products/cloud-to-local-sync' };
      return JSON.stringify(await desktop.call(collectorOperations.hotCollectorLocalRequest, [request]));
    };
    await desktop.call(collectorOperations.setHotCollectorBridgeSession, [{ accessToken: 'token' }]);
    desktop.mainPage.emit('navigate');
    expect(await pull()).toContain('网络连接失败');
    if (end === 'gone') desktop.mainPage.emit('gone');
    else desktop.windows[0]?.close();
    // Once its window is closed, the program needs a new one before a page can call again.
    desktop.activate();
    expect(await pull()).toContain('not_logged_in');
  });
});

// The host starts while the tests are being collected, and all of them share its one page.
describe('the bridge', async () => {
  const desktop = await start();
  const page = desktop.mainPage;
  const all: [string, Operation][] = Object.entries({ ...accountSessionOperations, ...operations });
  const untrusted = { ok: false, code: 'UNTRUSTED_SENDER' };
  // These operations answer a stranger with a value of their own shape; any operation not listed
  // here must reject the call instead.
  const refusals = new Map<string, unknown>([
    ['bind', untrusted],
    ['clear', untrusted],
    ...Object.keys(collectorOperations).map((name) => [name, untrusted] as const),
    ['agentStreamStart', { ok: false, status: 0, contentType: '', error: 'untrusted_sender' }],
    ['agentStreamCancel', { ok: false }],
    [
      'importLocalAssets',
      { ok: false, canceled: false, items: [], errors: ['媒体导入来源不受信任'], root: expect.any(String) },
    ],
    [
      'readPublicMediaFile',
      { ok: false, name: '', mimeType: '', bytes: new Uint8Array(), error: '媒体读取来源不受信任' },
    ],
  ]);
  // Same id and same address, yet another object: neither of the two may be enough to pass for the
  // main page.
  const samePlaceOtherPage = new TestPage(page.id);
  samePlaceOtherPage.url = page.url;

  it('has a channel of its own for each operation', () => {
    expect(new Set(all.map(([, { channel }]) => channel)).size).toBe(all.length);
  });

  it.each(all)('refuses %s to everyone but the start page', async (name, operation) => {
    // The default caller is built anew at each call, so the last check below sees the changed
    // address.
    const expectRefusal = async (caller = page.request()) => {
      const answer = desktop.call(operation, [{}], caller);
      if (refusals.has(name)) expect(await answer).toEqual(refusals.get(name));
      else await expect(answer).rejects.toThrow('UNTRUSTED_SENDER');
    };
    await expectRefusal({ page, frame: 'a sub-frame' });
    await expectRefusal(samePlaceOtherPage.request());
    const startPage = page.url;
    page.url = 'https://pelorin.example/';
    await expectRefusal();
    page.url = startPage;
  });

  it('still serves the start page after a change of its fragment', async () => {
    page.url += '#part';
    // The blank string and the number are dropped, which leaves one path; it gets an address
    // whether or not the file exists.
    await expect(desktop.call(operations.fileUrls, [[' ', 5, '/图.png']])).resolves.toHaveLength(1);
  });
});
