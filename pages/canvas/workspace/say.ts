import type { StoreApi } from 'zustand/vanilla';
import type { ScreenState } from './workspace.ts';

/** What was done needs no answer and goes by itself. */
export const doneMs = 3_200;
export const hintMs = 2_600;

/**
 * The notice of the screen. With `forMs` it tells of no failure and goes after that time, unless something else is said
 * meanwhile.
 */
export type Say = (notice: string, forMs?: number) => void;

export function createSay(screen: StoreApi<ScreenState>, isOpen: () => boolean): Say {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (notice, forMs) => {
    if (!isOpen()) return;
    clearTimeout(timer);
    screen.setState({ notice, hint: forMs ? notice : '' });
    if (forMs)
      timer = setTimeout(() => screen.setState((now) => (now.notice === notice ? { notice: '' } : now)), forMs);
  };
}
