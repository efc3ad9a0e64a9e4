import { BrowserWindow, type Session, screen } from 'electron';
import { type MainWindow, mayOpenWindow, type WindowOptions } from '../platform.ts';
import { pageOf } from './electron-page.ts';
import { fitToScreen } from './fit-to-screen.ts';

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
    webPreferences: {
      preload,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      webviewTag: false,
      // The page follows running tasks, and a minimised window's timers would soon fire once a minute.
      backgroundThrottling: false,
      spellcheck,
    },
  });
  const { webContents } = window;
  let startPage = '';
  // Elsewhere the window would have no buttons, and no bridge.
  webContents.on('will-navigate', (event) => {
    if (withoutFragment(event.url) !== startPage) event.preventDefault();
  });
  webContents.on('did-create-window', ({ webContents: opened }) =>
    opened.on('will-navigate', (event) => event.preventDefault()),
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

  return {
    page: pageOf(webContents),
    async load(address) {
      await window.loadURL(address);
      startPage = withoutFragment(webContents.getURL());
    },
    reload: () => webContents.reloadIgnoringCache(),
    resize(size) {
      const { workAreaSize } = screen.getDisplayMatching(window.getBounds());
      const { minWidth, minHeight, width, height } = fitToScreen(size, workAreaSize);
      if (window.isMaximized()) window.unmaximize();
      window.setMinimumSize(minWidth, minHeight);
      window.setSize(width, height, true);
      window.center();
    },
    minimize: () => window.minimize(),
    toggleMaximize: () => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    reveal() {
      if (window.isMinimized()) window.restore();
      window.focus();
    },
    close: () => window.close(),
    onClosed: (listener) => void window.on('closed', listener),
  };
}

const withoutFragment = (address: string) => address.replace(/#.*$/s, '');

export function grantOnly(session: Session, permissions: string[]): void {
  session.setPermissionRequestHandler((_contents, permission, answer) => answer(permissions.includes(permission)));
  session.setPermissionCheckHandler((_contents, permission) => permissions.includes(permission));
}
