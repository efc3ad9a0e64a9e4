/*
 * Turns a page's raw request into the GeneralRequest that the body builders read, and answers
 * questions about it that need several fields at once. Later values rest on earlier ones: the
 * workspace decides which model field counts, and the model decides what withModelIdentity does to
 * the params. The raw request travels along as source, because builders still read fields from it
 * that have no place of their own in the record. The predicates read the record and change
 * nothing.
 */
import { businessModeWireName } from '../../../base/business-mode.ts';
import { requestFlag } from '../../../base/flags.ts';
import type { Fields } from '../../../base/read-first.ts';
import { recordOrEmpty } from '../../../base/reply-readers.ts';
import { refuseUnless } from '../../../contracts/refuse-unless.ts';
import {
  type InlineImageReference,
  normalizeImageRefsForSubmit,
} from '../../../contracts/request-rules/image-references.ts';
import { legacyImageModelId, withModelIdentity } from '../../../contracts/request-rules/model-identity.ts';
import { numberField } from '../../../contracts/request-rules/parameters.ts';
import { workspaceWireName } from '../../client/legacy-names.ts';
import { firstGiven, outputCountOf, paramText, promptOf, requirementsOf, textOf } from '../request-fields.ts';

/** A page's request and what follows from it before its body is built. */
export interface GeneralRequest {
  source: Fields;
  businessMode: 'domestic' | 'cross';
  /** In the service's own name. */
  workspace: string;
  isVideo: boolean;
  /** The service itself describes what the video model takes. */
  isCapabilityDriven: boolean;
  model: string;
  isGpt: boolean;
  /** The model under the one name that every server knows; '' for other models than GPT and nano. */
  imageModel: string;
  parameters: Fields;
  /**
   * In lower case, so comparisons such as the one with 'sku_image' do not depend on the page's
   * spelling.
   */
  taskType: string;
  /** GPT makes the images of a set as posters, each with a request of its own. */
  isPosterVariant: boolean;
  /** Images or videos that the page asks for. */
  count: number;
  prompt: string;
  /**
   * Falls back to the prompt for videos; an image request without requirements keeps an empty
   * text.
   */
  requirements: string;
  ratio: string;
  /** "2K", "高清 4K" or a pixel size. */
  tierText: string;
  imageRefs: InlineImageReference[];
}

/**
 * Must be written in lower case, because the model is lowered before the lookup: 'GPT-Image-2' is
 * found as 'gpt-image-2'.
 */
const gptNames = ['image_gpt', 'gpt-image-2', 'gpt2.0', 'gpt2'];
const mostImages = 10;

export function classifyRequest(source: Fields): GeneralRequest {
  const workspace = workspaceWireName(textOf(source.workspace));
  const isVideo = workspace === 'video';
  // An image without a model becomes image_gpt, and its model_id is not looked at. A video has no
  // default, so a blank name is refused below.
  const chosenModel = textOf(
    isVideo ? firstGiven(source.model_id, source.model) : firstGiven(source.model, 'image_gpt'),
  );
  refuseUnless(!isVideo || chosenModel.trim() !== '', '请先选择视频模型');

  const given = recordOrEmpty(source.params);
  // The flag counts for videos alone; in the params of an image request it has no effect here.
  const isCapabilityDriven = isVideo && requestFlag(given.capability_driven, false);
  // Renamed to video_omni only outside the capability path. A capability driven request keeps the
  // id that the page chose.
  const isOlderOmni = isVideo && !isCapabilityDriven && chosenModel.toLowerCase() === 'video_omni_human';
  const model = isOlderOmni ? 'video_omni' : chosenModel;
  const isGpt = gptNames.includes(model.toLowerCase());
  const imageModel = legacyImageModelId(model);
  const parameters = withModelIdentity(given, imageModel);

  const isMultiImage = namesMultiImage(workspace, parameters);
  // The set may be named in the params alone: workspace 'poster' with mode 'multi_image' and a GPT
  // model is a poster variant too.
  const isPosterVariant = isMultiImage && isGpt && !isVideo;
  const wanted = outputCountOf(source);
  // The cap holds for sets. If outputCountOf gives 14, a GPT set gets 1, a set of another model
  // 10, and a request that is no set keeps 14.
  const most = isPosterVariant ? 1 : mostImages;
  const prompt = promptOf(source);
  return {
    source,
    businessMode: businessModeWireName(source.business_mode),
    workspace,
    isVideo,
    isCapabilityDriven,
    model,
    isGpt,
    imageModel,
    parameters,
    taskType: textOf(firstGiven(source.task_type, parameters.task_type)).toLowerCase(),
    isPosterVariant,
    count: isMultiImage ? Math.min(wanted, most) : wanted,
    prompt,
    requirements: requirementsOf(source) || (isVideo ? prompt : ''),
    ratio: textOf(
      firstGiven(source.aspectRatio, source.aspect_ratio, paramText(parameters, '输出比例', '画面比例'), '1:1'),
    ),
    tierText: textOf(
      firstGiven(
        source.resolution,
        source.size,
        paramText(parameters, '分辨率', 'size_tier', 'resolution', 'output_resolution'),
        '4K',
      ),
    ),
    imageRefs: normalizeImageRefsForSubmit(source.image_refs),
  };
}

/**
 * Containing 'multi_image' is enough, in any letter case. The original and client names are
 * included, so an image already relabelled by withPosterOrigin is still recognised as part of a
 * set.
 */
function namesMultiImage(workspace: string, parameters: Fields): boolean {
  const { client_workspace, source_workspace, task_type, mode, original_task_type } = parameters;
  return [workspace, client_workspace, source_workspace, task_type, mode, original_task_type].some((name) =>
    textOf(name).toLowerCase().includes('multi_image'),
  );
}

/** Whether the page wants one image with a grid of tiles. */
function wantsCollage(parameters: Fields): boolean {
  // One value above 1 is enough: a 1 by 3 grid is a collage, 1 by 1 is not, and a display count of
  // 6 needs no grid beside it.
  const counts = ['slice_rows', 'slice_cols', 'display_output_count', 'legacy_output_count'];
  return (
    parameters.client_result_flow === 'collage_then_client_slice' ||
    counts.some((name) => numberField(parameters, name) > 1)
  );
}

export function isProductMainCollage({ workspace, parameters }: GeneralRequest): boolean {
  return workspace === 'product_main' && wantsCollage(parameters);
}

export function isBuyerShowCollage({ source, taskType, parameters }: GeneralRequest): boolean {
  // Only the first of these that is given gets tested, so a client_workspace with another name
  // hides a mode of 'buyer_show'.
  const pageName = textOf(firstGiven(parameters.client_workspace, parameters.workspace, parameters.mode));
  const isBuyerShow =
    source.workspace === 'buyer_show' || taskType.includes('buyer_show') || pageName.includes('buyer_show');
  return isBuyerShow && wantsCollage(parameters);
}

/** A single main picture of GPT: prompt and photos say it all. */
export function isPlainGptProductMain(request: GeneralRequest): boolean {
  // sentParameters sends no params at all for a request that passes here. Loosening a condition
  // would therefore drop the caller's params for more requests, and the fast and direct flows are
  // kept out for that reason.
  const { parameters } = request;
  return (
    request.workspace === 'product_main' &&
    request.isGpt &&
    request.count === 1 &&
    !isProductMainCollage(request) &&
    firstGiven(parameters.selected_client_model, request.model) !== 'image_gpt_fast' &&
    parameters.product_main_gpt_mode !== 'fast' &&
    parameters.client_result_flow !== 'direct_multi_output'
  );
}
