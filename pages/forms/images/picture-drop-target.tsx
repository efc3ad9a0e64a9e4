import type { ComponentProps } from 'react';
import { DropTarget } from '../../ui/index.ts';

const pictureTypes = ['image/jpeg', 'image/png', 'image/webp'];

/** Takes pictures only, also among dropped files, for which the filter of the dialog doesn't hold. */
export function PictureDropTarget({ onFiles, ...look }: Omit<ComponentProps<typeof DropTarget>, 'accept'>) {
  return (
    <DropTarget
      {...look}
      accept={pictureTypes.join()}
      onFiles={(files) => {
        const pictures = files.filter(({ type }) => pictureTypes.includes(type));
        if (pictures.length > 0) onFiles(pictures);
      }}
    />
  );
}
