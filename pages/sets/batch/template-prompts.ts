import type { FormParams } from '../../core/base/form-values.ts';
import { productMainPromptChunksFromValues, promptTextFromPromptParams } from '../../forms/prompts/prompt-chunks.ts';

/** The prompts that a template brings into a line of a batch. */
export function templatePromptChunks(values: FormParams): string[] {
  return productMainPromptChunksFromValues(promptTextFromPromptParams(values), values);
}
