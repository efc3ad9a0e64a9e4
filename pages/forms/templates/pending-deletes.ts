import { accountScopedKey } from '../../core/base/account-scope.ts';
import { readStoredJson } from '../../core/base/page-storage.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { numericFromResponse, recordText } from '../../core/base/reply-readers.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { isKnownToService, sameTemplateIdentity, type TemplateIds, type TemplateRecord } from './template-record.ts';

/**
 * A template that was deleted here. As long as the entry stands, no copy of it comes back, neither from the service nor
 * from the file in the host.
 */
export interface PendingTemplateDelete extends TemplateIds {
  deletedAt: string;
}

const keptMs = 30 * 24 * 3_600_000;

const storageKey = () => accountScopedKey(accountKeys.templatePendingDeletes);

export function readPendingTemplateDeletes(): PendingTemplateDelete[] {
  const stored = readStoredJson(localStorage, storageKey());
  return (Array.isArray(stored) ? stored : []).filter(isRecord).flatMap((entry) => {
    const id = recordText(entry, ['id']) || undefined;
    const clientTemplateId = recordText(entry, ['clientTemplateId', 'client_template_id']) || undefined;
    const revision = numericFromResponse(entry, ['revision']);
    const deletedAt = recordText(entry, ['deletedAt', 'deleted_at'], new Date().toISOString());
    const isExpired = Date.now() - Date.parse(deletedAt) > keptMs;
    return (id || clientTemplateId) && !isExpired ? [{ id, clientTemplateId, revision, deletedAt }] : [];
  });
}

/** One entry for each template; a later one takes the place of an earlier one. */
function writePendingTemplateDeletes(entries: readonly PendingTemplateDelete[]): void {
  const byKey = new Map(entries.map((entry) => [entry.clientTemplateId || entry.id, entry]));
  if (byKey.size === 0) localStorage.removeItem(storageKey());
  else localStorage.setItem(storageKey(), JSON.stringify([...byKey.values()]));
}

export function addPendingTemplateDelete({ id, clientTemplateId, revision }: TemplateRecord): void {
  const entries = readPendingTemplateDeletes();
  const entry = { id, clientTemplateId, revision, deletedAt: new Date().toISOString() };
  if (!entries.some((known) => sameTemplateIdentity(known, entry))) writePendingTemplateDeletes([...entries, entry]);
}

export function clearPendingTemplateDelete(template: TemplateIds): void {
  writePendingTemplateDeletes(readPendingTemplateDeletes().filter((entry) => !sameTemplateIdentity(entry, template)));
}

export function filterPendingDeletedTemplates(templates: readonly TemplateRecord[]): TemplateRecord[] {
  const entries = readPendingTemplateDeletes();
  return templates.filter((template) => !entries.some((entry) => sameTemplateIdentity(entry, template)));
}

/**
 * Gives the deletions whose templates the service turns out to have after all: they were deleted here before it had named
 * them. From now on they can be sent.
 */
export function namePendingTemplateDeletes(onService: readonly TemplateRecord[]): PendingTemplateDelete[] {
  const entries = readPendingTemplateDeletes();
  const named = entries
    .filter((entry) => !isKnownToService(entry))
    .flatMap((entry) => {
      const found = onService.find((template) => sameTemplateIdentity(template, entry));
      return found ? [{ ...entry, id: found.id, revision: found.revision }] : [];
    });
  if (named.length > 0) writePendingTemplateDeletes([...entries, ...named]);
  return named;
}
