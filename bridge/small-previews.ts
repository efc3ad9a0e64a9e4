/** The longest side in pixels, sharp on a card of dense screens too. */
const cardSide = 480;

/**
 * The address of a small copy of a local picture, for walls and lists: the originals of one screen are hundreds of
 * megabytes. Other addresses stay as they are.
 */
export function smallPreviewAddress(address: string, longestSide = cardSide): string {
  if (!/^plrn-local:\/\/preview\/[\w-]+(?:\?v=\w+)?$/.test(address)) return address;
  return `${address}${address.includes('?') ? '&' : '?'}small=${longestSide}`;
}

/** The longest side that the address asks for, 0 where it means the file itself. */
export function smallPreviewSide(address: string): number {
  return Number(/[?&]small=(\d{1,4})$/.exec(address)?.[1] ?? 0);
}
