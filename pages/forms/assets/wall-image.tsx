/*
 * Shows one card's picture, where local ones load a small preview in turn and others get their
 * address directly.
 */
import { useLayoutEffect, useRef } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import { loadInTurn } from './load-in-turn.ts';

/** The image of a card on a `LongWall`, inside its `Picture`. */
export function WallImage({ address, onError }: { address: string; onError?: () => void }) {
  const image = useRef<HTMLImageElement>(null);
  const small = smallPreviewAddress(address);
  const isLocal = small !== address;
  // The cleanup gives up a turn still waiting when the card goes or its address changes.
  useLayoutEffect(() => {
    return isLocal && image.current ? loadInTurn(image.current, small) : undefined;
  }, [isLocal, small]);
  return (
    <img ref={image} src={isLocal ? undefined : address} alt="" decoding="async" draggable={false} onError={onError} />
  );
}
