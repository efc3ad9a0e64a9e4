/*
 * Turns a batch of ready products into the records of its paid requests, without sending them.
 * buildPackageV2Records checks the batch, then asks recordOf for one record per product and step,
 * and for SKU pictures per pack size. recordOf gives the request its id, lets bodyOf build the
 * body, and reads from that body how the picture is to be cut. A last pass tells each record the
 * ids of all requests for its product.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { SliceSpec } from '../../core/base/stored-generation-task.ts';
import {
  buildGenerationV2Body,
  type GenerationV2Body,
} from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { imageModelAspectRatio } from '../../core/contracts/image-models/selection.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { newerSkuRequest } from '../sku/sku-request.ts';
import type { PackageOptions } from './package-options.ts';
import { detailPrompt, mainPrompt, whitePrompt } from './package-prompts.ts';
import { type PackageStep, packageStepOrder, packageSteps, stepFolder } from './package-steps.ts';
import { pageId } from './package-work-base.ts';
import { sliceOfRequest } from './prepare-package-result.ts';

/**
 * The pixel size is worked out for this model and the body names the same one, so the two have to
 * change together.
 */
const model = 'image_gpt_2_5';

/** A product whose folder and photo are ready. */
export interface ReadyProduct {
  id: string;
  name: string;
  url: string;
  outputDir: string;
}

export interface PackageBatch {
  batchId: string;
  createdAt: string;
  accountScope: string;
  businessMode: BusinessMode;
  operator: string;
  steps: readonly PackageStep[];
  options: PackageOptions;
  products: readonly ReadyProduct[];
  skuSizes: readonly number[];
  /** Addresses of the pictures whose style the packs follow. */
  references: readonly string[];
}

/** The paid requests of a package on the newer road: product by product, step by step, pack size by pack size. */
export function buildPackageV2Records(batch: PackageBatch): PendingImageRequest[] {
  const { steps, products, skuSizes } = batch;
  // A Set drops equal values, so a smaller Set betrays a duplicate. Ids are built from step and
  // size, and a duplicate would give two paid requests the same id.
  const isDistinct = (values: readonly unknown[]) => new Set(values).size === values.length;
  const areSteps = steps.length > 0 && isDistinct(steps) && steps.every((step) => packageStepOrder.includes(step));
  // All checks stand before the first record is built, so a bad product at the end of the list
  // can't leave half a batch behind.
  refuseUnless(products.length > 0 && areSteps, '请先选择商品和生成内容');
  const areProducts =
    products.every(({ id, outputDir }) => id && outputDir) && isDistinct(products.map(({ id }) => id));
  refuseUnless(areProducts, '商品目录或标识不完整');
  // Sizes matter only when SKU pictures are wanted; without that step an empty list passes.
  const areSizes = skuSizes.length > 0 && isDistinct(skuSizes) && skuSizes.every((size) => isWholeNumber(size, 1, 12));
  refuseUnless(!steps.includes('sku_images') || areSizes, 'SKU 数量必须为 1–12 的不同整数');

  const ordered = packageStepOrder.filter((step) => steps.includes(step));
  return products.flatMap((product, index) => {
    const records = ordered.flatMap((step) => {
      // Numbers need their own comparison, as the default sorts them as text and puts 10 before 2.
      // toSorted leaves the list of the batch as it was. The single undefined gives the other
      // steps exactly one record.
      const sizes = step === 'sku_images' ? skuSizes.toSorted((one, other) => one - other) : [undefined];
      return sizes.map((size) => recordOf(batch, product, index + 1, step, size));
    });
    // The ids are complete only once all records of the product exist, hence the second pass. With
    // main pictures and the sizes 2 and 10 there are three records, and each carries all three ids
    // as JSON text.
    const packageTaskIds = JSON.stringify(records.map(({ id }) => id));
    return records.map((record) => ({ ...record, details: { ...record.details, packageTaskIds } }));
  });
}

