import { path } from './path.ts';
import type { Body, Send } from './send.ts';

export const templateMethods = (send: Send) => ({
  listTemplates: () => send.get('/client/templates'),
  createTemplate: (body: Body) => send.post('/client/templates', body),
  updateTemplate: async (id: string | number, body: Body) => send.patch(path`/client/templates/${id}`, body),
  deleteTemplate: async (id: string | number) => send.delete(path`/client/templates/${id}`),
  syncTemplates: (body: Body) => send.post('/client/templates/sync', body),
});
