import { Refusal } from '../../base/refusal.ts';
import { recordText } from '../../base/reply-readers.ts';
import type { RegenerateRequest, SliceSpec, StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { pageFacts } from '../page-facts.ts';
import { legacySliceSpec } from '../slicing/slice-spec.ts';
import { isStoredProductGptFastTask, nestedRecord } from './fast-product.ts';

/** Results that are used as they come. */
export function makeDirectOutputSpec(count: number, tileRatio: string, sourceBaseName: string): SliceSpec {
  return {
    serverOutputCount: count,
    displayOutputCount: count,
    rows: 1,
    cols: 1,
    tileRatio,
    sourceBaseName,
    singleOutput: true,
  };
}

/** "2048x1536" has the ratio "4:3"; '' for what is no size. */
export function aspectRatioFromOutputSize(size: string): string {
  const [width = 0, height = 0] = /^\s*(\d+)\s*[x*]\s*(\d+)\s*$/i.exec(size)?.slice(1).map(Number) ?? [];
  if (width <= 0 || height <= 0) return '';
  const divisor = greatestCommonDivisor(width, height);
  return `${width / divisor}:${height / divisor}`;
}

const greatestCommonDivisor = (one: number, other: number): number =>
  other === 0 ? one : greatestCommonDivisor(other, one % other);

/** The ratio that a request wants for the tiles of its collage; '' when it doesn't say. */
function orderedTileRatio(payload: unknown): string {
  return recordText(nestedRecord(payload, 'params'), ['tile_ratio', 'tile_aspect_ratio']);
}

/** What a batch makes stands in its workspace. */
const batchPages: readonly (readonly [words: RegExp, page: string])[] = [
  [/详情/, 'detail'],
  [/白底/, 'white'],
  [/视频/, 'video'],
  [/主图|四图/, 'product'],
];

const collagePages = new Map<unknown, string>([
  ['product_main', 'product'],
  ['detail', 'detail'],
  ['buyer_show', 'buyer_show'],
]);

/** How the one picture of a request of the newer road is cut; undefined when its pictures are used as they come. */
function collageOfRequest({ submitMethod, payload }: RegenerateRequest): SliceSpec | undefined {
  const page = collagePages.get(payload.workspace);
  if (submitMethod !== 'generation-v2' || !page) return undefined;
  const ratio = orderedTileRatio(payload) || recordText(payload, ['aspect_ratio'], '1:1');
  const spec = legacySliceSpec(page, { 输出比例: ratio });
  const { slice_rows: rows, slice_cols: cols, display_output_count: tileCount } = nestedRecord(payload, 'params');
  return {
    ...spec,
    rows: Number(rows) || spec.rows,
    cols: Number(cols) || spec.cols,
    displayOutputCount: Number(tileCount) || 0,
  };
}

/** How the results of a task are to be cut, as far as its record or its request says it. */
export const orderedSlice = ({ saveAs, regenerateRequest }: StoredGenerationTask): SliceSpec | undefined =>
  saveAs?.slice ?? (regenerateRequest && collageOfRequest(regenerateRequest));

/** How the results of a task are cut. Where neither record nor request says it, the page does. */
export function sliceSpecForStoredTask(task: StoredGenerationTask): SliceSpec {
  const ordered = orderedSlice(task);
  if (ordered) return ordered;
  const { page = '', workspace, outputCount, targetOutputSize = '' } = task;
  const count = Math.max(Number(outputCount) || 1, 1);
  if (isStoredProductGptFastTask(task)) {
    return makeDirectOutputSpec(count, aspectRatioFromOutputSize(targetOutputSize) || '1:1', 'product_fast_result');
  }
  const batchPage = batchPages.find(([words]) => words.test(workspace))?.[1] ?? 'poster';
  const maker = page === 'batch' ? batchPage : page;
  if (!pageFacts(maker).grid && !['white', 'video'].includes(maker)) {
    return makeDirectOutputSpec(count, '1:1', `${page}_result`);
  }
  const spec = legacySliceSpec(maker, {});
  if (spec.singleOutput) return spec;
  const sheet = { ...spec, tileRatio: orderedTileRatio(task.regenerateRequest?.payload) };
  // A row of the service may say "1" for a collage of nine.
  return maker === 'detail' && count === 6 ? { ...sheet, displayOutputCount: 6, rows: 2, cols: 3 } : sheet;
}

/** How the one picture of a task is cut; undefined when its pictures are used as they come. */
export function collageOf(task: StoredGenerationTask): SliceSpec | undefined {
  const spec = sliceSpecForStoredTask(task);
  return spec.singleOutput ? undefined : spec;
}

/** Older records of several images name their image in the task's id: "T#2" is the second image of the task T. */
export function normalizeStoredTaskForRecovery(task: StoredGenerationTask): StoredGenerationTask {
  const [, taskId, number] = /^(.+)#([1-9]\d*)$/.exec(task.taskId ?? '') ?? [];
  const isOlderForm = task.page === 'multi_image' && task.resultIndex === undefined && task.details?.结果序号;
  if (!taskId || !isOlderForm) return task;
  if (Number(number) > 1 && task.selectedClientModel !== 'image_nanoBanana2') {
    throw new Refusal('这条旧记录缺少原始任务号，请在账号历史的服务端记录中重新保存；不要重新生成。');
  }
  return { ...task, taskId, resultIndex: Number(number) - 1 };
}
