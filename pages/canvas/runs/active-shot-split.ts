import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeBusy, mediaKeyOf } from '../document/node-reading.ts';
import { derivativeSpecOf, type VideoAction } from '../video-actions/derivative-spec.ts';

/** The card that is still being filled with the shots of this video, or by another action, as the video is now. */
export const findActiveShotSplit = (
  nodes: readonly CanvasNode[],
  source: CanvasNode,
  awaitsRecovery: (nodeId: string) => boolean,
  action: VideoAction = 'video_shot_clips',
): CanvasNode | undefined =>
  nodes.find((node) => {
    const spec = derivativeSpecOf(node);
    return (
      spec?.action === action &&
      spec.source_node_id === source.id &&
      !isOfOlderVideo(node, source) &&
      (isNodeBusy(node) || awaitsRecovery(node.id))
    );
  });

/** Older cards hold only the version of the source, which also rises when nothing but the length of the video was saved. */
function isOfOlderVideo({ editor_state }: CanvasNode, source: CanvasNode): boolean {
  const media = editor_state?.source_media;
  if (typeof media === 'string') return media !== mediaKeyOf(source);
  const version = editor_state?.shot_split_source_version;
  return typeof version === 'number' && version !== source.current_version;
}
