/*
 * Turns a request for main pictures into a body for image_gpt, whatever other model the page
 * names. The ratio decides the pixel size; ratio, size and count are then written into both the
 * body and its params. They follow the caller's params there, so the derived values win.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import type { Fields } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { legacySizeForRatio } from '../../contracts/request-rules/image-sizes.ts';
import { refuseGpt25OnLegacyRoute } from '../../contracts/request-rules/model-identity.ts';
import { firstGiven, outputCountOf, paramText, promptOf, requirementsOf, textOf } from './request-fields.ts';
import type { LegacySubmission } from './submission.ts';

/**
 * These are dropped from the params, and the body sets no quality of its own.
 */
const qualityKeys = ['quality', 'output_quality', 'image_quality'];

/** Main pictures that the service returns one by one. The caller's parameters go out as they are. */
export function fastProductMainSubmission(request: Fields): LegacySubmission {
  refuseGpt25OnLegacyRoute(request);
  // A parameter whose name contains 提示词模式 is also dropped, but only if its value mentions AI or
  // 智能; other modes stay.
  const parameters = Object.fromEntries(
    Object.entries(recordOrEmpty(request.params)).filter(
      ([key, value]) => !qualityKeys.includes(key) && !(key.includes('提示词模式') && /AI|智能/.test(textOf(value))),
    ),
  );
  const count = outputCountOf(request);
  // The page's own fields stand above the parameter 输出比例, and 1:1 applies when none is given.
  const ratio = textOf(firstGiven(request.aspectRatio, request.aspect_ratio, paramText(parameters, '输出比例'), '1:1'));
  // The tier is fixed, so a size or resolution in the request has no influence.
  const size = legacySizeForRatio(ratio, '2K');
  // Relies on a plain x between the sides: '2048x1024' gives 2048 and 1024, while another
  // separator would make the width NaN and the height undefined.
  const [width, height] = size.split('x').map(Number);
  return {
    route: 'product-main-fast/submit',
    body: {
      model: 'image_gpt',
      business_mode: businessModeWireName(request.business_mode),
      workspace: 'product_main_fast',
      task_type: 'product_main_fast',
      output_count: count,
      client_request_id: request.client_request_id,
      prompt: promptOf(request) || undefined,
      user_requirements: requirementsOf(request) || undefined,
      size,
      resolution: size,
      aspect_ratio: ratio,
      aspectRatio: ratio,
      urls: firstGiven(request.urls, []),
      params: {
        ...parameters,
        aspect_ratio: ratio,
        aspectRatio: ratio,
        resolution: size,
        output_resolution: size,
        resolved_size: size,
        target_size: size,
        target_resolution: size,
        target_width: width,
        target_height: height,
        product_main_gpt_mode: 'fast',
        product_main_submit_mode: 'fast_dedicated',
        client_result_flow: 'direct_multi_output',
        direct_output_count: count,
        output_count: count,
      },
    },
  };
}
