import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright';
import { findBrowser } from '../../host/platform/chromium/find-browser.mjs';

export interface SellerBrowser {
  /** A page of the extension, which asks as the extension does. */
  readonly extension: Page;
  readonly extensionId: string;
  /** A page of a web site, under a name that leads to this machine. */
  readonly site: Page;
  close(): Promise<void>;
}

/** A free port of this machine; nobody else is given it soon. */
export async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  await new Promise((closed) => server.close(closed));
  return port;
}

/** The browser in which the seller looks at rankings, with an extension that may do no more than any other. */
export async function openSellerBrowser(folder: string): Promise<SellerBrowser> {
  const source = path.join(folder, 'extension');
  mkdirSync(source, { recursive: true });
  writeFileSync(path.join(source, 'manifest.json'), '{"manifest_version":3,"name":"Collector","version":"1"}');
  writeFileSync(path.join(source, 'page.html'), '<!doctype html><title>Collector</title>');

  const server = createServer((_request, response) => response.setHeader('content-type', 'text/html').end('<p>Shop'));
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;

  const context: BrowserContext = await chromium.launchPersistentContext(path.join(folder, 'profile'), {
    executablePath: findBrowser(),
    headless: true,
    ignoreDefaultArgs: ['--disable-extensions'],
    args: [
      `--disable-extensions-except=${source}`,
      `--load-extension=${source}`,
      '--no-proxy-server',
      '--host-resolver-rules=MAP shop.example 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
    ],
  });
  const extensionId = idOf(realpathSync(source));
  const extension = await context.newPage();
  await extension.goto(`chrome-extension://${extensionId}/page.html`);
  const site = await context.newPage();
  await site.goto(`http://shop.example:${port}/`);
  return {
    extension,
    extensionId,
    site,
    async close() {
      await context.close();
      server.close();
    },
  };
}

/** The browser names an unpacked extension after its folder. */
function idOf(folder: string): string {
  const digits = createHash('sha256').update(folder).digest('hex').slice(0, 32);
  return digits.replace(/./g, (digit) => String.fromCharCode('a'.charCodeAt(0) + Number.parseInt(digit, 16)));
}
