import { path } from './path.ts';
import { type Body, refusable, type Send } from './send.ts';

export const templateMethods = (send: Send) => ({
  listTemplates: () => send.get('/client/templates', refusable),
  createTemplate: (body: Body) => send.post('/client/templates', body, refusable),
  updateTemplate: async (id: string | number, body: Body) => send.patch(path`/client/templates/${id}`, body, refusable),
  deleteTemplate: async (id: string | number) => send.delete(path`/client/templates/${id}`, undefined, refusable),
  syncTemplates: (body: Body) => send.post('/client/templates/sync', body),
});
