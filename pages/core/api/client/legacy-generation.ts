import type { Fields } from '../../base/read-first.ts';
import { recordOrEmpty } from '../../base/reply-readers.ts';
import { tryRoutes } from '../../base/try-routes.ts';
import { minimaxH3ModelId } from '../../contracts/video/minimax-h3/capability.ts';
import { isMotionTransferModelId } from '../../contracts/video/motion-transfer/model-list.ts';
import { detailCollageSubmission } from '../legacy-generation/detail-collage.ts';
import { legacySubmission } from '../legacy-generation/dispatch.ts';
import { fastProductMainSubmission } from '../legacy-generation/fast-product-main.ts';
import { legacyQuoteBody, parseLegacyQuoteReply, quoteOfRefusal } from '../legacy-generation/quote.ts';
import type { LegacySubmission } from '../legacy-generation/submission.ts';
import { gptWhiteBackgroundSubmission } from '../legacy-generation/white-background.ts';
import { findOriginalGenerationInHistory } from '../request-lookup/history-scan.ts';
import { assertLookupRequest, lookupAnswer, lookupResultOfScan, v2LookupAnswer } from '../request-lookup/lookup.ts';
import { refusal } from '../transport/reply-envelope.ts';
import { assertNoUpstreamFailure, normalizeTaskResponse } from '../transport/task-reply.ts';
import type { accountMethods } from './account.ts';
import { path } from './path.ts';
import { limitedTo, type OnBody, type Send, whole } from './send.ts';

/** The older route: images, videos, and the search for a lost request. */
export const legacyGenerationMethods = (
  send: Send,
  { fetchAccountHistory }: Pick<ReturnType<typeof accountMethods>, 'fetchAccountHistory'>,
) => {
  const submit = async ({ route, body, wholeReply }: LegacySubmission, onBody?: OnBody) => {
    const options = { ...(wholeReply && whole), onBody };
    const reply = await send.post(`/client/generation/${route}`, body, options);
    if (!wholeReply) return assertNoUpstreamFailure(reply);
    if (recordOrEmpty(reply).allowed === false) throw refusal(reply);
    return assertNoUpstreamFailure(normalizeTaskResponse(reply));
  };
  const findInHistory = async (clientRequestId: string, actorUserId: number) =>
    findOriginalGenerationInHistory(fetchAccountHistory, clientRequestId, actorUserId);

  // A page that pays hands in `onBody`: only what stands in its record can be looked up when the reply is lost.
  return {
    /** A refusal is an answer too: it says why the request would not be taken. */
    quoteGeneration: async (request: Fields, signal?: AbortSignal) => {
      const options = { ...whole, ...limitedTo(12), ...(signal && { signal }) };
      try {
        return parseLegacyQuoteReply(await send.post('/client/generation/quote', legacyQuoteBody(request), options));
      } catch (error) {
        const refused = quoteOfRefusal(error);
        if (refused) return refused;
        throw error;
      }
    },

    submitGeneration: async (request: Fields, onBody?: OnBody) => submit(legacySubmission(request), onBody),
    submitDetailGeneration: async (request: Fields, onBody?: OnBody) =>
      submit(detailCollageSubmission(request), onBody),
    submitProductMainFast: async (request: Fields, onBody?: OnBody) =>
      submit(fastProductMainSubmission(request), onBody),
    submitWhiteBgGpt: async (request: Fields, onBody?: OnBody) => submit(gptWhiteBackgroundSubmission(request), onBody),

    findOriginalGenerationInHistory: findInHistory,

    /** What became of a request whose reply was lost. Where the service has no route for it, its history answers. */
    lookupOriginalGenerationRequest: async (clientRequestId: string, actorUserId: number, modelId: string) => {
      assertLookupRequest(clientRequestId, actorUserId, modelId);
      const askService = async () =>
        lookupAnswer(
          await send.get(path`/client/generation/requests/${clientRequestId}`, whole),
          clientRequestId,
          modelId,
        );
      const askV2Route = async () =>
        v2LookupAnswer(
          await send.get(path`/client/generation-v2/requests/${clientRequestId}`, whole),
          clientRequestId,
          modelId,
        );
      const searchHistory = async () => lookupResultOfScan(await findInHistory(clientRequestId, actorUserId), modelId);
      if (modelId === minimaxH3ModelId) return askV2Route();
      // The look-up knows no requests of the model that has routes of its own.
      if (isMotionTransferModelId(modelId)) return searchHistory();
      return tryRoutes([askService, searchHistory], (ask) => ask());
    },
  };
};
