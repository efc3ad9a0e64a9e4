/*
 * Deletes an uploaded pose picture at the service and then removes its traces from the page. The
 * request comes first: if it fails, the library and selections stay as they were. The asset id
 * names the picture, while receipts connect it to selections, tasks and previews, so both are
 * carried through the steps.
 */
import { receiptKey } from '../requests/pose-sources.ts';
import { isTerminal } from '../results/task-view.ts';
import type { CloudPreviews } from './cloud-previews.ts';
import type { LibrarySelection } from './library-selection.ts';
import type { OwnPoseBase } from './own-pose-base.ts';
import type { PoseBase } from './pose-base.ts';

/** Takes pictures of the seller's own out of the library, unless a task may still need them. */
export function createPoseDeletion(
  base: PoseBase,
  { readPreparations }: OwnPoseBase,
  library: LibrarySelection,
  previews: CloudPreviews,
) {
  const { apiClient, view, references, mannequins, isWanted, page } = base;

  function isInUse(assetId: string, receipts: readonly string[]): boolean {
    const { currentTask, taskItems } = view.getState();
    // A picture that the stored reference points to counts as used, whatever the tasks say.
    if (references.read()?.referenceAssetId === assetId) return true;
    // An unfinished opened task blocks every deletion, since nothing here tells which pictures it
    // uses.
    if (currentTask && !isTerminal(currentTask.status)) return true;
    return taskItems.some(({ receiptId, status, task }) => {
      if (!receipts.includes(receiptId)) return false;
      // A known task decides by its own status. The request's status below counts only as long as
      // there is no task.
      if (task) return !isTerminal(task.status);
      return ['quoting', 'submitting', 'submit_unknown', 'accepted'].includes(status);
    });
  }

  return {
    async deleteUploadedPose(assetId: string): Promise<void> {
      const { busy, deletingAssetId, readyPoses, uploadedReferences } = view.getState();
      const isIt = ({ referenceAssetId }: { referenceAssetId: string }) => referenceAssetId === assetId;
      // One deletion at a time, and only for a picture that the library still lists.
      if (busy || deletingAssetId || !isWanted() || ![...readyPoses, ...uploadedReferences].some(isIt)) return;
      // Collected now, because forget takes the ready poses out and their receipts couldn't be
      // found afterwards. An upload that isn't a pose yet gives an empty list.
      const receipts = readyPoses.filter(isIt).map(({ receiptId }) => receiptId);
      if (isInUse(assetId, receipts)) {
        base.show('这张姿势图仍被处理中任务使用，请等任务结束后再删除。');
        return;
      }
      const title = '确定从“我的上传”删除这张姿势图？';
      const agreed = await page().confirm({ title, body: '已生成的历史任务不受影响。', action: '删除', danger: true });
      // The page may have been left while the question stood open.
      if (!agreed || !isWanted()) return;
      view.setState({ deletingAssetId: assetId, notice: undefined });
      try {
        await apiClient.deletePoseAsset(assetId);
        if (isWanted()) forget(assetId, receipts);
      } catch (error) {
        if (isWanted()) base.showFailure(error, '删除失败：');
      } finally {
        // Cleared after success and failure alike; left set, it would block each further deletion.
        view.setState({ deletingAssetId: '' });
      }
    },

    removeLocalUpload(id: string): void {
      if (view.getState().busy) return;
      // An upload that already has a receipt belongs to a pose and isn't removed this way.
      previews.dropLocalUploads((upload) => upload.id === id && !upload.receiptId);
      base.show('');
    },
  };

  function forget(assetId: string, receipts: readonly string[]): void {
    // Selections hold keys while tasks and names hold bare receipts, so both forms are needed.
    const keys = receipts.map(receiptKey);
    const isKept = (picture: { referenceAssetId?: string }) => picture.referenceAssetId !== assetId;
    const remaining = (selection: readonly string[]) => selection.filter((key) => !keys.includes(key));
    view.setState((state) => ({
      deletedAssetIds: [...state.deletedAssetIds, assetId],
      uploadedReferences: state.uploadedReferences.filter(isKept),
      readyPoses: state.readyPoses.filter(isKept),
      receiptNames: Object.fromEntries(Object.entries(state.receiptNames).filter(([id]) => !receipts.includes(id))),
    }));
    base.change(({ draftSelection }) => ({ draftSelection: remaining(draftSelection) }));
    // The draft and the confirmed selection are separate lists; leaving the key in either would
    // keep a deleted pose chosen.
    library.applyPoseSelection(remaining(view.getState().confirmedSelection));
    receipts.forEach(previews.dispose);
    previews.dropLocalUploads((upload) => !isKept(upload) || receipts.includes(upload.receiptId ?? ''));
    // Else it would wait for its confirmation for ever.
    const [preparation] = mannequins.readAll().filter((record) => !isKept(record));
    if (preparation) mannequins.discardFailed(preparation.clientRequestId);
    // Read again last, so that the view shows the preparations without the discarded one.
    readPreparations();
  }
}
