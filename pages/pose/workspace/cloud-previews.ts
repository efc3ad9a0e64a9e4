/*
 * Keeps previews for the seller's chosen pictures in step with the selection. A call of follow
 * compares the selection with the pictures held in a map, disposes of those no longer chosen and
 * starts the missing ones. Results arrive later through callbacks and are written to the view by
 * receipt id.
 */
import { desktopBridge } from '../../core/base/desktop.ts';
import { createCloudReferencePreview } from '../assets/cloud-preview.ts';
import type { PoseBase } from './pose-base.ts';
import type { LocalUpload, PoseView } from './pose-view.ts';

interface ShownPicture {
  assetId: string;
  preview?: ReturnType<typeof createCloudReferencePreview>;
}

/** Pictures of the chosen poses of the seller's own, which only the host can fetch. */
export function createCloudPreviews({ view, isWanted }: PoseBase) {
  /** By receipt. */
  const shown = new Map<string, ShownPicture>();

  function dropLocalUploads(isDropped: (upload: LocalUpload) => boolean): void {
    view.setState(({ localUploads }) => ({ localUploads: localUploads.filter((upload) => !isDropped(upload)) }));
  }

  // Also works for an id that isn't held, which show's caller relies on.
  function dispose(id: string): void {
    shown.get(id)?.preview?.dispose();
    shown.delete(id);
    view.setState(({ cloudPreviews: { [id]: _, ...cloudPreviews } }) => ({ cloudPreviews }));
  }

  function show(id: string, assetId: string): void {
    const set = (preview: PoseView['cloudPreviews'][string]) => {
      // A picture may arrive after the page is gone; it is then dropped.
      if (isWanted()) view.setState(({ cloudPreviews }) => ({ cloudPreviews: { ...cloudPreviews, [id]: preview } }));
    };
    const downloadAsset = desktopBridge()?.poseDownloadAsset;
    if (!downloadAsset) {
      // Remembered even without a download, so that follow doesn't report the same error on each
      // call.
      shown.set(id, { assetId });
      set({ error: '私有云参考图预览尚未就绪' });
      return;
    }
    const preview = createCloudReferencePreview({
      downloadAsset,
      onPreview(picture) {
        set(picture ? { picture } : {});
        // The local copy stays until the cloud picture is there, so the card isn't empty in
        // between.
        if (picture) dropLocalUploads(({ receiptId }) => receiptId === id);
      },
      onError: (error) => set({ error }),
    });
    shown.set(id, { assetId, preview });
    void preview.show(assetId);
  }

  return {
    dropLocalUploads,
    dispose,

    /** Shows the chosen ones, and no others. */
    follow(): void {
      const { mode, confirmedSelection, readyPoses } = view.getState();
      // Outside image mode nothing counts as chosen, which disposes of all previews.
      const chosen = mode === 'image' ? confirmedSelection.filter((key) => key.startsWith('receipt:')) : [];
      const ids = chosen.map((key) => key.slice('receipt:'.length));
      for (const id of shown.keys()) if (!ids.includes(id)) dispose(id);
      for (const id of ids) {
        const assetId = readyPoses.find(({ receiptId }) => receiptId === id)?.referenceAssetId;
        // The same asset under the same receipt is left alone; a changed one is fetched anew.
        if (!assetId || shown.get(id)?.assetId === assetId) continue;
        dispose(id);
        show(id, assetId);
      }
    },
  };
}

export type CloudPreviews = ReturnType<typeof createCloudPreviews>;
