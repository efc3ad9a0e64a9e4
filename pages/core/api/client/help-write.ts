/*
 * Covers the writing helper from materials through scripts to saved drafts. The estimate, the
 * analysis and the script generation share `helpWriteBody`, so the three treat the same form
 * alike. Analysis and scripts are followed by task id, whereas drafts and edits of an analysis go
 * out through `cleanBody` alone.
 */
import type { Fields } from '../../base/read-first.ts';
import { buildHelpWriteBody } from '../../contracts/request-rules/help-write.ts';
import { path } from './path.ts';
import { cleanBody } from './request-body.ts';
import { type Body, type Send, whole } from './send.ts';

export const helpWriteMethods = (send: Send) => ({
  estimateHelpWrite: async (body: Fields) => send.post('/client/help-write/estimate', helpWriteBody(body), whole),
  analyzeHelpWriteMaterials: async (body: Fields) =>
    send.post('/client/help-write/materials/analyze', helpWriteBody(body), whole),
  getHelpWriteMaterialTask: async (id: string) => send.get(path`/client/help-write/materials/tasks/${id}`, whole),
  // The empty list names no fields for `cleanBody`, unlike the list in `helpWriteBody`.
  updateHelpWriteAnalysis: async (id: string, patch: Body) =>
    send.patch(path`/client/help-write/materials/${id}`, cleanBody(patch, []), whole),
  generateHelpWriteScripts: async (body: Fields) =>
    send.post('/client/help-write/scripts/generate', helpWriteBody(body), whole),
  getHelpWriteScriptTask: async (id: string) => send.get(path`/client/help-write/scripts/tasks/${id}`, whole),
  saveHelpWriteDraft: async (body: Body) => send.post('/client/help-write/drafts', cleanBody(body, []), whole),
  listHelpWriteDrafts: () => send.get('/client/help-write/drafts', whole),
  getHelpWriteDraft: async (id: string) => send.get(path`/client/help-write/drafts/${id}`, whole),
});

/**
 * Takes the four media fields out first, so `cleanBody` handles just the remaining fields. The
 * media then reach `buildHelpWriteBody` as a separate argument, with `image_refs` passed as
 * `imageRefs` and so on.
 */
function helpWriteBody({ assets, image_refs, video_refs, audio_refs, ...body }: Fields): Fields {
  const request = cleanBody(body, ['actor_user_id', 'billing_account_id', 'charged_points']);
  return buildHelpWriteBody(request, { assets, imageRefs: image_refs, videoRefs: video_refs, audioRefs: audio_refs });
}
