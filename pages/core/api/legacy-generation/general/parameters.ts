import type { Fields } from '../../../base/read-first.ts';
import { firstGiven } from '../request-fields.ts';
import { type GeneralRequest, isPlainGptProductMain } from './classify.ts';

/** The request's parameters as they go out, before its kind of body adds to them. */
export function sentParameters(request: GeneralRequest): Fields {
  const { parameters, prompt } = request;
  if (isPlainGptProductMain(request)) return {};
  return request.isVideo && prompt !== '' ? withVideoTexts(request) : parameters;
}

function withVideoTexts({ source, parameters, prompt, requirements, imageRefs }: GeneralRequest): Fields {
  return {
    ...parameters,
    prompt: firstGiven(parameters.prompt, prompt),
    prompt_text: firstGiven(parameters.prompt_text, source.prompt_text, prompt),
    ...(imageRefs.length > 0 && { image_refs: imageRefs }),
    user_requirements: firstGiven(parameters.user_requirements, requirements, prompt),
    video_prompt: firstGiven(parameters.video_prompt, prompt),
  };
}

/** One image of a set that is sent as a poster still says where it comes from. */
export function withPosterOrigin(parameters: Fields): Fields {
  return {
    ...parameters,
    task_type: 'poster',
    mode: 'poster',
    client_workspace: 'multi_image',
    source_workspace: 'multi_image',
    original_task_type: firstGiven(parameters.original_task_type, parameters.task_type, 'multi_image'),
    original_mode: firstGiven(parameters.original_mode, parameters.mode, 'multi_image'),
    client_result_flow: 'direct_multi_output',
  };
}
