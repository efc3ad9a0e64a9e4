/*
 * Reads the untyped item lists of a set into typed entries, for the analysis request and for the
 * generation request. Both readers share one pass that settles index, image type, ratio and
 * references, and each then adds its own texts. Entries that can't be used are dropped without an
 * error, so a caller that needs a certain number has to compare counts itself.
 */
import { type Fields, readFirstText } from '../../base/read-first.ts';
import { finiteNumberOr, scalarText } from '../../base/reply-readers.ts';
import { forbiddenRequestKeys, holdsAnyKey } from '../request-rules/forbidden-keys.ts';
import { isPlainRequestObject } from '../walk-request.ts';
import { hasPromptBeyondRatio, stripRatioMentions } from './ratio-mentions.ts';

interface SetPosition {
  /** From 1. */
  index: number;
  image_type: string;
  ratio: string;
  /** Tokens of the pictures that this image uses. */
  references: string[];
}

/** What the analysis has to write a prompt for. */
export interface EcommerceSetTargetItem extends SetPosition {
  target_goal: string;
  prompt_instruction: string;
}

/** One image to generate. */
export interface EcommerceSetItem extends SetPosition {
  prompt: string;
  negative_prompt: string;
}

/**
 * Judges an entry by its position alone: a missing goal or instruction doesn't drop it, unlike a
 * missing prompt in ecommerceSetItems.
 */
export function ecommerceSetTargetItems(list: unknown): EcommerceSetTargetItem[] {
  return positions(list).map(([element, position]) => ({
    ...position,
    target_goal: readFirstText(element, ['target_goal', 'targetGoal']),
    prompt_instruction: readFirstText(element, ['prompt_instruction', 'promptInstruction']),
  }));
}

/** Prompts of an analysis lose their ratio; what the user wrote by hand is sent as it is. */
export function ecommerceSetItems(list: unknown, manual: boolean): EcommerceSetItem[] {
  return positions(list).flatMap(([element, position]) => {
    const prompt = readFirstText(element, ['prompt']);
    // A prompt that is nothing but a ratio, such as "1:1", is empty once stripped and drops the
    // item, also in manual mode.
    if (holdsAnyKey(element, forbiddenRequestKeys) || !hasPromptBeyondRatio(prompt)) return [];
    return {
      ...position,
      prompt: manual ? prompt : stripRatioMentions(prompt),
      negative_prompt: readFirstText(element, ['negative_prompt', 'negativePrompt']),
    };
  });
}

/**
 * Gives no entries for anything but a list. An entry without an image type or a ratio is left out,
 * while its neighbours keep the index they came with: nothing is renumbered.
 */
function positions(list: unknown): [element: Fields, position: SetPosition][] {
  if (!Array.isArray(list)) return [];
  return list
    .filter(isPlainRequestObject)
    .map((element): [Fields, SetPosition] => [element, setPosition(element)])
    .filter(([, position]) => position.image_type && position.ratio);
}

function setPosition(element: Fields): SetPosition {
  const references = Array.isArray(element.references) ? element.references.map(scalarText) : [];
  // Indexes become whole numbers from 1 up: 2.6 gives 3, and 0 or -4 gives 1. Two entries can
  // therefore end up with the same index.
  return {
    index: Math.max(1, Math.round(finiteNumberOr(element.index, 1))),
    image_type: readFirstText(element, ['image_type', 'imageType']),
    ratio: readFirstText(element, ['ratio']),
    references: references.filter((token) => /^@图片\d+$/.test(token)),
  };
}
