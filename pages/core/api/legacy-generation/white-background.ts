/*
 * Builds the two kinds of white background requests, both for the same route and for one picture.
 * The Ombrix 2.1 kind accepts a single exact set of parameters and asks for the whole reply. The
 * GPT kind is lenient: it fills gaps and sends neither size nor ratio.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import { isHttpUrl } from '../../base/http-url.ts';
import type { Fields } from '../../base/read-first.ts';
import { scalarText } from '../../base/reply-readers.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { refuseGpt25OnLegacyRoute } from '../../contracts/request-rules/model-identity.ts';
import { workspaceWireName } from '../client/legacy-names.ts';
import { firstGiven, promptOf, textOf } from './request-fields.ts';
import type { LegacySubmission } from './submission.ts';

export function isOmbrix21WhiteBackground(request: Fields): boolean {
  // The page's name of the workspace is translated before it is compared, so any name that maps to
  // white_bg counts.
  return request.model === 'image_nanoBanana2_1' && workspaceWireName(textOf(request.workspace)) === 'white_bg';
}

export function ombrix21WhiteBackgroundSubmission(request: Fields): LegacySubmission {
  const { urls } = request;
  // The values must match exactly, so a count of "1" or two urls fails. resolution has to agree
  // with size, but only size is sent.
  const isComplete =
    request.output_count === 1 &&
    request.size === '2K' &&
    request.resolution === '2K' &&
    request.aspectRatio === '1:1' &&
    scalarText(request.client_request_id) !== '' &&
    scalarText(request.prompt) !== '' &&
    Array.isArray(urls) &&
    urls.length === 1 &&
    isHttpUrl(urls[0]);
  refuseUnless(isComplete, 'Ombrix2.1 白底图只支持单张商品图、2K、1:1，请重新确认参数');
  return {
    route: 'white-bg/submit',
    wholeReply: true,
    body: {
      model: 'image_nanoBanana2_1',
      business_mode: businessModeWireName(request.business_mode),
      workspace: 'white_bg',
      output_count: 1,
      client_request_id: request.client_request_id,
      prompt: request.prompt,
      urls,
      size: '2K',
      aspectRatio: '1:1',
    },
  };
}

/** Size, ratio and quality are the service's choice here. */
export function gptWhiteBackgroundSubmission(request: Fields): LegacySubmission {
  // Has to run before the body is built, because the body says image_gpt whatever model the
  // request names. Below, an empty prompt is left out, while missing urls become an empty list.
  refuseGpt25OnLegacyRoute(request);
  return {
    route: 'white-bg/submit',
    body: {
      model: 'image_gpt',
      business_mode: businessModeWireName(request.business_mode),
      workspace: 'white_bg',
      output_count: 1,
      client_request_id: request.client_request_id,
      prompt: promptOf(request) || undefined,
      product_type: firstGiven(request.product_type),
      urls: firstGiven(request.urls, []),
    },
  };
}
