/*
 * Draws a picture over a backdrop of the same address until it has loaded, then reports its
 * natural size. A failed load sets the flag from the shared useBroken hook, and the fallback takes
 * over with a message and a reload button.
 */
import { useState } from 'react';
import { useBroken } from '../../ui/index.ts';
import s from './node-card.module.css';
import { type MediaSources, NodeMediaFallback } from './node-media-fallback.tsx';

type NodeImageBodyProps = MediaSources & {
  /** Another one needs another key. */
  address: string;
  onDimensions: (width: number, height: number) => void;
};

export function NodeImageBody({ address, onDimensions, ...sources }: NodeImageBodyProps) {
  const [isLoaded, setLoaded] = useState(false);
  const [isBroken, setBroken] = useBroken();
  // Comes before the broken check: a card without an address is merely empty, so it gets neither
  // an alert nor a reload button.
  if (!address) return <NodeMediaFallback type="image" {...sources} />;
  if (isBroken) return <NodeMediaFallback type="image" problem="图片无法显示，请检查网络或图片格式" {...sources} />;
  return (
    <>
      {!isLoaded && <img className={s.backdrop} src={address} alt="" draggable={false} decoding="async" />}
      <img
        className={s.media}
        src={address}
        alt="画布节点预览"
        draggable={false}
        decoding="async"
        data-loading={!isLoaded || undefined}
        onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
          // Removes the backdrop and the loading mark in the same render.
          setLoaded(true);
          onDimensions(naturalWidth, naturalHeight);
        }}
        onError={setBroken}
      />
    </>
  );
}
