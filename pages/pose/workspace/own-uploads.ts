/*
 * Takes the files that a seller picks through upload, preparation and confirmation until they are
 * poses he can choose. The first two steps run for several files at once; the confirmations then
 * follow in the order of the files, so that each knows the receipts of those before it. Cards in
 * localUploads show how each file stands, while the messages of the whole run gather in one
 * notice. The work asks isCurrent again after its waits, because a stop or a change of mode can
 * end the run meanwhile.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { withPictureType } from '../../forms/images/picked-pictures.ts';
import { mostPoseBytes, poseImageTypes, uploadPoseReference } from '../assets/own-picture.ts';
import type { ConfirmationReceipt } from '../own-poses/mannequin-receipts.ts';
import { isTakingLonger, takesLonger } from '../own-poses/prepare-mannequin.ts';
import type { LibraryLists } from './library-lists.ts';
import type { OwnPoseBase } from './own-pose-base.ts';
import type { OwnPoseWork } from './own-pose-work.ts';
import type { PoseBase } from './pose-base.ts';
import type { LocalUpload } from './pose-view.ts';

const mostFiles = 10;
const filesAtOnce = 5;
const recovering = '正在恢复连接';

/** Makes poses of the seller's own pictures: upload, free preparation, and a confirmation that may cost points. */
export function createOwnUploads(
  base: PoseBase,
  own: OwnPoseBase,
  { mayBegin, during, prepare }: OwnPoseWork,
  library: LibraryLists,
) {
  const { apiClient, view, mannequins, newId, isWanted, isShown } = base;
  const { changeUpload, confirmOnce, markPoseReady, readPreparations } = own;
  // Throws on the error that it has put on the card, so that the caller finds this file rejected
  // and skips its confirmation.
  async function uploadAndPrepare(
    file: File,
    { id, clientRequestId }: LocalUpload,
    signal: AbortSignal,
    isCurrent: () => boolean,
  ): Promise<void> {
    const isOwn = (upload: LocalUpload) => upload.id === id;
    const change = (changes: Partial<LocalUpload>) => isCurrent() && changeUpload(isOwn, changes);
    const goOn = () => refuseUnless(isCurrent(), '参考图操作已停止');
    try {
      goOn();
      change({ status: '上传姿势原图' });
      const { referenceAssetId } = await uploadPoseReference(file, {
        // Asked once more right before the picture leaves, since the run may have been stopped
        // after uploadPoseReference was called.
        uploadAsset: async (kind, picture) => {
          goOn();
          return apiClient.uploadPoseAsset(kind, picture);
        },
      });
      goOn();
      // An upload can bring back an id that is marked as deleted. The mark has to go, now that the
      // asset is there again.
      view.setState(({ deletedAssetIds }) => ({
        deletedAssetIds: deletedAssetIds.filter((deleted) => deleted !== referenceAssetId),
      }));
      change({ status: '正在处理姿势', referenceAssetId });
      await prepare({ clientRequestId, referenceAssetId }, signal, (status) =>
        change({ status: status === 'unknown' ? '处理状态待确认' : '正在处理姿势' }),
      );
      change({ status: '正在处理姿势' });
    } catch (error) {
      change({ status: isTakingLonger(error) ? takesLonger : `处理失败：${messageForSeller(error)}` });
      throw error;
    } finally {
      // Runs after success and failure alike. It asks for account and page but not for the run, so
      // the records are read even when the run was stopped.
      if (isWanted()) readPreparations();
    }
  }

  /** The confirmations follow one by one; what the seller is told of this one comes back. */
  async function confirmUpload(
    { id, clientRequestId }: LocalUpload,
    chosen: Set<string>,
    isCurrent: () => boolean,
  ): Promise<string> {
    const change = (changes: Partial<LocalUpload>) =>
      isCurrent() && changeUpload((upload) => upload.id === id, changes);
    let receipt: ConfirmationReceipt | null;
    try {
      // The callback runs inside confirmOnce, after its tests of disk, account and visibility; a
      // null from it comes back as a null receipt.
      receipt = await confirmOnce(() => mannequins.beginAutomaticConfirmation(clientRequestId, newId()));
    } catch (error) {
      // Failure is said only where the error is known to have cost nothing. Otherwise points may
      // be gone, so the card speaks of recovery instead.
      const isFree = mannequins.rejectKnownNoCharge(clientRequestId, error);
      if (isWanted()) readPreparations();
      const text = isFree ? `处理失败：${messageForSeller(error)}` : recovering;
      change({ status: text });
      return text;
    }
    if (!receipt) {
      // The recovery confirms it once the page shows, or has begun to.
      if (!isShown() || mannequins.find(clientRequestId)?.phase !== 'prepared') return '';
      // Still 'prepared' on a visible page means that no confirmation has begun, so the seller
      // must confirm it himself.
      change({ status: '原任务准备已完成，等待明确确认' });
      return '已超过自动确认期限；请明确确认转换，系统不会自动扣点。';
    }
    const { conditionReceiptId: receiptId, cached, chargedPoints } = receipt;
    // Two files can lead to one receipt. The second one stops here, before markPoseReady, but the
    // seller still reads what it cost.
    if (chosen.has(receiptId)) {
      // Free reuse needs both: a cached receipt that charged '0.50' is still shown with its
      // points.
      const cost = cached && chargedPoints === '0.00' ? '已免费复用' : `本次实扣 ${chargedPoints} 点`;
      change({ receiptId, status: `重复姿势，${cost}；同一姿势只计 1 张` });
      return `与已选姿势相同：${cost}，同一姿势只计 1 张；如需更多成品请另选不同参考图。`;
    }
    chosen.add(receiptId);
    markPoseReady(receipt, clientRequestId);
    return '';
  }

  // An empty string lets the files pass. One unusable file refuses the whole choice, and 10 files
  // pass where 11 don't.
  function refusalOf(files: readonly File[]): string {
    if (files.length > mostFiles) return `一次最多上传 ${mostFiles} 张姿势参考图；其余请下一次选择。`;
    const areUsable = files
      .map(withPictureType)
      .every(({ type, size }) => poseImageTypes.includes(type) && size <= mostPoseBytes);
    return areUsable ? '' : '参考图须为 JPEG、PNG 或 AVIF，且每张不超过 20 MiB。';
  }

  return {
    async uploadPoseReferences(files: readonly File[]): Promise<void> {
      if (files.length === 0 || !mayBegin()) return;
      const refusal = refusalOf(files);
      if (refusal) {
        base.show(refusal);
        return;
      }
      await during(async (signal, isCurrent) => {
        // Each card gets two ids: one to find it on the page, the other to name its request in the
        // records and to the service.
        const uploads = files.map(
          (picture): LocalUpload => ({
            id: newId(),
            clientRequestId: newId(),
            picture,
            status: '等待处理',
          }),
        );
        view.setState(({ localUploads }) => ({ localUploads: [...localUploads, ...uploads] }));
        const outcomes = await settleWithConcurrency(files, filesAtOnce, (file, index) =>
          uploadAndPrepare(file, uploads[index] as LocalUpload, signal, isCurrent),
        );
        const notes: string[] = [];
        // Each call shows all notes so far, because a new notice replaces the last one. Closing
        // full stops go, as '；' joins the texts.
        const note = (text: string) => {
          notes.push(text);
          base.show(notes.map((one) => one.replace(/。$/, '')).join('；'), text.includes('失败') ? 'danger' : 'info');
        };
        const { confirmedSelection, draftSelection } = view.getState();
        // 'receipt:pm_1' becomes 'pm_1' here, the form in which confirmUpload compares receipt
        // ids.
        const chosen = new Set([...confirmedSelection, ...draftSelection].map((key) => key.replace(/^receipt:/, '')));
        for (const [index, outcome] of outcomes.entries()) {
          if (!isCurrent()) return;
          const label = `第 ${index + 1} 张`;
          if (outcome.status === 'rejected') {
            const { reason } = outcome;
            const text = isTakingLonger(reason)
              ? '处理超时，其他姿势可继续使用'
              : `处理失败：${messageForSeller(reason)}`;
            note(label + text);
            continue;
          }
          const text = await confirmUpload(uploads[index] as LocalUpload, chosen, isCurrent);
          if (text && isCurrent()) note(label + text);
        }
        if (!isCurrent()) return;
        // A failed refresh becomes one more note and doesn't reject the run; poses confirmed above
        // stay ready.
        await library.readUploaded(isCurrent).catch((error: unknown) => {
          if (isCurrent()) note(`云端原图列表刷新失败：${messageForSeller(error)}`);
        });
      });
    },
  };
}
