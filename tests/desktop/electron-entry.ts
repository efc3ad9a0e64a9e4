import path from 'node:path';
import { electronPlatform } from '../../host/platform/electron/electron-platform.ts';
import { startContractHost } from './contract-host.ts';

// Not awaited: Electron gets ready only after this module has been evaluated.
void startContractHost(electronPlatform(path.join(import.meta.dirname, 'preload.cjs')));
