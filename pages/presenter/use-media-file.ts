import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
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

/** Someone listens or watches, or has paused half way. */
const isInUse = (place: Element) =>
  Array.from(place.querySelectorAll<HTMLMediaElement>('audio, video')).some(
    ({ paused, currentTime }) => !paused || currentTime > 0,
  );

/**
 * Whether the file is wanted: its place can be seen, or it is in use. The browser keeps only so much in memory, and what
 * comes on top can't be played. A hidden page, whose places have no height, keeps what it has.
 */
function useInSight(element: RefObject<Element | null>): boolean {
  const [isInSight, setInSight] = useState(false);
  useEffect(() => {
    const place = element.current;
    if (!place) return undefined;
    const observer = new IntersectionObserver((entries) => {
      const { isIntersecting = false, boundingClientRect } = entries.at(-1) ?? {};
      if (boundingClientRect?.height) setInSight(isIntersecting || isInUse(place));
    });
    observer.observe(place);
    return () => observer.disconnect();
  }, [element]);
  return isInSight;
}

type MediaFile = { state: 'loading' | 'failed' | 'unusable'; url?: undefined } | { state: 'ready'; url: string };

/**
 * The file behind an address, from the page's memory. It comes and goes with the sight of its card. A storage signs its
 * addresses anew with every reply; what is loaded already plays on.
 */
export function useMediaFile(
  element: RefObject<Element | null>,
  address: string,
  accessToken?: string,
): MediaFile & { onError: () => void } {
  const [file, setFile] = useState<MediaFile>({ state: 'loading' });
  const loaded = useRef('');
  const isInSight = useInSight(element);
  const usable = resolveMediaAddress(address);
  const path = usable?.split('?')[0];

  const end = useCallback((state: 'loading' | 'failed') => {
    URL.revokeObjectURL(loaded.current);
    loaded.current = '';
    setFile({ state });
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another file, or another account, ends what is shown
  useEffect(() => () => end('loading'), [end, path, accessToken, isInSight]);

  useEffect(() => {
    if (!isInSight || !usable || loaded.current) return undefined;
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
  }, [isInSight, usable, accessToken]);

  const onError = () => end('failed');
  return usable ? { ...file, onError } : { state: 'unusable', onError };
}
