import { useEffect, useEffectEvent } from 'react';

/** Runs whenever the page comes into view: it stays mounted behind others, and what it shows grows old. */
export function useWhenShown(active: boolean, work: () => unknown): void {
  const show = useEffectEvent(work);
  useEffect(() => {
    if (active) show();
  }, [active]);
}
