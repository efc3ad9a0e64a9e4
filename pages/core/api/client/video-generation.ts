import { buildMiniMaxH3Request, type H3RequestInput } from '../../contracts/video/minimax-h3/request-body.ts';
import { motionTaskPath } from '../../contracts/video/motion-transfer/model-list.ts';
import { buildMotionTransferRequest } from '../../contracts/video/motion-transfer/request-body.ts';
import { buildOmniRequest, type OmniRequest } from '../../contracts/video/omni/request-body.ts';
import { assertNoUpstreamFailure, normalizeTaskResponse } from '../transport/task-reply.ts';
import { type OnBody, refusable, type Send, whole } from './send.ts';

const motionTransfer = '/client/generation/video-runninghub-motion';

export const videoGenerationMethods = (send: Send) => ({
  submitMinimaxH3Generation: async (form: H3RequestInput, onBody?: OnBody) =>
    assertNoUpstreamFailure(await send.post('/client/generation/submit', buildMiniMaxH3Request(form), { onBody })),

  /** Submits videos of the OMNI models; the name is older than they are. */
  submitOmbrix41: async (form: OmniRequest, capability: unknown, onBody?: OnBody) => {
    const body = buildOmniRequest(form, capability);
    const reply = await send.post('/client/generation/submit', body, { ...whole, onBody });
    return assertNoUpstreamFailure(normalizeTaskResponse(reply));
  },

  fetchMotionTransferOptions: () =>
    send.get(`${motionTransfer}/options?contract=motion_transfer_v9`, { ...whole, ...refusable }),
  submitMotionTransfer: async (form: unknown, capability: unknown, onBody?: OnBody) => {
    const body = buildMotionTransferRequest(form, capability);
    return assertNoUpstreamFailure(await send.post(`${motionTransfer}/submit`, body, { onBody }));
  },
  queryMotionTransferTask: async (taskId: string) => send.get(motionTaskPath(taskId)),
});
