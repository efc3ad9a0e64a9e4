import { type ComponentProps, useRef, useState } from 'react';
import { MaterialSourceDialog } from '../../forms/assets/material-source-dialog.tsx';
import { acceptedImageFiles, pictureAccept } from '../../forms/images/picked-pictures.ts';
import { DropTarget, Message } from '../../ui/index.ts';
import type { MaterialKind } from './material.ts';

const accepted: Record<MaterialKind, string> = {
  image: pictureAccept,
  video: 'video/mp4,video/quicktime,video/webm,.mp4,.mov,.webm,.m4v',
  audio: 'audio/mpeg,audio/wav,audio/x-m4a,audio/mp4,.mp3,.wav,.m4a',
};

type MaterialDropProps = Omit<ComponentProps<typeof DropTarget>, 'accept' | 'onPress'> & { kind: MaterialKind };

/** Takes materials of one kind from the computer or the asset library, dropped or pasted too. */
export function MaterialDrop({ kind, onFiles, multiple = true, ...look }: MaterialDropProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const [isAsking, setAsking] = useState(false);
  const [notice, setNotice] = useState('');
  const accept = accepted[kind];
  function take(files: readonly File[]) {
    const fitting = acceptedImageFiles(files, accept);
    const others = files.length - fitting.length;
    setNotice(others > 0 ? `格式不支持，已略过 ${others} 个文件` : '');
    if (fitting.length > 0) onFiles(multiple ? fitting : fitting.slice(0, 1));
  }

  return (
    <>
      <DropTarget
        {...look}
        accept={accept}
        multiple={multiple}
        onFiles={take}
        onPaste={take}
        onPress={() => setAsking(true)}
      />
      <Message bare tone="warning">
        {notice}
      </Message>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        multiple={multiple}
        onChange={({ currentTarget: input }) => {
          take([...(input.files ?? [])]);
          input.value = ''; // the same file may come again
        }}
      />
      {isAsking && (
        <MaterialSourceDialog
          accept={accept}
          multiple={multiple}
          onComputer={() => chooser.current?.click()}
          onFiles={take}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}
