/*
 * Turns a private asset id into a typed `File` for display. The bytes are downloaded, their type
 * is read from their leading bytes, and the result or an error text goes to the callbacks unless a
 * later call or disposal has overtaken it.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { downloadFinalPoseSource } from './own-picture.ts';

const signatures = [
  { type: 'image/png', at: 0, bytes: [137, 80, 78, 71, 13, 10, 26, 10] },
  { type: 'image/jpeg', at: 0, bytes: [255, 216, 255] },
  { type: 'image/avif', at: 4, bytes: [...'ftypavif'].map((letter) => letter.charCodeAt(0)) },
];

export function sniffPoseImageType(picture: Uint8Array): string {
  // Reading past the end gives undefined, which equals no byte, so a picture that is too short
  // matches nothing. For AVIF, bytes 4 to 11 are compared.
  const known = signatures.find(({ at, bytes }) => bytes.every((byte, place) => picture[at + place] === byte));
  if (!known) throw new Refusal('云参考图格式无法预览，请重新选择或上传参考图');
  return known.type;
}

interface PreviewParts {
  downloadAsset(request: { assetId: string }): Promise<unknown>;
  /** Undefined: it shows nothing any more. */
  onPreview(picture: File | undefined): void;
  onError(text: string): void;
}

/** Fetches one private picture at a time; of several only the last one is shown. */
export function createCloudReferencePreview({ downloadAsset, onPreview, onError }: PreviewParts) {
  const begin = newestOnly();
  let isDisposed = false;
  return {
    async show(assetId: string): Promise<void> {
      if (isDisposed) return;
      const isWanted = begin();
      // The old preview goes before the id is checked, so a blank id clears the display and also
      // retires a download still under way.
      onPreview(undefined);
      if (!assetId.trim()) return;
      try {
        const bytes = await downloadFinalPoseSource(assetId, { downloadAsset });
        if (isWanted()) onPreview(new File([bytes], assetId, { type: sniffPoseImageType(bytes) }));
      } catch (error) {
        if (isWanted()) onError(messageForSeller(error, '云参考图预览失败，请稍后重试'));
      }
    },
    dispose(): void {
      isDisposed = true;
      // Taking a new turn makes a running download unwanted, so it reports neither picture nor
      // error after disposal.
      begin();
    },
  };
}
