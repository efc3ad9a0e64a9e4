export function fileBaseName(fileName: string): string {
  return fileName.replace(/\.[^.]*$/, '') || 'material';
}

const mediaEnding =
  /\.(?:a?png|jpe?g|jpe|jfif|webp|gif|bmp|tiff?|avif|hei[cf]|jxl|mp4|m4v|mov|webm|mkv|avi|mpe?g|3gp|ogv)$/i;

/**
 * For the host, which cuts off the ending of a name that it is given for a picture or film, and adds the right one: of
 * "保温杯 1.5L" it would leave "保温杯 1".
 */
export const withMediaEnding = (name: string): string =>
  /\.[^.]+$/.test(name) && !mediaEnding.test(name) ? `${name}.jpg` : name;

/**
 * Stands in the names of the files that a task's automatic save makes. It looks like the host's own, but is the same in
 * every try: a save that was cut short is completed, not repeated. '' when the id says nothing about its time.
 */
export function ownFileStamp(id: string): string {
  const [, time, random = '', place = '0'] = /-(\d{13})-([0-9a-f]{8})(?:-(\d+))?$/.exec(id) ?? [];
  if (!time) return '';
  const utcOffsetMs = new Date(Number(time)).getTimezoneOffset() * 60_000;
  const localTime = new Date(Number(time) - utcOffsetMs).toISOString().replace(/\D/g, '');
  // The images of one submission differ in their place alone.
  const digits = (Number.parseInt(random, 16) + Number(place)) % 2 ** 24;
  return `${localTime}_${digits.toString(16).padStart(6, '0')}`;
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
