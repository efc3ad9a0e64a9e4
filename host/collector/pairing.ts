import { takeTurns } from '../files/take-turns.ts';

const extensionOrigin = /^chrome-extension:\/\/[a-p]{32}$/;

/** Browsers name an extension by 32 letters from a to p. */
export const isExtensionOrigin = (origin: unknown): origin is string =>
  typeof origin === 'string' && extensionOrigin.test(origin);

interface PairingTools {
  /** Asks the seller; true when he trusts the extension. */
  confirm(origin: string): Promise<boolean>;
  /** Writes the whole list. */
  persist(origins: string[]): Promise<void>;
  now?: () => number;
}

export interface ExtensionPairing {
  /** Whether the extension may come in; the seller is asked about an unknown one. Never fails. */
  request(origin: string): Promise<boolean>;
  /** Removes every pairing, at once for the running program. Fails when the list could not be written. */
  revoke(): Promise<void>;
}

/** Any extension can make the question appear, so it does so once a minute at most. */
const pauseBetweenQuestions = 60_000;

export function createExtensionPairing(
  paired: Set<string>,
  { confirm, persist, now = Date.now }: PairingTools,
): ExtensionPairing {
  const inTurn = takeTurns();
  let open: { origin: string; answer: Promise<boolean> } | undefined;
  let nextQuestion = 0;
  /** Raised by each revocation: an answer that was asked for before it pairs nobody. */
  let revision = 0;

  async function ask(origin: string): Promise<boolean> {
    const asked = revision;
    if (!(await confirm(origin))) return false;
    return inTurn(async () => {
      if (revision !== asked) return false;
      await persist([...paired, origin]);
      // Revoked during the write: the empty list is written next.
      if (revision !== asked) return false;
      paired.add(origin);
      return true;
    });
  }

  return {
    async request(origin) {
      if (!isExtensionOrigin(origin)) return false;
      if (paired.has(origin)) return true;
      if (open) return open.origin === origin && open.answer;
      const pause = nextQuestion - now();
      // A longer one comes from a clock that was put back since.
      if (pause > 0 && pause <= pauseBetweenQuestions) return false;
      nextQuestion = now() + pauseBetweenQuestions;
      const answer = ask(origin)
        .catch(() => false)
        .finally(() => {
          open = undefined;
        });
      open = { origin, answer };
      return answer;
    },

    async revoke() {
      revision += 1;
      paired.clear();
      nextQuestion = 0;
      await inTurn(() => persist([]));
    },
  };
}
