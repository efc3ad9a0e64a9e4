/*
 * Turns one picture order into the request that a task record stores. The model picks the body
 * builder from a table, and the settings, prompt and picture addresses go through it into the
 * payload. The same model then decides the submit method, so body and method always come from one
 * choice.
 */
import type { Fields } from '../core/base/read-first.ts';
import type { RegenerateRequest } from '../core/base/stored-generation-task.ts';
import type { ImageModelId } from '../core/contracts/image-models/catalogue.ts';
import {
  type MultiImageRequestInput,
  multiImageGpt25QuoteRequest,
  multiImageGptPosterRequest,
  multiImageNanoRequest,
  multiImageOmbrix25Request,
  ombrix21MultiImageRequest,
  ombrix31MultiImageRequest,
} from '../core/contracts/multi-image/request-bodies.ts';
import { newerModel } from './outfit-models.ts';

/**
 * Keyed by every `ImageModelId`, so a model added to the catalogue fails to compile until it has a
 * builder here.
 */
const bodyByModel: Readonly<Record<ImageModelId, (input: MultiImageRequestInput) => Fields>> = {
  image_nanoBanana2: multiImageNanoRequest,
  image_nanoBanana2_1: ombrix21MultiImageRequest,
  image_ombrix2_5: multiImageOmbrix25Request,
  image_ombrix3_1: ombrix31MultiImageRequest,
  image_gpt: multiImageGptPosterRequest,
  image_gpt_2_5: multiImageGpt25QuoteRequest,
};

/** One picture, as each model is asked for it. */
export function requestByModel(
  model: ImageModelId,
  input: Omit<MultiImageRequestInput, 'outputCount' | 'userRequirements'> & { prompt: string },
): RegenerateRequest {
  // The two fixed fields come after the spread, so nothing in `input` can override them.
  const payload = bodyByModel[model]({ ...input, userRequirements: input.prompt, outputCount: 1 });
  return { submitMethod: model === newerModel ? 'generation-v2' : 'generation', payload };
}
