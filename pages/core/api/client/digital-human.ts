/*
 * Maps scripts, avatar checks, speech and presenter videos to their service routes. Speech and
 * video work run as tasks: a submit is followed by questions about the task's id, and a list call
 * pages through earlier ones. Bodies pass through `cleanBody` on the way out, with the account and
 * routing fields named for tasks and the estimate.
 */
import { path, query } from './path.ts';
import { accountFields, cleanBody, routingFields } from './request-body.ts';
import { type Body, refusable, type Send, uncached, whole } from './send.ts';

/**
 * Shared by the estimate and both task submits, so the price is asked for a body cleaned in the
 * same way as the one submitted.
 */
const taskBody = (body: Body) => cleanBody(body, [...accountFields, ...routingFields]);

/** Videos with a presenter: scripts, speech and the video itself. */
export const digitalHumanMethods = (send: Send) => ({
  getDigitalHumanOptions: () => send.get('/client/digital-human/options', { ...whole, ...uncached }),
  // Being `async`, this turns an exception from `cleanBody` into a rejected promise, so callers
  // need one way of handling failure.
  generateDigitalHumanScript: async (body: Body) =>
    send.post('/client/digital-human/scripts/generate', cleanBody(body), whole),
  rewriteDigitalHumanScript: async (body: Body) =>
    send.post('/client/digital-human/scripts/rewrite', cleanBody(body), whole),
  checkDigitalHumanAvatar: async (body: Body) =>
    send.post('/client/digital-human/avatar/check', cleanBody(body), whole),
  previewDigitalHumanTts: async (body: Body) => send.post('/client/digital-human/tts/preview', cleanBody(body), whole),

  submitDigitalHumanTtsTask: async (body: Body) => send.post('/client/digital-human/tts/tasks', taskBody(body), whole),
  getDigitalHumanTtsTask: async (id: string) => send.get(path`/client/digital-human/tts/tasks/${id}`, whole),
  // Without arguments this asks for limit 20 at offset 0; the third page of that size is offset
  // 40.
  listDigitalHumanTtsTasks: (limit = 20, offset = 0) =>
    send.get(`/client/digital-human/tts/tasks${query({ limit, offset })}`, { ...whole, ...refusable }),

  estimateDigitalHumanTask: async (body: Body) => send.post('/client/digital-human/estimate', taskBody(body), whole),
  submitDigitalHumanTask: async (body: Body) => send.post('/client/digital-human/tasks', taskBody(body), whole),
  getDigitalHumanTask: async (id: string) => send.get(path`/client/digital-human/tasks/${id}`, whole),
  listDigitalHumanHistory: (limit = 20, offset = 0) =>
    send.get(`/client/digital-human/tasks${query({ limit, offset })}`, { ...whole, ...refusable }),
});
