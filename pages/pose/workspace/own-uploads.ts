import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { settleWithConcurrency } from '../../core/tasks/concurrency.ts';
import { mostPoseBytes, poseImageTypes, uploadPoseReference } from '../assets/own-picture.ts';
import type { ConfirmationReceipt, PreparationStatus } from '../own-poses/mannequin-receipts.ts';
import { isTakingLonger, prepareMannequin, takesLonger } from '../own-poses/prepare-mannequin.ts';
import { statusOf } from '../requests/refusals.ts';
import type { LibrarySelection } from './library-selection.ts';
import type { OwnPoseBase } from './own-pose-base.ts';
import type { PoseBase } from './pose-base.ts';
import type { LocalUpload } from './pose-view.ts';

const mostFiles = 10;
const filesAtOnce = 5;
const recovering = '正在恢复连接';

/** Makes poses of the seller's own pictures: upload, free preparation, and a confirmation that may cost points. */
export function createOwnUploads(base: PoseBase, own: OwnPoseBase, library: LibrarySelection) {
  const { apiClient, view, mannequins, newId, isWanted } = base;
  const { changeUpload, confirmOnce, markPoseReady, readPreparations } = own;
  /** One piece of work at a time. */
  let running: AbortController | undefined;

  function mayBegin(): boolean {
    if (running || !isWanted() || view.getState().mode === 'text') return false;
    const isOpen = view.getState().capabilities?.mannequinPreparation?.enabled === true;
    if (!isOpen) base.show('当前账号的人偶姿势准备暂不可用，请稍后重试。');
    return isOpen;
  }

  /** `work` ends with its signal, and shows nothing any more once it isn't current. */
  async function during(work: (signal: AbortSignal, isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const own = new AbortController();
    running = own;
    const { isSameMode } = base.remember();
    view.setState({ uploadingReferences: true, notice: undefined });
    try {
      await work(own.signal, () => isWanted() && isSameMode() && running === own && !own.signal.aborted);
    } finally {
      if (running === own) {
        running = undefined;
        if (isWanted()) view.setState({ uploadingReferences: false });
      }
    }
  }

  const prepare = (
    request: { clientRequestId: string; referenceAssetId: string },
    signal: AbortSignal,
    onStatus: (status: PreparationStatus) => void,
  ) =>
    prepareMannequin(request, {
      controller: mannequins,
      signal,
      onStatus,
      prepare: (body) => apiClient.preparePoseMannequin({ ...body }),
      query: apiClient.getPoseMannequinPreparation,
    });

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
        uploadAsset: async (kind, picture) => {
          goOn();
          return apiClient.uploadPoseAsset(kind, picture);
        },
      });
      goOn();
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
      receipt = await confirmOnce(() => mannequins.beginAutomaticConfirmation(clientRequestId, newId()));
    } catch (error) {
      const isFree = mannequins.rejectKnownNoCharge(clientRequestId, error);
      if (isWanted()) readPreparations();
      const text = isFree ? `处理失败：${messageForSeller(error)}` : recovering;
      change({ status: text });
      return text;
    }
    if (!receipt) {
      // Meanwhile the recovery may have begun to confirm it.
      if (mannequins.find(clientRequestId)?.phase !== 'prepared') return '';
      change({ status: '原任务准备已完成，等待明确确认' });
      return '已超过自动确认期限；请明确确认转换，系统不会自动扣点。';
    }
    const { conditionReceiptId: receiptId, cached, chargedPoints } = receipt;
    if (chosen.has(receiptId)) {
      const cost = cached && chargedPoints === '0.00' ? '已免费复用' : `本次实扣 ${chargedPoints} 点`;
      change({ receiptId, status: `重复姿势，${cost}；同一姿势只计 1 张` });
      return `与已选姿势相同：${cost}，同一姿势只计 1 张；如需更多成品请另选不同参考图。`;
    }
    chosen.add(receiptId);
    markPoseReady(receipt, clientRequestId);
    return '';
  }

  function refusalOf(files: readonly File[]): string {
    if (files.length > mostFiles) return `一次最多上传 ${mostFiles} 张姿势参考图；其余请下一次选择。`;
    const areUsable = files.every(({ type, size }) => poseImageTypes.includes(type) && size <= mostPoseBytes);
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
        const note = (text: string) => {
          notes.push(text);
          base.show(notes.join('；'));
        };
        const { confirmedSelection, draftSelection } = view.getState();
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
        await library.readUploaded(isCurrent).catch((error: unknown) => {
          if (isCurrent()) note(`云端原图列表刷新失败：${messageForSeller(error)}`);
        });
      });
    },

    /** Goes on with a picture that was uploaded and has not become a pose. */
    async resumeUploadedPose(referenceAssetId: string): Promise<void> {
      const { uploadedReferences, readyPoses } = view.getState();
      const isIt = (picture: { referenceAssetId: string }) => picture.referenceAssetId === referenceAssetId;
      if (!uploadedReferences.some(isIt) || readyPoses.some(isIt) || !mayBegin()) return;
      await during(async (signal) => {
        const clientRequestId = newId();
        const isGone = () => signal.aborted || !isWanted();
        base.show('正在处理姿势…', 'busy');
        try {
          await prepare({ clientRequestId, referenceAssetId }, signal, (status) => {
            if (!isGone()) base.show(status === 'unknown' ? '姿势处理状态待确认…' : '正在处理姿势…', 'busy');
          });
          if (isGone()) return;
          const receipt = await confirmOnce(() => mannequins.beginAutomaticConfirmation(clientRequestId, newId()));
          if (receipt) markPoseReady(receipt);
          base.show(receipt ? '姿势已经就绪' : '原任务准备已完成，等待明确确认；确认可能扣 0.50 点。');
        } catch (error) {
          mannequins.rejectKnownNoCharge(clientRequestId, error);
          if (!isWanted()) return;
          readPreparations();
          if (statusOf(error) === 402) base.show('余额不足，姿势原图已保存；充值后可继续处理。', 'danger');
          else if (isTakingLonger(error)) base.show('处理超时，其他姿势可继续使用');
          else if (mannequins.readAll().length > 0) base.show('姿势正在处理，系统会自动查询结果。', 'busy');
          else base.showFailure(error);
        }
      });
    },

    isUploading: (): boolean => running !== undefined,
    /** Pictures that aren't uploaded yet stay where they are; preparations that have begun are found later. */
    stopUploads(): void {
      running?.abort(new Refusal('参考图操作已停止'));
      running = undefined;
      view.setState({ uploadingReferences: false });
    },
  };
}

export type OwnUploads = ReturnType<typeof createOwnUploads>;
