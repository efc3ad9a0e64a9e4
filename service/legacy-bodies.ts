/*
 * Checks the body of an image request on the older routes and gives back its normalized model id.
 * Route, task type, model and workspace choose one table of fields, and the body must fit it
 * exactly: no field too many, none missing, each value passing its check. Rules that span several
 * fields follow, so they can rely on values that were checked one by one. The first failure ends
 * the request through `refuse`.
 */
import { isRecord } from '../pages/core/base/read-first.ts';
import { isOnNewerRoad } from '../pages/core/contracts/generation-v2/models.ts';
import { type ImageModelId, normalizeImageModel } from '../pages/core/contracts/image-models/catalogue.ts';
import { validateImageModelSelection } from '../pages/core/contracts/image-models/selection.ts';
import { stripForbiddenRequestKeys } from '../pages/core/contracts/request-rules/forbidden-keys.ts';
import { pixelSizeText } from '../pages/core/contracts/request-rules/image-sizes.ts';
import { isStrictHttpsAddress } from '../pages/core/contracts/web-address.ts';
import { refuse } from './app.ts';

type Body = Record<string, unknown>;
type Check = (value: unknown) => boolean;
/** All fields that a kind of body has, and what each must hold. Any other field is refused. */
type Fields = Record<string, Check>;

/**
 * Compares without conversion: `oneOf(1)` refuses the text "1". A missing field fails too, which
 * makes it required.
 */
const oneOf =
  (...values: unknown[]): Check =>
  (value) =>
    values.includes(value);
/**
 * Only a missing field is let off; null still goes to the inner check.
 */
const maybe =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value);
const wholeNumber =
  (least: number, most: number): Check =>
  (value) =>
    Number.isInteger(value) && Number(value) >= least && Number(value) <= most;
/**
 * A least of 0 allows an empty list, but the field itself must still be there.
 */
const pictures =
  (least: number, most: number): Check =>
  (value) =>
    Array.isArray(value) && value.length >= least && value.length <= most && value.every(isStrictHttpsAddress);

const filledText: Check = (value) => typeof value === 'string' && value.trim() !== '';
/**
 * Passes only text that `pixelSizeText` gives back unchanged, so a spelling that it would rewrite
 * is refused.
 */
const pixelSize: Check = (value) => value === pixelSizeText(value) && value !== '';
const requestId: Check = (value) => filledText(value) && String(value).trim() === value && value.length <= 120;
const tier = oneOf('1K', '2K', '4K');
const anyPictures = pictures(0, 30);

/**
 * The tables below spread this one first and then replace entries. A spread placed after them
 * would undo their narrower or wider checks, such as 1 to 10 for `output_count`.
 */
const common: Fields = {
  model: filledText,
  business_mode: oneOf('domestic', 'cross'),
  workspace: filledText,
  output_count: oneOf(1),
  client_request_id: requestId,
  urls: anyPictures,
};

const brandImage: Fields = {
  ...common,
  workspace: oneOf('poster', 'product_main', 'batch', 'multi_image'),
  output_count: wholeNumber(1, 10),
  prompt: filledText,
  size: tier,
  aspectRatio: filledText,
};

const brandWhiteBackground: Fields = {
  ...brandImage,
  workspace: oneOf('white_bg'),
  output_count: oneOf(1),
  urls: pictures(1, 1),
  size: oneOf('2K'),
  aspectRatio: oneOf('1:1'),
};

/**
 * One product picture and at most three references make up the most of 4 in `urls`.
 */
const pack: Fields = {
  ...common,
  workspace: oneOf('image'),
  task_type: oneOf('sku_image'),
  urls: pictures(1, 4),
  sku_quantity: wholeNumber(1, 12),
  template_id: oneOf('minimal_premium', 'white_background', 'skincare_clean', 'stock_up_set', 'detail_page_premium'),
  reference_mode: oneOf('auto', 'background', 'lighting', 'composition', 'overall_style'),
  product_image_url: isStrictHttpsAddress,
  reference_image_urls: pictures(0, 3),
  size_tier: tier,
  aspect_ratio: oneOf('1:1', '4:5', '3:4', '16:9'),
};

const texts: Fields = {
  prompt: maybe(filledText),
  prompt_text: maybe(filledText),
  user_requirements: maybe(filledText),
  image_refs: maybe(Array.isArray),
};

const ratios: Fields = { aspect_ratio: filledText, aspectRatio: filledText };

const references: Fields = {
  image_urls: maybe(anyPictures),
  images: maybe(anyPictures),
  reference_image_urls: maybe(anyPictures),
  image_url: maybe(isStrictHttpsAddress),
  product_image_url: maybe(isStrictHttpsAddress),
};

const gptPack: Fields = { ...pack, ...texts, aspectRatio: filledText, params: isRecord };

/**
 * A base for the three tables below; `fieldsFor` doesn't choose it directly. Each of them narrows
 * `workspace`.
 */
const anyImage: Fields = {
  ...common,
  ...texts,
  ...ratios,
  ...references,
  output_count: wholeNumber(1, 10),
};

