/*
 * Maps each action on a canvas, its groups, nodes, edges and runs to one request through `send`.
 * Ids go into the path through the `path` tag, the revision of a deleted node or edge into the
 * query. Changes to the canvas take `write`, while the calls that act on runs take the time limit
 * alone. This choice decides whether a reply that says no is thrown or handed to the caller.
 */
import { path, query } from './path.ts';
import { type Body, limitedTo, refusable, type Send } from './send.ts';

type Id = string | number;

/** Changes wait for each other: one lost reply must not hold up the others for ever. */
const inTime = limitedTo(60);
/**
 * Both options of a change in one: a refusal in the reply rejects, and the wait has a limit.
 */
const write = { ...refusable, ...inTime };

export const canvasMethods = (send: Send) => ({
  listCanvases: (limit = 30) => send.get(`/client/canvas${query({ limit })}`, refusable),
  createCanvas: (body: Body = {}) => send.post('/client/canvas', body, write),
  // `async` turns an error thrown while the path is built into a rejected promise, so callers need
  // only one way to catch. The same holds for the other methods with an id.
  getCanvas: async (id: Id) => send.get(path`/client/canvas/${id}`, refusable),
  renameCanvas: async (id: Id, title: string) => send.patch(path`/client/canvas/${id}`, { title }, write),
  deleteCanvas: async (id: Id) => send.delete(path`/client/canvas/${id}`, undefined, write),
  duplicateCanvas: async (id: Id) => send.post(path`/client/canvas/${id}/duplicate`, {}, write),
  setCanvasCover: async (id: Id, nodeId: Id) => send.post(path`/client/canvas/${id}/cover`, { node_id: nodeId }, write),
  getCanvasCreditUsage: async (id: Id) => send.get(path`/client/canvas/${id}/credit-usage`),
  patchCanvasSnapshot: async (id: Id, body: Body) => send.patch(path`/client/canvas/${id}/snapshot`, body, write),

  listCanvasGroups: async (id: Id) => send.get(path`/client/canvas/${id}/groups`, refusable),
  createCanvasGroup: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/groups`, body, write),
  patchCanvasGroup: async (id: Id, groupId: Id, body: Body) =>
    send.patch(path`/client/canvas/${id}/groups/${groupId}`, body, write),
  deleteCanvasGroup: async (id: Id, groupId: Id, body: Body) =>
    send.delete(path`/client/canvas/${id}/groups/${groupId}`, body, write),

  createCanvasNode: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/nodes`, body, write),
  duplicateCanvasNode: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/nodes/duplicate`, body, write),
  getCanvasNode: async (id: Id, nodeId: Id) => send.get(path`/client/canvas/${id}/nodes/${nodeId}`),
  patchCanvasNode: async (id: Id, nodeId: Id, body: Body) =>
    send.patch(path`/client/canvas/${id}/nodes/${nodeId}`, body, write),
  // This delete sends no body, so the revision that the caller expects travels in the query.
  deleteCanvasNode: async (id: Id, nodeId: Id, revision: number) =>
    send.delete(path`/client/canvas/${id}/nodes/${nodeId}` + query({ expected_revision: revision }), undefined, write),

  createCanvasEdge: async (id: Id, body: Body) => send.post(path`/client/canvas/${id}/edges`, body, write),
  deleteCanvasEdge: async (id: Id, edgeId: Id, revision: number) =>
    send.delete(path`/client/canvas/${id}/edges/${edgeId}` + query({ expected_revision: revision }), undefined, write),

  // No `refusable` here: a reply with `success: false` may still bring a `run`, which must reach
  // the caller. Refreshing and cancelling follow the same rule.
  runCanvasNode: async (id: Id, nodeId: Id, body: Body) =>
    send.post(path`/client/canvas/${id}/nodes/${nodeId}/run`, body, inTime),
  getCanvasRun: async (id: Id, runId: Id) => send.get(path`/client/canvas/${id}/runs/${runId}`),
  refreshCanvasRun: async (id: Id, runId: Id) =>
    send.post(path`/client/canvas/${id}/runs/${runId}/refresh`, {}, inTime),
  cancelCanvasRun: async (id: Id, runId: Id) => send.post(path`/client/canvas/${id}/runs/${runId}/cancel`, {}, inTime),
  getCanvasModelRoutes: () => send.get('/client/canvas/model-routes', refusable),
});
