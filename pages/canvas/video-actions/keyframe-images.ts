import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { errorStatusOf } from '../../core/tasks/image-requests/request-messages.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { canvasNodeAsset } from '../media/node-asset.ts';
import type { RunEntry } from '../runs/run-journal.ts';
import { derivativeSpecOf, type GridPlace } from './derivative-spec.ts';

const gridPlaceOf = ({ editor_state }: Pick<CanvasNode, 'editor_state'>) =>
  (editor_state?.keyframe_grid ?? undefined) as GridPlace | undefined;

/** The cards of a grid by their number in it. A copy of one only takes its place when it is gone. */
function gridNodes({ id }: GridPlace, nodes: readonly CanvasNode[]): (CanvasNode | undefined)[] {
  const cards: (CanvasNode | undefined)[] = [];
  for (const node of nodes) {
    const place = gridPlaceOf(node);
    if (place?.id === id) cards[place.index] ??= node;
  }
  return cards;
}

/** The card that is run for this one: of a grid the first. None when that is gone, and for a copy out of a grid. */
export function nodeToRun(node: CanvasNode, nodes: readonly CanvasNode[]): CanvasNode | undefined {
  const place = gridPlaceOf(node);
  const isOfGrid = Number(derivativeSpecOf(node)?.params.max_grid_images) > 1;
  if (!place) return isOfGrid ? undefined : node;
  const cards = gridNodes(place, nodes);
  return cards[place.index]?.id === node.id ? cards[0] : undefined;
}

export const notOnItsOwn = '这张分镜不能单独重新生成，请从原视频重新抽帧';

/** The run of a grid fills its own card only. These get the other pictures. */
export function otherGridNodeIds(node: CanvasNode, nodes: readonly CanvasNode[]): string[] {
  const place = gridPlaceOf(node);
  const others = place ? gridNodes(place, nodes).slice(1) : [];
  return others.flatMap((other) => other?.id ?? []);
}

/** Whether a run for this card also replaces pictures of others. */
export function replacesOthers(node: CanvasNode, nodes: readonly CanvasNode[]): boolean {
  const place = gridPlaceOf(node);
  const cards = place ? gridNodes(place, nodes) : [];
  return cards.some((other) => other && other.id !== node.id && canvasNodeAsset(other));
}

const imagesOf = (result: Fields | null | undefined) => recordOrEmpty(result?.derivative).images;

/** With these answers the service takes the picture never. */
const refusals: readonly unknown[] = [400, 403, 404, 413, 422];

/** Puts the pictures of a finished grid onto its other cards. */
export function createKeyframeImages(document: CanvasDocumentBase) {
  const { apiClient, canvasId, state, awaitingIds } = document;

  function resultOf({ nodeId, runId }: RunEntry): Fields | undefined {
    const last = state.getState().runs[nodeId];
    const run = last?.run_id === runId ? last : undefined;
    if (run?.status === 'failed' || run?.status === 'cancelled') return undefined;
    if (imagesOf(run?.result)) return run?.result ?? undefined;
    const node = document.heldNode(nodeId);
    const output = node?.status === 'failed' ? undefined : node?.last_output_payload;
    return imagesOf(output) ? (output ?? undefined) : undefined;
  }

  /** For use inside a turn. */
  async function put(id: string, result: Fields): Promise<void> {
    const mark = await document.nextChange();
    const card = document.heldNode(id);
    const index = card && gridPlaceOf(card)?.index;
    if (!index) return;
    const images = imagesOf(result);
    const image = Array.isArray(images) ? images[index] : undefined;
    const url = isRecord(image) && typeof image.url === 'string' ? image.url : '';
    if (canvasNodeAsset(card)?.url === url) return;
    if (!url) {
      document.show({ notice: `第 ${index + 1} 张分镜图未返回` });
      return;
    }
    const payload = {
      ...result,
      preview_url: url,
      download_url: url,
      file_name: `video-keyframes-${index + 1}.png`,
      derivative: { ...recordOrEmpty(result.derivative), image_index: index },
    };
    const content = { current_payload: payload, commit_reason: 'derivative_result' };
    const reply = await apiClient.patchCanvasNode(canvasId, id, { ...content, ...mark });
    document.raiseRevision();
    document.takeNode(reply);
  }

  /** True: nothing is left to be done for this card. */
  async function deliver(id: string, result: Fields): Promise<boolean> {
    // The canvas may have changed elsewhere, so a refused picture gets a second try.
    for (let tries = 0; tries < 2 && document.isWanted(); tries += 1) {
      try {
        await document.turn(() => put(id, result));
        return true;
      } catch (error) {
        document.forgetRevision();
        if (!refusals.includes(errorStatusOf(error))) continue;
        document.show({ notice: '分镜图写回失败' });
        return true;
      }
    }
    return false;
  }

  /** False: a card still waits for its picture. Fails while the service can't be reached. */
  return async function deliverKeyframes(entry: RunEntry): Promise<boolean> {
    const ids = (entry.snapshot.otherNodeIds ?? []).filter((id) => awaitingIds.has(id));
    if (ids.length === 0) return true;
    // Shows the first picture, and cards that undo has hidden.
    if (!(await document.reload())) throw new Error('画布加载失败');
    const result = resultOf(entry);
    for (const id of ids) if (!result || (await deliver(id, result))) awaitingIds.delete(id);
    return !ids.some((id) => awaitingIds.has(id));
  };
}

export type DeliverKeyframes = ReturnType<typeof createKeyframeImages>;
