import type { ApiClient } from '../../core/api/client/create-client.ts';
import { serverBusinessMode } from '../../core/base/business-mode.ts';
import { recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';
import { normalizeTemplateRecord, type TemplateRecord } from './template-record.ts';
import { keepRicherTemplatePayload } from './template-store.ts';

/** What templates need of the service. */
export type TemplateClient = Pick<ApiClient, 'listTemplates' | 'createTemplate' | 'updateTemplate' | 'deleteTemplate'>;

/** What can be changed after the creation. */
const editableFields = ({ name, payload, assetScope, assetUrls, protectedTemplate }: TemplateRecord) => ({
  name,
  payload,
  asset_scope: assetScope,
  asset_urls: assetUrls,
  protected_template: protectedTemplate,
});

export const templateCreatePayload = (template: TemplateRecord) => ({
  client_template_id: template.clientTemplateId,
  business_mode: serverBusinessMode(template.businessMode),
  group: template.group,
  workspace: template.workspace,
  ...editableFields(template),
});

export const templateUpdatePayload = (template: TemplateRecord) => ({
  ...editableFields(template),
  revision: template.revision,
});

/**
 * The service's copy of a template that was sent to it, as this computer keeps it: where the template belongs was decided
 * here, and a copy without values takes those that were sent.
 */
export function templateFromServerReply(reply: unknown, sent: TemplateRecord): TemplateRecord | undefined {
  const { template, data } = recordOrEmpty(reply);
  const answered = template ?? recordOrEmpty(data).template ?? reply;
  const copy = normalizeTemplateRecord(answered);
  if (!copy) return undefined;
  const { clientTemplateId, businessMode, group } = sent;
  const workspace = recordText(answered, ['workspace'], sent.workspace);
  // Deleted on another computer, it stays on this one.
  const kept = { ...copy, clientTemplateId, businessMode, group, workspace, deletedAt: null };
  return keepRicherTemplatePayload(kept, sent);
}
