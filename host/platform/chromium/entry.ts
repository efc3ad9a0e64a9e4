/*
 * Starts the host on the installed browser, with the options that developers and tests set from
 * outside.
 */
import path from 'node:path';
import { startHost } from '../../main.ts';
import { chromiumPlatform } from './chromium-platform.ts';
import { developmentOptions } from './development-options.ts';

// This program is built into dist/host.
const appFolder = path.join(import.meta.dirname, '../..');
await startHost(chromiumPlatform(developmentOptions(appFolder)));
