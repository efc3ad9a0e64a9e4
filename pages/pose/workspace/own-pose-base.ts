import { refuseFullDisk } from '../../core/base/full-disk.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { mannequinCondition } from '../assets/pose-condition.ts';
import { mostPoses } from '../folder/folder-batch.ts';
import type { ConfirmationReceipt } from '../own-poses/mannequin-receipts.ts';
import type { ConfirmationRequest } from '../own-poses/mannequin-records.ts';
import { receiptKey } from '../requests/pose-sources.ts';
import type { PoseBase } from './pose-base.ts';
import type { LocalUpload } from './pose-view.ts';

/** What uploads, recovery and the seller's own confirmation share. */
export function createOwnPoseBase({ apiClient, view, change, mannequins, isWanted, isShown }: PoseBase) {
  /** Shows what the records say of pictures that aren't poses yet. */
  const readPreparations = () => view.setState({ preparations: mannequins.readAll() });

  function changeUpload(isMeant: (upload: LocalUpload) => boolean, changes: Partial<LocalUpload>): void {
    view.setState(({ localUploads }) => ({
      localUploads: localUploads.map((upload) => (isMeant(upload) ? { ...upload, ...changes } : upload)),
    }));
  }

  return {
    readPreparations,
    changeUpload,

    /** A picture has become a pose: it can be chosen, and is while the library is open. */
    markPoseReady({ conditionReceiptId: receiptId, referenceAssetId }: ConfirmationReceipt, requestId?: string): void {
      if (!isWanted()) return;
      const isMeant = (upload: LocalUpload) =>
        requestId ? upload.clientRequestId === requestId : upload.receiptId === receiptId;
      const upload = view.getState().localUploads.find(isMeant);
      if (upload && upload.receiptId !== receiptId) changeUpload(isMeant, { receiptId, status: '姿势已经就绪' });
      view.setState(({ readyPoses, uploadedReferences, receiptNames }) => {
        const pose = {
          receiptId,
          referenceAssetId,
          referencePreviewUrl: '',
          status: 'ready',
          ...mannequinCondition,
        } as const;
        const isListed = readyPoses.some((known) => known.receiptId === receiptId);
        const isUploaded = uploadedReferences.some((known) => known.referenceAssetId === referenceAssetId);
        return {
          readyPoses: isListed ? readyPoses : [pose, ...readyPoses],
          // Pictures come before poses in the library, and this one is to stand first.
          uploadedReferences: isUploaded
            ? uploadedReferences
            : [{ referenceAssetId, status: 'uploaded' }, ...uploadedReferences],
          receiptNames: upload ? { ...receiptNames, [receiptId]: upload.picture.name } : receiptNames,
        };
      });
      const key = receiptKey(receiptId);
      const { draftSelection, mode, libraryOpen } = view.getState();
      const isChosen = mode === 'image' && libraryOpen && draftSelection.length < mostPoses;
      if (isChosen && !draftSelection.includes(key)) change({ draftSelection: [...draftSelection, key] });
    },

    /**
     * Sends the confirmation that `begin` writes down; it may cost points and leaves once. Null: there is none to send, or
     * the page is hidden, and goes on with it when it shows.
     */
    async confirmOnce(begin: () => ConfirmationRequest | null): Promise<ConfirmationReceipt | null> {
      await refuseFullDisk();
      refuseUnless(isWanted(), '账号已切换');
      const request = isShown() ? begin() : null;
      readPreparations();
      if (!request) return null;
      const { clientRequestId } = request;
      const receipt = await apiClient.confirmPoseMannequin({ ...request });
      // The recovery may have found the receipt first.
      const isOpen = mannequins.readAll().some((record) => record.confirmationRequestId === clientRequestId);
      if (isOpen) mannequins.complete(receipt);
      readPreparations();
      return receipt as ConfirmationReceipt;
    },
  };
}

export type OwnPoseBase = ReturnType<typeof createOwnPoseBase>;
