import path from 'node:path';
import tls from 'node:tls';
import { pathToFileURL } from 'node:url';
import { expect, it, vi } from 'vitest';
import description from '../../package.json' with { type: 'json' };

const root = path.join(import.meta.dirname, '../..');
const startPage = pathToFileURL(path.join(root, 'dist/pages/index.html')).href;

/** Starts the built program anew, packaged or as developers start it. */
async function start({ isPackaged = true } = {}) {
  vi.resetModules();
  const electron = await import('./electron-stand-in.ts');
  // The factory returns the instance imported above, so the test and the program share one `app`.
  // `doMock` is not hoisted, and therefore works only for imports that come after it.
  vi.doMock('electron', () => electron);
  // Set before the import below, since the program may read it while it is evaluated.
  electron.app.isPackaged = isPackaged;
  await import(path.join(root, description.main));
  const window = await electron.getReady();
  return { ...electron, window, page: window.webContents };
}

it.each([false, true])(
  'opens its start page, and answers it through the preload script (packaged: %s)',
  async (isPackaged) => {
    const { app, page } = await start({ isPackaged });
    expect(page.getURL()).toBe(startPage);
    expect(await page.pelorin?.getDefaultOutputRoot()).toBe(path.join(app.getPath('pictures'), 'Pelorin'));
  },
);

it('shows a picture in a window of its own, and nothing else there', async () => {
  const { page } = await start();
  const picture = 'plrn-local://preview/cGljdHVyZQ';
  const opened = page.open(picture, 'noopener');
  expect(opened?.getURL()).toBe(picture);
  for (const one of [page, opened]) one?.navigate('https://outside.invalid/');
  expect([page.getURL(), opened?.getURL()]).toEqual([startPage, picture]);
});

it('has keys for zoom, full screen and the collector, and none that reload or close the page', async () => {
  const { Menu } = await start();
  const items = Menu.getApplicationMenu()?.items.flatMap(({ submenu = [] }) => submenu);
  const expected = ['resetZoom', 'zoomIn', 'CmdOrCtrl+=', 'zoomOut', 'togglefullscreen', 'CmdOrCtrl+Shift+P'];
  // An item is named by its shortcut if it has one, then by its role, then by its label. That is
  // why the list mixes roles with key combinations.
  expect(items?.map(({ accelerator, role, label }) => accelerator ?? role ?? label)).toEqual(expected);
});

it('shows a page that has crashed again once it is started again, with the link that it was started by', async () => {
  const { app, page } = await start();
  page.crash();
  expect(page.isCrashed()).toBe(true);
  const received: unknown[] = [];
  // The restart runs the preload script again and gives the page a new bridge, so the listener is
  // added only once the new document has loaded.
  page.on('did-finish-load', () => page.pelorin?.onNavigatePage((link) => received.push(link)));
  app.emit('second-instance', {}, ['pelorin.exe', 'plrn://navigate?page=history']);
  expect(page.isCrashed()).toBe(false);
  expect(received).toEqual([{ page: 'history' }]);
});

it('fills the screen after a double click on the top bar of the workspace', async () => {
  const { window, page, display } = await start();
  const [doubleClick, topBar, edge] = [0xa3, 2, 12];
  const isMaximized = (part: number) => {
    window.tell(doubleClick, part);
    return window.getBounds().width === display.workArea.width;
  };
  expect(isMaximized(topBar)).toBe(false);
  await page.pelorin?.setWindowMode('workspace');
  // `map` runs in order on one window: the edge does nothing, then the bar maximizes, restores and
  // maximizes again. The window is thus still maximized when the mode changes to `auth`, which
  // must shrink it all the same.
  expect([edge, topBar, topBar, topBar].map(isMaximized)).toEqual([false, true, false, true]);
  await page.pelorin?.setWindowMode('auth');
  expect(window.getBounds()).toMatchObject({ width: 600, height: 740 });
  expect(isMaximized(topBar)).toBe(false);
});

