/*
 * Picks the body builder for a model id and pairs its result with the submit method for that
 * model. Refusals thrown by a builder pass straight through to the caller.
 */
import type { Fields } from '../../base/read-first.ts';
import type { RegenerateRequest } from '../../base/stored-generation-task.ts';
import { isOnNewerRoad } from '../generation-v2/models.ts';
import type { ImageModelId } from '../image-models/catalogue.ts';
import {
  type MultiImageRequestInput,
  multiImageGpt25QuoteRequest,
  multiImageGptPosterRequest,
  multiImageNanoRequest,
  multiImageOmbrix25Request,
  ombrix21MultiImageRequest,
  ombrix31MultiImageRequest,
} from './request-bodies.ts';

/**
 * Keyed by the full id type, so a newly added model does not compile until it has a builder here.
 */
const bodyByModel: Readonly<Record<ImageModelId, (input: MultiImageRequestInput) => Fields>> = {
  image_nanoBanana2: multiImageNanoRequest,
  image_nanoBanana2_1: ombrix21MultiImageRequest,
  image_ombrix2_5: multiImageOmbrix25Request,
  image_ombrix3_1: ombrix31MultiImageRequest,
  image_gpt: multiImageGptPosterRequest,
  image_gpt_2_5: multiImageGpt25QuoteRequest,
};

/** Pictures as each model is asked for them. */
export function requestByModel(
  model: ImageModelId,
  input: Omit<MultiImageRequestInput, 'userRequirements'> & { prompt: string },
): RegenerateRequest {
  // The prompt goes in under both names because the 2.0, 3.0 and 3.5 builders read
  // `userRequirements` and the others read `prompt`.
  const payload = bodyByModel[model]({ ...input, userRequirements: input.prompt });
  return { submitMethod: isOnNewerRoad(model) ? 'generation-v2' : 'generation', payload };
}
