/*
 * Starts the contract host on the Chromium platform, with the folder two levels above
 * `CONTRACT_FOLDER` as the app.
 */
import path from 'node:path';
import { chromiumPlatform } from '../../host/platform/chromium/chromium-platform.ts';
import { developmentOptions } from '../../host/platform/chromium/development-options.ts';
import { startContractHost } from './contract-host.ts';

const appFolder = path.join(process.env.CONTRACT_FOLDER ?? '', '../..');
await startContractHost(chromiumPlatform(developmentOptions(appFolder)));
