import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy } from '../document/node-reading.ts';

/** The card that is still being filled with the shots of this video, as the video is now. */
export const findActiveShotSplit = (
  nodes: readonly CanvasNode[],
  source: Pick<CanvasNode, 'id' | 'current_version'>,
  awaitsRecovery: (nodeId: string) => boolean,
): CanvasNode | undefined =>
  nodes.find((node) => {
    const { canvas_derivative_spec: spec, shot_split_source_version: version } = node.editor_state ?? {};
    const { action, source_node_id } = (spec ?? {}) as { action?: string; source_node_id?: string };
    const isOfOlderVideo = typeof version === 'number' && version !== source.current_version;
    return (
      action === 'video_shot_clips' &&
      source_node_id === source.id &&
      !isOfOlderVideo &&
      (isNodeBusy(node) || awaitsRecovery(node.id))
    );
  });
