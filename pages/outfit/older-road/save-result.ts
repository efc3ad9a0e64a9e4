import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isStrictHttpsAddress } from '../../core/contracts/web-address.ts';
import { earlierOutcome, savedResultFields } from '../../core/tasks/image-requests/saved-results.ts';
import type { SavePress } from '../../core/tasks/saving/save-press.ts';
import { type SaveOutcome, saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import type { OutfitLegacyPendingRequest } from './pending-outfit.ts';
import { readOutfitReply } from './read-reply.ts';
import { longPauseMs, type RetryTimers } from './retry-timers.ts';
import type { OutfitLegacyRun } from './run.ts';

/** The picture that the service has made, as it was written down. */
export function keptResults({
  generationOriginalResultImages: originals = [],
  resultImages = [],
}: OutfitLegacyPendingRequest): readonly string[] {
  return originals.length > 0 ? originals : resultImages;
}

/**
 * Brings a finished picture into the seller's folder, and its request out of the journal. The caller keeps other loops away
 * from the task. What fails is tried again: with the same name, so that a file which lies there already is found.
 */
export async function saveOutfitLegacyResult(
  run: OutfitLegacyRun,
  timers: RetryTimers,
  request: OutfitLegacyPendingRequest,
  results: readonly string[],
  press?: SavePress,
): Promise<void> {
  run.assertCurrent();
  const { id } = request;
  const [address = ''] = results;
  refuseUnless(results.length === 1 && isStrictHttpsAddress(address), '原任务结果链接尚未齐全，系统会继续查询');
  // The file lies in the folder: only the end of the last try had failed.
  const earlier = earlierOutcome(request, 1);
  try {
    if (earlier) run.updateOutfitLegacyRequest(id, 'completed', savedFields(request, earlier));
    else await saveFile(run, request, address, press);
    const saved = run.recordOf(id);
    if (!saved) return;
    run.preview(saved, saved.resultImages ?? []);
    if (isAt(saved, 'saved')) run.settleOutfitLegacyRequest(id);
    else timers.schedule(id, longPauseMs);
  } catch (error) {
    run.assertCurrent();
    run.sendOutfitDiagnostic(request, 'save', error);
    const message = `${messageForSeller(error)}；原结果已保留，系统会重试保存`;
    const kept = run.updateOutfitLegacyRequest(id, 'storage_blocked', { status: '保存失败', message });
    if (kept) run.preview(kept, kept.resultImages ?? []);
    run.tell(message, true, { tasks: [id] });
    timers.schedule(id, longPauseMs);
  }
}

async function saveFile(
  run: OutfitLegacyRun,
  request: OutfitLegacyPendingRequest,
  address: string,
  press: SavePress | undefined,
): Promise<void> {
  const { id } = request;
  const results = { generationOriginalResultImages: [address], resultImages: [address] };
  const record = run.updateOutfitLegacyRequest(id, 'result_ready', { ...results, status: '待保存结果' });
  if (!record) return;
  run.preview(record, [address]);
  await saveTaskResults(record, undefined, {
    images: [address],
    press,
    copy: { baseName: id, onlyOnce: true },
    atOnce: true,
    describe: (outcome, outputDir) => savedFields({ ...record, outputDir }, outcome),
    note: (fields) =>
      run.updateOutfitLegacyRequest(id, isAt(fields, 'saved') ? 'completed' : 'storage_blocked', fields),
    isWanted: run.isCurrent,
    tasks: run.tasks,
    save: run.save,
    keepPreviews: run.keepPreviews,
  });
  run.assertCurrent();
}

const savedFields = (record: OutfitLegacyPendingRequest, outcome: SaveOutcome) => ({
  ...savedResultFields(record, outcome, false),
  message: saveOutcomeMessage(outcome, '张图片'),
});

/** Signed addresses run out while a picture can't be saved; the service then has a new one. */
export async function freshResults(
  run: OutfitLegacyRun,
  record: OutfitLegacyPendingRequest,
  taskId: string,
): Promise<readonly string[]> {
  const kept = keptResults(record);
  if (earlierOutcome(record, 1)) return kept;
  try {
    const { result } = readOutfitReply(record, await run.apiClient.queryTask(taskId));
    return isStrictHttpsAddress(result) ? [result] : kept;
  } catch {
    return kept;
  }
}
