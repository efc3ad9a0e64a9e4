import {
  type AccountScopeSnapshot,
  currentAccountScope,
  isAccountScopeCurrent,
} from '../../core/base/account-scope.ts';
import { hasTemplateList, templatesFromReply } from '../../core/base/reply-lists.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import { namePendingTemplateDeletes, readPendingTemplateDeletes } from './pending-deletes.ts';
import { createOnService, sendPendingDelete } from './service-copies.ts';
import { isKnownToService, normalizeTemplateRecords, type TemplateRecord } from './template-record.ts';
import type { TemplateClient } from './template-requests.ts';
import {
  loadSavedTemplates,
  mergeTemplateCaches,
  noteTemplatesRead,
  refreshTemplateCacheFromDisk,
  savedTemplate,
  writeSavedTemplates,
  writeTemplateLastSyncAt,
} from './template-store.ts';

const lastRuns = new WeakMap<AccountScopeSnapshot, Promise<unknown>>();

/**
 * Sends what was deleted and created here and takes in what the service has. One run follows another: the list that a run
 * waits for would bring back what another one deletes meanwhile.
 */
export function syncTemplatesFromCloud(client: TemplateClient): Promise<TemplateRecord[]> {
  const account = currentAccountScope();
  const run = Promise.resolve(lastRuns.get(account)).then(() => sync(client, account));
  lastRuns.set(
    account,
    run.catch(() => {}),
  );
  return run;
}

/**
 * Stops when the account changes. The store is read afresh after each wait, because the seller goes on saving and deleting
 * meanwhile.
 */
async function sync(client: TemplateClient, account: AccountScopeSnapshot): Promise<TemplateRecord[]> {
  const isWanted = () => isAccountScopeCurrent(account);
  if (!isWanted()) return [];
  await refreshTemplateCacheFromDisk();
  if (!isWanted()) return [];
  for (const entry of readPendingTemplateDeletes().filter(isKnownToService)) {
    await sendPendingDelete(client, account, entry);
    if (!isWanted()) return [];
  }
  for (const unsent of loadSavedTemplates().filter((stored) => !isKnownToService(stored))) {
    const template = savedTemplate(unsent);
    if (!template || isKnownToService(template)) continue;
    await createOnService(client, account, template, { notify: false });
    if (!isWanted()) return [];
  }

  const reply = await client.listTemplates().catch(() => undefined);
  if (!isWanted()) return [];
  const onService = normalizeTemplateRecords(templatesFromReply(reply));
  writeSavedTemplates(mergeTemplateCaches(loadSavedTemplates(), onService));
  if (hasTemplateList(reply)) noteTemplatesRead();
  const serverTime = recordText(reply, ['server_time']);
  if (serverTime) writeTemplateLastSyncAt(serverTime);
  for (const entry of namePendingTemplateDeletes(onService)) await sendPendingDelete(client, account, entry);
  return isWanted() ? loadSavedTemplates() : [];
}
