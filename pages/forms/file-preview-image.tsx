import { type ComponentProps, useEffect, useState } from 'react';
import { Picture } from '../ui/index.ts';

/** An address under which the page can show a picked file; undefined until it is made. It ends with its user. */
export function useFileAddress(file: File): string | undefined {
  const [made, setMade] = useState<{ file: File; address: string }>();

  useEffect(() => {
    const address = URL.createObjectURL(file);
    setMade({ file, address });
    return () => URL.revokeObjectURL(address);
  }, [file]);

  return made?.file === file ? made.address : undefined;
}

type FilePreviewImageProps = Omit<ComponentProps<typeof Picture>, 'src' | 'children'> & { file: File };

/** A picked file as a picture. */
export function FilePreviewImage({ file, ...look }: FilePreviewImageProps) {
  const address = useFileAddress(file);
  return (
    <Picture {...look} src={address}>
      {address ? undefined : <span />}
    </Picture>
  );
}
