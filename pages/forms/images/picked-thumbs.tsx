import { Thumb } from '../../ui/index.ts';
import { useFileAddress } from '../file-preview-image.tsx';

/** Larger than a thumb on any screen. */
const thumbSide = 160;

type PickedThumbsProps = {
  files: readonly File[];
  /** Stands before the number of each. */
  label: string;
  onChange: (files: File[]) => void;
};

/** Picked pictures for a `Strip`. Each can be taken out again. */
export function PickedThumbs({ files, label, onChange }: PickedThumbsProps) {
  return files.map((file, index) => (
    <PickedThumb
      // biome-ignore lint/suspicious/noArrayIndexKey: the same file may have been picked twice
      key={`${index}:${file.name}`}
      file={file}
      label={`${label}${index + 1}`}
      onRemove={() => onChange(files.toSpliced(index, 1))}
    />
  ));
}

function PickedThumb({ file, label, onRemove }: { file: File; label: string; onRemove: () => void }) {
  return <Thumb src={useFileAddress(file, thumbSide)} label={label} hint={file.name} onRemove={onRemove} />;
}
