import { type ComponentProps, useState } from 'react';
import { DropTarget, Message } from '../../ui/index.ts';
import { acceptedImageFiles, pictureAccept } from './picked-pictures.ts';

type PictureDropTargetProps = Omit<ComponentProps<typeof DropTarget>, 'accept'> & {
  /** Takes what the seller is told about files that are no pictures, '' when there were none. Else it stands below. */
  onNotice?: (notice: string) => void;
};

/** Takes pictures only, also among dropped files, for which the filter of the dialog doesn't hold. */
export function PictureDropTarget({ onFiles, onNotice, ...look }: PictureDropTargetProps) {
  const [notice, setNotice] = useState('');
  const tell = onNotice ?? setNotice;
  return (
    <>
      <DropTarget
        {...look}
        accept={pictureAccept}
        onFiles={(files) => {
          const pictures = acceptedImageFiles(files);
          const others = files.length - pictures.length;
          tell(others > 0 ? `仅支持 JPG、PNG、WEBP 图片，已略过 ${others} 个文件` : '');
          if (pictures.length > 0) onFiles(pictures);
        }}
      />
      <Message bare tone="warning">
        {notice}
      </Message>
    </>
  );
}
