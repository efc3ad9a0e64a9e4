import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useCanvas, useDocument, useScreen } from '../workspace/open-canvas.tsx';
import { BoardNode } from './board-node.tsx';
import type { MediaFitRecord } from './media-fit-record.ts';

/** All cards, the last on top. What is true of one or two cards is read here once, not by each of them. */
export function BoardNodes({ mediaFit }: { mediaFit: MediaFitRecord }) {
  const canvas = useCanvas();
  const ids = useDocument(useShallow(({ nodes }) => nodes.map(({ id }) => id)));
  const selectedId = useDocument((state) => state.selectedId);
  const caughtIds = useScreen(({ selectedNodeIds }) => selectedNodeIds);
  const linkTargetId = useStore(canvas.link, ({ candidateId }) => candidateId);
  const uploadingNodeId = useStore(canvas.flights, (state) => state.uploadingNodeId);
  return ids.map((id) => (
    <BoardNode
      key={canvas.keyOf(id)}
      id={id}
      isSelected={id === selectedId}
      isCaught={caughtIds.length > 1 && caughtIds.includes(id)}
      isLinkTarget={id === linkTargetId}
      uploadingNodeId={uploadingNodeId}
      onMediaSize={mediaFit.reportMediaSize}
    />
  ));
}
