/*
 * Checks the payload of a picture set and builds its fields in one of two forms: with the id of an
 * analysis, or with materials listed by hand. The items are built first in both forms, because the
 * manual one then checks their references against the tokens of its materials. Two sets, filled as
 * the lists are walked, catch a repeated index or token.
 */
import { type Fields, isRecord } from '../../../base/read-first.ts';
import { isAssetImageToken } from '../../image-token.ts';
import { allowedKeys, isPresent } from '../../record.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { isWholeNumber } from '../../whole-number.ts';
import { setAssetRoles, setFormats, setModes, setRatios } from '../choices.ts';
import { isChoice, workflowText } from './fields.ts';
import { type UploadedMaterial, workflowAsset } from './references.ts';

/** One picture of a set, with the materials that its prompt names. */
interface SetItem {
  index: number;
  image_type: string;
  ratio: string;
  references: string[];
  prompt: string;
  negative_prompt: string;
}

type SetAsset = UploadedMaterial & { role: string; token: string };

const itemKeys = ['index', 'image_type', 'ratio', 'references', 'prompt', 'negative_prompt'];

/** A set follows the service's analysis of the product, or lists its materials and prompts itself. */
export function ecommerceSet(payload: Fields, outputCount: number): Fields {
  const manual = payload.input_mode === 'manual';
  // The analysed form is recognised by the absence of input_mode; even null or 'analysis' is
  // refused.
  refuseUnless(manual || !isPresent(payload, 'input_mode'), '套图输入模式不受支持');
  refuseUnless(!manual || !isPresent(payload, 'analysis_id'), '手动套图不能混用分析标识');
  refuseUnless(manual || !isPresent(payload, 'assets'), '分析套图不能混用手动素材');
  const analysis = manual ? {} : { analysis_id: analysisId(payload.analysis_id) };

  refuseUnless(isChoice(payload.mode, setModes), '套图分析模式不受支持');
  // Null counts as left out here and gives jpeg.
  const format = payload.format ?? 'jpeg';
  refuseUnless(isChoice(format, setFormats), '套图格式仅支持jpeg/png');
  const list = payload.items;
  const complete = outputCount >= 1 && outputCount <= 12 && Array.isArray(list) && list.length === outputCount;
  refuseUnless(complete, '套图items与输出数必须一致，仅支持1–12张');
  // Shared by the calls of setItem for this one request.
  const usedIndexes = new Set<number>();
  const items = list.map((item: unknown) => setItem(item, outputCount, usedIndexes));
  return {
    task_type: 'ecommerce_set',
    ...(manual ? { input_mode: 'manual', assets: manualAssets(payload.assets, items) } : analysis),
    mode: payload.mode,
    format,
    items,
  };
}

function analysisId(value: unknown): string {
  // The limit of 80 applies to the trimmed text.
  const id = workflowText(value, '分析标识', true);
  refuseUnless(id.length <= 80, '分析标识超过80字符');
  return id;
}

function setItem(item: unknown, outputCount: number, usedIndexes: Set<number>): SetItem {
  refuseUnless(isRecord(item), '套图item格式不正确');
  allowedKeys(item, itemKeys);
  const { index, ratio } = item;
  // There are as many items as outputCount, so distinct indexes within the range use up each
  // number: two items must be 1 and 2, in either order.
  const free = isWholeNumber(index, 1, outputCount) && !usedIndexes.has(index);
  refuseUnless(free, '套图index必须为范围内唯一整数');
  usedIndexes.add(index);
  refuseUnless(isChoice(ratio, setRatios), '套图比例仅支持1:1、4:5、3:4');
  const references = item.references ?? [];
  refuseUnless(areDistinctTokens(references), '套图引用必须为不重复的@图片1至@图片9标签');
  return {
    index,
    image_type: workflowText(item.image_type, '套图图片类型', true),
    ratio,
    references: [...references],
    prompt: workflowText(item.prompt, '套图提示词', true),
    negative_prompt: workflowText(item.negative_prompt, '套图负面提示词', false),
  };
}

function manualAssets(list: unknown, items: readonly SetItem[]): SetAsset[] {
  const fewEnough = Array.isArray(list) && list.length >= 1 && list.length <= 9;
  refuseUnless(fewEnough, '手动套图必须上传1–9张素材，且至少一张商品图');
  const usedTokens = new Set<string>();
  const assets = list.map((asset: unknown) => setAsset(asset, usedTokens));
  const productTokens = assets.filter((asset) => asset.role === 'product').map((asset) => asset.token);
  // An item without references passes the first test, having no unknown token, but fails the
  // second, as it shows no product. usedTokens is complete by now because the materials were built
  // above.
  const everyItemShowsTheProduct = items.every(
    ({ references }) =>
      references.every((token) => usedTokens.has(token)) && references.some((token) => productTokens.includes(token)),
  );
  refuseUnless(
    productTokens.length > 0 && everyItemShowsTheProduct,
    '手动套图每张都需要引用已上传的商品图，且其它引用必须属于本次素材',
  );
  return assets;
}

function setAsset(asset: unknown, usedTokens: Set<string>): SetAsset {
  refuseUnless(isRecord(asset), '手动套图素材格式不正确');
  allowedKeys(asset, ['asset_id', 'url', 'role', 'token']);
  // Role and token are split off so that workflowAsset gets just the asset_id or url.
  const { role, token, ...material } = asset;
  const named = isChoice(role, setAssetRoles) && isAssetImageToken(token) && !usedTokens.has(token);
  refuseUnless(named, '手动套图素材角色或引用标签无效');
  usedTokens.add(token);
  return { ...workflowAsset(material), role, token };
}

function areDistinctTokens(value: unknown): value is string[] {
  // A Set drops repeats, so two equal tokens leave a size of 1 against a length of 2.
  return Array.isArray(value) && value.every(isAssetImageToken) && new Set(value).size === value.length;
}
