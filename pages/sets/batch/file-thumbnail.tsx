/*
 * Draws a picked file as a thumbnail with its name as hint; without a label of its own it shows
 * that name.
 */
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { Thumb } from '../../ui/index.ts';

type FileThumbnailProps = { file: File; label?: string; onRemove?: () => void };

/** A picked picture among the settings. */
export function FileThumbnail({ file, label = file.name, onRemove }: FileThumbnailProps) {
  return <Thumb src={useFileAddress(file)} label={label} hint={file.name} onRemove={onRemove} />;
}
