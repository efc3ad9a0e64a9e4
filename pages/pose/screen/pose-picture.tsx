import type { ComponentProps } from 'react';
import { drawableAddress } from '../../core/base/drawable-address.ts';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { Picture } from '../../ui/index.ts';

/** Where the picture of a pose comes from: a file, or an address that the service names. */
export interface PoseImage {
  file?: File | undefined;
  address?: string | undefined;
}

type PosePictureProps = Omit<ComponentProps<typeof Picture>, 'src' | 'children'> & { image: PoseImage };

export function PosePicture({ image: { file, address }, ...look }: PosePictureProps) {
  const fileAddress = useFileAddress(file);
  return <Picture {...look} src={drawableAddress(file ? fileAddress : address)} />;
}
