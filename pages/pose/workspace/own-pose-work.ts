import { Refusal } from '../../core/base/refusal.ts';
import type { PreparationStatus } from '../own-poses/mannequin-receipts.ts';
import { prepareMannequin } from '../own-poses/prepare-mannequin.ts';
import type { PoseBase } from './pose-base.ts';

/** The frame around all that the seller does with pictures of his own. */
export function createOwnPoseWork(base: PoseBase) {
  const { apiClient, view, mannequins, isWanted } = base;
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
    const handle = new AbortController();
    running = handle;
    const { isSameMode } = base.remember();
    view.setState({ uploadingReferences: true, notice: undefined });
    try {
      await work(handle.signal, () => isWanted() && isSameMode() && running === handle && !handle.signal.aborted);
    } finally {
      if (running === handle) {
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

  return {
    mayBegin,
    during,
    prepare,
    isUploading: (): boolean => running !== undefined,
    /** Pictures that aren't uploaded yet stay where they are; preparations that have begun are found later. */
    stopUploads(): void {
      running?.abort(new Refusal('参考图操作已停止'));
      running = undefined;
      view.setState({ uploadingReferences: false });
    },
  };
}

export type OwnPoseWork = ReturnType<typeof createOwnPoseWork>;
