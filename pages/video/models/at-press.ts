import { race } from '../../core/base/race.ts';

/** Enough for a slow line, and bearable on one that hangs. */
const longestWaitMs = 8_000;

/** For what a press asks anew before it orders. Fails without an answer in time: then what the page knows has to do. */
export const atPress = <Answer>(ask: (ended: AbortSignal) => Promise<Answer>): Promise<Answer> =>
  race({ timeoutMs: longestWaitMs }, ask);
