export function fileBaseName(fileName: string): string {
  return fileName.replace(/\.[^.]*$/, '') || 'material';
}

/** Replaces what Windows refuses in the name of a file or folder. */
export function withoutForbiddenCharacters(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what has to go
  return text.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_');
}

/** Windows can't open a folder whose name ends in a point or a blank. */
export function safeFolderName(text: string, fallback = '未命名'): string {
  const allowed = withoutForbiddenCharacters(text || fallback).trim();
  const name = [...allowed].slice(0, 80).join('');
  return name.replace(/[.\s]+$/, '') || fallback;
}

/** Tells two picked files apart, also when they have the same name. */
export function batchFileKey(file: File, prefix: string): string {
  return [prefix, file.name, file.size, file.lastModified].join(':');
}

export function selectedFiles(files: FileList | null | undefined): File[] {
  return [...(files ?? [])];
}
