import { type ComponentProps, useState } from 'react';
import { DropTarget, Message } from '../../ui/index.ts';
import { pictureAccept } from './picked-pictures.ts';
import { takeFiles } from './take-files.ts';

type PictureDropTargetProps = Omit<ComponentProps<typeof DropTarget>, 'accept'> & {
  /** How many it takes. */
  room?: number;
  /**
   * Takes what the seller is told about files that are left out, '' when there were none. Else it stands below, and goes
   * with the target.
   */
  onNotice?: (notice: string) => void;
};

/** Takes pictures only, also among dropped files, for which the filter of the dialog doesn't hold. */
export function PictureDropTarget({ room, onFiles, onNotice, ...look }: PictureDropTargetProps) {
  const [notice, setNotice] = useState('');
  const tell = onNotice ?? setNotice;
  return (
    <>
      <DropTarget
        {...look}
        accept={pictureAccept}
        onFiles={(files) => {
          const { taken, leftOut } = takeFiles(files, pictureAccept, look.multiple === false ? 1 : room);
          tell(leftOut);
          if (taken.length > 0) onFiles(taken);
        }}
      />
      <Message bare tone="warning">
        {notice}
      </Message>
    </>
  );
}
