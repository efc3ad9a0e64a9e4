import { accountScopedKey } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { type FormParams, type FormValues, formValues } from '../core/base/form-values.ts';
import { readStoredJson, writeStoredJson } from '../core/base/page-storage.ts';
import { promptFieldBaseName } from '../core/base/prompt-fields.ts';
import { isRecord } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { accountRunKeys, formDraftFieldUpdateEvent } from '../core/base/storage-keys.ts';

/**
 * What was typed into a page's form, kept until the program ends so that changing pages loses nothing. The locked
 * values come from an applied template and win over typed ones when the form is sent.
 */
export type FormDraft = Omit<FormValues, 'prompt'>;

const isOutputFolder = (name: string) => name.includes('输出目录');

const withoutOutputFolders = (fields: FormParams): FormParams =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !isOutputFolder(name)));

const textsOf = (value: unknown): FormParams =>
  Object.fromEntries(
    Object.entries(recordOrEmpty(value)).filter((field): field is [string, string] => typeof field[1] === 'string'),
  );

function formDraftKey(page: string, businessMode: BusinessMode): string {
  return `${businessMode}:${page}`;
}

const storedDrafts = () => recordOrEmpty(readStoredJson(sessionStorage, accountScopedKey(accountRunKeys.formDrafts)));

export function loadFormDraft(page: string, businessMode: BusinessMode): FormDraft {
  const entry = recordOrEmpty(storedDrafts()[formDraftKey(page, businessMode)]);
  // An older entry is the map of the params itself.
  return isRecord(entry.params)
    ? { params: textsOf(entry.params), locked: textsOf(entry.locked) }
    : { params: textsOf(entry), locked: {} };
}

function storeFormDraft(page: string, businessMode: BusinessMode, draft: FormDraft): void {
  const drafts = { ...storedDrafts(), [formDraftKey(page, businessMode)]: draft };
  writeStoredJson(sessionStorage, accountScopedKey(accountRunKeys.formDrafts), drafts);
}

/** Lays the values over the stored ones. Saving a whole form, which shows by its prompt fields, forgets old locks. */
export function saveFormDraft(
  page: string,
  businessMode: BusinessMode,
  params: FormParams,
  locked: FormParams = {},
): void {
  const stored = loadFormDraft(page, businessMode);
  const newParams = withoutOutputFolders(params);
  const newLocked = withoutOutputFolders(locked);
  const isWholeForm = Object.keys(newParams).some((name) => name.startsWith('prompt_'));
  storeFormDraft(page, businessMode, {
    params: { ...stored.params, ...newParams },
    locked: isWholeForm || Object.keys(newLocked).length > 0 ? newLocked : stored.locked,
  });
}

export function saveFormDraftField(page: string, businessMode: BusinessMode, name: string, value: string): void {
  if (!name || isOutputFolder(name)) return;
  const { params, locked } = loadFormDraft(page, businessMode);
  storeFormDraft(page, businessMode, { params: { ...params, [name]: value }, locked });
}

export function saveFormDraftFromElement(page: string, businessMode: BusinessMode, form: HTMLFormElement): void {
  const { params, locked } = formValues(form);
  saveFormDraft(page, businessMode, params, locked);
}

export function clearTemplateLocksForCurrentForm(page: string, businessMode: BusinessMode): void {
  if (!(formDraftKey(page, businessMode) in storedDrafts())) return;
  storeFormDraft(page, businessMode, { ...loadFormDraft(page, businessMode), locked: {} });
}

export function draftFieldValue(page: string, businessMode: BusinessMode, name: string, fallback = ''): string {
  const { params } = loadFormDraft(page, businessMode);
  return params[name] ?? params[promptFieldBaseName(name)] ?? fallback;
}

export interface DraftFieldUpdate {
  name: string;
  value: string;
}

/** Tells every open field of that name its new value. */
export function notifyDraftFieldValue(name: string, value: string): void {
  window.dispatchEvent(new CustomEvent<DraftFieldUpdate>(formDraftFieldUpdateEvent, { detail: { name, value } }));
}
