import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { Deposits } from './deposits.ts';

type SchemeHandlers = ReadonlyMap<string, (request: Request) => Promise<Response>>;

interface PageServer {
  port: number;
  /** Known only to the page; ends in a slash. */
  address: string;
}

/** Films are played from pieces: the browser opens few connections, and a paused film would keep one. */
const filmPiece = 1024 * 1024;

/**
 * Serves the program's page alone, on this machine. The debugging pipe could carry the same, but takes ten times as long.
 * - `messages/` holds large messages of the bridge.
 * - `plrn-local/preview/x` is what `plrn-local://preview/x` names.
 */
export async function openPageServer(deposits: Deposits, schemes: SchemeHandlers): Promise<PageServer> {
  const root = `/${randomUUID()}/`;

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url = '', method = 'GET' } = request;
    if (!url.startsWith(root)) throw new Error(`Nothing is served at ${url}`);
    const [area = '', ...names] = url.slice(root.length).split('/');
    const scheme = schemes.get(area);
    if (scheme) {
      const headers = readHeaders(request);
      return send(await scheme(new Request(`${area}://${names.join('/')}`, { method, headers })), response);
    }
    response.setHeader('access-control-allow-origin', '*');
    if (method === 'POST') response.end(deposits.put(await buffer(request)));
    else response.end(deposits.take(names.join('/')));
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.destroy());
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { port, address: `http://127.0.0.1:${port}${root}` };
}

function readHeaders({ headers }: IncomingMessage): Headers {
  const read = new Headers(headers as Record<string, string>);
  const start = /^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1];
  if (start) read.set('range', `bytes=${start}-${Number(start) + filmPiece - 1}`);
  return read;
}

async function send({ status, headers, body }: Response, response: ServerResponse): Promise<void> {
  // A file in a window of its own may not reach the other files.
  response.writeHead(status, { ...Object.fromEntries(headers), 'content-security-policy': 'sandbox' });
  if (body) await pipeline(Readable.fromWeb(body as ReadableStream), response);
  else response.end();
}
