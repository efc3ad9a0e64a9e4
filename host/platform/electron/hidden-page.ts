/*
 * Opens a page that nobody sees, for loading addresses, running scripts in them and hearing of
 * their responses. Each one gets a randomly named session of its own, so it shares no cookies with
 * the main window, and permissions, downloads and new windows are refused before anything loads.
 * The caller has to close it.
 */
import { randomUUID } from 'node:crypto';
import { BrowserWindow, session } from 'electron';
import type { HiddenPage } from '../platform.ts';
import { grantOnly } from './electron-window.ts';

export async function openHiddenPage(userAgent: string): Promise<HiddenPage> {
  // Without the prefix "persist:" a partition lives in memory.
  const storage = session.fromPartition(`hidden-${randomUUID()}`);
  grantOnly(storage, []);
  storage.on('will-download', (event) => event.preventDefault());
  const window = new BrowserWindow({
    show: false,
    webPreferences: {
      session: storage,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      backgroundThrottling: false,
      disableDialogs: true,
    },
  });
  const { webContents } = window;
  webContents.setUserAgent(userAgent);
  webContents.setAudioMuted(true);
  webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
  // The debugger answers only once the page has a process.
  await window.loadURL('about:blank');
  return {
    load: (address) => window.loadURL(address),
    evaluate: (script) => webContents.executeJavaScript(script),
    async onResponse(listener) {
      webContents.debugger.attach();
      // Other events carry no `response`, so it may be read only after the check of the method.
      webContents.debugger.on('message', (_event, method, { response }) => {
        if (method !== 'Network.responseReceived') return;
        listener({ url: response.url, status: response.status, mimeType: response.mimeType });
      });
      // Responses are reported from here on, so this is to be awaited before `load`.
      await webContents.debugger.sendCommand('Network.enable');
    },
    async close() {
      window.destroy();
      await storage.clearStorageData();
    },
  };
}