function recordOf(
  batch: PackageBatch,
  product: ReadyProduct,
  number: number,
  step: PackageStep,
  size: number | undefined,
): PendingImageRequest {
  const { batchId, createdAt, options } = batch;
  // In batch 'b', the first product gets 'b-1-main_images' and, for a pack of three,
  // 'b-1-sku_images-3'. The same batch gives the same ids again, and the body carries the id as
  // well, so record and request can be matched.
  const id = [batchId, number, step, ...(size ? [size] : [])].join('-');
  const body = bodyOf(batch, product, step, id, size);
  // Read from the finished body, so the record can't promise another cut than the one that was
  // ordered. Without a slice the record stands for one picture and is marked single_output.
  const slice = sliceOfRequest(body);
  return newPendingRequest(body, {
    id,
    storageAccountScope: batch.accountScope,
    businessMode: batch.businessMode,
    page: pageId,
    workspace: '商品素材包',
    title: [product.name, packageSteps[step].folder, ...(size ? [`${size} 件装`] : [])].join(' · '),
    outputCount: String(slice?.displayOutputCount ?? 1),
    operator: batch.operator,
    outputDir: stepFolder(product.outputDir, step),
    generationBatchId: batchId,
    clientResultFlow: slice ? 'collage_then_client_slice' : 'single_output',
    ...(slice && { saveAs: { slice } }),
    details: {
      model: 'Ombrix3.5',
      resolution: options.resolutions[step],
      ratio: options.ratios[step],
      packageProductId: product.id,
      packageProductName: product.name,
      packageRootDir: product.outputDir,
      packageStep: step,
      packageCreatedAt: createdAt,
      ...(size && { skuQuantity: String(size) }),
    },
    createdAt,
    updatedAt: createdAt,
  });
}

function bodyOf(
  { businessMode, options, references }: PackageBatch,
  product: ReadyProduct,
  step: PackageStep,
  id: string,
  size = 1,
): GenerationV2Body {
  const ratio = options.ratios[step];
  // An empty resolution counts as 1K, for the SKU request as well as for the pixel size below.
  const resolution = options.resolutions[step] || '1K';
  // SKU pictures have a builder of their own and leave here. The return also narrows the step to
  // the three that have an entry in prompts below.
  if (step === 'sku_images') {
    return newerSkuRequest({
      businessMode,
      clientRequestId: id,
      resolution,
      aspectRatio: ratio,
      skuQuantity: size,
      templateId: options.skuStyle,
      referenceMode: options.skuReferenceMode,
      productImageUrl: product.url,
      referenceImageUrls: references,
    });
  }
  const { workspace } = packageSteps[step];
  const pixelSize = imageModelAspectRatio(model, ratio, resolution);
  // Functions, so that only the prompt of the wanted step is built.
  const prompts = {
    main_images: () => mainPrompt(options, product.name, businessMode, pixelSize),
    white_bg: () => whitePrompt(options, product.name),
    detail_images: () => detailPrompt(options, product.name, businessMode),
  };
  const grid = gridOf(step, options);
  // One picture is ordered even where several are shown: main pictures come as a single collage of
  // 2 × 2, with output_count 1 and display_output_count 4. The ratio goes out twice, as chosen in
  // aspect_ratio and as the worked-out size in aspectRatio; tile_ratio repeats the chosen one for
  // the single tile.
  return buildGenerationV2Body(
    {
      model,
      business_mode: businessMode === 'crossBorder' ? 'cross' : 'domestic',
      workspace,
      task_type: step === 'detail_images' ? 'detail_collage' : workspace,
      client_request_id: id,
      output_count: 1,
      aspect_ratio: ratio,
      aspectRatio: pixelSize,
      resolution,
      prompt: prompts[step](),
      image_refs: [{ role: 'reference_image', url: product.url }],
      ...(grid && {
        params: {
          slice_cols: grid.cols,
          slice_rows: grid.rows,
          display_output_count: grid.cols * grid.rows,
          tile_ratio: ratio,
          client_result_flow: 'collage_then_client_slice',
        },
      }),
    },
    'quote',
  );
}

function gridOf(step: PackageStep, { detailCount }: PackageOptions): Pick<SliceSpec, 'rows' | 'cols'> | undefined {
  if (step === 'main_images') return { rows: 2, cols: 2 };
  // Nine detail pictures make 9 / 3 = 3 rows of three. The count has to be a multiple of 3, or the
  // rows wouldn't be whole. White pictures have no grid and stay uncut.
  return step === 'detail_images' ? { rows: detailCount / 3, cols: 3 } : undefined;
}
