import { BrowserWindow, type Session, screen } from 'electron';
import { type MainWindow, mayOpenWindow, type WindowOptions } from '../platform.ts';
import { pageOf } from './electron-page.ts';
import { openFieldMenu } from './field-menu.ts';
import { fitToScreen } from './fit-to-screen.ts';
import { placeOf } from './window-place.ts';

const granted = ['clipboard-sanitized-write', 'fullscreen'];

/** Its dictionaries would be fetched from outside. */
const spellcheck = false;

export function openMainWindow(options: WindowOptions, preload: string): MainWindow {
  const window = new BrowserWindow({
    ...options,
    ...fitToScreen(options, screen.getPrimaryDisplay().workAreaSize),
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: true,
    autoHideMenuBar: true,
    // `placeOf` does it. By the keys of Windows it would lose its way back.
    maximizable: false,
    webPreferences: {
      preload,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      webviewTag: false,
      // The page follows running tasks, and a minimised window's timers would soon fire once a minute.
      backgroundThrottling: false,
      disableHtmlFullscreenWindowResize: true,
      spellcheck,
    },
  });
  const { webContents } = window;
  let startPage = '';
  // Elsewhere the window would have no buttons, and no bridge.
  webContents.on('will-navigate', (event) => {
    if (withoutFragment(event.url) !== startPage) event.preventDefault();
  });
  // A new window asks for its first document, too.
  webContents.on('did-create-window', ({ webContents: opened }, { url }) =>
    opened.on('will-navigate', (event) => {
      if (event.url !== url) event.preventDefault();
    }),
  );
  grantOnly(webContents.session, granted);
  webContents.setWindowOpenHandler(({ url, features }) =>
    // Without "noopener" the new page could reach the bridge through the one that opened it.
    mayOpenWindow(url) && features.includes('noopener')
      ? {
          action: 'allow',
          overrideBrowserWindowOptions: { autoHideMenuBar: true, webPreferences: { preload: undefined, spellcheck } },
        }
      : { action: 'deny' },
  );
  window.on('page-title-updated', (event) => event.preventDefault());

  webContents.on('context-menu', (_event, target) => openFieldMenu(target));
  // Its title would be the address.
  webContents.session.on('will-download', (_event, file) => file.setSaveDialogOptions({ title: '保存文件' }));

  const place = placeOf(window, options);
  let fillsScreen = false;
  webContents.on('before-input-event', (event, { type, key, isAutoRepeat }) => {
    if (key !== 'F11') return;
    // Else the menu's own entry follows.
    event.preventDefault();
    if (fillsScreen && type === 'keyDown' && !isAutoRepeat) place.toggleFullScreen();
  });
  // Windows, which alone has this hook, keeps such clicks from the page, and Electron maximises no transparent window by
  // itself.
  window.hookWindowMessage?.(doubleClickOnFrame, (part) => {
    if (fillsScreen && part.readUInt32LE() === topBar) place.toggleMaximize();
  });

  return {
    page: pageOf(webContents),
    async load(address) {
      await window.loadURL(address);
      startPage = withoutFragment(webContents.getURL());
    },
    reload: () => webContents.reloadIgnoringCache(),
    resize(size) {
      fillsScreen = size.fillsScreen ?? false;
      place.resize(size);
    },
    minimize: () => window.minimize(),
    toggleMaximize: place.toggleMaximize,
    reveal() {
      // Nothing is left of it on the screen, and the seller starts the program again.
      if (webContents.isCrashed()) webContents.reload();
      if (window.isMinimized()) window.restore();
      window.focus();
    },
    close: () => window.close(),
    onClosed: (listener) => void window.on('closed', listener),
  };
}

/** WM_NCLBUTTONDBLCLK, and HTCAPTION: the area by which the window is dragged. */
const doubleClickOnFrame = 0xa3;
const topBar = 2;

const withoutFragment = (address: string) => address.replace(/#.*$/s, '');

export function grantOnly(session: Session, permissions: string[]): void {
  session.setPermissionRequestHandler((_contents, permission, answer) => answer(permissions.includes(permission)));
  session.setPermissionCheckHandler((_contents, permission) => permissions.includes(permission));
}
