import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { isSame } from '../document/document-state.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import type { RunEntry } from '../runs/run-journal.ts';
import { derivativeSpecOf } from './derivative-spec.ts';

/** The run of a grid fills its own card only. These get the other pictures: made next, for the same order. */
export function otherGridNodeIds(node: CanvasNode, nodes: readonly CanvasNode[]): string[] {
  const spec = derivativeSpecOf(node);
  if (spec?.action !== 'video_keyframe_grid') return [];
  const sameOrder = nodes
    .filter((other) => isSame(derivativeSpecOf(other), spec))
    .toSorted((one, other) => one.created_at.localeCompare(other.created_at));
  const next = sameOrder.findIndex(({ id }) => id === node.id) + 1;
  const others = sameOrder.slice(next, next + Number(spec.params.max_grid_images) - 1);
  // Where another run is under way, the cards of its own grid begin.
  const end = others.findIndex(({ active_run }) => active_run);
  return (end < 0 ? others : others.slice(0, end)).map(({ id }) => id);
}

const imagesOf = (result: Fields | null | undefined) => recordOrEmpty(result?.derivative).images;

/**
 * Puts the pictures of a finished grid onto its other cards. A card that holds something else by now keeps it. False: there
 * was nothing new for any of them. Fails while the service can't be reached.
 */
export function createKeyframeImages(document: CanvasDocumentBase, changes: DocumentChanges) {
  const { state } = document;

  async function readResult({ nodeId, runId }: RunEntry): Promise<Fields | undefined> {
    const last = state.getState().runs[nodeId];
    const run = last?.run_id === runId ? last : undefined;
    if (run?.status === 'failed' || run?.status === 'cancelled') return undefined;
    if (imagesOf(run?.result)) return run?.result ?? undefined;
    if (!(await document.reload())) throw new Error('画布加载失败');
    const node = document.nodeOf(nodeId);
    const output = node?.status === 'failed' ? undefined : node?.last_output_payload;
    return imagesOf(output) ? (output ?? undefined) : undefined;
  }

  /** The canvas may have changed elsewhere, so a refused picture gets a second try. */
  async function write(nodeId: string, payload: Fields): Promise<boolean> {
    const attempt = () => changes.writeNodePayload(nodeId, payload, 'derivative_result');
    if (await attempt()) return true;
    if (!(await document.reload())) throw new Error('分镜图写回失败');
    return attempt();
  }

  return async function deliverKeyframes(entry: RunEntry): Promise<boolean> {
    const { otherNodeIds = [] } = entry.snapshot;
    const result = otherNodeIds.length > 0 && (await readResult(entry));
    if (!result) return false;
    let isNew = false;
    const images = imagesOf(result);
    for (const [position, id] of otherNodeIds.entries()) {
      const index = position + 1;
      const card = document.nodeOf(id);
      const held = card && canvasNodeAsset(card);
      const isItsOwn = recordOrEmpty(card?.current_payload?.derivative).image_index === index;
      if (!card || (held && !isItsOwn)) continue;
      const image = Array.isArray(images) ? images[index] : undefined;
      const url = isRecord(image) && typeof image.url === 'string' ? image.url : '';
      if (held?.url === url) continue;
      isNew = true;
      const payload = {
        ...result,
        preview_url: url,
        download_url: url,
        file_name: `video-keyframes-${index + 1}.png`,
        derivative: { ...recordOrEmpty(result.derivative), image_index: index },
      };
      if (!url) document.show({ notice: `第 ${index + 1} 张分镜图未返回` });
      else if (!(await write(id, payload))) document.show({ notice: '分镜图写回失败' });
    }
    return isNew;
  };
}

export type DeliverKeyframes = ReturnType<typeof createKeyframeImages>;
