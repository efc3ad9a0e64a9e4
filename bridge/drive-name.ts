/** The drive or the server on which a Windows path lies, in every spelling the same; '' for any other path. */
export function driveOf(path: string): string {
  const plain = path
    .replaceAll('/', '\\')
    .replace(/^\\\\\?\\UNC\\/i, '\\\\')
    .replace(/^\\\\\?\\/, '');
  return /^(?:[a-z]:|\\\\[^\\]+)/i.exec(plain)?.[0].toLowerCase() ?? '';
}
