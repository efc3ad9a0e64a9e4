import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

/** Where page and host leave large messages for each other. Only they know the address. */
export interface Deposits {
  port: number;
  address: string;
  /** Returns the name under which the message lies here until it is taken. */
  put(message: Uint8Array): string;
  take(name: string): Uint8Array;
}

export async function openDeposits(): Promise<Deposits> {
  const secret = randomUUID();
  const messages = new Map<string, Uint8Array>();

  function put(message: Uint8Array): string {
    const name = randomUUID();
    messages.set(name, message);
    return name;
  }

  function take(name: string): Uint8Array {
    const message = messages.get(name);
    if (!message) throw new Error('There is no such message.');
    messages.delete(name);
    return message;
  }

  const server = createServer(async (request, response) => {
    response.setHeader('access-control-allow-origin', '*');
    try {
      const [, key, name = ''] = (request.url ?? '').split('/');
      if (key !== secret) throw new Error('This address is not ours.');
      response.end(request.method === 'POST' ? put(await buffer(request)) : take(name));
    } catch {
      response.destroy();
    }
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { port, address: `http://127.0.0.1:${port}/${secret}/`, put, take };
}
