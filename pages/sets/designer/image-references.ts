import type { SetPromptItem } from './image-types.ts';
import { type SetMaterial, tokenPattern } from './materials.ts';

/** The photos that a row names, in the order in which they are sent. */
export const photosOfRow = ({ references }: SetPromptItem, materials: readonly SetMaterial[]): SetMaterial[] =>
  references.flatMap((token) => materials.find((material) => material.token === token) ?? []);

/** The same as a request on the newer road has them. */
export function imageReferences(row: SetPromptItem, materials: readonly SetMaterial[]) {
  return photosOfRow(row, materials).map(({ asset_id, url }) => ({
    role: 'reference_image',
    ...(asset_id ? { asset_id } : { url }),
  }));
}

/** For models that get photos without their names and count them: "@图片2" is the second one of the request. */
export function promptByPlace(row: SetPromptItem, materials: readonly SetMaterial[]): string {
  const places = new Map(photosOfRow(row, materials).map(({ token }, place) => [token, `@图片${place + 1}`]));
  return row.prompt.replaceAll(tokenPattern, (token) => places.get(token) ?? token);
}
