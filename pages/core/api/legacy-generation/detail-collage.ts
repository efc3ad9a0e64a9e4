/*
 * Builds the request for a picture whose tiles are detail pages. Grid and tile ratio are settled
 * first, because mother size, prompt and params are all derived from them. The caller's params are
 * spread before the derived ones, so the derived values win and agree with the top level of the
 * body. The finished body passes through stripForbiddenRequestKeys last.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import type { Fields } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { ensureDetailCollagePrompt } from '../../contracts/collage-prompts/detail.ts';
import { stripForbiddenRequestKeys } from '../../contracts/request-rules/forbidden-keys.ts';
import { collageGridSize, legacyRequestSize, pixelSizeText } from '../../contracts/request-rules/image-sizes.ts';
import {
  legacyImageModelId,
  refuseGpt25OnLegacyRoute,
  withModelIdentity,
} from '../../contracts/request-rules/model-identity.ts';
import { numberField } from '../../contracts/request-rules/parameters.ts';
import { firstGiven, productHint, promptOf, textOf } from './request-fields.ts';
import type { LegacySubmission } from './submission.ts';

/** One mother image with 6 or 9 detail pages, which the client cuts apart. */
export function detailCollageSubmission(request: Fields): LegacySubmission {
  refuseGpt25OnLegacyRoute(request);
  const model = legacyImageModelId(request.model) || 'image_gpt';
  const parameters = withModelIdentity(recordOrEmpty(request.params), model);
  const businessMode = businessModeWireName(request.business_mode);
  // A side below 1 is raised to 1: slice_rows 0 with slice_cols 3 gives the grid 3x1, columns
  // first.
  const rows = Math.max(1, numberField(parameters, 'slice_rows'));
  const columns = Math.max(1, numberField(parameters, 'slice_cols'));
  // Whitespace is removed so that '3 : 4' and '3:4' lead to the same size and prompt.
  const tileRatio = textOf(firstGiven(parameters.tile_ratio, request.aspectRatio, request.aspect_ratio, '3:4')).replace(
    /\s+/g,
    '',
  );
  // The first non-empty text wins. A pixel size from the page therefore stands above the one
  // computed from the grid, and legacyRequestSize is the last resort.
  const motherSize =
    pixelSizeText(request.size) ||
    pixelSizeText(request.resolution) ||
    collageGridSize(columns, rows, tileRatio) ||
    legacyRequestSize(tileRatio, 'detail', parameters);
  // The prompt knows two counts: a 3 by 3 grid asks for 9 pages, while 2 by 4 makes 8 and falls
  // back to 6.
  const prompt = ensureDetailCollagePrompt(promptOf(request), {
    productHint: productHint(parameters),
    detailCount: rows * columns >= 9 ? 9 : 6,
    outputRatio: tileRatio,
    businessMode,
  });
  // Each count stands in for the other when one is missing: a display count of 9 alone goes out
  // under both names. output_count stays 1, as the tiles share one image.
  const { display_output_count: displayCount, legacy_output_count: legacyCount } = parameters;
  return {
    route: 'detail/submit',
    body: stripForbiddenRequestKeys({
      model,
      business_mode: businessMode,
      workspace: 'detail',
      task_type: 'detail_collage',
      output_count: 1,
      client_request_id: request.client_request_id,
      prompt,
      user_requirements: prompt,
      size: motherSize,
      resolution: motherSize,
      aspect_ratio: tileRatio,
      aspectRatio: tileRatio,
      urls: firstGiven(request.urls, []),
      params: {
        ...parameters,
        slice_rows: rows,
        slice_cols: columns,
        tile_ratio: tileRatio,
        tile_aspect_ratio: tileRatio,
        mother_size: motherSize,
        expected_mother_size: motherSize,
        display_output_count: firstGiven(displayCount, legacyCount),
        legacy_output_count: firstGiven(legacyCount, displayCount),
        server_output_count: 1,
        client_result_flow: 'collage_then_client_slice',
        detail_submit_mode: 'dedicated_collage',
        mother_grid: `${columns}x${rows}`,
      },
    }),
  };
}
