import { useStore } from 'zustand';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isAudioNode, isDeletedNode, isNodeRunning } from '../document/node-reading.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import { useCanvas, useScreen, useSelectedNode } from '../workspace/open-canvas.tsx';
import { CanvasNodeComposer } from './canvas-node-composer.tsx';
import { InstructionBar } from './instruction-bar.tsx';
import { MediaSources } from './media-sources.tsx';

/** What the selected card can be given or asked for. */
export function Inspector() {
  const node = useSelectedNode();
  const directId = useScreen(({ directGenerationNodeId }) => directGenerationNodeId);
  const canvas = useCanvas();
  const uploadingId = useStore(canvas.flights, ({ uploadingNodeId }) => uploadingNodeId);
  if (!node || !canGenerate(node)) return null;
  const isVideo = node.type === 'video';
  const isDirect = node.id === directId;
  const needsMedia = !canvasNodeAsset(node) && !isNodeRunning(node) && !isDirect;
  // They may be on their way.
  if (needsMedia) return uploadingId === node.id ? null : <MediaSources key={canvas.keyOf(node.id)} node={node} />;
  return (
    <>
      {/* The settings of a video are those of its model. */}
      <CanvasNodeComposer key={canvas.keyOf(node.id)} node={node} hidden={isVideo} autoFocus={isDirect} />
      <InstructionBar node={node} autoFocus={isDirect && isVideo} />
    </>
  );
}

/** The service's own video actions have no settings here. */
const canGenerate = (node: CanvasNode) =>
  node.type !== 'markdown' && !isAudioNode(node) && !isDeletedNode(node) && !node.editor_state?.canvas_derivative_spec;
