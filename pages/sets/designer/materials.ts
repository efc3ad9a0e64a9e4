import type { EcommerceSetAsset, EcommerceSetMention } from '../../core/contracts/ecommerce-set/assets.ts';
import { stripRatioMentions } from '../../core/contracts/ecommerce-set/ratio-mentions.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import type { SetPromptItem } from './image-types.ts';

export const mostMaterials = 5;

/** A photo of the set. Prompts and notes name it by its token. */
export interface SetMaterial {
  id: string;
  /** "@图片1" to "@图片5". */
  token: string;
  label: string;
  /** The service's names of the picture. */
  asset_id?: string;
  image_id?: string;
  url: string;
  preview_url: string;
  role: string;
  fileName: string;
  /** Tells the picture from others, whatever its place: the file, or the entry of the library. */
  signature: string;
  /** What the page shows: the picked file, else an address. */
  file?: File;
  thumbnailUrl?: string;
}

export const materialRoles: readonly { value: string; label: string }[] = [
  { value: 'product', label: '商品图' },
  { value: 'reference', label: '参考图' },
  { value: 'scene', label: '场景参考' },
  { value: 'style', label: '风格参考' },
  { value: 'model', label: '模特参考' },
];

export const roleLabel = (role: string): string => materialRoles.find(({ value }) => value === role)?.label ?? role;

export const productsOf = (materials: readonly SetMaterial[]): SetMaterial[] =>
  materials.filter(({ role }) => role === 'product');

/**
 * The first five, by their numbers. Texts name photos by them, so a photo keeps its own as long as it is there, and a new one
 * takes the lowest that is free.
 */
export function relabelMaterials(materials: readonly SetMaterial[]): SetMaterial[] {
  const kept = materials.slice(0, mostMaterials);
  const labels = kept.map((_, place) => `图片${place + 1}`);
  const free = labels.filter((label) => !kept.some((material) => material.label === label));
  const numbered = kept.map((material) => {
    const label = material.label || (free.shift() ?? '');
    return { ...material, label, token: `@${label}` };
  });
  return numbered.sort((one, other) => one.label.localeCompare(other.label));
}

export const analysisAssetRecord = ({ token, asset_id, image_id, url, role, preview_url }: SetMaterial) =>
  ({
    token,
    ...(asset_id && { asset_id }),
    ...(image_id && { image_id }),
    url,
    role,
    preview_url,
  }) satisfies EcommerceSetAsset;

/** A photo that the notes name. */
const mentionRecord = (material: SetMaterial): EcommerceSetMention => ({
  ...analysisAssetRecord(material),
  label: material.label,
});

/** The notes as the service gets them. */
export function notesRecord(text: string, materials: readonly SetMaterial[]) {
  const plainText = text.replace(/[ \t]+\n/g, '\n').trim();
  const named = tokensInText(plainText);
  const mentions = named.flatMap((token) => materials.find((material) => material.token === token) ?? []);
  return { plain_text: plainText, mentions: mentions.map(mentionRecord) };
}

/** The number of photos of each role that there is. */
export function materialRoleCounts(materials: readonly SetMaterial[]): Record<string, number> {
  const counts = materialRoles.map(({ value }) => [value, materials.filter(({ role }) => role === value).length]);
  return Object.fromEntries(counts.filter(([, count]) => count));
}

/** How photos are named in a text. The whole number counts: "@图片12" is not the first photo. */
export const tokenPattern = /@图片\d+/g;

const tokensInText = (text: string): string[] => [...new Set(text.match(tokenPattern))];

/** How the prompts came about: it decides what they refer to. */
export interface PromptOrigin {
  materials: readonly SetMaterial[];
  /** '' while the prompts are written by hand. */
  analysisId: string;
  /** The prompts as an analysis has brought them, by place. Those beyond its rows are of an earlier one. */
  analysedPrompts: readonly string[];
}

/** The photos that go along with a prompt. The product is always among them. */
export function referencesForRow(row: SetPromptItem, origin: PromptOrigin): string[] {
  const mentioned = tokensInText(row.prompt);
  const products = productsOf(origin.materials).map(({ token }) => token);
  if (!origin.analysisId) return [...new Set([...products, ...mentioned])];

  const isUntouched = row.prompt === origin.analysedPrompts[row.index - 1];
  const named = mentioned.length > 0 || !isUntouched ? mentioned : row.references;
  const hasProduct = named.some((token) => products.includes(token));
  return [...new Set([...(hasProduct ? [] : products.slice(0, 1)), ...named])];
}

/** Tokens that rows name and no photo has. */
export function unresolvedReferences(rows: readonly SetPromptItem[], origin: PromptOrigin): string[] {
  const isKnown = (token: string) => origin.materials.some((material) => material.token === token);
  return [...new Set(rows.flatMap((row) => referencesForRow(row, origin)))].filter((token) => !isKnown(token));
}

/** A row as it is sent for. Its words are the seller's: an analysis has lost its ratios when it came. */
export const preparedRow = (row: SetPromptItem, origin: PromptOrigin): SetPromptItem => ({
  ...row,
  prompt: row.prompt.trim(),
  references: referencesForRow(row, origin),
});

/** A ratio alone is nothing to draw. Whatever else the seller types is his order. */
export const hasPrompt = ({ prompt }: SetPromptItem): boolean => stripRatioMentions(prompt) !== '';

/** The numbers of the rows without a prompt that could be sent. */
export function missingPrompts(rows: readonly SetPromptItem[], count: number): number[] {
  const filled = new Set(rows.filter(hasPrompt).map(({ index }) => index));
  return Array.from({ length: count }, (_, place) => place + 1).filter((index) => !filled.has(index));
}

/** The photos as the text editor shows them. */
export const citedImages = (materials: readonly SetMaterial[]): ComposerImage[] =>
  materials.map(({ id, token, role, file, thumbnailUrl, preview_url }) => ({
    id,
    ...(file && { file }),
    url: thumbnailUrl || preview_url,
    fileName: roleLabel(role),
    role,
    label: token,
    insertedToken: token,
  }));
