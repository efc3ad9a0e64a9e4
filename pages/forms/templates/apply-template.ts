import { accountScopedKey } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isSecretField } from '../../core/base/form-values.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { notifyDraftFieldValue, saveFormDraft } from '../form-drafts.ts';
import { clearTemplateMaskedValue, type FormField, isFormField } from '../restore-form-draft.ts';
import { expandTemplatePayloadAliases } from './payload-aliases.ts';
import type { TemplateRecord } from './template-record.ts';
import { pageForTemplate } from './workspace-labels.ts';

export const templateAppliedEventName = 'plrn-template-applied';

export interface AppliedTemplate {
  page: string;
  businessMode: BusinessMode;
}

/** Makes the template the page's draft, with its values locked, and fills the open fields. Gives their number. */
export function applySavedTemplateToCurrentDraft(
  page: string,
  businessMode: BusinessMode,
  template: TemplateRecord,
): number {
  const payload = expandTemplatePayloadAliases(page, template.payload);
  const expanded = { ...template, payload };
  rememberTemplateSelection(expanded);
  for (const [name, value] of Object.entries(payload)) notifyDraftFieldValue(name, value);
  const filled = applyTemplateToCurrentForm(expanded);
  // A filled field counts as typed, and its form then writes the draft anew, without locks.
  saveFormDraft(page, businessMode, payload, payload);
  announceTemplateChange({ page, businessMode });
  return filled;
}

/** The panels of the page read its draft again. */
export function announceTemplateChange(detail: AppliedTemplate): void {
  window.dispatchEvent(new CustomEvent(templateAppliedEventName, { detail }));
}

/** Fills the fields of these names in all open tabs. */
function applyTemplateToCurrentForm({ payload }: Pick<TemplateRecord, 'payload'>): number {
  const fields = [...document.querySelectorAll('[name]')].filter(isFormField);
  let filled = 0;
  for (const [name, value] of Object.entries(payload)) {
    for (const field of fields.filter((candidate) => candidate.name === name && !isSecretField(candidate))) {
      clearTemplateMaskedValue(field);
      writeAsTyped(field, value);
      notifyDraftFieldValue(name, value);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      field.dispatchEvent(new Event('change', { bubbles: true }));
      filled += 1;
    }
  }
  return filled;
}

/** React listens to the field's own `value`; what is written past that counts as typed by the seller. */
function writeAsTyped(field: FormField, value: string): void {
  Reflect.set(Object.getPrototypeOf(field), 'value', value, field);
}

/** Gives what the seller reads about it. */
export function rememberTemplateSelection(template: TemplateRecord): string {
  const { id, clientTemplateId, name, businessMode, group } = template;
  const savedAt = new Date().toISOString();
  const selection = { id, clientTemplateId, name, businessMode, group, page: pageForTemplate(template), savedAt };
  writeStoredJson(localStorage, accountScopedKey(accountKeys.lastTemplateSelection), selection);
  return `已读取：${name}`;
}
