import { type ComposerImage, referenceImageToken, shortReferenceToken } from './composer-image.ts';

/** All texts that stand for the image in a prompt. */
export function referenceTokensOf({ insertedToken, label }: ComposerImage): string[] {
  const named = label ? [referenceImageToken(label), shortReferenceToken(label)] : [];
  return [...new Set([insertedToken, ...named])].filter(Boolean);
}

export function insertedTokenOf({ insertedToken, label }: ComposerImage): string {
  return insertedToken || referenceImageToken(label);
}

/** What becomes of the image's tokens when it is relabelled, or removed. */
export function referenceTokenRewrites(old: ComposerImage, next?: ComposerImage): [token: string, text: string][] {
  const tokens = referenceTokensOf(old);
  if (!next) return tokens.map((token) => [token, '']);
  const renamed: [string, string][] = [
    [insertedTokenOf(old), insertedTokenOf(next)],
    [referenceImageToken(old.label), referenceImageToken(next.label)],
    [shortReferenceToken(old.label), shortReferenceToken(next.label)],
  ];
  // Without a label only brackets would be left to look for.
  return renamed.filter(([token]) => tokens.includes(token));
}

/** Names the images in a prompt as the new list does. What stood for a removed image goes. */
export function rewriteImageReferenceTokens(
  prompt: string,
  oldImages: readonly ComposerImage[],
  newImages: readonly ComposerImage[],
): string {
  const newById = new Map(newImages.map((image) => [image.id, image]));
  const changes = oldImages
    .flatMap((old) => referenceTokenRewrites(old, newById.get(old.id)))
    .filter(([token, text]) => token !== text);
  const rewrites = [...new Map(changes)]
    // A short token may be part of a longer one.
    .sort(([a], [b]) => b.length - a.length)
    .map(([token, text], number) => ({ token, text, placeholder: `\uE000PLRN_IMAGE_REF_${number}\uE001` }));

  // Two images may trade their names, so no new name may stand in the text while old ones are still looked for.
  const held = rewrites.reduce((text, { token, placeholder }) => text.replaceAll(token, placeholder), prompt);
  return rewrites.reduce((text, rewrite) => text.replaceAll(rewrite.placeholder, () => rewrite.text), held);
}

/** A part of a prompt: plain text, or the token of an image. */
export interface PromptSegment {
  text: string;
  image?: ComposerImage;
}

export function promptTokenSegments(prompt: string, images: readonly ComposerImage[]): PromptSegment[] {
  const tokens = images.flatMap((image) => referenceTokensOf(image).map((text) => ({ text, image })));
  const segments: PromptSegment[] = [];
  let position = 0;
  while (position < prompt.length) {
    let start = prompt.length;
    let found: PromptSegment | undefined;
    for (const token of tokens) {
      const index = prompt.indexOf(token.text, position);
      if (index >= 0 && index < start) [start, found] = [index, token];
    }
    if (start > position) segments.push({ text: prompt.slice(position, start) });
    if (found) segments.push(found);
    position = start + (found?.text.length ?? 0);
  }
  return segments;
}
