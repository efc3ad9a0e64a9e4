import { type ClipboardEvent, type DragEvent, useState } from 'react';

/** Lets a region take dropped and pasted files, also where a smaller target for them lies in it. */
export function usePictureDrops(onFiles: (files: File[]) => void) {
  const [isOver, setIsOver] = useState(false);
  const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
  return {
    'data-over': isOver || undefined,
    onDragOver: (event: DragEvent) => {
      if (!hasFiles(event)) return;
      event.preventDefault();
      setIsOver(true);
    },
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
    },
    onDrop: (event: DragEvent) => {
      if (!hasFiles(event)) return;
      event.preventDefault();
      setIsOver(false);
      onFiles([...event.dataTransfer.files]);
    },
    onPaste: (event: ClipboardEvent) => {
      const { files } = event.clipboardData;
      // Office programs add a picture of the copied text.
      if (files.length === 0 || event.clipboardData.getData('text/plain')) return;
      event.preventDefault();
      onFiles([...files]);
    },
  };
}
