import type { HostLink } from '../../../../bridge/page-object.ts';
import { type CallReply, type HostEvents, introduction, type PageRequest } from '../host-messages.ts';
import { pack, unpack } from '../message-codec.ts';
import { bridgeAddress } from '../reserved-addresses.ts';

/** The browser's debugging pipe takes about 100 MB at once, so longer messages go and come in pieces. */
const pieceSize = 8 * 1024 * 1024;

/** The page's end of the bridge: requests that the host catches before they leave the browser. */
export function connectToHost(): { link: HostLink; press: (key: string) => void } {
  // Taken before the page's scripts can replace it.
  const fetch = window.fetch.bind(window);
  const document = crypto.randomUUID();
  introduce(document);
  let lastCall = 0;

  async function send(request: PageRequest): Promise<unknown> {
    const call = ++lastCall;
    // As text, because the browser repeats other bodies to the host in a much longer form.
    const post = (step: string, piece: Uint8Array) =>
      fetch(`${bridgeAddress}${document}/${call}/${step}`, { method: 'POST', body: piece.toBase64() });

    const message = pack(request);
    let sent = 0;
    for (; message.length - sent > pieceSize; sent += pieceSize) {
      await post('part', message.subarray(sent, sent + pieceSize));
    }
    let reply = await post('last', message.subarray(sent));
    const pieces = [await reply.arrayBuffer()];
    while (reply.status === 206) {
      reply = await post('rest', new Uint8Array());
      pieces.push(await reply.arrayBuffer());
    }
    return unpack(new Uint8Array(await joined(pieces)));
  }

  const listeners = new Map<string, Set<(value: unknown) => void>>();

  async function receiveEvents(): Promise<void> {
    for (;;) {
      for (const [channel, value] of (await send({ kind: 'events' })) as HostEvents) {
        for (const listener of [...(listeners.get(channel) ?? [])]) {
          try {
            listener(value);
          } catch (error) {
            reportError(error);
          }
        }
      }
    }
  }
  // It ends only with the document or the host.
  receiveEvents().catch(() => {});

  return {
    link: {
      async invoke(channel, ...args) {
        const reply = (await send({ kind: 'call', channel, args })) as CallReply;
        if ('error' in reply) throw new Error(`Error invoking remote method '${channel}': ${reply.error}`);
        return reply.value;
      },
      listen(channel, listener) {
        const own = (value: unknown) => listener(value);
        const known = listeners.get(channel) ?? new Set();
        listeners.set(channel, known.add(own));
        return () => void known.delete(own);
      },
    },
    press: (key) => void send({ kind: 'accelerator', key }),
  };
}

async function joined(pieces: ArrayBuffer[]): Promise<ArrayBuffer> {
  const [only, ...others] = pieces;
  return only && others.length === 0 ? only : new Blob(pieces).arrayBuffer();
}

function introduce(document: string): void {
  const page = window as unknown as Record<string, (name: string) => void>;
  page[introduction]?.(document);
  delete page[introduction];
}
