import type { ComponentProps } from 'react';
import { DropTarget } from '../../ui/index.ts';
import { acceptedImageFiles, pictureAccept } from './picked-pictures.ts';

type PictureDropTargetProps = Omit<ComponentProps<typeof DropTarget>, 'accept'> & {
  /** What to tell the seller about files that are no pictures; '' when there were none. */
  onNotice?: (notice: string) => void;
};

/** Takes pictures only, also among dropped files, for which the filter of the dialog doesn't hold. */
export function PictureDropTarget({ onFiles, onNotice, ...look }: PictureDropTargetProps) {
  return (
    <DropTarget
      {...look}
      accept={pictureAccept}
      onFiles={(files) => {
        const pictures = acceptedImageFiles(files);
        const others = files.length - pictures.length;
        onNotice?.(others > 0 ? `仅支持 JPG、PNG、WEBP 图片，已略过 ${others} 个文件` : '');
        if (pictures.length > 0) onFiles(pictures);
      }}
    />
  );
}
