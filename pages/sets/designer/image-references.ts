import type { SetPromptItem } from './image-types.ts';
import type { SetMaterial } from './materials.ts';

/** The photos that a row names, as a request of the 3.5 model does. */
export function imageReferences({ references }: SetPromptItem, materials: readonly SetMaterial[]) {
  return references.flatMap((token) => {
    const material = materials.find((one) => one.token === token);
    if (!material) return [];
    const { asset_id, url } = material;
    return { role: 'reference_image', ...(asset_id ? { asset_id } : { url }) };
  });
}
