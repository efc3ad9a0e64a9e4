import { useCallback, useEffect, useState } from 'react';
import { useLayerActive } from './ground.ts';

/** Of the pages that show. */
const readers = new Set<() => void>();

/** Reads everything again that could not be read. */
export function readBrokenAgain(): void {
  for (const readAgain of readers) readAgain();
}

// The controls are also loaded where there is no window.
if (typeof window !== 'undefined') window.addEventListener('online', readBrokenAgain);

/**
 * Whether a picture or film could not be read, and the function that says so. It counts until `readBrokenAgain`, the return of
 * the line, or the next time that the page is shown: a disk may have been asleep, or a file still on its way from the cloud.
 */
export function useBroken(): [isBroken: boolean, setBroken: () => void] {
  const isShown = useLayerActive();
  const [isBroken, setBroken] = useState(false);
  useEffect(() => {
    const readAgain = () => setBroken(false);
    // Once that ends, and not at the first showing: what fails quickly has done so before this runs.
    if (!isShown) return readAgain;
    readers.add(readAgain);
    return () => void readers.delete(readAgain);
  }, [isShown]);
  return [isBroken, useCallback(() => setBroken(true), [])];
}
