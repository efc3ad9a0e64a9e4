/*
 * Checks a form for pictures of product packs and turns it into one request for each pack size, on
 * one of two roads. Both roads take their sizes from sizesOf, their records from recordOf and
 * their addresses from skuUploads, so a change there reaches both. They differ in when they
 * upload: the older road returns its tasks at once and uploads when a body is asked for, while the
 * newer one waits for the addresses before it makes a request. The check throws and uploads
 * nothing, so it helps only if it runs first.
 */
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { validateImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { newOlderTask, type OlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { type TierCapability, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { fieldsOfPress, type ImageOrder } from '../image-order.ts';
import { skuDefaultResolution, skuQuantityLabel, skuReferenceModeName, skuSizes, skuStyleName } from './sku-choices.ts';
import {
  buildSkuImageRequest,
  newerSkuRequest,
  refuseOlderSkuChoices,
  type SkuImageAddresses,
  type SkuImageChoices,
} from './sku-request.ts';
import { skuPageWords } from './sku-words.ts';

/**
 * The model and the tier are required here, though a request may leave them out. skuQuantity is
 * missing because one form can ask for several sizes; each request gets its own.
 */
export interface SkuForm extends Required<Omit<SkuImageChoices, 'skuQuantity'>> {
  product: File | undefined;
  references: readonly File[];
  sizes: readonly number[];
  /**
   * While this is false, customSize is neither checked nor ordered, whatever it holds.
   */
  hasCustomSize: boolean;
  /** As it was typed. */
  customSize: number;
}

export interface SkuOrder extends SkuForm, ImageOrder {}

/**
 * The chosen and the typed size are merged, so 2 and 5 with a typed 5 give two pictures and not
 * three.
 */
export const sizesOf = ({ sizes, hasCustomSize, customSize }: SkuForm): number[] =>
  skuSizes(sizes, hasCustomSize ? customSize : undefined);

/** Refuses what would fail only after the uploads, or be paid for and not saved. */
export function refuseSkuOrder(order: SkuOrder, capability: TierCapability): void {
  // The first check that fails throws, so the order of these lines decides which reason the seller
  // reads.
  refuseUnless(Boolean(order.session?.access_token), '请先登录Pelorin');
  refuseUnless(order.product !== undefined, '请先上传商品图');
  refuseUnless(sizesOf(order).length > 0, '请至少选择一个 SKU 数量');
  refuseUnless(order.outputDir !== '', '请先选择保存目录');
  // The number is checked as typed, because skuSizes would turn 13 into 12 and 2.5 into 3, and the
  // seller would get a size nobody asked for.
  refuseUnless(!order.hasCustomSize || isWholeNumber(order.customSize, 1, 12), 'SKU 自定义数量必须为 1–12 的整数');
  // tierOf sends this model as 1K whatever was chosen, so another tier is refused here and not
  // quietly lowered.
  refuseUnless(order.model !== 'image_gpt' || order.resolution === skuDefaultResolution, 'Ombrix3.0 SKU 仅支持 1K');
  if (isOnNewerRoad(order.model)) refuseNewerChoices(order, capability);
  else refuseOlderSkuChoices(order);
}

function refuseNewerChoices(form: SkuForm, capability: TierCapability): void {
  const { model, resolution, aspectRatio: ratio } = form;
  const tier = tierOption(capability, resolution);
  // An unknown tier is undefined and fails this comparison too, with the general words. The lines
  // below rely on the tier being there.
  refuseUnless(tier?.disabled === false, tier?.disabledReason || '所选分辨率尚未开放');
  const check = validateImageModelSelection(model, { ratio, resolution });
  if (!check.ok) throw new Refusal(check.error);
  // A ratio can suit the model and still be missing from this tier, so both must agree on it.
  refuseUnless(tier.aspectRatioSizes[ratio] === check.aspectRatio, '当前档位不支持所选比例，请重新选择比例');
}

/** What both roads note about a pack size. */
function recordOf(order: SkuOrder, shared: ReturnType<typeof fieldsOfPress>, id: string, size: number) {
  const { businessMode, model, resolution, templateId, aspectRatio } = order;
  // The shared fields come first, so a key named below wins over one of the same name. The size in
  // the file name keeps the pictures of one press apart, as in crossBorder_sku_image_4件.
  return {
    ...shared,
    id,
    page: 'sku_image',
    workspace: 'SKU 图片生成',
    title: `SKU ${skuQuantityLabel(size)}`,
    saveAs: { baseName: `${businessMode}_sku_image_${size}件` },
    selectedClientModel: model,
    targetOutputSize: resolution,
    details: {
      模型: imageModelDisplayName(model),
      'SKU 数量': String(size),
      风格模板: skuStyleName(templateId),
      比例: aspectRatio,
      分辨率: resolution,
    },
  };
}

/** One request of the older road for each pack size. All of them share one upload. */
export function olderSkuRequests(order: SkuOrder): OlderTask[] {
  const { businessMode, references, referenceMode } = order;
  const id = makeClientRequestId(`${businessMode}-sku-image`, order.session);
  const shared = fieldsOfPress(order);
  // This only makes the function that the bodies call later. It must stay outside the map, or each
  // size would upload the pictures again.
  const upload = skuUploads(order, '商品图上传失败，请稍后重试');
  return sizesOf(order).map((skuQuantity, index) => {
    // The ids of one press differ only in their place in the list: sizes 2 and 5 end in -01 and
    // -02.
    const clientRequestId = `${id}-${String(index + 1).padStart(2, '0')}`;
    const own = recordOf(order, shared, clientRequestId, skuQuantity);
    const details = {
      ...own.details,
      参考方式: references.length > 0 ? skuReferenceModeName(referenceMode) : '未使用参考图',
      参考图数量: String(references.length),
    };
    return {
      task: newOlderTask({ ...own, details, message: '正在上传素材' }),
      // The addresses, the size and the id are spread after the order. If the shared upload fails,
      // this body rejects and no request is built.
      body: async (say) => buildSkuImageRequest({ ...order, ...(await upload(say)), skuQuantity, clientRequestId }),
      words: skuPageWords(skuQuantity),
    };
  });
}

export async function newerSkuRequests(order: SkuOrder, generationDraftKey: string): Promise<PendingImageRequest[]> {
  const { businessMode, session } = order;
  // The call at the end starts the upload at once. If it fails, the function rejects before a
  // single request or record exists.
  const addresses = await skuUploads(order, '素材上传不完整，尚未提交生成')();
  const shared = fieldsOfPress(order);
  return sizesOf(order).map((skuQuantity) => {
    const clientRequestId = makeClientRequestId(`${businessMode}-sku-gpt25-${skuQuantity}`, session);
    const own = recordOf(order, shared, clientRequestId, skuQuantity);
    const body = newerSkuRequest({ ...order, ...addresses, skuQuantity, clientRequestId });
    // Each size of the press carries the same draft key in its details.
    return newPendingRequest(body, { ...own, details: { ...own.details, generationDraftKey } });
  });
}

/** Uploads the pictures of an order once, whoever asks for their addresses, and tells each how far they are. */
function skuUploads({ apiClient, product, references }: SkuOrder, refusal: string) {
  // Taken when the order is made, so that a change of account during the upload is noticed when it
  // ends.
  const account = currentAccountScope();
  const upload = async (files: readonly File[], role: string) => {
    const addresses = await uploadFiles(apiClient, files, role);
    refuseUnless(isAccountScopeCurrent(account), '账号已切换，原操作已停止');
    // With fewer addresses than files, a picture would drop out of the request unnoticed.
    refuseUnless(addresses.length === files.length, refusal);
    return addresses;
  };
  // The promise is kept, not its result, so a size that asks while the upload is running waits for
  // the same one. A failed upload is kept as well: the other sizes fail with it and nothing is
  // uploaded again.
  let products: Promise<string[]> | undefined;
  let styles: Promise<string[]> | undefined;
  return async (say?: (message: string) => void): Promise<SkuImageAddresses> => {
    say?.('正在上传商品图');
    products ??= upload(product ? [product] : [], 'product');
    const [productImageUrl = ''] = await products;
    if (references.length > 0) say?.('正在上传参考风格图');
    // The style pictures start only once the product is up, so a failed product upload sends none
    // of them.
    styles ??= upload(references, 'reference');
    return { productImageUrl, referenceImageUrls: await styles };
  };
}
