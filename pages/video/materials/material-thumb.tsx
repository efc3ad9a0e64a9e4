import { AudioLines } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { drawableAddress } from '../../core/base/drawable-address.ts';
import { useFileAddress } from '../../forms/file-preview-image.tsx';
import { useWholeFile } from '../../forms/use-whole-file.ts';
import { Icon, Spinner, Thumb, Viewer } from '../../ui/index.ts';
import type { Material } from './material.ts';

/** Larger than a thumb on any screen. */
const thumbSide = 160;
/** Large enough for any window, small enough to be decoded at once. */
const previewSide = 2400;

type MaterialThumbProps = {
  material: Material;
  label: string;
  /** It is on its way to the service. */
  uploading?: boolean | undefined;
  onRemove?: (() => void) | undefined;
};

/** A material among the settings. A press shows it large. */
export function MaterialThumb({ material, label, uploading, onRemove }: MaterialThumbProps) {
  const [isOpen, setOpen] = useState(false);
  const address = useMaterialAddress(material, thumbSide);
  return (
    <>
      <Thumb src={address} label={label} onOpen={() => setOpen(true)} onRemove={onRemove}>
        {uploading ? <UploadingMark /> : standIn(material, address)}
      </Thumb>
      {isOpen && <MaterialViewer material={material} label={label} onClose={() => setOpen(false)} />}
    </>
  );
}

/** Takes the place of a material until the service has it. */
export const UploadingMark = () => (
  <span role="status" aria-label="上传中">
    <Spinner />
  </span>
);

/** What is shown of a material that is no picture. */
function standIn({ kind }: Material, address: string | undefined): ReactNode {
  if (kind === 'video' && address) return <video src={address} muted preload="metadata" />;
  if (kind !== 'audio') return undefined;
  return (
    <span>
      <Icon of={AudioLines} size={20} />
    </span>
  );
}

type MaterialViewerProps = { material: Material; label: string; onClose: () => void };

export function MaterialViewer({ material, label, onClose }: MaterialViewerProps) {
  const address = useMaterialAddress(material, previewSide);
  return (
    <Viewer label="素材预览" title={`${label} · ${material.name}`} onClose={onClose}>
      {!address && <Spinner />}
      {address && material.kind === 'image' && <img src={address} alt={label} />}
      {/* biome-ignore lint/a11y/useMediaCaption: the seller's own material */}
      {address && material.kind === 'video' && <video src={address} controls autoPlay />}
      {/* biome-ignore lint/a11y/useMediaCaption: the seller's own material */}
      {address && material.kind === 'audio' && <audio src={address} controls autoPlay />}
    </Viewer>
  );
}

/** Where the page can show it: pictures in a size that is quickly drawn, all others as they are. */
export function useMaterialAddress({ kind, file, url }: Material, longestSide: number): string | undefined {
  const isImage = kind === 'image';
  const reduced = useFileAddress(isImage ? file : undefined, longestSide);
  const whole = useWholeFile(isImage ? undefined : file);
  if (!file) return drawableAddress(url);
  return isImage ? reduced : whole;
}
