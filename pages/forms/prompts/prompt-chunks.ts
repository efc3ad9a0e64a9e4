import { compactText, type FormParams } from '../../core/base/form-values.ts';
import { combinedPromptFields, templateEditableNoteFields } from '../templates/template-payload.ts';
import { filledPrompts } from './filled-prompts.ts';

/** One text for each planned picture: the paragraphs of the prompt, else the prompt fields of the form. */
export function promptChunksFromValues(prompt: string, values: FormParams): string[] {
  const paragraphs = prompt
    .split(/(?:\r?\n){2,}/)
    .map(compactText)
    .filter(Boolean);
  if (paragraphs.length > 0) return paragraphs;
  return filledPrompts(values, (name) => name.startsWith('prompt_')).map(({ value }) => value);
}

export function promptTextFromPromptParams(values: FormParams): string {
  return promptChunksFromValues('', values).join('\n\n');
}

/** The texts of the four main-image schemes, each with its note on a line of its own. */
export function productMainPromptChunksFromValues(prompt: string, values: FormParams): string[] {
  const chunks = promptChunksFromValues(prompt, values);
  for (const [scheme, field] of templateEditableNoteFields.entries()) {
    const note = compactText(values[field] ?? '');
    if (note) chunks[scheme] = chunks[scheme] ? `${chunks[scheme]}\n${note}` : note;
  }
  return chunks.filter(Boolean);
}

/** The one prompt for all main images: what its own field holds, else the prompt of the form. */
export function combinedPromptFromValues(prompt: string, values: FormParams): string {
  const texts = [...combinedPromptFields.map((field) => values[field] ?? ''), prompt];
  return texts.map(compactText).find(Boolean) ?? '';
}