it('goes back to where it was from full screen, a film and the whole desktop, in any order', async () => {
  const { window, page, display } = await start();
  await page.pelorin?.setWindowMode('workspace');
  const own = { x: 100, y: 50, width: 1200, height: 800 };
  window.setBounds(own);
  const press = (key: string) => {
    const event = new Event('before-input-event', { cancelable: true });
    page.emit(event.type, event, { type: 'keyDown', key });
    // Only F11 may be kept from the page; F1 at the end of the steps has to reach it and change
    // nothing.
    expect(event.defaultPrevented).toBe(key === 'F11');
  };
  // Each step starts from the state that the one before has left. A film that ends during F11
  // leaves the window in full screen; the next F11 leads back to the maximized state, and only the
  // toggle after it to `own`.
  const steps: [step: () => unknown, place: object][] = [
    [() => press('F11'), display.bounds],
    [() => press('F11'), own],
    [() => page.pelorin?.toggleMaximizeWindow(), display.workArea],
    [() => page.emit('enter-html-full-screen'), display.bounds],
    [() => page.emit('leave-html-full-screen'), display.workArea],
    [() => press('F11'), display.bounds],
    [() => page.emit('enter-html-full-screen'), display.bounds],
    [() => page.emit('leave-html-full-screen'), display.bounds],
    [() => press('F11'), display.workArea],
    [() => page.pelorin?.toggleMaximizeWindow(), own],
    [() => press('F1'), own],
  ];
  for (const [step, place] of steps) {
    await step();
    expect(window.getBounds()).toEqual(place);
  }
});

it('gets its own size back under the pointer when it is dragged away from the top of the screen', async () => {
  const { window, page, display } = await start();
  await page.pelorin?.setWindowMode('workspace');
  await page.pelorin?.toggleMaximizeWindow();
  const drop = (y: number) => {
    window.setBounds({ y });
    window.emit('moved');
    return window.getBounds();
  };
  expect(drop(3)).toEqual(display.workArea);
  // The pointer is at x 960, the middle of a screen 1920 wide. The restored window has its own
  // middle there: 960 - 1440 / 2 = 240.
  expect(drop(300)).toEqual({ x: 240, y: 300, width: 1440, height: 900 });
});

it('fits each screen that it comes to, and is as large as before once there is room again', async () => {
  const { window, page, display, changeScreen } = await start();
  await page.pelorin?.setWindowMode('workspace');
  const own = window.getBounds();
  // Only `setTimeout` is faked, so that `runAllTimers` fires at once what the program puts off
  // after a change of screen, while promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const change = (width: number, height: number) => {
    changeScreen(width, height);
    vi.runAllTimers();
    return window.getBounds();
  };
  // `display.workArea` is read after the change, so it is the new one: 1280 by 672, too small for
  // a window of 1440 by 900.
  expect(change(1280, 712)).toEqual(display.workArea);
  expect(change(1920, 1080)).toEqual(own);
  await page.pelorin?.toggleMaximizeWindow();
  expect(change(1280, 712)).toEqual(display.workArea);
  expect(change(2560, 1440)).toEqual(display.workArea);
  await page.pelorin?.toggleMaximizeWindow();
  // The size from before both changes must survive them, although the window was maximized in
  // between.
  expect(window.getBounds()).toEqual(own);
  vi.useRealTimers();
});

it('names the dialog in which a download is saved', async () => {
  const { page } = await start();
  const setSaveDialogOptions = vi.fn();
  page.session.emit('will-download', {}, { setSaveDialogOptions });
  expect(setSaveDialogOptions.mock.calls).toEqual([[{ title: '保存文件' }]]);
});

it('offers what can be done in a field, and nothing elsewhere', async () => {
  const { page, Menu } = await start();
  const editFlags = { canCut: false, canCopy: false, canPaste: true, canSelectAll: true };
  page.emit('context-menu', {}, { isEditable: false, editFlags });
  expect(Menu.opened).toBeUndefined();
  page.emit('context-menu', {}, { isEditable: true, editFlags });
  // Entries that cannot be used are still in the menu but disabled, so they are filtered out here:
  // `canCut` and `canCopy` are false.
  const offered = Menu.opened?.items.filter(({ enabled }) => enabled);
  expect(offered?.map(({ label }) => label)).toEqual(['粘贴', '全选']);
});

it('keeps its own copies of pictures where no update removes them', async () => {
  const { app, page } = await start();
  expect(await page.pelorin?.getDefaultCacheRoot()).toBe(path.join(app.getPath('userData'), 'results'));
});

it('gives no site a certificate of its user', async () => {
  const { app } = await start();
  const request = new Event('select-client-certificate', { cancelable: true });
  const answer = vi.fn();
  app.emit(request.type, request, {}, 'https://outside.invalid/', [{}], answer);
  expect(request.defaultPrevented).toBe(true);
  // One call without arguments: the request is answered, but with no certificate.
  expect(answer.mock.calls).toEqual([[]]);
});

it('trusts the certificates of the system beside its own', async () => {
  // Both functions must be in place before the program starts. The fake getter returns the name of
  // the kind it is asked for, so the expected list shows which stores were joined and in which
  // order.
  const setDefaultCACertificates = vi.fn();
  // Older Nodes have neither.
  Object.assign(tls, { getCACertificates: (kind: string) => [kind], setDefaultCACertificates });
  await start();
  expect(setDefaultCACertificates.mock.calls).toEqual([[['default', 'system']]]);
});
