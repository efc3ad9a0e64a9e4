import { useState } from 'react';
import s from './node-card.module.css';
import { type MediaSources, NodeMediaFallback } from './node-media-fallback.tsx';

type NodeImageBodyProps = MediaSources & {
  /** Another one needs another key. */
  address: string;
  onDimensions: (width: number, height: number) => void;
};

export function NodeImageBody({ address, onDimensions, ...sources }: NodeImageBodyProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  if (!address || state === 'failed') return <NodeMediaFallback type="image" {...sources} />;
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
          onDimensions(naturalWidth, naturalHeight);
        }}
        onError={() => setState('failed')}
      />
    </>
  );
}
