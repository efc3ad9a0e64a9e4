import {
  type AccountScopeSnapshot,
  accountScopedKey,
  currentAccountScope,
  isAccountScopeCurrent,
} from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { writeStoredJson } from '../../core/base/page-storage.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { filterPendingDeletedTemplates } from './pending-deletes.ts';
import { templatePayloadHasContent } from './template-payload.ts';
import {
  isKnownToService,
  newerTemplate,
  normalizeTemplateRecords,
  sameTemplateIdentity,
  type TemplateIds,
  type TemplateRecord,
} from './template-record.ts';
import { pageForTemplate } from './workspace-labels.ts';

export const templateStoreChangeEvent = 'plrn-template-store-change';

const storageKey = () => accountScopedKey(accountKeys.savedTemplates);

const keptTemplates = (values: readonly unknown[]) => filterPendingDeletedTemplates(normalizeTemplateRecords(values));

/** The templates of the current account, the newest first. */
export function loadSavedTemplates(): TemplateRecord[] {
  const text = localStorage.getItem(storageKey());
  if (text === null) return [];
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    return []; // The file in the host may still have them.
  }
  const templates = keptTemplates(Array.isArray(stored) ? stored : []);
  if (JSON.stringify(templates) !== text) writeStoredJson(localStorage, storageKey(), templates);
  return templates;
}

/** Those that a work page offers. */
export function templatesForPage(
  page: string,
  businessMode: BusinessMode,
  templates: readonly TemplateRecord[] = loadSavedTemplates(),
): TemplateRecord[] {
  const home = page === 'videoBatch' ? 'video' : page;
  return templates.filter((template) => template.businessMode === businessMode && pageForTemplate(template) === home);
}

/** Throws when the page store is full. */
export function writeSavedTemplates(values: readonly TemplateRecord[], { notify = true } = {}): void {
  const templates = keptTemplates(values);
  localStorage.setItem(storageKey(), JSON.stringify(templates));
  // First, because a listener may read the host's file again.
  copyToHost(templates);
  if (notify) window.dispatchEvent(new Event(templateStoreChangeEvent));
}

let lastCopy: Promise<boolean> = Promise.resolve(true);
/** The sign-in that has read the host's file. */
let readBy: AccountScopeSnapshot | undefined;

/** The file may hold templates that the page store has lost, so it is read before it is replaced for the first time. */
function copyToHost(templates: TemplateRecord[]): void {
  const account = currentAccountScope();
  const replaceTemplates = account.accountScope && desktopBridge()?.replaceTemplates;
  if (!replaceTemplates) return;
  // What was read is written back together with this list.
  const copied =
    readBy === account
      ? replaceTemplates(templates, account.accountScope).then(() => true)
      : readHostFile(account).then(() => readBy === account && lastCopy);
  lastCopy = copied.catch(() => false);
}

/** Whether the account's file in the host holds the list that was stored last. */
export const isHostCopyCurrent = (): Promise<boolean> => lastCopy;

/** Puts a changed template in its place; one that was deleted meanwhile stays away. */
export function replaceSavedTemplate(template: TemplateRecord, options?: { notify: boolean }): void {
  const replace = (stored: TemplateRecord) => (sameTemplateIdentity(stored, template) ? template : stored);
  writeSavedTemplates(loadSavedTemplates().map(replace), options);
}

export function savedTemplate(ids: TemplateIds): TemplateRecord | undefined {
  return loadSavedTemplates().find((stored) => sameTemplateIdentity(stored, ids));
}

/** One list out of two. The newer copy of a template wins, and of two equally old ones the local one. */
export function mergeTemplateCaches(
  local: readonly TemplateRecord[],
  other: readonly TemplateRecord[],
): TemplateRecord[] {
  const byClientId = new Map<string, TemplateRecord>();
  for (const template of filterPendingDeletedTemplates([...other, ...local])) {
    if (template.deletedAt) continue;
    const known = byClientId.get(template.clientTemplateId);
    byClientId.set(template.clientTemplateId, known ? mergeCopies(known, template) : template);
  }
  return normalizeTemplateRecords([...byClientId.values()]);
}

function mergeCopies(earlier: TemplateRecord, later: TemplateRecord): TemplateRecord {
  const chosen = newerTemplate(earlier, later);
  const other = chosen === later ? earlier : later;
  return keepServiceIds(keepRicherTemplatePayload(chosen, other), other);
}

/** A copy without any values takes those of the other one. */
export function keepRicherTemplatePayload(chosen: TemplateRecord, other: TemplateRecord): TemplateRecord {
  const isEmpty = !templatePayloadHasContent(chosen.payload) && templatePayloadHasContent(other.payload);
  return isEmpty ? { ...chosen, payload: other.payload } : chosen;
}

/**
 * The service's id and latest revision outlive the copy that brought them: without them the template would be created
 * there a second time, and its next edits refused.
 */
function keepServiceIds(chosen: TemplateRecord, other: TemplateRecord): TemplateRecord {
  const revisionOf = (template: TemplateRecord) => (isKnownToService(template) ? (template.revision ?? -1) : -2);
  return revisionOf(other) > revisionOf(chosen) ? { ...chosen, id: other.id, revision: other.revision } : chosen;
}

/** Joins in what the host's file holds: the page store may have been lost since the last start. */
export async function refreshTemplateCacheFromDisk(): Promise<TemplateRecord[]> {
  const account = currentAccountScope();
  if (!account.accountScope) return [];
  await readHostFile(account).catch(() => {});
  return isAccountScopeCurrent(account) ? loadSavedTemplates() : [];
}

async function readHostFile(account: AccountScopeSnapshot): Promise<void> {
  const inFile = await desktopBridge()?.listTemplates?.(account.accountScope);
  if (!isAccountScopeCurrent(account) || !Array.isArray(inFile)) return;
  readBy = account;
  const templates = mergeTemplateCaches(loadSavedTemplates(), normalizeTemplateRecords(inFile));
  writeSavedTemplates(templates, { notify: false });
}

export function writeTemplateLastSyncAt(serverTime: string): void {
  localStorage.setItem(accountScopedKey(accountKeys.templatesSyncedAt), serverTime);
}

export function noteTemplatesRead(): void {
  localStorage.setItem(accountScopedKey(accountKeys.templatesRead), 'true');
}

/** Whether this computer has ever got the account's templates from the service. Earlier versions kept only the time. */
export const haveTemplatesBeenRead = (): boolean =>
  [accountKeys.templatesRead, accountKeys.templatesSyncedAt].some(
    (key) => localStorage.getItem(accountScopedKey(key)) !== null,
  );
