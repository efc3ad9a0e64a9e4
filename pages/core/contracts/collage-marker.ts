/**
 * Whether a prompt already orders a mother image, one picture with a grid of equal tiles. Such a prompt is the
 * caller's own and isn't written anew.
 */
const fourTiles = /2\s*[xX×]\s*2|母图|四格/;

export function describesProductMainCollage(prompt: string): boolean {
  return fourTiles.test(prompt) || prompt.includes('四张主图');
}

export function describesBuyerShowCollage(prompt: string): boolean {
  return fourTiles.test(prompt) || prompt.includes('四张');
}

export function describesDetailCollage(prompt: string): boolean {
  return /详情页母图|拼版母图|固定(?: 3 列)?网格|3\s*列\s*x\s*[23]\s*行|3\s*[x×]\s*[23]/.test(prompt);
}
