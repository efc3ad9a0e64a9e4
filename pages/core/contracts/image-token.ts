/** How the prompts of a set name an uploaded picture: "@图片1" to "@图片9". */
export const imageTokenPattern = '^@图片[1-9]$';

const imageToken = new RegExp(imageTokenPattern);

export function isAssetImageToken(value: unknown): value is string {
  return typeof value === 'string' && imageToken.test(value);
}
