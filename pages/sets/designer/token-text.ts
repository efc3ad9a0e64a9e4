import type { TextRules } from '../../forms/composer/text-rules.ts';
import { tokenPattern } from './materials.ts';

const apart = new RegExp(`(${tokenPattern.source})`);

/** Prompts and notes of a set: "@图片1" stands for the first photo, and a number that no photo has stays text. */
export const tokenText: TextRules = {
  segments: (text, images) =>
    text
      .split(apart)
      .filter(Boolean)
      .map((part) => {
        const image = images.find(({ insertedToken }) => insertedToken === part);
        return image ? { text: part, image } : { text: part };
      }),
  hasNumberedNames: true,
  normalize: (text) => text.replaceAll('\u00a0', ' ').replace(/\n{3,}/g, '\n\n'),
};
