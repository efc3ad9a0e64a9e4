/*
 * Builds a canonical body from the page's form, sends it on the v2 route and checks the reply
 * against what was sent. Quote and submit share the body builder; the task id in a submit's
 * receipt then feeds the task query. When that receipt is lost, the request can be looked up by
 * its client id. `queryTask` also serves the motion and older routes, whose replies are normalised
 * instead.
 */
import { isRecord } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { retry } from '../../base/retry.ts';
import {
  assertGenerationV2Capabilities,
  assertMinimaxH3V2Capabilities,
} from '../../contracts/generation-v2/capabilities/views.ts';
import {
  GENERATION_V2_CAPABILITIES_PATH,
  GENERATION_V2_QUOTE_PATH,
  GENERATION_V2_SUBMIT_PATH,
} from '../../contracts/generation-v2/paths.ts';
import { assertGenerationV2Quote } from '../../contracts/generation-v2/quote.ts';
import { buildGenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { assertGenerationV2Task, generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import { motionTaskPath } from '../../contracts/video/motion-transfer/model-list.ts';
import { normalizeTaskResponse } from '../transport/task-reply.ts';
import { legacyTaskPath } from './legacy-names.ts';
import { path, query } from './path.ts';
import { type Body, limitedTo, type OnBody, refusable, type Send, whole } from './send.ts';

/** Generation on the v2 route: one canonical body for each request, and every reply is checked against it. */
export const generationV2Methods = (send: Send) => {
  // Stands outside the returned object so that `queryTask` can call it without `this`, which keeps
  // working after the methods are spread into the client.
  const queryGenerationV2Task = async (taskId: string, model?: string) =>
    assertGenerationV2Task(await send.get(generationV2QueryPath(taskId), whole), taskId, model);

  return {
    /** The whole document for image work, or the entry of the video model alone. */
    getGenerationV2Capabilities: async ({ model }: { model?: string | undefined } = {}) => {
      // Decides both the question and the check on the reply; without a model, the call counts as
      // image work.
      const forVideo = model === 'video_minimax_h3';
      const contract = query({ image_contract: forVideo ? '' : 'gpt25_direct_submit_v1' });
      // Each attempt has its own 12-second limit, so two timeouts with the 250 ms pause take about
      // 24.25 seconds.
      const reply = await retry({ attempts: 2, pauseMs: () => 250, stop: gotAnswer }, () =>
        send.get(GENERATION_V2_CAPABILITIES_PATH + contract, { ...whole, ...refusable, ...limitedTo(12) }),
      );
      return forVideo ? assertMinimaxH3V2Capabilities(reply) : assertGenerationV2Capabilities(reply);
    },

    quoteGenerationV2: async (form: Body) => {
      // Kept in a variable because the quote is checked against the very body that was posted, not
      // against the form.
      const body = buildGenerationV2Body(form, 'quote');
      return assertGenerationV2Quote(
        await send.post(GENERATION_V2_QUOTE_PATH, body, { ...whole, ...refusable, ...limitedTo(30) }),
        body,
      );
    },

    submitGenerationV2: async (form: Body, onBody?: OnBody) => {
      const body = buildGenerationV2Body(form, 'submit');
      // `onBody` sees the body before it leaves, and an exception from it cancels the post. There
      // is no retry here: a submit without a reply may still have been accepted.
      const reply = await send.post(GENERATION_V2_SUBMIT_PATH, body, { ...whole, onBody });
      // No task id is known yet, hence `undefined`. Model and request id come from the body, as
      // that is what the service received.
      return assertGenerationV2Task(reply, undefined, body.model, body.client_request_id);
    },

    queryGenerationV2Task,

    /** The reply is the caller's to check: it knows the request that it asks about. */
    lookupGenerationV2Request: async (clientRequestId: string) => {
      // An id with outer spaces is refused rather than trimmed, since a changed id could miss the
      // request it was submitted under.
      if (!clientRequestId || clientRequestId !== clientRequestId.trim()) throw new Refusal('原请求标识无效');
      return send.get(path`/client/generation-v2/requests/${clientRequestId}`, { ...whole, ...limitedTo(15) });
    },

    /** A task of any route. */
    queryTask: async (taskId: string, route?: 'v2' | 'motion', model?: string): Promise<unknown> => {
      // Only this route compares the reply with `model`; the other two ignore that argument.
      if (route === 'v2') return queryGenerationV2Task(taskId, model);
      const address = route === 'motion' ? motionTaskPath(taskId) : legacyTaskPath(taskId);
      return normalizeTaskResponse(await send.get(address, whole), 'query');
    },
  };
};

/**
 * Tells `retry` when to stop. Status 0 with `network_error` or `request_timeout` gives false and
 * allows another attempt. A 503, a failed status 0 with another code, or an error of another type
 * gives true, so it is passed on at once.
 */
function gotAnswer(error: unknown): boolean {
  const code = error instanceof ApiRequestError && error.status === 0 && isRecord(error.payload) && error.payload.code;
  return code !== 'network_error' && code !== 'request_timeout';
}
