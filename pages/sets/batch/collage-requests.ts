/*
 * Turns an order for detail pages into one pending request for each product line, and later cuts
 * the finished sheet into its pages. The builder first checks the order, then uploads the
 * pictures, then makes the request bodies, and at last hands the table lines to the shared work
 * before it returns the requests. The way back starts from the payload stored in such a request:
 * its grid must equal the constant that was written into it. The size lookup and the fault text
 * both read the same capability, so an order is measured by what the service offers.
 */
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { recordOrEmpty, recordText } from '../../core/base/reply-readers.ts';
import { detailCollagePrompt } from '../../core/contracts/collage-prompts/detail.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { fileBaseName } from '../../core/tasks/file-names.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { roomForTasks } from '../../core/tasks/store/task-records.ts';
import { type TierCapability, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { type BatchLine, batchLabel, detailLines, tableLine } from './batch-lines.ts';
import { detailCount, pageId } from './batch-settings.ts';
import type { BatchOrder, BatchWork } from './batch-work.ts';
import { thingOfLine } from './ordered-lines.ts';
import { tooManyText } from './start-batch-run.ts';
import { createUploads } from './upload-once.ts';

/** On the newer road there is one sheet for each product. Templates play no part. */

const model = 'image_gpt_2_5';
/**
 * Written into the params of the body and into the local record, so both name the same handling of
 * the result.
 */
const flow = 'collage_then_client_slice';
/**
 * Stands in the table line and under 规则 in the details of the record, from where a row can be
 * drawn again.
 */
const sheetRule = `一张母图分成 ${detailCount} 张`;
/**
 * Goes into the params as it is and is compared strictly when the result comes back. After a
 * change here, a task stored with the former numbers would be refused.
 */
const grid = { slice_cols: 3, slice_rows: 3, display_output_count: detailCount };

type SheetChoice = Pick<BatchOrder['settings'], 'imageRatio' | 'imageResolution'>;

/** The sheet in pixels; '' where the service doesn't offer it. */
export function sheetSize(capability: TierCapability, { imageRatio, imageResolution }: SheetChoice): string {
  // A tier that isn't known and a ratio that the tier lacks both end as ''.
  return tierOption(capability, imageResolution)?.aspectRatioSizes[imageRatio] ?? '';
}

/** Why no sheet can be made as it is chosen; '' when it can. */
export function sheetFault(capability: TierCapability, choice: SheetChoice): string {
  // The reason of a disabled tier comes first; the general message of the capability fills in when
  // there is none, or when the tier isn't known.
  const tier = tierOption(capability, choice.imageResolution);
  if (!tier || tier.disabled) return tier?.disabledReason || capability.message;
  return sheetSize(capability, choice) ? '' : '当前母图清晰度不支持此比例，请重新选择比例。';
}

/** Brings the pictures to the service. Nothing is paid before all of them have arrived. */
export async function buildDetailCollageRequests(
  work: BatchWork,
  order: BatchOrder,
  capability: TierCapability,
): Promise<PendingImageRequest[]> {
  // Each check up to the account scope comes before the first upload, so a refused order sends no
  // picture.
  const { apiClient, businessMode, parts } = work;
  const { settings, materials } = order;
  const session = work.session();
  refuseUnless(session !== null, '请先登录后再生成');
  const fault = sheetFault(capability, settings);
  refuseUnless(fault === '', fault);
  const lines = detailLines(materials, settings.matchMode, []);
  refuseUnless(lines.length > 0, '请先上传商品图');
  refuseUnless(settings.outputDir.trim() !== '', '请先选择输出目录');
  refuseUnless(lines.length <= roomForTasks(parts.tasks.loadGenerationTasks(), parts.clock.now()), tooManyText);

  // Taken before the uploads and compared after them, because the seller may change accounts while
  // they run.
  const account = currentAccountScope();
  const uploads = createUploads(apiClient, parts.upload);
  const upload = async ({ file, modelFiles, sceneFiles }: BatchLine) => {
    // The references are started before the product is awaited, so both run side by side.
    // Flattening keeps the order: product first, then models, then scenes.
    const references = uploads.all([...modelFiles, ...sceneFiles], 'reference');
    return (await Promise.all([uploads.one(file, 'product'), references])).flat();
  };
  // The addresses keep the order of the lines, which the index below depends on. One rejected
  // upload rejects them all, and no body is built.
  const addresses = await Promise.all(lines.map(upload));
  refuseUnless(isAccountScopeCurrent(account), '账号已切换，本次未提交');

  const batchId = makeClientRequestId('batch-detail-gpt25', session);
  const size = sheetSize(capability, settings);
  // The third line gets the batch id with -2 at its end. The body, the record and the table line
  // carry this same id, and the table finds its record by it.
  const requests = lines.map((line, index) => {
    const id = `${batchId}-${index}`;
    const product = fileBaseName(line.name);
    const label = batchLabel('detail', businessMode);
    const { imageRatio: ratio, imageResolution: resolution, outputDir } = settings;
    // aspect_ratio holds the chosen ratio, such as 3:4, while aspectRatio holds the pixel size
    // from the capability.
    const body = buildGenerationV2Body(
      {
        model,
        business_mode: businessMode === 'crossBorder' ? 'cross' : 'domestic',
        workspace: 'detail',
        task_type: 'detail_collage',
        client_request_id: id,
        prompt: detailCollagePrompt({ productHint: product, detailCount, outputRatio: ratio }),
        output_count: 1,
        aspect_ratio: ratio,
        aspectRatio: size,
        resolution,
        image_refs: addresses[index]?.map((url) => ({ role: 'reference_image', url })),
        params: { client_result_flow: flow, ...grid, tile_ratio: ratio },
      },
      'quote',
    );
    return newPendingRequest(body, {
      id,
      businessMode,
      page: pageId,
      workspace: label,
      title: `${label} / ${product}`,
      outputCount: String(detailCount),
      operator: session.actor_user_name || '当前用户',
      outputDir: outputDir.trim(),
      generationBatchId: batchId,
      clientResultFlow: flow,
      targetOutputSize: size,
      saveAs: { slice: legacySliceSpec('detail', { 输出比例: ratio }) },
      details: {
        模型: 'Ombrix3.5',
        母图尺寸: size,
        输出比例: ratio,
        分辨率: resolution,
        线路: line.name,
        规则: sheetRule,
        orderedThing: thingOfLine(businessMode, order, line),
      },
    });
  });
  // Runs after all bodies are built, so an error in one of them leaves the table as it was.
  work.begin(
    order.taskType,
    lines.map((line, index) => ({ ...tableLine(line, `${batchId}-${index}`), ruleText: sheetRule })),
  );
  return requests;
}

/** The pages of a finished sheet, row by row. */
export async function prepareDetailCollageResult(task: PendingImageRequest, reply: unknown): Promise<ResultImages> {
  const { submitMethod, payload } = task.regenerateRequest;
  refuseUnless(submitMethod === 'generation-v2', '详情页任务参数不完整，请联系支持');
  const params = recordOrEmpty(payload.params);
  // The comparison is strict: a stored '3' as text doesn't equal the number 3, and the task is
  // refused.
  const isWhole = Object.entries(grid).every(([name, value]) => params[name] === value);
  refuseUnless(isWhole, '详情页切片参数不完整，请联系支持');
  const slice = legacySliceSpec('detail', { 输出比例: recordText(params, ['tile_ratio'], '3:4') });
  const pages = await slicedImagesFromResult(reply, slice);
  // A wrong number of pages throws here, so a sheet cut only in part isn't handed on as a result.
  refuseUnless(pages.length === detailCount, '详情页母图尚未切成 9 张，请重试保存原结果，无需重新生成');
  return pages;
}
