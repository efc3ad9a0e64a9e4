import { type BusinessMode, clientBusinessMode } from '../../core/base/business-mode.ts';
import { looseBoolean } from '../../core/base/flags.ts';
import type { FormParams } from '../../core/base/form-values.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { numericFromResponse, recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';

/** A saved form: a named set of field values of one account. */
export type TemplateRecord = {
  /** The service's id; until the service has the template the same as `clientTemplateId`. */
  id: string;
  /** Made on the computer that saved the template first, and never changed. */
  clientTemplateId: string;
  name: string;
  businessMode: BusinessMode;
  /** Family of pages: "main", "detail", "video", "buyer_show" or "hot_clone". */
  group: string;
  /** Label of the page that it was saved on. */
  workspace: string;
  createdAt: string;
  updatedAt: string;
  /** The service's mark. A record that carries it is never stored. */
  deletedAt: string | null;
  /** Absent until the service has the template. */
  revision?: number;
  payload: FormParams;
  assetScope: string[];
  assetUrls: { product: string[]; scene: string[]; model: string[] };
  protectedTemplate: boolean;
};

/** One template as this or an older client stored it, or as the service sends it. Without a name or an id it is none. */
export function normalizeTemplateRecord(value: unknown): TemplateRecord | undefined {
  if (!isRecord(value)) return undefined;
  const name = recordText(value, ['name']);
  const clientTemplateId = recordText(value, ['clientTemplateId', 'client_template_id', 'id']);
  if (!name || !clientTemplateId) return undefined;
  const workspace = recordText(value, ['workspace'], '四图生成');
  const revision = numericFromResponse(value, ['revision']);
  const now = new Date().toISOString();
  return {
    id: recordText(value, ['id'], clientTemplateId),
    clientTemplateId,
    name,
    businessMode: workspace.includes('跨境')
      ? 'crossBorder'
      : clientBusinessMode(recordText(value, ['businessMode', 'business_mode'])),
    group: recordText(value, ['group'], 'main'),
    workspace,
    createdAt: recordText(value, ['createdAt', 'created_at', 'updatedAt', 'updated_at'], now),
    updatedAt: recordText(value, ['updatedAt', 'updated_at', 'createdAt', 'created_at'], now),
    deletedAt: recordText(value, ['deletedAt', 'deleted_at']) || null,
    ...(revision !== undefined && { revision }),
    payload: filledTexts(value.payload),
    assetScope: textList(value.assetScope ?? value.asset_scope),
    assetUrls: assetAddresses(value.assetUrls ?? value.asset_urls),
    protectedTemplate: looseBoolean(value.protectedTemplate ?? value.protected_template),
  };
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function filledTexts(payload: unknown): FormParams {
  const fields = Object.entries(recordOrEmpty(payload)).map(([name, value]) => [name.trim(), trimmed(value)]);
  return Object.fromEntries(fields.filter(([name, value]) => name && value));
}

const textList = (value: unknown): string[] => (Array.isArray(value) ? value.map(trimmed).filter(Boolean) : []);

function assetAddresses(value: unknown): TemplateRecord['assetUrls'] {
  const { product, scene, model } = recordOrEmpty(value);
  return { product: textList(product), scene: textList(scene), model: textList(model) };
}

/** When it changed last, in milliseconds. */
function templateTime({ updatedAt, createdAt }: TemplateRecord): number {
  return Date.parse(updatedAt) || Date.parse(createdAt) || 0;
}

/** The later copy; of two equally old ones the one that was met later. */
export function newerTemplate(earlier: TemplateRecord, later: TemplateRecord): TemplateRecord {
  return templateTime(later) >= templateTime(earlier) ? later : earlier;
}

/** Each template once, the newest first, without those that the service marks as deleted. */
export function normalizeTemplateRecords(values: readonly unknown[]): TemplateRecord[] {
  const byId = new Map<string, TemplateRecord>();
  for (const template of values.map(normalizeTemplateRecord)) {
    if (!template || template.deletedAt) continue;
    const known = byId.get(template.id);
    byId.set(template.id, known ? newerTemplate(known, template) : template);
  }
  return [...byId.values()].sort((one, other) => templateTime(other) - templateTime(one));
}

/** What tells one template from another: records have both ids, deletions that wait for the service at least one. */
export type TemplateIds = Partial<Pick<TemplateRecord, 'id' | 'clientTemplateId' | 'revision'>>;

export function sameTemplateIdentity(one: TemplateIds, other: TemplateIds): boolean {
  const isSame = (id: string | undefined, otherId: string | undefined) => Boolean(id) && id === otherId;
  return isSame(one.id, other.id) || isSame(one.clientTemplateId, other.clientTemplateId);
}

/** Whether the service has told its own id or a revision. Some services keep the client's id, and 0 is a revision. */
export function isKnownToService({ id, clientTemplateId, revision }: TemplateIds): boolean {
  return Boolean(id) && (id !== clientTemplateId || Number.isFinite(revision));
}
