import path from 'node:path';
import { app } from 'electron';
import { knownFolders } from '../../host/platform/chromium/known-folders.ts';
import { electronPlatform } from '../../host/platform/electron/electron-platform.ts';
import { startContractHost } from './contract-host.ts';

// The tests look there for the port of its debugger, and the seller's own data stay as they are.
app.setPath('appData', knownFolders(app.getName(), process.env.PLRN_HOME).appData);

// Not awaited: Electron gets ready only after this module has been evaluated.
void startContractHost(electronPlatform(path.join(import.meta.dirname, 'preload.cjs')));
