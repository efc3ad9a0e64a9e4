const mark = '?small';

/**
 * The address of a small copy of a local picture, for walls and lists: the originals of one screen are hundreds of
 * megabytes. Other addresses stay as they are.
 */
export function smallPreviewAddress(address: string): string {
  return /^plrn-local:\/\/preview\/[\w-]+$/.test(address) ? address + mark : address;
}

export function isSmallPreview(address: string): boolean {
  return address.endsWith(mark);
}
