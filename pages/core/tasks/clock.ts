/** Time for work that waits; tests hand in a clock that they move themselves. */
export interface Clock {
  now: () => number;
  pause: (ms: number) => Promise<void>;
}

export const pageClock: Clock = {
  now: () => Date.now(),
  pause: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
};
