import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { clearPendingTemplateDelete, type PendingTemplateDelete } from './pending-deletes.ts';
import type { TemplateRecord } from './template-record.ts';
import { type TemplateClient, templateCreatePayload, templateFromServerReply } from './template-requests.ts';
import { isHostCopyCurrent, replaceSavedTemplate, savedTemplate } from './template-store.ts';

/** Creates a template on the service and takes over what that calls it. Gives whether the service has accepted it. */
export async function createOnService(
  client: TemplateClient,
  account: AccountScopeSnapshot,
  template: TemplateRecord,
  options?: { notify: boolean },
): Promise<boolean> {
  let reply: unknown;
  try {
    reply = await client.createTemplate(templateCreatePayload(template));
  } catch {
    return false;
  }
  const created = isAccountScopeCurrent(account) && templateFromServerReply(reply, template);
  if (!created) return true;
  const stored = savedTemplate(template);
  const isEdited = stored && stored.updatedAt !== template.updatedAt;
  replaceSavedTemplate(isEdited ? { ...stored, id: created.id, revision: created.revision } : created, options);
  return true;
}

/** Sends a deletion. It is forgotten once neither the service nor the file in the host can bring the template back. */
export async function sendPendingDelete(
  client: TemplateClient,
  account: AccountScopeSnapshot,
  entry: PendingTemplateDelete,
): Promise<void> {
  if (!entry.id || !isAccountScopeCurrent(account)) return;
  try {
    await client.deleteTemplate(entry.id);
  } catch {
    return; // The next sync tries again.
  }
  if ((await isHostCopyCurrent()) && isAccountScopeCurrent(account)) clearPendingTemplateDelete(entry);
}
