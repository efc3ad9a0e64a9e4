const longestName = 80;

/** A text fit for a part of a file name. Blanks, dots and reserved device names pass unchanged. */
export function safeFilePart(value: unknown): string {
  const text = value === undefined || value === null || value === '' ? 'result' : String(value);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them
  return text.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_').slice(0, longestName);
}

/**
 * The same for a folder's name. It must not lead out of the folder above it, and the Explorer opens none that ends in a
 * blank or a dot, or is called like a device.
 */
export function safeFolderName(value: unknown): string {
  const part = safeFilePart(value);
  return withoutDevice(part.replace(/[\s.]+$/, '') || '_'.repeat(part.length));
}

const deviceName = /^(?:con|prn|aux|nul|(?:com|lpt)[1-9¹²³])(?=\s*(?:\.|$))/i;

/** Windows opens no file or folder whose name is that of a device up to its first dot. */
export const withoutDevice = (name: string): string => name.replace(deviceName, '$&_');
