import { useEffect, useEffectEvent } from 'react';
import { useDialogOpen, useLayerActive } from '../../ui/index.ts';
import { acceptedImageFiles } from './picked-pictures.ts';

/** Office programs add a picture of the copied text, which stays text. */
export const pastedFiles = (data: DataTransfer | null): File[] =>
  !data || data.getData('text/plain') ? [] : [...data.files];

/**
 * Takes pasted pictures wherever the focus is, as long as nothing lies over the page. Files that were copied with them come
 * along: whoever takes the pictures says how many it leaves out.
 */
export function usePastedPictures(onFiles: (files: File[]) => void): void {
  const isShown = useLayerActive();
  const isCovered = useDialogOpen();
  const isListening = isShown && !isCovered;
  const paste = useEffectEvent((event: ClipboardEvent) => {
    // A target with the focus has taken them.
    const files = event.defaultPrevented ? [] : pastedFiles(event.clipboardData);
    if (acceptedImageFiles(files, 'image/*').length === 0) return;
    event.preventDefault();
    onFiles(files);
  });
  useEffect(() => {
    if (!isListening) return undefined;
    const listen = (event: ClipboardEvent) => paste(event);
    window.addEventListener('paste', listen);
    return () => window.removeEventListener('paste', listen);
  }, [isListening]);
}
