/*
 * Turns a loosely typed request into the body that asks for the prompts of an image set. The count
 * comes first, because the profile and the target items are measured against it. The assets are
 * cleaned next, because the mentions and the profile may only refer to pictures that remain. A
 * contradiction throws before any body is built.
 */
import { type Fields, readFirstText } from '../../base/read-first.ts';
import { recordOrEmpty, scalarText } from '../../base/reply-readers.ts';
import { refuseUnless } from '../refuse-unless.ts';
import { stripForbiddenKeysKeepImageTokens } from '../request-rules/forbidden-keys.ts';
import { ecommerceSetAssets, ecommerceSetMentions } from './assets.ts';
import { assertConsecutiveItemIndexes, requireEcommerceSetCount } from './counts.ts';
import { ecommerceSetTargetItems } from './items.ts';
import { ecommerceSetAnalysisProfile } from './profile.ts';
import { ecommerceSetPromptQuality } from './prompt-quality.ts';

/** Builds the body that orders one prompt for each image of a set, or throws the customer's text. */
export function buildEcommerceSetAnalyzeBody(request: Fields): Fields {
  const imageCount = requireEcommerceSetCount(request.image_count);
  const assets = ecommerceSetAssets(request.assets);
  const notes = recordOrEmpty(request.notes);
  const mentions = ecommerceSetMentions(notes.mentions, assets);
  const givenProfile = recordOrEmpty(request.analysis_profile);
  const profile = ecommerceSetAnalysisProfile(request.analysis_profile, assets);
  refuseUnless(!profile || profile.image_count === imageCount, '套图分析配置数量与所选数量不一致');

  // The request's own list wins, even an empty one; the profile's list is used only when the
  // request has none.
  const givenTargets = request.target_items ?? givenProfile.target_items;
  const targetItems = ecommerceSetTargetItems(givenTargets);
  // Checked whenever a list was given, so an empty one is refused, as the count is at least 1.
  // Without a list no `target_items` are sent.
  if (Array.isArray(givenTargets)) assertConsecutiveItemIndexes(targetItems, imageCount);

  return stripForbiddenKeysKeepImageTokens({
    client_request_id: request.client_request_id,
    mode: request.mode,
    image_count: imageCount,
    language: readFirstText(request, ['language']) || 'zh',
    assets,
    notes: { plain_text: typeof notes.plain_text === 'string' ? notes.plain_text : '', mentions },
    analysis_requirement: scalarText(request.analysis_requirement),
    ...(targetItems.length > 0 && { target_items: targetItems }),
    prompt_quality_requirements: ecommerceSetPromptQuality(
      request.prompt_quality_requirements ?? givenProfile.prompt_quality_requirements,
    ),
    ...(profile && { analysis_profile: profile }),
  });
}
