/** Browsers on Windows save JPEGs of the web as .jfif, an ending that the service doesn't know. */
export function withKnownEnding(file: File): File {
  const { name, lastModified } = file;
  const known = name.replace(/\.jfif$/i, '.jpg');
  return known === name ? file : new File([file], known, { type: 'image/jpeg', lastModified });
}
