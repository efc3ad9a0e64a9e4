import { useState } from 'react';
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
  const canvas = useCanvas();
  const node = useSelectedNode();
  return node && canGenerate(node) && <NodeInspector key={canvas.keyOf(node.id)} node={node} />;
}

function NodeInspector({ node }: { node: CanvasNode }) {
  const canvas = useCanvas();
  const isDirect = useScreen(({ directGenerationNodeId }) => directGenerationNodeId === node.id);
  const isUploading = useStore(canvas.flights, ({ uploadingNodeId }) => uploadingNodeId === node.id);
  /** 运行 pays for these words and photos, so he has to see them. */
  const isBegun = useStore(
    canvas.drafts,
    () => canvas.nodePrompt(node.id).trim() !== '' || canvas.draftOf(node).images.length > 0,
  );
  // Their field stays while he empties it.
  const [wasBegun, setWasBegun] = useState(isBegun);
  if (isBegun && !wasBegun) setWasBegun(true);
  const isVideo = node.type === 'video';
  const needsMedia = !canvasNodeAsset(node) && !isNodeRunning(node) && !isDirect && !wasBegun;
  // They may be on their way.
  if (needsMedia) return !isUploading && <MediaSources node={node} />;
  return (
    <>
      {/* The settings of a video are those of its model. */}
      <CanvasNodeComposer node={node} hidden={isVideo} autoFocus={isDirect} />
      <InstructionBar node={node} autoFocus={isDirect && isVideo} />
    </>
  );
}

/** The service's own video actions have no settings here. */
const canGenerate = (node: CanvasNode) =>
  node.type !== 'markdown' && !isAudioNode(node) && !isDeletedNode(node) && !node.editor_state?.canvas_derivative_spec;
