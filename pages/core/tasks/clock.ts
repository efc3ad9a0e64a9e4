/** Time for work that waits; tests hand in a clock that they move themselves. */
export interface Clock {
  now: () => number;
  pause: (ms: number) => Promise<void>;
}

export const pageClock: Clock = {
  now: () => Date.now(),
  pause: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
};

/** Pauses between questions about one task get no longer than this. */
export const longestPause = 300_000;

/** Whether such a pause lasts. One that seems to be longer was begun before the clock was put back, and is over. */
export const isPaused = (until: number, now: number): boolean => now < until && until <= now + longestPause;
