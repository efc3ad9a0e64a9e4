/*
 * Shows a chosen file as a thumbnail; the file's name is the hint, and also the label unless
 * another is given.
 */
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { Thumb } from '../../ui/index.ts';

type FileThumbProps = { file: File; label?: string; onRemove?: () => void };

/** A picked picture among the settings. */
export function FileThumb({ file, label = file.name, onRemove }: FileThumbProps) {
  return <Thumb src={useFileAddress(file)} label={label} hint={file.name} onRemove={onRemove} />;
}
