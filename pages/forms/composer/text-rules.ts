import type { ComposerImage } from './composer-image.ts';
import { normalizePromptText } from './prompt-text.ts';
import { type PromptSegment, promptTokenSegments } from './reference-tokens.ts';

/** How the texts of a page name images, and what is kept of them. */
export interface TextRules {
  segments: (text: string, images: readonly ComposerImage[]) => PromptSegment[];
  normalize: (text: string) => string;
  /** Names end in a number: digits typed right behind one would belong to it, so a blank always follows. */
  hasNumberedNames?: true;
}

export const promptRules: TextRules = { segments: promptTokenSegments, normalize: normalizePromptText };
