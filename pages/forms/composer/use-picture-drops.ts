import { type ClipboardEvent, type DragEvent, useState } from 'react';
import { pastedFiles } from '../images/pasted-files.ts';

/** Lets a region take dropped and pasted files. */
export function usePictureDrops(onFiles: (files: File[]) => void) {
  return {
    ...useFileDrops(onFiles),
    onPaste: (event: ClipboardEvent) => {
      const files = pastedFiles(event.clipboardData);
      if (files.length === 0) return;
      event.preventDefault();
      onFiles(files);
    },
  };
}

/** Lets a region take dropped files. What lies in it to take files takes its own, and a locked form takes none. */
export function useFileDrops(onFiles: (files: File[]) => void) {
  const [isOver, setIsOver] = useState(false);
  const isMeant = ({ dataTransfer, target, currentTarget }: DragEvent) =>
    dataTransfer.types.includes('Files') &&
    !(target as Element).matches('input[type="file"]:enabled') &&
    !currentTarget.closest('fieldset:disabled');
  return {
    'data-over': isOver || undefined,
    onDragOver: (event: DragEvent) => {
      if (!isMeant(event)) return;
      event.preventDefault();
      setIsOver(true);
    },
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
    },
    onDrop: (event: DragEvent) => {
      setIsOver(false);
      if (!isMeant(event)) return;
      event.preventDefault();
      onFiles([...event.dataTransfer.files]);
    },
  };
}
