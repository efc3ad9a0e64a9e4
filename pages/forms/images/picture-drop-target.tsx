import type { ComponentProps } from 'react';
import { DropTarget } from '../../ui/index.ts';
import { acceptedImageFiles, pictureAccept } from './picked-pictures.ts';

/** Takes pictures only, also among dropped files, for which the filter of the dialog doesn't hold. */
export function PictureDropTarget({ onFiles, ...look }: Omit<ComponentProps<typeof DropTarget>, 'accept'>) {
  return (
    <DropTarget
      {...look}
      accept={pictureAccept}
      onFiles={(files) => {
        const pictures = acceptedImageFiles(files);
        if (pictures.length > 0) onFiles(pictures);
      }}
    />
  );
}
