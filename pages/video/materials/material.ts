import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { ScriptPicture } from '../../forms/workspace-page.ts';

export type MaterialKind = 'image' | 'video' | 'audio';

/** A picture, a video or a sound that a film is made from. */
export interface Material {
  id: string;
  kind: MaterialKind;
  name: string;
  /** Absent for what another page has brought. */
  file?: File;
  /** Where the service has it, and what it calls it. Absent until it is uploaded. */
  url?: string;
  assetId?: string;
  imageId?: string;
}

/** Stays the same when the file is taken out and put in again, and with another upload. */
export const materialSignature = ({ file, url }: Material): string =>
  file ? JSON.stringify(fileSignature(file)) : (url ?? '');

export function materialsOf(files: readonly File[], kind: MaterialKind): Material[] {
  return files.map((file) => ({ id: crypto.randomUUID(), kind, name: file.name, file }));
}

/** The pictures of a script, which the service has already. */
export function materialsOfScript(pictures: readonly ScriptPicture[]): Material[] {
  return pictures.map(({ placeholder, url, asset_id: assetId }) => ({
    id: crypto.randomUUID(),
    kind: 'image',
    name: placeholder,
    url,
    ...(assetId && { assetId }),
  }));
}
