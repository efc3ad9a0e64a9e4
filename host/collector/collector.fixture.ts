/*
 * Builds a collector for tests on a temporary folder, with a function in place of the cloud, and
 * can put its extension answers behind a real HTTP server. `testCollector` comes first, and
 * `openDoor` takes its result. Folders and servers are tracked at module level and torn down
 * together after the tests.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { Response } from 'undici';
import { afterAll } from 'vitest';
import { cloudRequests } from './cloud-request.ts';
import type { Collector } from './collector.ts';
import { extensionAnswers } from './extension-answers.ts';
import { localCollectorRoutes } from './local-routes.ts';
import { openProductLibrary } from './product-store.ts';
import { createCollectorSession } from './session.ts';

/**
 * Each collector makes its own folder below this one, so one recursive removal clears them all.
 */
const root = mkdtempSync(path.join(tmpdir(), 'collector-'));
const servers: ReturnType<typeof createServer>[] = [];
afterAll(() => {
  for (const server of servers) server.close();
  rmSync(root, { recursive: true });
});

/**
 * Chrome's extension ids are 32 letters from a to p; the 16 letters taken twice have that form.
 */
export const extension = `chrome-extension://${'abcdefghijklmnop'.repeat(2)}`;

export const product = (link: string, more: object = {}) => ({ product_url: `https://shop.example/${link}`, ...more });

export const products = (count: number) => Array.from({ length: count }, (_, index) => product(String(index)));

interface CloudCall {
  call: string;
  body: Record<string, unknown>;
}
interface Answer {
  status?: number;
  payload: unknown;
}
type CloudAnswer = (request: CloudCall) => Answer | Promise<Answer>;

/** A signed-in collector with a library of its own. The cloud is a function, and what it was asked is kept. */
export function testCollector(cloud: CloudAnswer = () => ({ payload: {} })) {
  const paired = new Set([extension]);
  const session = createCollectorSession(paired);
  // Without a token in the session's snapshot, `readDelivery` would refuse deliveries with 401.
  session.handOver('token');
  const folder = mkdtempSync(path.join(root, 'data-'));
  const asked: CloudCall[] = [];
  // The base address is empty, so `call` reads like 'GET /path'. The real `cloudRequests` still
  // interprets the answer: a payload with `success: false` comes out as a 502 even when the status
  // is 200.
  const requestCloudJson = cloudRequests('', async (address, { method, body } = {}) => {
    // A request without a body passes null, which is recorded as an empty record.
    const call = { call: `${method} ${address}`, body: JSON.parse(String(body ?? '{}')) };
    // Recorded before the cloud function runs, so a call that it fails by throwing is still in the
    // list.
    asked.push(call);
    const { status = 200, payload } = await cloud(call);
    return Response.json(payload, { status });
  });
  const collector: Collector = { session, library: openProductLibrary(folder, session), requestCloudJson };
  const handle = localCollectorRoutes(collector, 'http://127.0.0.1');
  return {
    ...collector,
    paired,
    folder,
    asked,
    /** Asks as the library page does. */
    async page(method: string, address: string, body?: unknown) {
      const reply = await handle({ method, path: address, body });
      return { status: reply.status, ...JSON.parse(reply.body) };
    },
  };
}

type TestCollector = ReturnType<typeof testCollector>;

/** Opens the door on a free port; `askSeller` answers the question about an unknown extension. */
export async function openDoor(collector: TestCollector, askSeller = async (_origin: string) => false) {
  const server = createServer(extensionAnswers(collector, collector.paired, { request: askSeller }));
  servers.push(server);
  // Port 0 lets the system choose a free port, and the number is known only once the server
  // listens, hence the wait.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return (server.address() as AddressInfo).port;
}
