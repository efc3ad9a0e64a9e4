/*
 * Boils an order down to strings that can be compared, so that a press can be told from a repeat
 * of an earlier one. The order is first spread into lines, each line becomes a thing, and what
 * holds for the whole order becomes its wishes. Scenes and models go into one or the other,
 * depending on whether products have their own.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { ShownOrder } from '../../core/tasks/last-orders.ts';
import { type OrderStanding, repeatWarning } from '../../core/tasks/repeated-order.ts';
import { type BatchLine, batchLabel, detailLines, noBatchMaterials, type ProductMaterials } from './batch-lines.ts';
import type { BatchOrder } from './batch-work.ts';
import { shownScripts, videoLines } from './video-lines.ts';

/** What a press would order. */
export function linesOf({ taskType, settings, materials, templates, orderedPictures }: BatchOrder): BatchLine[] {
  if (taskType === 'detail') return detailLines(materials, settings.matchMode, templates);
  const scripts = shownScripts(settings.videoScripts, settings.videoTaskCount);
  return videoLines(scripts, materials.productFiles, orderedPictures);
}

const signaturesOf = ({ sceneFiles, modelFiles }: ProductMaterials) =>
  [sceneFiles, modelFiles].map((files) => files.map(fileSignature));

/** With other scenes and models of its own a product is another thing; those that all share are a wish for all. */
export function shownOrder(businessMode: BusinessMode, order: BatchOrder): ShownOrder {
  // What is taken out here doesn't make other wishes: a new output folder alone is still the same
  // order. Scripts count through the lines instead.
  const { outputDir, videoTaskCount, videoScripts, matchMode, imageRatio, imageResolution, ...wishes } = order.settings;
  // Ratio and resolution count for this model only. With another one, 1:1 and 3:4 both give an
  // empty list, so the orders stay equal.
  const sheet = wishes.imageModel === 'image_gpt_2_5' ? [imageRatio, imageResolution] : [];
  const isExact = matchMode === 'exact';
  const kind = batchLabel(order.taskType, businessMode);
  const thingOf = (line: BatchLine) => {
    const { script, template, file } = line;
    const own = signaturesOf(isExact ? line : noBatchMaterials);
    // A missing script or template becomes null in the JSON, so the other values keep their
    // places.
    return JSON.stringify([kind, script, template?.clientTemplateId, fileSignature(file), own]);
  };
  return {
    things: linesOf(order).map(thingOf),
    wishes: JSON.stringify([wishes, sheet, signaturesOf(isExact ? noBatchMaterials : order.materials)]),
  };
}

/** Products can't be taken from a batch one by one. */
export const warningBefore = (taskType: BatchOrder['taskType'], standing: OrderStanding): string =>
  taskType === 'video'
    ? repeatWarning(standing, undefined, '视频')
    : repeatWarning(standing, '再次生成会重做并重新扣点，请只重新上传失败的商品');
