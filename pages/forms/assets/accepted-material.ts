import type { LibraryAsset } from './library-asset.ts';

type MaterialKind = 'image' | 'video' | 'audio';

const kinds: readonly MaterialKind[] = ['image', 'video', 'audio'];
const words: Record<MaterialKind, string> = { image: '图片', video: '视频', audio: '音频' };
const unknownType = 'application/octet-stream';

const entriesOf = (accept: string) =>
  accept
    .toLowerCase()
    .split(',')
    .map((entry) => entry.trim());

/** The kinds that a file chooser with these types would offer. */
export function acceptedKinds(accept: string): MaterialKind[] {
  return kinds.filter((kind) => entriesOf(accept).some((entry) => entry.startsWith(`${kind}/`)));
}

/** What the accepted material is called. */
export function materialWord(accept: string): string {
  const [kind, ...others] = acceptedKinds(accept);
  return kind && others.length === 0 ? words[kind] : '素材';
}

/** "3 张图片", "2 个视频". */
export const materialCount = (count: number, word: string): string =>
  `${count} ${word === words.image ? '张' : '个'}${word}`;

/** Decided as the file chooser does: by type, by group of types or by extension. */
export function isAccepted(accept: string, { name, type }: Pick<File, 'name' | 'type'>): boolean {
  const mime = type.toLowerCase();
  return entriesOf(accept).some((entry) => {
    if (entry.startsWith('.')) return name.toLowerCase().endsWith(entry);
    return entry.endsWith('/*') ? mime.startsWith(entry.slice(0, -1)) : mime === entry;
  });
}

/** Whether an entry of the library is a picture, a film or a sound, as the accepted ones are. */
export const isOfAcceptedKind = (accept: string, { id, kind }: LibraryAsset): boolean =>
  id !== '' && acceptedKinds(accept).some((one) => one === kind);

/** Whether an entry of the library may be offered. What an older index doesn't say is seen when the file is read. */
export function mayBeAccepted(accept: string, asset: LibraryAsset): boolean {
  const { originalFileName: name, mimeType: type } = asset;
  const isKnown = type !== '' && type !== unknownType;
  return isOfAcceptedKind(accept, asset) && (!isKnown || isAccepted(accept, { name, type }));
}
