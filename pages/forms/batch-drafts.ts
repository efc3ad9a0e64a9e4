/*
 * Keeps the batch page's drafts in session storage as one record under a key of the current
 * account, with an entry for each pair of business mode and task type. Missing or unusable data
 * reads as an empty record.
 */
import { accountScopedKey } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import { readStoredJson, writeStoredJson } from '../core/base/page-storage.ts';
import type { Fields } from '../core/base/read-first.ts';
import { recordOrEmpty } from '../core/base/reply-readers.ts';
import { accountRunKeys } from '../core/base/storage-keys.ts';

/** The settings of the batch page's panels, one record per business mode and task type. */

function batchDraftKey(businessMode: BusinessMode, taskType: string): string {
  return `${businessMode}:${taskType}`;
}

function readBatchDrafts(): Fields {
  return recordOrEmpty(readStoredJson(sessionStorage, accountScopedKey(accountRunKeys.batchDrafts)));
}

export function readBatchDraft(businessMode: BusinessMode, taskType: string): Fields {
  return recordOrEmpty(readBatchDrafts()[batchDraftKey(businessMode, taskType)]);
}

export function writeBatchDraft(businessMode: BusinessMode, taskType: string, draft: Fields): void {
  // The stored record is read again before each write, so the other pairs keep their drafts; the
  // draft of this pair is replaced whole, not merged.
  const drafts = { ...readBatchDrafts(), [batchDraftKey(businessMode, taskType)]: draft };
  writeStoredJson(sessionStorage, accountScopedKey(accountRunKeys.batchDrafts), drafts);
}
