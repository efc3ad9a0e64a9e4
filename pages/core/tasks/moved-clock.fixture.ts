import type { Clock } from './clock.ts';

/** A clock for tests that stands still until it is told to go on. */
export function movedClock(startedAt = Date.now()) {
  let time = startedAt;
  const waiting = new Set<{ until: number; go: () => void }>();
  const clock: Clock = {
    now: () => time,
    pause: async (ms) => {
      if (ms > 0) await new Promise<void>((go) => waiting.add({ until: time + ms, go }));
    },
  };

  /** Lets time pass, and then everything happen that was due. */
  async function pass(ms: number): Promise<void> {
    time += ms;
    for (const pause of waiting) {
      if (pause.until > time) continue;
      waiting.delete(pause);
      pause.go();
    }
    await settled();
  }

  /** Goes on to the pause that ends next. */
  function skip(): void {
    const next = [...waiting].reduce((one, other) => (other.until < one.until ? other : one));
    waiting.delete(next);
    time = next.until;
    next.go();
  }

  async function passWhile(work: Promise<unknown>): Promise<void> {
    let isOver = false;
    void work.finally(() => {
      isOver = true;
    });
    while (!isOver) await pass(1_000);
  }

  return { clock, pass, skip, passWhile };
}

/** Lets everything happen that is due. */
export const settled = () => new Promise((resolve) => setTimeout(resolve, 0));
