/*
 * Picks one of three table entries by the model id that a request names, then checks the request
 * against that entry and builds a body from it. brandModelOf does the picking and
 * brandImageSubmission expects the entry it returned. Workspaces, default tier and accepted field
 * names differ per entry in the table, while the rules for white backgrounds are written into the
 * two functions. The checks stand ahead of the body, so a refused request gets none.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import type { Fields } from '../../base/read-first.ts';
import { firstPresentField } from '../../base/reply-readers.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { isStrictHttpsAddress } from '../../contracts/web-address.ts';
import { isWholeNumber } from '../../contracts/whole-number.ts';
import { workspaceWireName } from '../client/legacy-names.ts';
import { agree, assertRequestId, firstGiven, offeredSelection, textOf } from './request-fields.ts';
import type { LegacySubmission } from './submission.ts';

interface BrandModel {
  id: string;
  /**
   * Compared with the name as the page wrote it, before workspaceWireName is applied, so 'product'
   * and 'product_main' both have to be listed.
   */
  workspaces: readonly string[];
  otherWorkspace: string;
  defaultTier: string;
  /**
   * A prompt under a name that is missing here counts as absent: image_ombrix3_1 refuses a request
   * that has only user_requirements.
   */
  promptNames: readonly string[];
  ratioNames: readonly string[];
}

const singleAndSet = ['poster', 'product', 'product_main', 'batch', 'multi_image'];
const anyPromptName = ['prompt', 'user_requirements', 'userRequirements'];
const anyRatioName = ['aspectRatio', 'aspect_ratio', 'ratio'];

/** In the order in which a request that names two of them is understood. */
const brandModels: readonly BrandModel[] = [
  {
    id: 'image_nanoBanana2_1',
    workspaces: singleAndSet,
    otherWorkspace: 'Ombrix2.1 普通图片仅支持海报、商品主图和套图生成',
    defaultTier: '1K',
    promptNames: anyPromptName,
    ratioNames: anyRatioName,
  },
  {
    id: 'image_ombrix2_5',
    workspaces: [...singleAndSet, 'white_bg'],
    otherWorkspace: 'Ombrix2.5 仅支持普通图片、商品主图、套图和白底图生成',
    defaultTier: '2K',
    promptNames: anyPromptName,
    ratioNames: anyRatioName,
  },
  {
    id: 'image_ombrix3_1',
    workspaces: ['multi_image'],
    otherWorkspace: 'Ombrix3.1 当前仅支持图片生成',
    defaultTier: '1K',
    promptNames: ['prompt'],
    ratioNames: ['aspectRatio', 'aspect_ratio'],
  },
];

/** The brand model that takes the request. White backgrounds of Ombrix2.1 have a body of their own. */
export function brandModelOf(request: Fields): BrandModel | undefined {
  const isWhite = workspaceWireName(textOf(request.workspace)) === 'white_bg';
  // Either field may name the model, and table order settles a request that names two. An
  // undefined result lets the dispatcher go on to its next kind.
  return brandModels.find(
    ({ id }) => [request.model, request.model_id].includes(id) && !(isWhite && id === 'image_nanoBanana2_1'),
  );
}

/** These models take nine fields and nothing else. */
export function brandImageSubmission(request: Fields, model: BrandModel): LegacySubmission {
  refuseUnless(agree(request.model, model.id), '图片模型参数不一致');
  const given = textOf(request.workspace);
  refuseUnless(model.workspaces.includes(given), model.otherWorkspace);
  const workspace = workspaceWireName(given);
  const isWhite = workspace === 'white_bg';

  const prompt = firstPresentField(request, model.promptNames);
  refuseUnless(prompt !== '', '请先输入图片提示词');
  assertRequestId(request.client_request_id);

  // Both fields of a pair mean the same thing, and firstGiven below would silently take one of two
  // values that contradict each other.
  refuseUnless(agree(request.size, request.resolution), '图片清晰度参数不一致');
  refuseUnless(agree(request.aspectRatio, request.aspect_ratio), '图片比例参数不一致');
  const ratio = firstGiven(...model.ratioNames.map((name) => request[name]), '1:1');
  const tier = firstGiven(request.size, request.resolution, model.defaultTier);
  const selection = offeredSelection(model.id, ratio, tier);
  // The default tier does not satisfy this check. A white background that sends only size '2K'
  // resolves to 2K and is still refused, because resolution itself has to say '2K'.
  refuseUnless(
    !isWhite || (selection.resolution === '2K' && request.resolution === '2K' && selection.ratio === '1:1'),
    'Ombrix2.5 白底图只支持 2K、1:1',
  );

  const count = request.output_count;
  // A set takes 1 to 10 images. Elsewhere the count must be the number 1 itself, so a missing
  // count or the text '1' is refused.
  if (workspace === 'multi_image') refuseUnless(isWholeNumber(count, 1, 10), '图片张数必须为 1–10 张');
  else refuseUnless(count === 1, '当前图片工作流只支持单张提交');
  const { urls } = request;
  // An empty list passes for ordinary images, since every() holds for no items; a white background
  // needs exactly one address.
  refuseUnless(
    Array.isArray(urls) && urls.every(isStrictHttpsAddress) && (!isWhite || urls.length === 1),
    '参考图片必须是已上传的 HTTPS 地址',
  );

  return {
    route: isWhite ? 'white-bg/submit' : 'submit',
    wholeReply: true,
    body: {
      model: model.id,
      business_mode: businessModeWireName(request.business_mode),
      workspace,
      output_count: count,
      client_request_id: request.client_request_id,
      prompt,
      urls,
      size: selection.resolution,
      aspectRatio: selection.ratio,
    },
  };
}
