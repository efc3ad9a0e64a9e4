/*
 * Turns the reply to a finished package request into the pictures to be saved. A task that isn't
 * marked for slicing gets at most the first picture address of the reply. For a marked one the
 * grid is read from the request's own payload and the collage is cut by it. The grid is checked
 * before the cut and the number of tiles after it, so an incomplete set isn't passed on as a
 * result.
 */
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { resultUrlsFromResponse } from '../../core/base/result-addresses.ts';
import type { SliceSpec } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import type { ResultImages } from '../../core/tasks/slicing/result-images.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';

/** How the picture of a request is cut; nothing for one that is used as it comes. */
export function sliceOfRequest({ workspace, aspect_ratio: ratio, params }: Fields): SliceSpec | undefined {
  if (!isRecord(params) || params.client_result_flow !== 'collage_then_client_slice') return undefined;
  const { slice_rows: rows, slice_cols: cols, display_output_count: count } = params;
  const isMain = workspace === 'product_main' && cols === 2 && rows === 2;
  const isDetail = workspace === 'detail' && cols === 3 && (rows === 2 || rows === 3);
  // The announced count has to fit the grid: 4 for a main collage of 2 by 2, 6 or 9 for a detail
  // collage of 3 columns with 2 or 3 rows.
  if (!(isMain || isDetail) || count !== rows * cols) return undefined;
  return {
    serverOutputCount: 1,
    displayOutputCount: count,
    rows,
    cols,
    tileRatio: typeof ratio === 'string' ? ratio : '1:1',
    sourceBaseName: `package_${workspace}_source`,
    singleOutput: false,
  };
}

/** The pictures of a finished request of a package, as they are saved. */
export async function preparePackageResult(task: PendingImageRequest, reply: unknown): Promise<ResultImages> {
  const { submitMethod, payload } = task.regenerateRequest;
  refuseUnless(submitMethod === 'generation-v2', '任务参数不完整，请联系支持');
  if (task.clientResultFlow !== 'collage_then_client_slice') return resultUrlsFromResponse(reply).slice(0, 1);
  const slice = sliceOfRequest(payload);
  // `undefined` also stands for a payload that asks for no cutting. The task has asked for it
  // above, so here either the two disagree or the grid is none of the known ones.
  refuseUnless(slice !== undefined, '原母图网格不完整，请保留原任务');
  const images = await slicedImagesFromResult(reply, slice);
  const isWhole = images.length === slice.displayOutputCount;
  refuseUnless(isWhole, `原母图尚未完整切成 ${slice.displayOutputCount} 张，请重新保存，不必重新生成`);
  return images;
}
