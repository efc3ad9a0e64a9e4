import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app, ipcMain, Menu, type MenuItemConstructorOptions, protocol, safeStorage, session, shell } from 'electron';
import { localSchemes, type MenuItem, type Platform } from '../platform.ts';
import { dialogs } from './dialogs.ts';
import { frameName, pageOf } from './electron-page.ts';
import { openMainWindow } from './electron-window.ts';
import { openHiddenPage } from './hidden-page.ts';
import { replaceOwnMenu } from './menu-bar.ts';
import { trustSystemCertificates } from './system-certificates.ts';

/** The desktop of the packaged program. To be called at once when the program loads: schemes are declared before Electron is ready. */
export function electronPlatform(preload: string): Platform {
  protocol.registerSchemesAsPrivileged(
    localSchemes.map(({ scheme, fetch }) => ({
      scheme,
      privileges: { standard: true, secure: true, stream: true, supportFetchAPI: fetch, corsEnabled: fetch },
    })),
  );
  // Page storage holds the records of paid requests, and would otherwise lie in memory for many seconds.
  app.commandLine.appendSwitch('enable-aggressive-domstorage-flushing');
  app.on('window-all-closed', () => app.quit());
  // Electron would give the first of the seller's certificates to every site that asks.
  app.on('select-client-certificate', (event, _contents, _address, _certificates, answer) => {
    event.preventDefault();
    answer();
  });
  replaceOwnMenu();
  trustSystemCertificates();

  return {
    packaged: app.isPackaged,
    name: app.getName(),
    version: app.getVersion(),
    appFolder: app.getAppPath(),
    resourcesFolder: process.resourcesPath,
    folder: (name) => app.getPath(name),
    useDataFolders(userData, sessionData, diskCache) {
      app.setPath('userData', userData);
      app.setPath('sessionData', sessionData);
      app.commandLine.appendSwitch('disk-cache-dir', diskCache);
    },
    lock: async () => app.requestSingleInstanceLock(),
    ready: () => app.whenReady(),
    onLaunch(listener) {
      app.on('second-instance', (_event, argv) => listener(argv));
      app.on('open-url', (_event, address) => listener([address]));
    },
    onActivate: (listener) => void app.on('activate', listener),
    onQuit: (listener) => void app.on('before-quit', listener),
    quit: () => app.quit(),
    registerLinkScheme(scheme) {
      const script = process.defaultApp ? process.argv[1] : undefined;
      if (process.platform === 'win32' && script) {
        app.setAsDefaultProtocolClient(scheme, process.execPath, [path.resolve(script)]);
      } else {
        app.setAsDefaultProtocolClient(scheme);
      }
    },

    serve: (scheme, handler) => protocol.handle(scheme, handler),
    answer: (channel, handler) =>
      ipcMain.handle(channel, ({ sender, senderFrame }, ...args) =>
        handler({ page: pageOf(sender), frame: frameName(senderFrame) }, ...args),
      ),
    openMainWindow: (options) => openMainWindow(options, preload),
    openHiddenPage,
    async flushPageStorage() {
      session.defaultSession.flushStorageData();
      await pause(writingTime);
    },

    ...dialogs,
    popupMenu: (items) => Menu.buildFromTemplate(items.map(menuItem)).popup(),
    addMenu(label, items) {
      const menu = Menu.getApplicationMenu() ?? new Menu();
      for (const item of Menu.buildFromTemplate([{ label, submenu: items.map(menuItem) }]).items) menu.append(item);
      Menu.setApplicationMenu(menu);
    },

    openExternal: (address) => shell.openExternal(address, { activate: true }),
    // Windows opens no path with forward slashes.
    openPath: (target) => shell.openPath(path.normalize(target)),
    secrets: {
      // Without a keyring Linux encrypts with a key that is built into the program and protects nothing.
      available: () =>
        safeStorage.isEncryptionAvailable() &&
        (process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text'),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
    },
  };
}

/** Electron only begins to write, and doesn't tell when it is done: that takes a few milliseconds. */
const writingTime = 100;

const menuItem = ({ enabled = true, ...item }: MenuItem): MenuItemConstructorOptions => ({ ...item, enabled });
