import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Picture } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { AssetPicture } from './asset-tile.tsx';
import { canvasNodeAsset } from './node-asset.ts';

/** The first frame of a card's film: many films have the same title. A board has dozens, so it loads once it is in sight. */
export function FilmFrame({ node }: { node: CanvasNode | undefined }) {
  const [isSeen, setSeen] = useState(false);
  const asset = node && canvasNodeAsset(node);
  return (
    <Picture alt="" fill>
      {isSeen ? asset && <AssetPicture key={asset.url} asset={asset} /> : <Unseen onSeen={() => setSeen(true)} />}
    </Picture>
  );
}

function Unseen({ onSeen }: { onSeen: () => void }) {
  const place = useRef<HTMLSpanElement>(null);
  const see = useEffectEvent(onSeen);
  useEffect(() => {
    if (!place.current) return undefined;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && see());
    observer.observe(place.current);
    return () => observer.disconnect();
  }, []);
  return <span ref={place} />;
}
