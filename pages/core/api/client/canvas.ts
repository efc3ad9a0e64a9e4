import { path, query } from './path.ts';
import type { Body, Send } from './send.ts';

type Id = string | number;

export const canvasMethods = (send: Send) => ({
  listCanvases: (limit = 30) => send.get(`/client/canvas${query({ limit })}`),
  createCanvas: (body: Body = {}) => send.post('/client/canvas', body),
  getCanvas: async (id: Id) => send.get(path`/client/canvas/${id}`),
  renameCanvas: async (id: Id, title: string) => send.patch(path`/client/canvas/${id}`, { title }),
  deleteCanvas: async (id: Id) => send.delete(path`/client/canvas/${id}`),
  duplicateCanvas: async (id: Id) => send.post(path`/client/canvas/${id}/duplicate`, {}),
  setCanvasCover: async (id: Id, nodeId: Id) => send.post(path`/client/canvas/${id}/cover`, { node_id: nodeId }),
  getCanvasCreditUsage: async (id: Id) => send.get(path`/client/canvas/${id}/credit-usage`),
  patchCanvasSnapshot: async (id: Id, body: Body) => send.patch(path`/client/canvas/${id}/snapshot`, body),

  listCanvasGroups: async (id: Id) => send.get(path`/client/canvas/${id}/groups`),
  createCanvasGroup: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/groups`, body),
  patchCanvasGroup: async (id: Id, groupId: Id, body: Body) =>
    send.patch(path`/client/canvas/${id}/groups/${groupId}`, body),
  deleteCanvasGroup: async (id: Id, groupId: Id, body: Body) =>
    send.delete(path`/client/canvas/${id}/groups/${groupId}`, body),

  createCanvasNode: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/nodes`, body),
  duplicateCanvasNode: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/nodes/duplicate`, body),
  getCanvasNode: async (id: Id, nodeId: Id) => send.get(path`/client/canvas/${id}/nodes/${nodeId}`),
  patchCanvasNode: async (id: Id, nodeId: Id, body: Body) =>
    send.patch(path`/client/canvas/${id}/nodes/${nodeId}`, body),
  deleteCanvasNode: async (id: Id, nodeId: Id, revision: number) =>
    send.delete(path`/client/canvas/${id}/nodes/${nodeId}` + query({ expected_revision: revision })),

  createCanvasEdge: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/edges`, body),
  deleteCanvasEdge: async (id: Id, edgeId: Id, revision: number) =>
    send.delete(path`/client/canvas/${id}/edges/${edgeId}` + query({ expected_revision: revision })),

  runCanvasNode: async (id: Id, nodeId: Id, body: Body) =>
    send.post(path`/client/canvas/${id}/nodes/${nodeId}/run`, body),
  getCanvasRun: async (id: Id, runId: Id) => send.get(path`/client/canvas/${id}/runs/${runId}`),
  refreshCanvasRun: async (id: Id, runId: Id) => send.post(path`/client/canvas/${id}/runs/${runId}/refresh`, {}),
  cancelCanvasRun: async (id: Id, runId: Id) => send.post(path`/client/canvas/${id}/runs/${runId}/cancel`, {}),
  getCanvasModelRoutes: () => send.get('/client/canvas/model-routes'),
});
