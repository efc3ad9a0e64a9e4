import { compactText, type FormParams } from '../../core/base/form-values.ts';
import { promptFieldBaseName } from '../../core/base/prompt-fields.ts';
import { productMainPromptChunksFromValues, promptTextFromPromptParams } from '../../forms/prompts/prompt-chunks.ts';
import { schemePromptFieldName, templateEditableNoteFields } from '../../forms/templates/template-payload.ts';

/** The prompts that a template brings into a line of a batch. */
export function templatePromptChunks(values: FormParams): string[] {
  const own = withEachNoteOnce(values);
  return productMainPromptChunksFromValues(promptTextFromPromptParams(own), own);
}

/** Templates keep the note of a scheme under up to three names, of which the scheme's prompt is one. */
function withEachNoteOnce(values: FormParams): FormParams {
  const textOf = (name: string) => compactText(values[name] ?? '');
  const copies = templateEditableNoteFields.flatMap((note, index) => {
    const isPrompt = textOf(note) === textOf(schemePromptFieldName(index + 1));
    return [`prompt_${note}`, ...(isPrompt ? [note] : [])];
  });
  return Object.fromEntries(Object.entries(values).filter(([name]) => !copies.includes(promptFieldBaseName(name))));
}
