/*
 * Decides whether a stored record may be treated as a pending outfit request of the older road.
 * `isIdentified` compares it with the journal's account, mode and page, and then its request is
 * read in canonical form. Where a sent body was kept, that is read in the same way and must mean
 * the same. The first check that fails throws; a plain return narrows the type for the caller.
 */
import type { AccountScopeSnapshot } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { isRecord } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isOutfitModel } from '../outfit-models.ts';
import { outfitLegacyCanonicalRequest } from './canonical-request.ts';
import { type OutfitLegacyPendingRequest, type OutfitPage, pairIdentity, sentBody } from './pending-outfit.ts';

/** Whose journal a record lies in. */
export interface JournalOwner {
  businessMode: BusinessMode;
  account: AccountScopeSnapshot;
  page: OutfitPage;
}

/** Believes a record only where it lies, and only while its request is the one that was written down. */
export function assertOutfitLegacyRecord(
  record: unknown,
  owner: JournalOwner,
): asserts record is OutfitLegacyPendingRequest {
  refuseUnless(isRecord(record) && isIdentified(record as unknown as StoredGenerationTask, owner), incomplete);
  const task = record as unknown as OutfitLegacyPendingRequest;
  // Throws by itself for a request that isn't the record's own, so this check also covers records
  // without a sent body.
  const request = outfitLegacyCanonicalRequest(task.regenerateRequest.payload, task);
  const body = task.details?.[sentBody];
  if (body === undefined) return;
  // Compares meanings, not texts: a body whose fields are merely arranged differently still
  // passes.
  const isSame = JSON.stringify(outfitLegacyCanonicalRequest(parsed(body), task)) === JSON.stringify(request);
  refuseUnless(isSame, '批量换装原请求快照已变化，不能重复提交');
}

const incomplete = '批量换装恢复记录身份不完整';

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** No task of the newer road, whose ids begin like this. */
const isOlderTaskId = (taskId: unknown) => isFilled(taskId) && !/^v2_/i.test(taskId);

/**
 * The comparisons are strict, so the count must be the text '1' and the index the number 0. A
 * missing task id is fine, as the service may not have named one yet, but 'V2_7' is refused like
 * 'v2_7'. A route or query path rules the record out.
 */
function isIdentified(task: StoredGenerationTask, { businessMode, account, page }: JournalOwner): boolean {
  const { taskId, generationSubmissionState: state } = task;
  return (
    task.storageAccountScope === account.accountScope &&
    task.businessMode === businessMode &&
    task.page === page &&
    isOutfitModel(task.selectedClientModel) &&
    !isOnNewerRoad(task.selectedClientModel) &&
    isFilled(task.id) &&
    isFilled(task.generationBatchId) &&
    task.outputCount === '1' &&
    task.resultIndex === 0 &&
    task.generationRoute === undefined &&
    task.generationQueryPath === undefined &&
    task.regenerateRequest?.submitMethod === 'generation' &&
    (taskId === undefined || isOlderTaskId(taskId)) &&
    (state === 'unconfirmed' || state === 'unknown') &&
    isFilled(task.outputDir) &&
    isFilled(pairIdentity(task))
  );
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // Broken JSON becomes undefined, so that the canonical reader refuses it with its own message
    // instead of a syntax error.
    return undefined;
  }
}
