/** A reference image of a prompt. */
export interface ComposerImage {
  id: string;
  /** Absent for images that the page brought from elsewhere. */
  file?: File;
  /** Of the file, or where the image of the page lies. */
  url: string;
  fileName: string;
  role: string;
  /** What the seller calls it, such as 商品图1. */
  label: string;
  /** What stands for it in the prompt. */
  insertedToken: string;
  asset_id?: string;
  image_id?: string;
}

/** What a page knows of an image that it brings itself. */
export type ExternalImageRef = Partial<Omit<ComposerImage, 'file'>>;

const role = (value: string, label: string) => ({ value, label, prefix: label });

export const composerImageRoles = [
  role('product', '商品图'),
  role('model', '模特图'),
  role('style', '风格参考'),
  role('scene', '场景参考'),
  role('composition', '构图参考'),
  role('detail', '细节参考'),
  role('reference', '参考图'),
] as const;

function rolePrefix(value: string): string {
  return composerImageRoles.find((known) => known.value === value)?.prefix ?? '参考图';
}

export function referenceImageToken(label: string): string {
  return `[参考图:${label}]`;
}

/** The prompt as its editor shows it: images are called by their labels alone. */
export const readablePrompt = (prompt: string): string => prompt.replace(/\[参考图:([^\]]+)\]/g, '$1');

export function shortReferenceToken(label: string): string {
  return `[${label}]`;
}

/** Numbers the images of each role in the order of the list. */
export function labelReferenceImages(images: readonly ComposerImage[]): ComposerImage[] {
  const counts = new Map<string, number>();
  return images.map((image) => {
    const prefix = rolePrefix(image.role);
    const number = (counts.get(prefix) ?? 0) + 1;
    counts.set(prefix, number);
    const label = `${prefix}${number}`;
    return { ...image, label, insertedToken: referenceImageToken(label) };
  });
}

export function externalComposerImages(references: readonly ExternalImageRef[]): ComposerImage[] {
  return references.map((reference, index) => {
    const position = index + 1;
    const named = reference.insertedToken?.replace('[参考图:', '').replace(']', '');
    const label = reference.label || named || reference.fileName || `参考图${position}`;
    const origin = reference.asset_id || reference.image_id || label;
    return {
      id: reference.id || `external-${origin}-${position}`,
      url: reference.url || '',
      fileName: reference.fileName || label,
      role: reference.role || 'reference',
      label,
      insertedToken: reference.insertedToken || referenceImageToken(label),
      ...(reference.asset_id && { asset_id: reference.asset_id }),
      ...(reference.image_id && { image_id: reference.image_id }),
    };
  });
}

/** Takes one item out and puts it in where the other one lies. */
export function moveItemById<Item extends { id: string }>(
  items: readonly Item[],
  id: string,
  targetId: string,
): Item[] {
  const from = items.findIndex((item) => item.id === id);
  const to = items.findIndex((item) => item.id === targetId);
  if (from < 0 || to < 0) return [...items];
  const moved = [...items];
  moved.splice(to, 0, ...moved.splice(from, 1));
  return moved;
}
