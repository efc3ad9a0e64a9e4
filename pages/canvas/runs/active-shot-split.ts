import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy } from '../document/node-reading.ts';
import { derivativeSpecOf } from '../video-actions/derivative-spec.ts';

/** The card that is still being filled with the shots of this video, as the video is now. */
export const findActiveShotSplit = (
  nodes: readonly CanvasNode[],
  source: Pick<CanvasNode, 'id' | 'current_version'>,
  awaitsRecovery: (nodeId: string) => boolean,
): CanvasNode | undefined =>
  nodes.find((node) => {
    const spec = derivativeSpecOf(node);
    const version = node.editor_state?.shot_split_source_version;
    const isOfOlderVideo = typeof version === 'number' && version !== source.current_version;
    return (
      spec?.action === 'video_shot_clips' &&
      spec.source_node_id === source.id &&
      !isOfOlderVideo &&
      (isNodeBusy(node) || awaitsRecovery(node.id))
    );
  });