const gptImage: Fields = {
  ...anyImage,
  workspace: oneOf('poster', 'product_main', 'detail'),
  size: pixelSize,
  resolution: pixelSize,
  quality: filledText,
  params: maybe(isRecord),
};

const nanoImage: Fields = {
  ...anyImage,
  workspace: oneOf('poster', 'product_main', 'detail', 'white_bg'),
  size: tier,
  size_tier: tier,
  resolution: tier,
  output_resolution: tier,
  params: isRecord,
};

const nanoSet: Fields = {
  ...anyImage,
  workspace: oneOf('multi_image'),
  size: tier,
  resolution: tier,
  ratio: filledText,
  format: maybe(oneOf('JPEG', 'PNG', 'WEBP', 'jpeg', 'png')),
  quality: maybe(filledText),
  params: isRecord,
};

const gptWhiteBackground: Fields = {
  ...common,
  workspace: oneOf('white_bg'),
  urls: pictures(1, 30),
  prompt: maybe(filledText),
  product_type: maybe(filledText),
};

const detailPages: Fields = {
  ...common,
  ...ratios,
  workspace: oneOf('detail'),
  task_type: oneOf('detail_collage'),
  prompt: filledText,
  user_requirements: filledText,
  size: pixelSize,
  resolution: pixelSize,
  // The grid is written columns first: `slice_cols` 2 and `slice_rows` 3 need "2x3". `isRecord`
  // must come first, since reading a property of a missing value would throw.
  params: (value) =>
    isRecord(value) &&
    value.client_result_flow === 'collage_then_client_slice' &&
    value.mother_grid === `${value.slice_cols}x${value.slice_rows}`,
};

const fastMainPictures: Fields = {
  ...common,
  ...texts,
  ...ratios,
  workspace: oneOf('product_main_fast'),
  task_type: oneOf('product_main_fast'),
  output_count: wholeNumber(1, 10),
  size: pixelSize,
  resolution: pixelSize,
  params: isRecord,
};

export type LegacyRoute = 'submit' | 'white-bg/submit' | 'detail/submit' | 'product-main-fast/submit';

const brandModels = ['image_nanoBanana2_1', 'image_ombrix2_5', 'image_ombrix3_1'];

/**
 * The order of the questions matters. The special routes decide before the task type, and the task
 * type before the brand: `image_ombrix2_5` with `sku_image` gets `pack`, not `brandImage`, which
 * has no `task_type` and would refuse it.
 */
function fieldsFor(route: LegacyRoute, { task_type: taskType, workspace }: Body, model: string): Fields {
  const isBrand = brandModels.includes(model);
  if (route === 'detail/submit') return detailPages;
  if (route === 'product-main-fast/submit') return fastMainPictures;
  if (route === 'white-bg/submit') return isBrand ? brandWhiteBackground : gptWhiteBackground;
  if (taskType === 'sku_image') return model === 'image_gpt' ? gptPack : pack;
  if (isBrand) return brandImage;
  if (model === 'image_gpt') return gptImage;
  return workspace === 'multi_image' ? nanoSet : nanoImage;
}

/** Refuses what no client would send over this route; gives the model's own id. */
export function checkLegacyBody(route: LegacyRoute, body: Body): ImageModelId {
  const model = normalizeImageModel(body.model);
  if (!model || isOnNewerRoad(model)) refuse(422, '该模型暂未开放');
  const fields = fieldsFor(route, body, model);
  // `Object.hasOwn` looks at the table's own names only, so a field called "constructor" counts as
  // unknown although every object inherits it.
  const unknown = Object.keys(body).find((name) => !Object.hasOwn(fields, name));
  if (unknown) refuse(422, `不支持的参数：${unknown}`);
  // Goes through the table and not the body, so a required field that is absent is checked as
  // undefined and found. The first one in table order is named.
  const wrong = Object.entries(fields).find(([name, check]) => !check(body[name]))?.[0];
  if (wrong) refuse(422, `参数不正确：${wrong}`);
  // The fast route gets its parameters as the page has them.
  const cleaned = fields === fastMainPictures ? body : stripForbiddenRequestKeys(body);
  // A forbidden key is refused, not silently dropped: any difference after stripping ends the
  // request.
  if (!isSame(cleaned, body)) refuse(422, '请求包含不允许的参数');

  // Tables are compared by identity, so a copy such as `gptPack` doesn't count as `pack`.
  if ([brandImage, brandWhiteBackground, pack].includes(fields)) {
    // `pack` has `size_tier` and `aspect_ratio`, the brand tables `size` and `aspectRatio`. Other
    // names were refused above, so just one of each pair is present.
    const choice = { resolution: body.size_tier ?? body.size, ratio: body.aspect_ratio ?? body.aspectRatio };
    const selection = validateImageModelSelection(model, choice);
    if (!selection.ok) refuse(422, selection.error);
  }
  // An absent list is replaced by `urls` and so agrees with it. One that was sent must hold the
  // same addresses in the same order.
  const pictureLists = [body.image_urls ?? body.urls, body.images ?? body.urls];
  if (!pictureLists.every((list) => isSame(list, body.urls))) refuse(422, '参考图片不一致');
  return model;
}

/**
 * Compares as JSON text, so the order of keys counts as well as that of list items.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
