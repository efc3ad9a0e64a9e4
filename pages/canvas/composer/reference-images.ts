/*
 * Turns the image cards among the given nodes into references with a label and a matching text
 * token, in the order given.
 */
import type { ExternalImageRef } from '../../forms/composer/composer-image.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { nodeMediaAddress } from '../document/node-reading.ts';

/** The pictures that feed a card, as the shared composer cites them. */
export function composerReferenceImages(nodes: readonly CanvasNode[]): ExternalImageRef[] {
  return nodes
    .filter(({ type }) => type === 'image')
    .map((node, index) => {
      const { id, title, current_payload: payload } = node;
      // Counted after the filter: for image, video, image the labels end in 1 and 2, not 3.
      const label = `参考图${index + 1}`;
      return {
        id,
        url: nodeMediaAddress(node),
        fileName: title || label,
        role: 'reference',
        label,
        insertedToken: `[参考图:${label}]`,
        ...(typeof payload?.asset_id === 'string' && { asset_id: payload.asset_id }),
      };
    });
}
