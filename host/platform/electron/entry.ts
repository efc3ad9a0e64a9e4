import path from 'node:path';
import { app, dialog } from 'electron';
import { startHost } from '../../main.ts';
import { electronPlatform } from './electron-platform.ts';

// Not awaited here: Electron gets ready only after this module has been evaluated, and the host waits for that.
startHost(electronPlatform(path.join(import.meta.dirname, 'preload.cjs'))).catch((error: unknown) => {
  dialog.showErrorBox(app.getName(), error instanceof Error ? error.message : String(error));
  app.exit(1);
});
