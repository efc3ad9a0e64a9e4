import type { ExternalImageRef } from '../../forms/composer/composer-image.ts';
import type { CanvasNode } from '../document/canvas-records.ts';

/** The pictures that feed a card, as the shared composer cites them. */
export function composerReferenceImages(nodes: readonly CanvasNode[]): ExternalImageRef[] {
  return nodes
    .filter(({ type }) => type === 'image')
    .map(({ id, title, current_payload: payload }, index) => {
      const label = `参考图${index + 1}`;
      const url = [payload?.preview_url, payload?.download_url].find(
        (address) => typeof address === 'string' && address,
      );
      return {
        id,
        url: String(url ?? ''),
        fileName: title || label,
        role: 'reference',
        label,
        insertedToken: `[参考图:${label}]`,
        ...(typeof payload?.asset_id === 'string' && { asset_id: payload.asset_id }),
      };
    });
}
