/*
 * Goes on with an uploaded picture until it is a pose that can be used, without uploading it
 * again. It either confirms a preparation that is already there or starts a new one, waits for it
 * and then tries to confirm it. An abort or a page no longer wanted stops the work between
 * preparing and confirming, and errors are sorted by what the seller can do about them.
 */
import { isTakingLonger } from '../own-poses/prepare-mannequin.ts';
import { statusOf } from '../requests/refusals.ts';
import type { OwnPoseBase } from './own-pose-base.ts';
import type { OwnPoseWork } from './own-pose-work.ts';
import type { PoseBase } from './pose-base.ts';
import { type PoseRecovery, preparedPose } from './pose-recovery.ts';

/** Makes a pose of a picture that was uploaded earlier. */
export function createPoseResumption(
  base: PoseBase,
  own: OwnPoseBase,
  { mayBegin, during, prepare }: OwnPoseWork,
  { confirmPreparedPose }: PoseRecovery,
) {
  const { view, mannequins, newId, isWanted } = base;
  const { confirmOnce, markPoseReady, readPreparations } = own;
  return {
    /** Goes on with a picture that was uploaded and has not become a pose. */
    async resumeUploadedPose(referenceAssetId: string): Promise<void> {
      const { uploadedReferences, readyPoses } = view.getState();
      const isIt = (picture: { referenceAssetId: string }) => picture.referenceAssetId === referenceAssetId;
      // A picture that isn't listed, or has become a pose already, ends this without a message.
      if (!uploadedReferences.some(isIt) || readyPoses.some(isIt) || !mayBegin()) return;
      // Only the seller's word is missing, such as after a recharge.
      if (preparedPose(mannequins.readAll().filter(isIt))) return confirmPreparedPose(referenceAssetId);
      await during(async (signal) => {
        const clientRequestId = newId();
        // Asked anew at each use, since both the signal and the page can change during the
        // preparation.
        const isGone = () => signal.aborted || !isWanted();
        base.show('正在处理姿势…', 'busy');
        try {
          await prepare({ clientRequestId, referenceAssetId }, signal, (status) => {
            if (!isGone()) base.show(status === 'unknown' ? '姿势处理状态待确认…' : '正在处理姿势…', 'busy');
          });
          // Stands before the confirmation, so that nothing is confirmed for work that was broken
          // off.
          if (isGone()) return;
          // The confirmation gets an id of its own next to the one of the preparation. Without a
          // receipt the pose stays prepared, and the seller has to confirm it himself.
          const receipt = await confirmOnce(() => mannequins.beginAutomaticConfirmation(clientRequestId, newId()));
          if (receipt) markPoseReady(receipt);
          base.show(receipt ? '姿势已经就绪' : '原任务准备已完成，等待明确确认；确认可能扣 0.50 点。');
        } catch (error) {
          // Comes before the check of the page, so the preparation is settled even if nobody is
          // there to read a message.
          mannequins.rejectKnownNoCharge(clientRequestId, error);
          if (!isWanted()) return;
          // The list is read again before the message, so that both speak of the same state.
          readPreparations();
          if (statusOf(error) === 402) base.show('余额不足，姿势原图已保存；充值后可继续处理。', 'danger');
          else if (isTakingLonger(error)) base.show('处理超时，其他姿势可继续使用');
          else if (mannequins.readAll().length > 0) base.show('姿势正在处理，系统会自动查询结果。', 'busy');
          else base.showFailure(error);
        }
      });
    },
  };
}
