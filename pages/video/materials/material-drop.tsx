import { type ComponentProps, type ReactNode, useRef, useState } from 'react';
import { MaterialSourceDialog } from '../../forms/assets/material-source-dialog.tsx';
import { useFileDrops } from '../../forms/composer/use-picture-drops.ts';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import { DropTarget } from '../../ui/index.ts';
import type { MaterialKind } from './material.ts';

const accepted: Record<MaterialKind, string> = {
  image: pictureAccept,
  video: 'video/mp4,video/quicktime,video/webm,.mp4,.mov,.webm,.m4v',
  audio: 'audio/mpeg,audio/wav,audio/x-m4a,audio/mp4,.mp3,.wav,.m4a',
};

type MaterialDropProps = Omit<ComponentProps<typeof DropTarget>, 'accept' | 'multiple' | 'onPress'> & {
  kind: MaterialKind;
  /** How many it takes. */
  room: number;
  /** Gets what the seller has to know about files that are left out. */
  tell: (sentence: string, hasFailed: boolean) => void;
};

/** Takes materials of one kind from the computer or the asset library, dropped or pasted too. */
export function MaterialDrop({ kind, room, tell, onFiles, ...look }: MaterialDropProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const [isAsking, setAsking] = useState(false);
  const accept = accepted[kind];
  const multiple = room > 1;
  const take = (files: readonly File[]) => takeMaterials(files, { kind, room, tell, onFiles });

  return (
    <>
      <DropTarget {...look} accept={accept} onFiles={take} onPaste={take} onPress={() => setAsking(true)} />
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

type MaterialPlaceProps = Pick<MaterialDropProps, 'kind' | 'tell' | 'onFiles'> & { children: ReactNode };

/** Holds the one material of a field. What is dropped on it takes its place. */
export function MaterialPlace({ children, ...field }: MaterialPlaceProps) {
  const drops = useFileDrops((files) => takeMaterials(files, { ...field, room: 1 }));
  return <div {...drops}>{children}</div>;
}

function takeMaterials(
  files: readonly File[],
  { kind, room, tell, onFiles }: Pick<MaterialDropProps, 'kind' | 'room' | 'tell' | 'onFiles'>,
): void {
  const { taken, leftOut } = takeFiles(files, accepted[kind], room);
  if (taken.length > 0) onFiles(taken);
  if (leftOut) tell(leftOut, true);
}
