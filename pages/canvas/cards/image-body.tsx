/*
 * Shows a picture and reports its size after loading. The state leaves loading for loaded or
 * failed and is never set back here, which is why a new address needs a new key. With no address,
 * or after a failure, the fallback offers the two ways to supply a picture.
 */
import { useState } from 'react';
import { MediaFallback, type MediaSources } from './media-fallback.tsx';
import s from './node-card.module.css';

type ImageBodyProps = MediaSources & {
  /** Another one needs another key. */
  address: string;
  onDimensions: (width: number, height: number) => void;
};

export function ImageBody({ address, onDimensions, ...sources }: ImageBodyProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  if (!address || state === 'failed') return <MediaFallback type="image" {...sources} />;
  return (
    <>
      {state === 'loading' && <img className={s.backdrop} src={address} alt="" draggable={false} decoding="async" />}
      <img
        className={s.media}
        src={address}
        alt="画布节点预览"
        draggable={false}
        decoding="async"
        data-loading={state === 'loading' || undefined}
        onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
          setState('loaded');
          // These are the file's own dimensions, independent of how large the card draws it.
          onDimensions(naturalWidth, naturalHeight);
        }}
        onError={() => setState('failed')}
      />
    </>
  );
}
