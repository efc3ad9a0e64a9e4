import { useState } from 'react';
import { Viewer } from '../../ui/index.ts';

type ResultPreviewDialogProps = {
  title: string | undefined;
  images: readonly string[];
  /** They play in place of being looked at. */
  areFilms?: boolean;
  /** Where it begins, from 0. */
  index: number;
  onClose: () => void;
};

/** The results of one task, one at a time. */
export function ResultPreviewDialog({ title, images, areFilms, index, onClose }: ResultPreviewDialogProps) {
  const [position, setPosition] = useState(index + 1);
  const name = title || '生成结果';
  return (
    <Viewer title={name} position={position} count={images.length} onMove={setPosition} onClose={onClose}>
      {areFilms ? (
        // biome-ignore lint/a11y/useMediaCaption: nobody has written any for a new film
        <video key={position} src={images[position - 1]} controls autoPlay />
      ) : (
        <img src={images[position - 1]} alt={`${name} 第 ${position} 张`} />
      )}
    </Viewer>
  );
}
