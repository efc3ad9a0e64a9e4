const longestName = 80;

/** A text fit for a part of a file name. Blanks, dots and reserved device names pass unchanged. */
export function safeFilePart(value: unknown): string {
  const text = value === undefined || value === null || value === '' ? 'result' : String(value);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them
  return text.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_').slice(0, longestName);
}

/** The same for a folder's name, which must not lead out of the folder above it. */
export function safeFolderName(value: unknown): string {
  const name = safeFilePart(value);
  return name === '.' || name === '..' ? '_'.repeat(name.length) : name;
}
