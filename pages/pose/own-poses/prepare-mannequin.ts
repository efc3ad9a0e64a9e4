/*
 * Drives one preparation from the request to a ready receipt. The controller is told of the
 * request before it is sent, so that a lost reply can still be recovered by its id. After that the
 * loop alternates a pause with a query until the status is ready or failed. Sending, recovering,
 * pausing and querying all draw on the one time budget that the controller keeps for that id.
 */
import { errorMessage } from '../../core/base/error-message.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isRefused } from '../../core/base/request-errors.ts';
import { checkPreparationReceipt, type PreparationReceipt, type PreparationStatus } from './mannequin-receipts.ts';
import type { PoseMannequinController } from './mannequin-records.ts';

interface PreparationRequest {
  clientRequestId: string;
  referenceAssetId: string;
}

interface PreparationParts {
  controller: PoseMannequinController;
  signal: AbortSignal;
  prepare(request: PreparationRequest): Promise<unknown>;
  query(preparationId: string): Promise<unknown>;
  onStatus?(status: PreparationStatus): void;
  pause?(): Promise<void>;
}

export const takesLonger = '处理超时，结果将自动更新';
export const isTakingLonger = (error: unknown) => errorMessage(error, '').includes(takesLonger);

const twoSeconds = () => new Promise<void>((done) => setTimeout(done, 2000));

/** Has the service make a mannequin of a picture, and waits for it. What outlasts the wait is found later. */
export async function prepareMannequin(
  request: PreparationRequest,
  { controller, signal, prepare, query, onStatus, pause = twoSeconds }: PreparationParts,
): Promise<PreparationReceipt> {
  const { clientRequestId: id, referenceAssetId } = request;
  signal.throwIfAborted();
  // The signal is checked again after this wait, so that a caller who left meanwhile begins no
  // preparation.
  await controller.discardLost(referenceAssetId);
  signal.throwIfAborted();
  controller.beginPreparation(request);
  const inTime = <Result>(work: Promise<Result>) => withinWindow(() => controller.timeRemaining(id), work);

  let preparation: PreparationReceipt;
  try {
    preparation = controller.acceptPreparation(await inTime(prepare(request)));
  } catch (error) {
    // Running out of time is no answer from the service, so the record stays for a later look.
    if (isTakingLonger(error)) throw error;
    // A recovery that fails counts as nothing found, and the first error is then thrown. Only a
    // timeout takes its place.
    const found = await inTime(controller.recover(id)).catch((failure) => {
      if (isTakingLonger(failure)) throw failure;
      return null;
    });
    if (!found?.preparation) {
      // Without a refusal the service may still have the request, so its record is kept.
      if (isRefused(error, 'ownPose')) controller.discardFailed(id);
      throw error;
    }
    preparation = found.preparation;
  }

  for (;;) {
    signal.throwIfAborted();
    if (controller.isTimedOut(id)) throw new Refusal(takesLonger);
    const { status, preparationId } = preparation;
    onStatus?.(status);
    if (status === 'ready') return preparation;
    if (status === 'failed') {
      controller.discardFailed(id);
      throw new Refusal('人偶准备失败，请从已上传原图重新操作');
    }
    await inTime(pause());
    signal.throwIfAborted();
    const next = await inTime(query(preparationId));
    checkPreparationReceipt(next, id, referenceAssetId);
    preparation = controller.acceptPreparation(next);
  }
}

/** Gives the work up once the time is over. */
async function withinWindow<Result>(timeRemaining: () => number | null, work: Promise<Result>): Promise<Result> {
  const left = timeRemaining();
  if (left === null) return work;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeUp = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Refusal(takesLonger)), left);
  });
  try {
    // The race ends the waiting, not the work, which runs on unheeded.
    const result = await Promise.race([work, timeUp]);
    // Work can win the race just as the time ends. With 0 left its result still counts as late.
    if (timeRemaining() === 0) throw new Refusal(takesLonger);
    return result;
  } finally {
    clearTimeout(timer);
  }
}
