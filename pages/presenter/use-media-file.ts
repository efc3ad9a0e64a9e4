import { type RefObject, useEffect, useRef, useState } from 'react';
import { fetchMedia, resolveMediaAddress } from './media.ts';

const mostAtOnce = 2;
let loading = 0;
const waiting: (() => void)[] = [];

/** Whole films go through here: two at a time, so that the first ones play soon. */
async function inTurn(load: () => Promise<void>): Promise<void> {
  if (loading >= mostAtOnce) await new Promise<void>((go) => waiting.push(go));
  loading++;
  try {
    await load();
  } finally {
    loading--;
    waiting.shift()?.();
  }
}

/** True from the moment when the element first comes into sight. */
function useSeen(element: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    if (isSeen || !element.current) return undefined;
    const observer = new IntersectionObserver((entries) => setSeen(entries.some((entry) => entry.isIntersecting)));
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isSeen]);
  return isSeen;
}

type MediaFile = { state: 'loading' | 'failed' | 'unusable'; url?: undefined } | { state: 'ready'; url: string };

/**
 * The file behind an address, from the page's memory. It is fetched when its card comes into sight, and goes with the
 * card. A storage signs its addresses anew with every reply; what is loaded already plays on.
 */
export function useMediaFile(element: RefObject<Element | null>, address: string, accessToken?: string): MediaFile {
  const [file, setFile] = useState<MediaFile>({ state: 'loading' });
  const loaded = useRef('');
  const isSeen = useSeen(element);
  const usable = resolveMediaAddress(address);
  const path = usable?.split('?')[0];

  // biome-ignore lint/correctness/useExhaustiveDependencies: another file, or another account, ends what is shown
  useEffect(
    () => () => {
      URL.revokeObjectURL(loaded.current);
      loaded.current = '';
      setFile({ state: 'loading' });
    },
    [path, accessToken],
  );

  useEffect(() => {
    if (!isSeen || !usable || loaded.current) return undefined;
    let isWanted = true;
    setFile({ state: 'loading' });
    inTurn(async () => {
      if (!isWanted) return;
      const media = await fetchMedia(usable, accessToken);
      if (!isWanted) return;
      loaded.current = URL.createObjectURL(media);
      setFile({ state: 'ready', url: loaded.current });
    }).catch(() => {
      if (isWanted) setFile({ state: 'failed' });
    });
    return () => {
      isWanted = false;
    };
  }, [isSeen, usable, accessToken]);

  return usable ? file : { state: 'unusable' };
}
