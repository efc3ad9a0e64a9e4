/*
 * Sends fetch calls over HTTPS to a service on this machine, whatever host the address names, and
 * can make that service unreachable for a while. The port is read from the service object at each
 * call, which is how a temporary change of it also reaches clients that were created earlier.
 */
import { request } from 'node:https';
import { Readable } from 'node:stream';
import { NoConnectionError } from '../../host/cloud/connection-error.ts';
import type { Service } from '../../service/service.ts';

/** The HTTP client of page and host, which finds the service under its real names. */
export function serviceFetch(service: Service): typeof fetch {
  return async (input, init) => {
    const sent = new Request(input, init);
    const url = new URL(sent.url);
    const body = Buffer.from(await sent.arrayBuffer());
    return new Promise((resolve, reject) => {
      // The socket goes to this machine, while `servername` and the host header keep the name from
      // the address. Without an agent each request opens its own connection, so `secureConnect`
      // fires for each; a reused socket would not fire it again.
      const message = request(
        {
          host: '127.0.0.1',
          port: service.port,
          servername: url.hostname,
          path: url.pathname + url.search,
          method: sent.method,
          headers: { ...Object.fromEntries(sent.headers), host: url.host, 'content-length': body.length },
          rejectUnauthorized: false,
          agent: false,
        },
        (reply) => {
          const { statusCode: status = 0, headers } = reply;
          const type = headers['content-type'] ?? '';
          // Of the headers only the content type is handed on, and the body is streamed rather
          // than collected.
          resolve(new Response(Readable.toWeb(reply) as ReadableStream, { status, headers: { 'content-type': type } }));
        },
      );
      let isConnected = false;
      message.on('socket', (socket) =>
        socket.once('secureConnect', () => {
          isConnected = true;
        }),
      );
      // Before the handshake is done no part of the request can have left, so repeating it can't
      // pay twice. After it the outcome is unknown, and the error is the ordinary one of fetch.
      message.on('error', (cause) =>
        reject(isConnected ? new TypeError('fetch failed', { cause }) : new NoConnectionError(cause)),
      );
      message.end(body);
    });
  };
}

/** Meanwhile nobody listens where the service is looked for. */
export async function withoutConnection<Result>(service: Service, work: () => Promise<Result>): Promise<Result> {
  const { port } = service;
  service.port = 1;
  try {
    return await work();
  } finally {
    // Restored also when the work throws, or later calls would still look at port 1.
    service.port = port;
  }
}
