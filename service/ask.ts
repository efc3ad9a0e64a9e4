/*
 * Sends a single HTTPS request to a service on this computer and collects the whole reply. The
 * connection goes to the loopback address and the service's port, while the TLS server name and
 * the host header carry the name from the address. Any HTTP status resolves, also a refusal;
 * connection errors reject.
 */
import { request } from 'node:https';
import type { Service } from './service.ts';

interface Answer {
  status: number;
  json: unknown;
  bytes: Buffer;
}

/** Asks a running service under its real names, as the program would: for tests and the command line. */
export function ask(
  service: Service,
  address: string,
  options: { method?: string; token?: string; body?: unknown; bytes?: Uint8Array; type?: string } = {},
): Promise<Answer> {
  const url = new URL(address, 'https://api.pelorin.example');
  // Raw bytes win over a body. Only undefined means no body, so null is sent as JSON and makes the
  // default method POST. Bytes without a type go out without a content type.
  const body = options.bytes ?? (options.body === undefined ? undefined : JSON.stringify(options.body));
  const type = options.type ?? (options.body === undefined ? undefined : 'application/json');
  return new Promise((resolve, reject) => {
    const sent = request(
      {
        host: '127.0.0.1',
        port: service.port,
        servername: url.hostname,
        path: url.pathname + url.search,
        method: options.method ?? (body === undefined ? 'GET' : 'POST'),
        rejectUnauthorized: false,
        agent: false,
        headers: {
          host: url.host,
          ...(options.token && { authorization: `Bearer ${options.token}` }),
          ...(type && { 'content-type': type }),
        },
      },
      (reply) => {
        const parts: Buffer[] = [];
        reply.on('data', (part: Buffer) => parts.push(part));
        reply.on('error', reject);
        reply.on('end', () => {
          const bytes = Buffer.concat(parts);
          const isJson = /json/.test(reply.headers['content-type'] ?? '');
          resolve({ status: reply.statusCode ?? 0, json: isJson ? JSON.parse(bytes.toString()) : undefined, bytes });
        });
      },
    );
    sent.on('error', reject);
    sent.end(body);
  });
}
