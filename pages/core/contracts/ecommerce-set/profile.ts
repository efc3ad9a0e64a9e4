/*
 * Builds the profile that goes with an analysis request out of whatever the page supplies. Each
 * part is read on its own: some values are fixed, some fall back to a default, and lists and maps
 * lose the entries that can't be used. The pictures of the request are needed as well, because a
 * role is kept only for a picture that is among them.
 */
import { isRecord, readFirstText } from '../../base/read-first.ts';
import { finiteNumberOr, recordOrEmpty, scalarText } from '../../base/reply-readers.ts';
import { isPlainRequestObject } from '../walk-request.ts';
import type { EcommerceSetAsset } from './assets.ts';
import { requireEcommerceSetCount } from './counts.ts';
import { type EcommerceSetTargetItem, ecommerceSetTargetItems } from './items.ts';
import { type EcommerceSetPromptQuality, ecommerceSetPromptQuality } from './prompt-quality.ts';

export interface EcommerceSetAnalysisProfile {
  profile_version: string;
  prompt_strategy_id: string;
  /**
   * This and the next two fields have a single possible value; what the page sends for them is
   * ignored.
   */
  prompt_owner: 'server';
  ai_prompt_generation_required: true;
  client_prompt_template_allowed: false;
  /**
   * Anything but "main_image_set" is read as "detail_page_set", a missing mode included.
   */
  mode: 'main_image_set' | 'detail_page_set';
  /**
   * Read from the page's own number, not from the length of `target_items`, from which unusable
   * entries have already been dropped.
   */
  image_count: number;
  /** From a role to the number of its pictures. */
  role_counts: Record<string, number>;
  /**
   * Keeps the order of the page's list, and its duplicates too.
   */
  asset_roles: { token: string; role: string }[];
  /**
   * Left out altogether, not sent as an empty list, when no entry is usable.
   */
  target_items?: EcommerceSetTargetItem[];
  /**
   * A role whose behaviour is empty is dropped, whereas a role in `role_counts` with an unusable
   * number stays with 0.
   */
  reference_behaviors: Record<string, string>;
  prompt_quality_requirements: EcommerceSetPromptQuality;
  output_schema: typeof outputSchema;
}

/** The prompts are written by the service's model and may be edited here. */
const outputSchema = {
  item_fields: ['image_type', 'ratio', 'references', 'prompt', 'negative_prompt'],
  prompt_source: 'server_llm',
  client_prompt_editing: true,
  negative_prompt_visible: false,
  required_result_fields: ['items[].image_type', 'items[].ratio', 'items[].references', 'items[].prompt'],
} as const;

/** Nothing when the page gives no profile. */
export function ecommerceSetAnalysisProfile(
  value: unknown,
  assets: readonly EcommerceSetAsset[],
): EcommerceSetAnalysisProfile | undefined {
  // Returns before the count is checked, so a request without a profile can't fail here.
  if (!isPlainRequestObject(value)) return undefined;
  const targetItems = ecommerceSetTargetItems(value.target_items);
  return {
    profile_version: readFirstText(value, ['profile_version']) || '1',
    prompt_strategy_id: readFirstText(value, ['prompt_strategy_id']) || 'ecommerce_set_product_reference_reverse_v1',
    prompt_owner: 'server',
    ai_prompt_generation_required: true,
    client_prompt_template_allowed: false,
    mode: value.mode === 'main_image_set' ? 'main_image_set' : 'detail_page_set',
    image_count: requireEcommerceSetCount(value.image_count),
    role_counts: Object.fromEntries(
      Object.entries(recordOrEmpty(value.role_counts)).map(([role, count]) => [
        role,
        Math.max(0, Math.round(finiteNumberOr(count, 0))),
      ]),
    ),
    asset_roles: assetRoles(value.asset_roles, assets),
    ...(targetItems.length > 0 && { target_items: targetItems }),
    reference_behaviors: Object.fromEntries(
      Object.entries(recordOrEmpty(value.reference_behaviors))
        .map(([role, behavior]) => [role, scalarText(behavior)])
        .filter(([, behavior]) => behavior),
    ),
    prompt_quality_requirements: ecommerceSetPromptQuality(value.prompt_quality_requirements),
    output_schema: outputSchema,
  };
}

/**
 * An entry needs a role and a token that equals the token of one of the given assets. A role for a
 * picture that has been taken out of the request thus disappears with it.
 */
function assetRoles(list: unknown, assets: readonly EcommerceSetAsset[]): { token: string; role: string }[] {
  if (!Array.isArray(list)) return [];
  return list
    .filter(isRecord)
    .map((entry) => ({ token: readFirstText(entry, ['token']), role: readFirstText(entry, ['role']) }))
    .filter(({ token, role }) => role && assets.some((asset) => asset.token === token));
}
