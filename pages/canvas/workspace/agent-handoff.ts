import { type CanvasAgentHandoff, canvasPicture } from '../../forms/workspace-page.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';

/** The pictures among the cards that the agent can read. There may be none. */
export const agentHandoff = (canvasId: string, nodes: readonly CanvasNode[]): CanvasAgentHandoff => ({
  canvasId,
  assets: nodes
    .filter(({ type }) => type === 'image')
    .flatMap((node) => canvasNodeAsset(node) ?? [])
    .filter(({ url }) => /^https:/i.test(url))
    .map(({ id, name, url }) => ({ id: canvasPicture + id, name, url, kind: 'image', role: 'reference' })),
});
