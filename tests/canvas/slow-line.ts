/*
 * Puts a proxy in front of an API client, so that a test decides when each reply arrives and which
 * requests or replies get lost. A call goes through `ask`, which counts it until the service has
 * answered and then queues its reply. `settle` waits for that count to reach zero, and `letGo`
 * releases the oldest reply and settles again, so whatever the reply sets off has been answered,
 * too.
 */
import { setImmediate as nextEvents } from 'node:timers/promises';
import type { ApiClient } from '../../pages/core/api/client/create-client.ts';
import { transportError } from '../../pages/core/base/request-errors.ts';

export type Loss = 'request' | 'reply' | undefined;

/**
 * Requests reach the service at once. Their replies wait until they are let go, one after the other. `lossOf` is asked for
 * each what gets lost of it.
 */
export function slowLine(client: ApiClient, lossOf: (method: string) => Loss = () => undefined) {
  const replies: (() => void)[] = [];
  let onTheWay = 0;

  async function ask(method: string, request: () => Promise<unknown>): Promise<unknown> {
    const loss = lossOf(method);
    onTheWay += 1;
    // A lost request skips the service but still queues, so its failure comes when it is let go. A
    // call that rejects by itself reaches its caller at once, without queueing.
    const reply = await (loss === 'request' ? Promise.resolve() : request()).finally(() => {
      onTheWay -= 1;
    });
    await new Promise<void>((go) => replies.push(go));
    if (loss) throw transportError('network_error');
    return reply;
  }

  async function settle(): Promise<void> {
    // One turn of the event loop passes even at a count of zero, so that waiting callbacks can
    // send their requests first.
    do await nextEvents();
    while (onTheWay > 0);
  }

  async function letGo(): Promise<boolean> {
    const go = replies.shift();
    go?.();
    await settle();
    return go !== undefined;
  }

  return {
    client: new Proxy(client, {
      get:
        (methods, name: keyof ApiClient) =>
        (...given: unknown[]) =>
          ask(name, () => (methods[name] as (...given: unknown[]) => Promise<unknown>)(...given)),
    }),
    settle,
    letGo,
    async letAllGo(): Promise<void> {
      await settle();
      while (await letGo());
    },
    async open<Opened>(opening: Promise<Opened>): Promise<Opened> {
      let isOpen = false;
      const opened = opening.finally(() => {
        isOpen = true;
      });
      // Ends on failure, too, as `finally` sets the flag; the caller then gets the rejection.
      while (!isOpen) await letGo();
      return opened;
    },
  };
}

/** For whom nothing happens by time. */
export const stoppedClock = { now: () => 0, pause: () => new Promise<never>(() => {}) };
