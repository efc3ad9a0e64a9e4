import { operations } from '../../bridge/desktop-bridge.ts';
import { type Operation, untrustedSender } from '../../bridge/operation.ts';
import type { Handler, Host, Unread } from '../host.ts';
import type { Caller, Platform } from '../platform/platform.ts';

interface BridgeServer {
  readonly serve: Host['serve'];
  /** Fails when an operation was forgotten: the page would meet that only where it calls it. */
  requireAll(): void;
}

/** Registers the host's end of the bridge. Whoever isn't trusted gets a refusal, and no work is done. */
export function createBridgeServer(
  platform: Pick<Platform, 'answer'>,
  isTrusted: (caller: Caller) => boolean,
): BridgeServer {
  const served = new Set<string>();

  function serve<Args extends readonly unknown[], Reply>(
    operation: Operation<Args, Reply>,
    handler: Handler<Args, Reply>,
    refused?: (...args: Unread<Args>) => Reply,
  ): void {
    served.add(operation.channel);
    platform.answer(operation.channel, (caller, ...args) => {
      const unread = args as unknown as Unread<Args>;
      if (isTrusted(caller)) return handler(caller, ...unread);
      if (refused) return refused(...unread);
      if (operation.refused === undefined) throw new Error(untrustedSender);
      return operation.refused;
    });
  }

  return {
    serve,
    requireAll() {
      const channels = Object.values<Operation>(operations).map(({ channel }) => channel);
      const missing = channels.filter((channel) => !served.has(channel));
      if (missing.length > 0) throw new Error(`no feature serves ${missing.join(', ')}`);
    },
  };
}
