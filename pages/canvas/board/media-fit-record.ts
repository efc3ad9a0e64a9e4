import type { CanvasNode } from '../document/canvas-records.ts';
import { isNodeRunning, mediaKeyOf } from '../document/node-reading.ts';
import type { CanvasWorkspace } from '../workspace/workspace.ts';
import { fitSizeToMedia } from './media-fit.ts';

/** Gives each card the shape of its picture or video once. Later sizes are the seller's. */
export function createMediaFitRecord({
  nodeOf,
  keyOf,
  moveNodes,
}: Pick<CanvasWorkspace, 'nodeOf' | 'keyOf' | 'moveNodes'>) {
  const fitted = new Map<string, string>();
  let resizedId: string | undefined;
  let held: (() => void) | undefined;

  const isFitted = (node: CanvasNode) => {
    const key = mediaKeyOf(node);
    return key !== '' && fitted.get(keyOf(node.id)) === key;
  };

  /** `shown` is the card as it was when its media began to load. */
  function reportMediaSize(shown: CanvasNode, width: number, height: number): void {
    const node = nodeOf(shown.id);
    if (!node || isNodeRunning(node) || isFitted(node)) return;
    const key = mediaKeyOf(node);
    if (!key || key !== mediaKeyOf(shown)) return;
    const size = fitSizeToMedia(node.size, width, height);
    if (!size) return;
    if (resizedId === keyOf(node.id)) {
      held = () => reportMediaSize(shown, width, height);
      return;
    }
    fitted.set(keyOf(node.id), key);
    if (node.isPlaceUnknown) return;
    if (size.width !== node.size.width || size.height !== node.size.height) moveNodes(new Map([[node.id, { size }]]));
  }

  return {
    isFitted,
    reportMediaSize,

    /** Until the returned function is called, the seller gives this card its size. */
    holdDuringResize(nodeId: string): () => void {
      resizedId = keyOf(nodeId);
      return () => {
        resizedId = undefined;
        const report = held;
        held = undefined;
        report?.();
      };
    },
  };
}

export type MediaFitRecord = ReturnType<typeof createMediaFitRecord>;
