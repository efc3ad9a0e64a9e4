import { stripForbiddenRequestKeys } from '../../contracts/request-rules/forbidden-keys.ts';
import { stripHiddenVideoToolFields } from '../../contracts/video/video-tool-fields.ts';
import { withoutKeys } from '../../contracts/walk-request.ts';
import { path, query } from './path.ts';
import { accountFields } from './request-body.ts';
import { type Body, limitedTo, type OnBody, refusable, type Send, uncached, whole } from './send.ts';

const videoTools = '/client/video/tools';
const velmo = '/client/video/velmo';

interface VideoToolRequest {
  preparation_id: string;
  tool: string;
  resolution: string;
  client_request_id: string;
}

export const videoMethods = (send: Send) => ({
  fetchVideoCapabilities: () => send.get('/client/video/capabilities', { ...whole, ...refusable }),
  submitVideoUpscale: async (form: Body, onBody?: OnBody) =>
    send.post('/client/video/upscale/submit', videoToolBody(form, [...accountFields, 'mode']), { ...whole, onBody }),
  submitVideoReplace: async (form: Body, onBody?: OnBody) =>
    send.post('/client/video/replace/submit', videoToolBody(form, accountFields), { ...whole, onBody }),

  getVideoToolsCapabilities: () => send.get(`${videoTools}/capabilities`, uncached),
  prepareVideoTool: async ({ asset_id, client_request_id }: { asset_id: string; client_request_id: string }) =>
    send.post(`${videoTools}/prepare`, { asset_id, client_request_id }, limitedTo(30)),
  getVideoToolPreparation: async (id: string) => send.get(videoTools + path`/preparations/${id}`, uncached),
  submitVideoTool: async ({ preparation_id, tool, resolution, client_request_id }: VideoToolRequest) =>
    send.post(`${videoTools}/submit`, { preparation_id, tool, resolution, client_request_id }, limitedTo(30)),
  getVideoToolJob: async (id: string) => send.get(videoTools + path`/jobs/${id}`, uncached),
  listVideoToolJobs: async (before?: number) => {
    if (before !== undefined && !(Number.isInteger(before) && before > 0)) throw new Error('invalid_history_cursor');
    return send.get(`${videoTools}/jobs${query({ limit: 20, before })}`, uncached);
  },

  getVelmoVideoSkus: () => send.get(`${velmo}/skus`, { ...whole, ...uncached }),
  prepareVelmoVideoUpload: (body: Body) => send.post(`${velmo}/upload/prepare`, body),
  completeVelmoVideoUpload: (body: Body) => send.post(`${velmo}/upload/complete`, body),
  submitVelmoVideo: (body: Body) => send.post(`${velmo}/submit`, body, whole),
  getVelmoVideoJob: async (id: string) => send.get(velmo + path`/${id}`, { ...whole, ...uncached }),
});

function videoToolBody(form: Body, removed: readonly string[]) {
  return stripForbiddenRequestKeys(stripHiddenVideoToolFields(withoutKeys({ ...form }, removed)));
}
