import type { Fields } from '../../base/read-first.ts';
import { scriptImageRefs, scriptVideoRefs } from '../../contracts/request-rules/script-references.ts';
import { path } from './path.ts';
import { accountFields, cleanBody } from './request-body.ts';
import { type Body, type Send, whole } from './send.ts';

export const videoScriptMethods = (send: Send) => ({
  analyzeVideoScriptImages: async (body: Fields) =>
    send.post('/client/video-script/analyze-images', imageBody(body), whole),
  analyzeVideoScriptAssets: async (body: Fields) =>
    send.post('/client/video-script/analyze-assets', assetBody(body), whole),
  generateVideoScript: async (body: Fields) => send.post('/client/video-script/generate', assetBody(body), whole),

  breakdownReferenceVideo: (body: Body) => send.post('/client/video-script/breakdown-video', body, whole),
  getReferenceVideoBreakdown: async (assetId: string) =>
    send.get(path`/client/video-script/breakdown-video/${assetId}`, whole),
  updateReferenceVideoBreakdown: async (assetId: string, breakdown: unknown) =>
    send.patch(path`/client/video-script/breakdown-video/${assetId}`, { breakdown }, whole),
  getVideoCreatorSkills: () => send.get('/client/video-creator/skills', whole),
});

function imageBody(body: Fields): Fields {
  return { ...cleanBody(body, [...accountFields, 'image_refs']), image_refs: scriptImageRefs(body.image_refs) };
}

function assetBody({ video_refs, ...body }: Fields): Fields {
  return { ...imageBody(body), video_refs: scriptVideoRefs(video_refs) };
}
