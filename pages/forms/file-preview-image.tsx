import { type ComponentProps, useEffect, useState } from 'react';
import { Picture } from '../ui/index.ts';
import { reducedPicture } from './images/reduced-picture.ts';

/** An address under which the page can show a picked file; undefined until it is made. It ends with its user. */
export function useFileAddress(file: File | undefined, longestSide?: number): string | undefined {
  const [made, setMade] = useState<{ file: File; address: string }>();

  useEffect(() => {
    let address: string | undefined;
    let isWanted = true;
    if (file) {
      reducedPicture(file, longestSide).then((picture) => {
        if (!isWanted) return;
        address = URL.createObjectURL(picture);
        setMade({ file, address });
      });
    }
    return () => {
      isWanted = false;
      setMade(undefined);
      if (address) URL.revokeObjectURL(address);
    };
  }, [file, longestSide]);

  return file && made?.file === file ? made.address : undefined;
}

type FilePreviewImageProps = Omit<ComponentProps<typeof Picture>, 'src' | 'children'> & { file: File };

/** A picked file as a picture. */
export function FilePreviewImage({ file, ...look }: FilePreviewImageProps) {
  return <Picture {...look} src={useFileAddress(file)} />;
}
