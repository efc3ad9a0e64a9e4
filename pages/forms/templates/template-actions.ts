import { collectErrorTexts } from '../../core/api/error-texts/search-payload.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { addPendingTemplateDelete } from './pending-deletes.ts';
import { createOnService } from './service-copies.ts';
import {
  collectCurrentTemplatePayload,
  collectTemplateAssetScope,
  mergeEditableTemplateNotes,
  tabInUse,
  templatePayloadHasPromptContent,
} from './template-payload.ts';
import { isKnownToService, sameTemplateIdentity, type TemplateRecord } from './template-record.ts';
import { type TemplateClient, templateFromServerReply, templateUpdatePayload } from './template-requests.ts';
import {
  loadSavedTemplates,
  refreshTemplateCacheFromDisk,
  replaceSavedTemplate,
  savedTemplate,
  writeSavedTemplates,
} from './template-store.ts';
import { syncTemplatesFromCloud } from './template-sync.ts';
import { templateGroupForPage, workspaceLabelForTemplate } from './workspace-labels.ts';

/** Saves the open form. Resolves with what the seller reads about it. */
export async function saveCurrentFormAsTemplate(
  client: TemplateClient,
  page: string,
  businessMode: BusinessMode,
  name: string,
): Promise<string> {
  const account = currentAccountScope();
  if (!account.accountScope) return '请先登录当前账号';
  const title = name.trim();
  if (!title) return '模板名称不能为空';
  const payload = collectCurrentTemplatePayload();
  if (!templatePayloadHasPromptContent(payload)) return '当前没有可保存的提示词内容，请先填写提示词后再保存模板';

  const id = newTemplateId();
  const now = new Date().toISOString();
  const template: TemplateRecord = {
    id,
    clientTemplateId: id,
    name: title,
    businessMode,
    group: templateGroupForPage(page),
    workspace: workspaceLabelForTemplate(page, businessMode),
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
    payload,
    assetScope: collectTemplateAssetScope(),
    assetUrls: { product: [], scene: [], model: [] },
    protectedTemplate: tabInUse().querySelector('input[name="template_protected"]:checked') !== null,
  };
  writeSavedTemplates([template, ...loadSavedTemplates()]);
  const isOnService = await createOnService(client, account, template);
  if (!isAccountScopeCurrent(account)) return '账号已切换';
  return isOnService ? `已保存：${title}` : `已保存：${title}，云端稍后同步`;
}

/** Pages of a development server at a plain http address have no `randomUUID`. */
function newTemplateId(): string {
  if ('randomUUID' in crypto) return crypto.randomUUID();
  return `tpl-client-${Date.now()}-${Math.random().toString(16).slice(2, 8)}`;
}

/**
 * Stores an edit and sends it to the service. An edit that the service refuses because the template changed there is taken
 * back; after any other failure it stays on this computer.
 */
export async function updateSavedTemplate(
  client: TemplateClient,
  template: TemplateRecord,
  name: string,
  notes: readonly string[],
  combinedPrompt: string,
): Promise<TemplateRecord> {
  const title = name.trim();
  if (!title) throw new Refusal('模板名称不能为空');
  const account = currentAccountScope();
  const stored = savedTemplate(template) ?? template;
  // The service may have taken the template in since the dialog was opened.
  const shown = isKnownToService(template) ? template : stored;
  const payload = mergeEditableTemplateNotes(shown.payload, notes, combinedPrompt);
  const edited = { ...shown, name: title, payload, updatedAt: new Date().toISOString() };
  replaceSavedTemplate(edited);
  if (!Number.isFinite(edited.revision)) return edited;

  let reply: unknown;
  try {
    reply = await client.updateTemplate(edited.id, templateUpdatePayload(edited));
  } catch (error) {
    const hasChangedThere = collectErrorTexts(error).some((text) => /revision|版本/i.test(text));
    if (!hasChangedThere || !isAccountScopeCurrent(account)) return edited;
    await takeBack(client, stored);
    throw new Refusal('模板已被更新，请先重新同步后再编辑。');
  }
  if (!isAccountScopeCurrent(account)) return edited;
  const updated = templateFromServerReply(reply, edited) ?? edited;
  replaceSavedTemplate(updated);
  return updated;
}

async function takeBack(client: TemplateClient, stored: TemplateRecord): Promise<void> {
  const account = currentAccountScope();
  // A reading of the host's file that is under way still brings the edit; this one comes after it.
  await refreshTemplateCacheFromDisk();
  if (!isAccountScopeCurrent(account)) return;
  replaceSavedTemplate(stored);
  await syncTemplatesFromCloud(client);
}

/**
 * The template is gone from this computer at once, and from the service as soon as that can be told. The deletion stays
 * remembered: a list that is under way may still hold the template, and the service may have one that it never named,
 * because its reply was lost.
 */
export async function deleteSavedTemplate(client: TemplateClient, template: TemplateRecord): Promise<void> {
  const stored = savedTemplate(template) ?? template;
  addPendingTemplateDelete(stored);
  writeSavedTemplates(loadSavedTemplates().filter((other) => !sameTemplateIdentity(other, stored)));
  if (isKnownToService(stored)) await client.deleteTemplate(stored.id).catch(() => {});
}
