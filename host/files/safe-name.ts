const longestName = 80;

/** A text fit for a part of a file name. Blanks, dots and reserved device names pass unchanged. */
export function safeFilePart(value: unknown): string {
  const text = value === undefined || value === null || value === '' ? 'result' : String(value);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them
  return text.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_').slice(0, longestName);
}

const deviceName = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

/**
 * The same for a folder's name. It must not lead out of the folder above it, and the Explorer opens none that ends in a
 * blank or a dot, or is called like a device.
 */
export function safeFolderName(value: unknown): string {
  const part = safeFilePart(value);
  const name = part.replace(/[\s.]+$/, '') || '_'.repeat(part.length);
  return deviceName.test(name) ? `${name}_` : name;
}
