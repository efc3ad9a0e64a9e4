import { readFileSync } from 'node:fs';
import path from 'node:path';
import { localSchemes } from '../platform.ts';
import type { BridgeSettings } from './host-messages.ts';

// What runs in the page is built as a file of its own, which lies beside this program's: taken from the text of functions
// in here, it would break as soon as the bundler renames something.
const source = readFileSync(path.join(import.meta.dirname, 'page-script.js'), 'utf8');
const schemes = localSchemes.filter(({ fetch }) => fetch).map(({ scheme }) => scheme);

const run = (...calls: string[]) => `(() => {${source}\n${calls.join(';')}})();`;
const call = (name: string, argument: unknown) => `pageScript.${name}(${JSON.stringify(argument)})`;

export const workerScript = (server: string) => run(call('fetchLocalSchemes', { server, schemes }));

export const documentScript = (settings: BridgeSettings) =>
  run(call('installBridge', settings), call('fetchLocalSchemes', { server: settings.server, schemes }));
