import type { BusinessMode } from '../../core/base/business-mode.ts';
import { compactText, type FormParams, type FormValues } from '../../core/base/form-values.ts';
import { loadFormDraft } from '../form-drafts.ts';
import { normalizeTemplatePayloadForForm } from '../templates/payload-aliases.ts';
import { isPromptLikeField } from './filled-prompts.ts';
import { promptTextFromPromptParams } from './prompt-chunks.ts';

/** A template's prompts and notes replace what was typed; its other values only fill what was left blank. */
export function lockedValuesOverSubmitted(locked: FormParams, submitted: FormParams): FormParams {
  const merged = { ...locked, ...submitted };
  for (const [name, value] of Object.entries(locked)) {
    const text = compactText(value);
    if (text && (isPromptLikeField(name) || !submitted[name]?.trim())) merged[name] = text;
  }
  return merged;
}

/** What a form sends once the values of the applied template are laid over it. */
export function mergeTemplateDraftValues(page: string, businessMode: BusinessMode, submission: FormValues): FormValues {
  const locked = normalizeTemplatePayloadForForm(page, loadFormDraft(page, businessMode).locked);
  if (Object.keys(locked).length === 0) return submission;
  const params = lockedValuesOverSubmitted(locked, submission.params);
  return {
    params,
    locked: { ...locked, ...submission.locked },
    prompt: promptTextFromPromptParams(params) || submission.prompt,
  };
}
