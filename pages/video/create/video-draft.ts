import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { H3MaterialMode, H3MaterialRole } from '../../core/contracts/video/minimax-h3/materials.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import { type FilmSettings, settingsFor } from '../../forms/film-settings.ts';
import type { DirectorScript } from '../../forms/workspace-page.ts';
import { type Material, type MaterialKind, materialSignature, materialsOfScript } from '../materials/material.ts';
import type { VideoModel } from '../models/video-model.ts';

export type FilmMaterial = Material & { role: H3MaterialRole };

/** What the seller has entered, with his wishes. It outlives a change of model: each takes of it what it can. */
export interface VideoDraft extends Partial<FilmSettings> {
  /** '' until the seller chooses. */
  modelId: string;
  prompt: string;
  /** For models that take frames in place of references. */
  materialMode: H3MaterialMode;
  materials: readonly FilmMaterial[];
}

type Settings = Required<Omit<VideoDraft, 'modelId' | 'prompt' | 'materialMode' | 'materials'>>;

/** What the model makes of the wishes. Whoever takes them apart gives the rest to `noneLeft`. */
export const settingsOf = (model: VideoModel, draft: VideoDraft): Settings => settingsFor(model, draft);

/** With a new setting the compiler asks here whether it is shown, kept and sent. */
export function noneLeft(_others: Readonly<Record<string, never>>): void {}

export const emptyDraft: VideoDraft = { modelId: '', prompt: '', materialMode: 'frames', materials: [] };

export const referenceRole = (kind: MaterialKind): H3MaterialRole => `reference_${kind}`;

/** What the model gets of the materials. The form shows the same, and nothing else. */
export function materialsFor(model: VideoModel, draft: VideoDraft): FilmMaterial[] {
  if (model.takesFrames && draft.materialMode === 'frames') return framesOf(draft);
  const kinds = ['image', 'video', 'audio'] as const;
  return kinds.flatMap((kind) => materialsInRole(model, draft, referenceRole(kind)).slice(0, model.most[kind]));
}

function materialsInRole({ takesFrames }: VideoModel, draft: VideoDraft, role: H3MaterialRole): FilmMaterial[] {
  const own = draft.materials.filter((material) => material.role === role);
  if (takesFrames || role !== 'reference_image' || own.length > 0) return own;
  // They may be all that shows the product, and a film without it is paid for nothing.
  return framesOf(draft).map((frame) => ({ ...frame, role }));
}

const ends = ['first_frame', 'last_frame'] as const;

const framesOf = ({ materials }: VideoDraft): FilmMaterial[] =>
  ends.flatMap((end) => materials.filter(({ role }) => role === end));

/** What the next pictures become, in their order, for as many as the model takes. */
export function freePlaces(model: VideoModel, draft: VideoDraft): H3MaterialRole[] {
  const taken = materialsFor(model, draft).map(({ role }) => role);
  if (model.takesFrames && draft.materialMode === 'frames') return ends.filter((end) => !taken.includes(end));
  const role = referenceRole('image');
  const room = model.most.image - taken.filter((one) => one === role).length;
  return Array.from({ length: Math.max(0, room) }, () => role);
}

/** All materials once others have taken the place of those that the model gets in that role. */
export function withMaterials(
  model: VideoModel,
  draft: VideoDraft,
  role: H3MaterialRole,
  replacement: readonly FilmMaterial[],
): FilmMaterial[] {
  const shown = materialsFor(model, draft).filter((material) => material.role === role);
  const known = [...shown, ...replacement].map(({ id }) => id);
  // Those that it had no room for come after them.
  return [...replacement, ...draft.materials.filter(({ id }) => !known.includes(id))];
}

/** All materials once pictures without a place of their own have been added, as far as there is room. */
export function withPictures(model: VideoModel, draft: VideoDraft, pictures: readonly Material[]): FilmMaterial[] {
  const places = freePlaces(model, draft);
  const added = pictures.flatMap((picture, index) => (places[index] ? { ...picture, role: places[index] } : []));
  const references = referenceRole('image');
  return [...withMaterials(model, draft, references, materialsInRole(model, draft, references)), ...added];
}

/** How the next model takes its materials: by what there is of them. */
export function modeForMaterials(draft: VideoDraft): H3MaterialMode {
  return draft.materials.length > 0 && framesOf(draft).length === 0 ? 'references' : draft.materialMode;
}

/** What the film is made of: the same form gives the same text. */
export function filmSignature(model: VideoModel, draft: VideoDraft): string {
  const materials = materialsFor(model, draft).map((material) => [material.role, materialSignature(material)]);
  return JSON.stringify([model.id, draft.prompt.trim(), materials, settingsOf(model, draft)]);
}

/** The same film, whichever model makes it and however large. */
export function orderedFilm(market: BusinessMode, model: VideoModel, draft: VideoDraft): string {
  const { duration, ratio, resolution: _, ...others } = settingsOf(model, draft);
  noneLeft(others);
  const materials = materialsFor(model, draft).map(materialSignature);
  return thingKey('video', market, [materials, duration], draft.prompt, ratio);
}

/**
 * A script becomes prompt, pictures and settings. What was entered before gives way to it, but for films and sounds, which
 * it has none of, and for the pictures when it has none either: without them the film wouldn't show the product.
 */
export function draftOfScript(
  { modelId, materialMode, materials }: Pick<VideoDraft, 'modelId' | 'materialMode' | 'materials'>,
  { scriptText, imageRefs, settings }: DirectorScript,
): VideoDraft {
  const { durationSeconds, aspectRatio, resolution, generateAudio: _, ...others } = settings;
  noneLeft(others);
  const wishes: Settings = { duration: durationSeconds, ratio: aspectRatio, resolution };
  const pictures = materialsOfScript(imageRefs).map((material) => ({ ...material, role: 'reference_image' }) as const);
  const filmsAndSounds = materials.filter(({ kind }) => kind !== 'image');
  return {
    modelId,
    prompt: scriptText,
    ...(pictures.length > 0
      ? { materialMode: 'references', materials: [...pictures, ...filmsAndSounds] }
      : { materialMode, materials }),
    ...wishes,
  };
}
