/*
 * Saves the measured length of a film into its card's payload, as long as the card still shows
 * that film and isn't busy. Saves run one after another along a promise chain, and a map of
 * attempts gives a repeated call the promise of the first. Each save flushes the layout, then
 * looks at the card again before it sends anything.
 */
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { CanvasNode } from './canvas-records.ts';
import type { CanvasDocumentBase } from './document.ts';
import type { LayoutSaving } from './layout-saving.ts';
import { isFilmNode, isNodeBusy } from './node-reading.ts';

const mediaOf = ({ id, current_version, current_payload: payload }: CanvasNode) =>
  JSON.stringify([id, current_version, payload?.asset_id, payload?.preview_url, payload?.download_url, payload?.url]);

/** Writes the length that the page has measured into a video card, once for each video. */
export function createVideoMetadata(document: CanvasDocumentBase, { flushLayout }: LayoutSaving) {
  const attempts = new Map<string, Promise<boolean>>();
  let last: Promise<unknown> = Promise.resolve();

  async function save(shown: CanvasNode, seconds: number): Promise<boolean> {
    // Looks the card up anew at each call, because every wait lets it be deleted, replaced or
    // started on a run. Null means that nothing may be written.
    const writable = () => {
      const node = document.isWanted() ? document.nodeOf(shown.id) : undefined;
      const isSame = node && isFilmNode(node) && !isNodeBusy(node) && mediaOf(node) === mediaOf(shown);
      return isSame ? node.current_payload : null;
    };
    if (!writable() || !(await flushLayout())) return false;
    // The payload is read after the flush, since the patch sends it back whole and an older copy
    // would undo newer fields.
    const payload = writable();
    if (!payload) return false;
    const attributes = recordOrEmpty(payload.attributes);
    if (payload.duration_seconds === seconds && attributes.duration_seconds === seconds) return true;

    const isSaved = await document.change(
      '视频真实时长未能保存，请重新载入素材后重试',
      (mark) =>
        document.apiClient.patchCanvasNode(document.canvasId, shown.id, {
          current_payload: {
            ...payload,
            duration_seconds: seconds,
            attributes: { ...attributes, duration_seconds: seconds },
          },
          commit_reason: 'video_metadata',
          ...mark,
        }),
      (reply) => {
        if (!writable()) return false;
        document.takeNode(reply);
        return true;
      },
      // A run or an upload may have had its turn first.
      () => Boolean(writable()),
    );
    return isSaved === true;
  }

  return function persistVideoMetadata(node: CanvasNode, seconds: number): Promise<boolean> {
    if (!document.isWanted() || !Number.isFinite(seconds) || seconds <= 0) return Promise.resolve(false);
    // The length belongs to the key: 12 and 12.5 seconds for one video are two attempts.
    const key = JSON.stringify([mediaOf(node), seconds]);
    const known = attempts.get(key);
    if (known) return known;
    const attempt = last.then(() => save(node, seconds));
    last = attempt;
    attempts.set(key, attempt);
    return attempt;
  };
}
