/*
 * Gives the page its link to the host: a call gets a number and a promise, which is settled when
 * the reply or failure with that number arrives, while events go to the listeners of their
 * channel. Short messages pass through the function that the host has put into the window, longer
 * ones by way of the page's server, so a long one may arrive after a short one sent later. As that
 * function is removed here, connecting works once in each document.
 */
import type { HostLink } from '../../../../bridge/page-object.ts';
import { depositSign, type HostMessage, hearName, longestText, type PageMessage, speakName } from '../host-messages.ts';
import { pack, unpack } from '../message-codec.ts';

interface Pending {
  resolve: (value: unknown) => void;
  reject: (error: string) => void;
}

/** The page's end of the bridge; the host's end is `page-link.ts`. */
export function connectToHost(depositAddress: string): { link: HostLink; press: (key: string) => void } {
  // Taken before the page's scripts can replace them.
  const fetch = window.fetch.bind(window);
  const speak = Reflect.get(window, speakName) as (text: string) => void;
  Reflect.deleteProperty(window, speakName);

  async function send(message: PageMessage): Promise<void> {
    const bytes = pack(message);
    // The limit counts packed bytes, before base64 makes them a third longer: 65536 bytes still go
    // directly, as 87384 characters.
    if (bytes.length <= longestText) return speak(bytes.toBase64());
    // As a blob, because plain bytes would be repeated in full to everyone who watches the browser's network.
    const deposited = await fetch(depositAddress, { method: 'POST', body: new Blob([bytes]) });
    speak(depositSign + (await deposited.text()));
  }

  const pending = new Map<number, Pending>();
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  let lastCall = 0;

  function take(message: HostMessage): void {
    if (message.kind === 'event') {
      // Goes through a copy, so a listener that adds or removes others does not change who hears
      // this event.
      for (const listener of [...(listeners.get(message.channel) ?? [])]) {
        try {
          listener(message.value);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    // A number that is no longer pending is ignored, so each call is settled once at most.
    const call = pending.get(message.call);
    pending.delete(message.call);
    if (message.kind === 'reply') call?.resolve(message.value);
    else call?.reject(message.error);
  }

  async function takeDeposit(name: string): Promise<void> {
    // Without a copy in the browser's cache on the disk.
    const deposited = await fetch(depositAddress + name, { cache: 'no-store' });
    take(unpack(new Uint8Array(await deposited.arrayBuffer())) as HostMessage);
  }

  Object.defineProperty(window, hearName, {
    value: (text: string) => {
      if (!text.startsWith(depositSign)) return take(unpack(Uint8Array.fromBase64(text)) as HostMessage);
      const [name = '', call] = text.slice(depositSign.length).split(':');
      takeDeposit(name).catch((error) => pending.get(Number(call))?.reject(error));
    },
  });

  return {
    link: {
      invoke(channel, ...args) {
        const call = ++lastCall;
        return new Promise((resolve, refuse) => {
          const reject = (error: unknown) => {
            pending.delete(call);
            refuse(new Error(`Error invoking remote method '${channel}': ${error}`));
          };
          pending.set(call, { resolve, reject });
          // As send is async, arguments that cannot be packed also end up in this catch, and the
          // entry made just before is removed.
          send({ kind: 'call', call, channel, args }).catch(reject);
        });
      },
      listen(channel, listener) {
        // The wrapper makes each registration an entry of its own: a function that listens twice
        // is called twice, and each returned function removes just its own entry.
        const own = (value: unknown) => listener(value);
        const known = listeners.get(channel) ?? new Set();
        listeners.set(channel, known.add(own));
        return () => void known.delete(own);
      },
    },
    press: (key) => void send({ kind: 'accelerator', key }),
  };
}
