import { Picture } from '../../ui/index.ts';
import { useFileAddress } from '../file-preview-image.tsx';
import type { ComposerImage } from './composer-image.ts';

/** The image among settings, or a glyph where the page has no address for it. */
export function ComposerPicture({ image: { file, url } }: { image: ComposerImage }) {
  const small = useFileAddress(file);
  return (
    <Picture src={file ? small : url} alt="" fill>
      {file || url ? undefined : <span>图</span>}
    </Picture>
  );
}
