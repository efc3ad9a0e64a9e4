import { useCallback, useEffect, useState } from 'react';
import { useLayerActive } from './ground.ts';

/**
 * Whether a picture could not be read, and the function that says so. It counts until the page is shown the next time: a disk
 * may have been asleep, or a file still on its way from the cloud.
 */
export function useBroken(): [isBroken: boolean, setBroken: () => void] {
  const isShown = useLayerActive();
  const [isBroken, setBroken] = useState(false);
  useEffect(() => {
    if (isShown) setBroken(false);
  }, [isShown]);
  return [isBroken, useCallback(() => setBroken(true), [])];
}
