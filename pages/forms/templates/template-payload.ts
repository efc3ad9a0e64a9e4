import { type FormParams, isSecretField } from '../../core/base/form-values.ts';
import { firstNonEmptyField } from '../../core/base/reply-readers.ts';
import { type FilledPrompt, filledPrompts, isPromptLikeField } from '../prompts/filled-prompts.ts';
import { isFormField } from '../restore-form-draft.ts';
import type { TemplateRecord } from './template-record.ts';

/**
 * A payload maps the names of a form's fields to their texts. A main-image template has one prompt for all schemes or one
 * for each of the four, which is kept twice: as the scheme's note and as its prompt.
 */
export const templateCombinedPromptField = 'prompt_主图综合提示词';
/** With its compact copy and the names of older clients. */
export const combinedPromptFields: readonly string[] = [
  templateCombinedPromptField,
  `${templateCombinedPromptField}_mini`,
  '主图综合提示词',
  '综合提示词',
  'prompt_综合提示词',
];
export const templateEditableNoteFields: readonly string[] = [1, 2, 3, 4].map((scheme) => `方案 ${scheme} 补充要求`);

/** `scheme` counts from 1. */
export const schemePromptFieldName = (scheme: number): string => `prompt_主图方案${scheme}提示词`;

export function templatePayloadHasContent(payload: FormParams): boolean {
  return Object.values(payload).some((value) => value.trim() !== '');
}

export function templatePayloadHasPromptContent(payload: FormParams): boolean {
  return filledPrompts(payload, isPromptLikeField).length > 0;
}

type WithPayload = Pick<TemplateRecord, 'payload'>;

export function templatePromptDetails({ payload }: WithPayload): FilledPrompt[] {
  return filledPrompts(payload, isPromptLikeField);
}

/** All prompts on one line. */
export function templatePromptSummary(template: WithPayload, maximum = 96): string {
  const prompts = templatePromptDetails(template).map(({ value }) => value);
  const characters = [...prompts.join(' / ')];
  return characters.length > maximum ? `${characters.slice(0, maximum).join('')}...` : characters.join('');
}

export function editableTemplateNotes(payload: FormParams): string[] {
  return templateEditableNoteFields.map((note, index) =>
    firstNonEmptyField(payload, [note, schemePromptFieldName(index + 1)]),
  );
}

export function editableTemplateCombinedPrompt(payload: FormParams): string {
  return payload[templateCombinedPromptField] ?? '';
}

/** The payload with the four notes and the combined prompt as they were edited. An empty one is taken out. */
export function mergeEditableTemplateNotes(
  payload: FormParams,
  notes: readonly string[],
  combinedPrompt = '',
): FormParams {
  const merged = { ...payload };
  const write = (name: string, text = '') => {
    if (text.trim()) merged[name] = text.trim();
    else delete merged[name];
  };
  for (const [index, note] of templateEditableNoteFields.entries()) {
    write(note, notes[index]);
    write(schemePromptFieldName(index + 1), notes[index]);
  }
  write(templateCombinedPromptField, combinedPrompt);
  return merged;
}

/** Other tabs stay mounted and have fields too. Without a tab that holds the pressed button it is the whole window. */
export const tabInUse = (): ParentNode => document.activeElement?.closest('[data-layer]') ?? document;

const choiceTypes = ['checkbox', 'radio'];

/** The form that the seller saves. Folders and secrets never enter a template. */
export function collectCurrentTemplatePayload(): FormParams {
  const payload: FormParams = {};
  for (const field of [...tabInUse().querySelectorAll('[name]')].filter(isFormField)) {
    const name = field.name.trim();
    const value = field.value.trim();
    if (isSecretField(field) || choiceTypes.includes(field.type) || name.includes('输出目录')) continue;
    if (name && value) payload[name] = value;
  }
  return payload;
}

/** The kinds of assets that are to be kept with the template. */
export function collectTemplateAssetScope(): string[] {
  const ticked = tabInUse().querySelectorAll<HTMLInputElement>('input[name^="template_asset_"]:checked');
  return [...ticked].map(({ value }) => value);
}
