/*
 * Looks up pictures whose preparation is still open and turns each one that the service reports as
 * ready into a pose, either in a background pass over the records or at the seller's press. Both
 * ways ask `mannequins.recover` first and go through `confirmOnce` only on the status `ready`. The
 * pass holds `isRunning`, which keeps out a second pass and the seller's confirmation. `isWanted`
 * is asked again after the look-up, so nothing is confirmed for a page that has gone in the
 * meantime.
 */
import { createRecoveryPollThrottle } from '../../core/tasks/older-requests/poll-throttle.ts';
import type { PoseMannequinRecord } from '../own-poses/mannequin-storage.ts';
import type { OwnPoseBase } from './own-pose-base.ts';
import type { OwnPoseWork } from './own-pose-work.ts';
import type { PoseBase } from './pose-base.ts';

/** The first picture that has only to be confirmed. */
export const preparedPose = (records: readonly PoseMannequinRecord[]): PoseMannequinRecord | undefined =>
  records.find(
    ({ phase, preparationStatus, preparationId }) =>
      phase === 'prepared' && preparationStatus === 'ready' && Boolean(preparationId),
  );

/** Finds out what became of pictures on their way to a pose, and confirms those that are still in time. */
export function createPoseRecovery(base: PoseBase, own: OwnPoseBase, { isUploading }: OwnPoseWork) {
  const { view, mannequins, newId, isWanted } = base;
  const { confirmOnce, markPoseReady, readPreparations } = own;
  const throttle = createRecoveryPollThrottle();
  let isRunning = false;

  async function recoverOne({ clientRequestId: id }: PoseMannequinRecord): Promise<void> {
    const found = await mannequins.recover(id);
    if (!isWanted() || !found) return;
    // A receipt shows that the confirmation went through earlier, so the pose is taken over
    // without confirming it again.
    if (found.receipt) {
      markPoseReady(found.receipt, id);
      return;
    }
    if (found.preparation?.status === 'failed') mannequins.discardFailed(id);
    // A failed picture ends here too, as does one still in preparation or without any.
    if (found.preparation?.status !== 'ready') return;
    try {
      const receipt = await confirmOnce(() => mannequins.beginAutomaticConfirmation(id, newId()));
      if (receipt) markPoseReady(receipt, id);
    } catch (error) {
      // Thrown on after the record is settled, so that the pass reports the failure to the
      // throttle.
      mannequins.rejectKnownNoCharge(id, error);
      throw error;
    }
  }

  return {
    /** Whether a picture takes longer than the program waits for it. */
    hasTimedOutPreparation: (): boolean =>
      view
        .getState()
        .preparations.some(
          ({ clientRequestId, phase, preparationStatus }) =>
            mannequins.isTimedOut(clientRequestId) && !(phase === 'prepared' && preparationStatus === 'ready'),
        ),

    /** Every ten seconds while there are such pictures. An upload looks after its own. */
    async recoverPosePreparations(): Promise<void> {
      const records = mannequins.readAll();
      const isTimedOut = records.some(({ clientRequestId }) => mannequins.isTimedOut(clientRequestId));
      // A running upload holds the pass back only while no record has timed out.
      if (isRunning || !isWanted() || (isUploading() && !isTimedOut)) return;
      isRunning = true;
      for (const record of records) {
        const { clientRequestId: id, startedAt } = record;
        if (!isWanted()) break;
        if (!throttle.begin(id, startedAt)) continue;
        // Turns either outcome into a boolean, so one picture's failure neither ends the loop nor
        // leaves `isRunning` set.
        const hasFailed = await recoverOne(record).then(
          () => false,
          () => true,
        );
        throttle.finish(id, hasFailed);
      }
      isRunning = false;
      if (isWanted()) readPreparations();
    },

    /** The seller agrees to the cost, for this picture or for the one that has waited longest. */
    async confirmPreparedPose(referenceAssetId?: string): Promise<void> {
      // Without an id every record is meant, and `preparedPose` takes the first ready one in the
      // order of `readAll`.
      const isMeant = ({ referenceAssetId: id }: PoseMannequinRecord) => !referenceAssetId || id === referenceAssetId;
      const record = preparedPose(mannequins.readAll().filter(isMeant));
      if (!record || isRunning || view.getState().busy || !isWanted()) return;
      const { clientRequestId: id } = record;
      view.setState({ busy: true });
      base.show('正在处理姿势…', 'busy');
      try {
        const found = await mannequins.recover(id);
        if (!isWanted()) return;
        // The stored record said ready, but the service has the last word before anything is paid.
        if (found?.preparation?.status !== 'ready') {
          base.show('姿势正在处理', 'busy');
          return;
        }
        const receipt = await confirmOnce(() => mannequins.beginConfirmation(id, newId()));
        if (!receipt || !isWanted()) return;
        markPoseReady(receipt, id);
        base.show('姿势已经就绪');
      } catch (error) {
        mannequins.rejectKnownNoCharge(id, error);
        if (isWanted()) base.showFailure(error, '姿势确认暂未完成：');
      } finally {
        if (isWanted()) {
          readPreparations();
          view.setState({ busy: false });
        }
      }
    },
  };
}

export type PoseRecovery = ReturnType<typeof createPoseRecovery>;
