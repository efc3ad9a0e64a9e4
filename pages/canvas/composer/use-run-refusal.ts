import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import type { CanvasNode } from '../document/canvas-records.ts';
import { nodeToRun } from '../video-actions/keyframe-images.ts';
import { useCanvas, useDocument } from '../workspace/open-canvas.tsx';

/** The cards that feed this one. Moving another card renders nothing. */
export function useUpstreamNodes(nodeId: string): readonly CanvasNode[] {
  const canvas = useCanvas();
  return useDocument(useShallow(() => canvas.upstreamReferenceNodes(nodeId)));
}

/** Why the card can't run now; '' when it can. */
export function useRunRefusal(node: CanvasNode): string {
  const canvas = useCanvas();
  // All that the answer depends on.
  useStore(canvas.drafts);
  useUpstreamNodes(node.id);
  useDocument(
    useShallow((state) => [
      state.models,
      state.submittingNodeIds,
      state.linkedReferenceImageIds,
      nodeToRun(node, state.nodes),
    ]),
  );
  return canvas.runRefusal(node);
}
