import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { Thumb } from '../../ui/index.ts';
import type { Material } from './material.ts';

/** Larger than a thumb on any screen. */
const thumbSide = 160;

export function MaterialThumb(props: { material: Material; label: string; onRemove?: (() => void) | undefined }) {
  const { material, ...rest } = props;
  const picked = useFileAddress(material.file, thumbSide);
  return <Thumb src={material.file ? picked : material.url} {...rest} />;
}
