/*
 * Turns what the seller asks for into a request that is ready to be sent, and into a key by which
 * the same photos are known again. `buildBuyerShowRequest` checks the names and the size, builds
 * the body with a prompt from `promptOf`, and wraps it in a pending record. That record carries
 * the slicing for whoever saves the picture and the key from `thingOfShow`. Nothing is sent here;
 * bad input throws before a record exists.
 */
import { type BusinessMode, serverBusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { buyerShowCollagePrompt } from '../../core/contracts/collage-prompts/buyer-show.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { imageModelAspectRatio } from '../../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import { type BuyerShowPageId, buyerShowSlice, photosOfShow } from './buyer-show-workflow.ts';
import {
  buyerShowStrengthLabels,
  buyerShowStyleLabels,
  isStyleOpen,
  nameFault,
  type ShowChoices,
  type ShowTexts,
  shownStyle,
  trimmedTexts,
} from './show-choices.ts';

/**
 * Used for the size lookup and for the body alike, so the size always belongs to the model that is
 * asked.
 */
const model = 'image_gpt_2_5';

/** What the seller asks for. */
export interface ShowOrder extends ShowChoices, ShowTexts {
  page: BuyerShowPageId;
  businessMode: BusinessMode;
  product?: File | undefined;
  /** Of a buyer. */
  reference?: File | undefined;
}

/** What speaks of a buyer's photo or a person that isn't there changes nothing. */
export function thingOfShow(order: ShowOrder): string {
  const { page, businessMode, product, reference, ratio, requirePerson, strength, regenerateModel } = order;
  // Without a reference this is `undefined`, so a changed strength leaves the key as it was. With
  // one, `regenerateModel` counts only when a person is wanted.
  const ofReference = reference && [strength, requirePerson && regenerateModel];
  // Takes the shown style and not the chosen one: two styles that both give way for lack of a
  // person lead to the same key.
  const asked = JSON.stringify([trimmedTexts(order), requirePerson, shownStyle(order), ofReference]);
  // The resolution isn't passed in, so the same photos at 1K and at 4K share a key.
  return thingKey(page, businessMode, [product, reference].map(fileSignature), asked, ratio);
}

export interface BuyerShowRequestInput extends ShowOrder {
  id: string;
  /** Of a batch: the run, and the row that the photos are for. */
  batchId?: string;
  /**
   * Without a row the record uses the request's own id, as it does for a missing `batchId`.
   */
  rowId?: string;
  session: LoginSession | null;
  outputDir: string;
  productUrl: string;
  referenceUrl?: string | undefined;
}

/** The unsent request for one picture of four photos. It is cut as its record says, whoever saves it. */
export function buildBuyerShowRequest(input: BuyerShowRequestInput): PendingImageRequest {
  const { id, batchId, rowId, page, businessMode, session, outputDir, ratio, resolution } = input;
  const texts = trimmedTexts(input);
  const fault = nameFault(texts);
  // An empty fault means that the names will do; otherwise its text is the reason given.
  refuseUnless(fault === '', fault);
  // Empty when the model has no size for this ratio at this resolution. For 3:4 at 4K it is
  // 2448x3264.
  const size = imageModelAspectRatio(model, ratio, resolution);
  refuseUnless(size !== '', '请选择当前母图清晰度支持的比例');
  const slice = buyerShowSlice(ratio);
  // One output is ordered, while the params tell of four photos and how they lie in it. The
  // buyer's photo gets a role only if it has an address.
  const body = buildGenerationV2Body(
    {
      model,
      business_mode: serverBusinessMode(businessMode),
      workspace: 'buyer_show',
      client_request_id: id,
      prompt: promptOf(input, size),
      output_count: 1,
      aspect_ratio: ratio,
      aspectRatio: size,
      resolution,
      task_type: 'buyer_show',
      reference_roles: {
        product: [{ url: input.productUrl }],
        ...(input.referenceUrl && { buyer_reference: [{ url: input.referenceUrl }] }),
      },
      params: {
        slice_rows: slice.rows,
        slice_cols: slice.cols,
        display_output_count: photosOfShow,
        client_result_flow: 'collage_then_client_slice',
        tile_ratio: ratio,
      },
    },
    'quote',
  );
  // The title falls back to the category, which `nameFault` has made sure of when the name is
  // empty. `orderedThing` keeps the key with the record, so that it can be compared with later
  // orders.
  return newPendingRequest(body, {
    id,
    generationBatchId: batchId ?? id,
    businessMode,
    page,
    workspace: page === 'buyer_show_batch' ? '买家秀批量' : '买家秀',
    title: texts.productName || texts.category,
    outputCount: String(photosOfShow),
    status: '准备中',
    operator: session?.actor_user_name || '当前账号',
    outputDir,
    saveAs: { slice },
    targetOutputSize: resolution,
    details: {
      buyerShowRowId: rowId ?? id,
      模型: 'Ombrix3.5',
      母图清晰度: `${resolution} · ${size}`,
      比例: ratio,
      商品名称: texts.productName,
      商品类目: texts.category,
      场景: texts.scene,
      orderedThing: thingOfShow(input),
    },
  });
}

/** The shared prompt knows three sizes; the real one takes the place of its sentence. */
function promptOf(input: BuyerShowRequestInput, size: string): string {
  const { ratio, requirePerson, regenerateModel, referenceUrl, strength, businessMode } = input;
  const prompt = buyerShowCollagePrompt({
    ...trimmedTexts(input),
    ...{ businessMode, requirePerson, regenerateModel },
    outputRatio: ratio,
    hasBuyerReference: Boolean(referenceUrl),
  });
  // Halves each side, 2448x3264 to 1224x1632. This fits two rows and two columns, so it has to
  // change together with `buyerShowSlice`.
  const half = size
    .split('x')
    .map((side) => Number(side) / 2)
    .join('x');
  // The pattern is bound to the start of a line and replaces the first match only; a prompt
  // without that sentence stays as it is. A style that isn't open is replaced by the words for
  // photos without people.
  return [
    prompt.replace(/^整张母图目标尺寸为 [^。]*。/m, `整张母图目标尺寸为 ${size}，四切后每格为 ${half}。`),
    `画面风格：${isStyleOpen(input) ? buyerShowStyleLabels[input.style] : '自然商品展示，不出现人物'}。`,
    ...(referenceUrl ? [`买家参考图强度：${buyerShowStrengthLabels[strength]}。`] : []),
  ].join('\n');
}
