import { operations } from '../../bridge/desktop-bridge.ts';
import { notAvailable, type Operation, untrustedSender } from '../../bridge/operation.ts';
import type { Handler, Host, Unread } from '../host.ts';
import type { Caller, Platform } from '../platform/platform.ts';

interface BridgeServer {
  readonly serve: Host['serve'];
  /** Lets the operations that no feature has registered say so, instead of leaving the page without an answer. */
  answerRemaining(): void;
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
      return refused ? refused(...unread) : given(operation.refused, untrustedSender);
    });
  }

  return {
    serve,
    answerRemaining() {
      for (const operation of Object.values<Operation>(operations)) {
        if (!served.has(operation.channel)) serve(operation, () => given(operation.unavailable, notAvailable));
      }
    },
  };
}

/** The answer that the operation specifies for this case, or else a rejection. */
function given<Reply>(answer: Reply | undefined, rejection: string): Reply {
  if (answer === undefined) throw new Error(rejection);
  return answer;
}
