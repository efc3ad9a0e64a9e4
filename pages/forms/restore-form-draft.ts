import type { BusinessMode } from '../core/base/business-mode.ts';
import { isSecretField } from '../core/base/form-values.ts';
import { loadFormDraft } from './form-drafts.ts';

export type FormField = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export function isFormField(element: Element): element is FormField {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLTextAreaElement ||
    element instanceof HTMLSelectElement
  );
}

/** Gives a field that an applied template had locked back to the seller. */
export function clearTemplateMaskedValue(field: FormField): void {
  field.disabled = false;
  delete field.dataset.templateLocked;
  if (!(field instanceof HTMLSelectElement)) field.readOnly = false;
}

/** For fields that keep their value themselves. Those bound to the draft (`DraftBoundInput`) read it on their own. */
export function restoreFormDraft(
  form: HTMLFormElement,
  page: string,
  businessMode: BusinessMode,
  skippedNames: readonly string[] = [],
): void {
  const { params, locked } = loadFormDraft(page, businessMode);
  for (const field of [...form.elements].filter(isFormField)) {
    const value = params[field.name];
    if (value === undefined || skippedNames.includes(field.name) || isSecretField(field)) continue;
    clearTemplateMaskedValue(field);
    field.value = locked[field.name] ?? value;
  }
}
