/*
 * Checks whether the rows of a batch can be sent, and turns them into pending image requests.
 * orderFault only reads and returns a text, so it belongs before buildBatchRequests, which uploads
 * photos, writes progress and failures into the row store and hands the requests back to its
 * caller. thingOfRow and rowRequest both start from showOfRow, so a row is described in the same
 * way for its key and for its request.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { fileBaseName, safeFolderName } from '../../core/tasks/file-names.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { joinWindowsPath } from '../../core/tasks/output-folders.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { type TierCapability, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import type { BatchRows, BuyerShowBatchRow } from './batch-rows.ts';
import { buildBuyerShowRequest, type ShowOrder, thingOfShow } from './buyer-show-request.ts';
import type { ShowChoices } from './show-choices.ts';
import { uploadShowPhotos } from './upload-photos.ts';

/** What all rows of a run share, as it is at the press. */
export interface BatchOrder {
  session: LoginSession | null;
  choices: ShowChoices;
  /** For rows that name no scene of their own. */
  scene: string;
  outputDir: string;
}

export const missingTypeText = '请填写每行商品类型，也可批量填入空白项';

/** Why these rows can't be sent; '' when they can. */
export function orderFault(
  { session, choices, outputDir }: BatchOrder,
  rows: readonly BuyerShowBatchRow[],
  capability: TierCapability,
  noRows: string,
): string {
  // The first fault found is the one the seller reads, so the order of these checks matters:
  // account, rows, types, folder, and then what the service offers.
  if (!session?.access_token) return '请先登录账号后再提交任务';
  if (rows.length === 0) return noRows;
  if (rows.some(({ category }) => !category.trim())) return missingTypeText;
  if (!outputDir.trim()) return '请先选择保存目录';
  if (!capability.available) return capability.message;
  // A resolution that is absent from the capability counts the same as a disabled one. The ratio
  // is then looked up within this tier, so a ratio that fits one resolution can be refused at
  // another.
  const tier = tierOption(capability, choices.resolution);
  if (!tier || tier.disabled) return '当前母图清晰度暂不可用，请重新选择';
  const hasRatio = tier.ratioOptions.some(({ value }) => value === choices.ratio);
  return hasRatio ? '' : '当前清晰度不支持此单图比例，请重新选择';
}

/**
 * Later spreads win over the choices. A row scene of blanks falls back to that of the order: ' '
 * with '窗边' gives '窗边'.
 */
const showOfRow = (businessMode: BusinessMode, { choices, scene }: BatchOrder, row: BuyerShowBatchRow): ShowOrder => ({
  ...choices,
  ...{ page: 'buyer_show_batch', businessMode, product: row.productFile, reference: row.referenceFile },
  ...{ productName: row.productName, category: row.category, scene: row.scene.trim() || scene },
});

export const thingOfRow = (...row: Parameters<typeof showOfRow>): string => thingOfShow(showOfRow(...row));

interface BatchRequestsInput {
  apiClient: ApiClient;
  businessMode: BusinessMode;
  upload: typeof uploadFiles;
  rows: BatchRows;
  chosen: readonly BuyerShowBatchRow[];
  order: BatchOrder;
  runId: string;
  startedAt: number;
  /** Throws once the run is stopped. */
  assertWanted: () => void;
}

/** Uploads the photos of the rows and gives a request for each. A row that fails says why, and the others go on. */
export async function buildBatchRequests(input: BatchRequestsInput): Promise<PendingImageRequest[]> {
  const { rows, chosen, assertWanted } = input;
  const prepare = async (row: BuyerShowBatchRow, index: number) => {
    // Clearing requestId unties the row from the request of an earlier try before a new one
    // exists.
    rows.change(row.id, { status: '上传中', message: '正在上传素材', requestId: undefined });
    try {
      // One request or none comes back as a list, so that flat() below drops the failed rows
      // without a separate filter.
      return [await rowRequest(input, row, index)];
    } catch (error) {
      // A stop is no failure of the row.
      assertWanted();
      rows.change(row.id, { status: '失败', message: messageForSeller(error), requestId: undefined });
      return [];
    }
  };
  const requests = (await runWithConcurrency(chosen, prepare, { assertCurrent: assertWanted })).flat();
  // Reached with an empty list when no row came through; the failed rows already carry their own
  // reasons by then.
  refuseUnless(requests.length > 0, '素材准备未完成，请检查失败行后重试');
  return requests;
}

async function rowRequest(input: BatchRequestsInput, row: BuyerShowBatchRow, index: number) {
  const { apiClient, businessMode, upload, order, runId, assertWanted } = input;
  const options = { upload, assertWanted, missing: '素材上传未完成，此行尚未提交' };
  const photos = { product: row.productFile, reference: row.referenceFile };
  const addresses = await uploadShowPhotos(apiClient, photos, options);
  const { session, outputDir } = order;
  // The index counts within the chosen rows, not the whole list: 0 gives '01_', 99 gives '100_'.
  // The number keeps two products of the same name in separate folders.
  const folder = `${String(index + 1).padStart(2, '0')}_${productFolder(row)}`;
  return buildBuyerShowRequest({
    ...showOfRow(businessMode, order, row),
    ...addresses,
    session,
    id: makeClientRequestId(`${businessMode}-buyer-row`, session),
    batchId: runId,
    rowId: row.id,
    outputDir: joinWindowsPath(outputDir, batchFolder(input), folder),
  });
}

const productFolder = ({ productName, productFile }: BuyerShowBatchRow) =>
  safeFolderName(productName.trim() || fileBaseName(productFile.name), '商品');

/** In UTC, so that no journey and no summer time brings two batches under one name. */
function batchFolder({ runId, startedAt }: BatchRequestsInput): string {
  // Dropping the non-digits and cutting at 14 leaves year to second: a startedAt of 0 gives
  // 19700101000000. The end of runId tells apart batches begun within the same second.
  const digits = new Date(startedAt).toISOString().replace(/\D/g, '').slice(0, 14);
  return `buyer_show_batch_${digits}_${runId.slice(-8)}`;
}
