import {
  type AccountScopeSnapshot,
  accountScopedKey,
  currentAccountScope,
  isAccountScopeCurrent,
} from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { pageStorage, type TextStore } from '../../base/page-storage.ts';
import { Refusal } from '../../base/refusal.ts';
import { accountKeys } from '../../base/storage-keys.ts';
import { isAt } from '../../base/task-states.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { createRequestLists, maxListLength } from '../request-lists.ts';
import { assertPendingImageRequest, requestText } from './check-record.ts';
import { assertLedgerPair, defaultPendingWorkflow, ledgerKeyPart, type PendingWorkflow } from './ledger-pairs.ts';
import { mayHaveLeft, type PendingImageRequest } from './pending-request.ts';

export type RemovalReason = 'cancel-unconfirmed' | 'terminal-recorded' | 'server-rejected';

export function imageRecoveryLedgerKey(
  businessMode: BusinessMode,
  account: AccountScopeSnapshot = currentAccountScope(),
  workflow: PendingWorkflow = defaultPendingWorkflow,
): string {
  assertLedgerPair(workflow);
  return accountScopedKey(`${accountKeys.pendingImageRequests}:${businessMode}:${ledgerKeyPart(workflow)}`, account);
}

/**
 * The paid image requests that aren't finished: one list for each account, mode, page and workspace. Every step of a
 * request is written here and read back before it is taken. A list that can't be read is left as it is, and nothing new
 * may start beside it.
 */
export function createImageRecoveryLedger(storage: TextStore) {
  const lists = createRequestLists<PendingImageRequest>(storage);
  /** Requests that have left and come to their end. Whoever still holds a record of one must not start it anew. */
  const closed = new Set<string>();

  function readImageRecoveryLedger(
    businessMode: BusinessMode,
    account: AccountScopeSnapshot = currentAccountScope(),
    workflow: PendingWorkflow = defaultPendingWorkflow,
  ): readonly PendingImageRequest[] {
    const key = imageRecoveryLedgerKey(businessMode, account, workflow);
    if (!account.accountScope) return [];
    try {
      return lists.read(key, (record): asserts record is PendingImageRequest =>
        assertPendingImageRequest(record, businessMode, account, workflow),
      );
    } catch (cause) {
      throw new Refusal('图片原请求恢复记录无法读取；请保留本地数据并联系支持，为避免重复扣点暂不创建新任务', {
        cause,
      });
    }
  }

  /**
   * Takes only records that have been checked, right after the ledger was read. `startsNothing`: no request of the list is
   * new or about to leave.
   */
  function writeImageRecoveryLedger(
    businessMode: BusinessMode,
    records: PendingImageRequest[],
    account: AccountScopeSnapshot,
    workflow: PendingWorkflow,
    startsNothing: boolean,
  ): readonly PendingImageRequest[] {
    refuseUnless(isAccountScopeCurrent(account), '账号已切换，本次未提交');
    const text = lists.textOf(records);
    const fits = startsNothing || text.length <= maxListLength;
    refuseUnless(fits, '待处理图片请求超过本地容量，暂不能提交新任务；旧任务仍会继续查询');
    try {
      lists.write(imageRecoveryLedgerKey(businessMode, account, workflow), records, text, startsNothing);
      return records;
    } catch (cause) {
      throw new Refusal('图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求', { cause });
    }
  }

  /** Replaces records by their id and appends new ones. What has left can't be made unsent, nor become another request. */
  function mergeImageRecoveryRecords(
    businessMode: BusinessMode,
    given: readonly PendingImageRequest[],
    account: AccountScopeSnapshot = currentAccountScope(),
    workflow: PendingWorkflow = defaultPendingWorkflow,
  ): readonly PendingImageRequest[] {
    const stored = readImageRecoveryLedger(businessMode, account, workflow);
    const storedById = new Map(stored.map((record) => [record.id, record]));
    // Copies, as they will be read back: what the caller does with its own records changes nothing here.
    const records: PendingImageRequest[] = JSON.parse(JSON.stringify(given));
    for (const record of records) {
      assertPendingImageRequest(record, businessMode, account, workflow);
      const before = storedById.get(record.id);
      const isAllowed = before ? mayBecome(before, record) : !closed.has(record.id);
      refuseUnless(isAllowed, '不能更改已发出的图片请求，系统正在查询原任务');
    }
    const incoming = new Map(records.map((record) => [record.id, record]));
    const merged = [
      ...stored.map((record) => incoming.get(record.id) ?? record),
      ...records.filter(({ id }) => !storedById.has(id)),
    ];
    const haveLeft = records.every(({ id }) => mayHaveLeft(storedById.get(id) ?? {}));
    return writeImageRecoveryLedger(businessMode, merged, account, workflow, haveLeft);
  }

  function removeImageRecoveryRecords(
    businessMode: BusinessMode,
    ids: readonly string[],
    reason: RemovalReason,
    account: AccountScopeSnapshot = currentAccountScope(),
    workflow: PendingWorkflow = defaultPendingWorkflow,
  ): readonly PendingImageRequest[] {
    const stored = readImageRecoveryLedger(businessMode, account, workflow);
    const { mayGo, refusal } = removals[reason];
    const leaving = stored.filter(({ id }) => ids.includes(id));
    refuseUnless(leaving.every(mayGo), refusal);
    const kept = stored.filter((record) => !leaving.includes(record));
    const written = writeImageRecoveryLedger(businessMode, kept, account, workflow, true);
    if (reason !== 'cancel-unconfirmed') for (const { id } of leaving) closed.add(id);
    return written;
  }

  return { readImageRecoveryLedger, mergeImageRecoveryRecords, removeImageRecoveryRecords };
}

export type ImageRecoveryLedger = ReturnType<typeof createImageRecoveryLedger>;

const removals: Record<RemovalReason, { mayGo: (record: PendingImageRequest) => boolean; refusal: string }> = {
  'cancel-unconfirmed': {
    mayGo: (record) => !mayHaveLeft(record),
    refusal: '受理状态未知的请求不能放弃，系统正在查询原任务',
  },
  'terminal-recorded': {
    mayGo: (record) => Boolean(record.taskId) && isAt(record, 'saved', 'partly', 'failed'),
    refusal: '图片任务尚未明确结束，不能移除恢复记录',
  },
  'server-rejected': {
    mayGo: (record) => !record.taskId && record.generationSubmissionState === 'rejected' && isAt(record, 'failed'),
    refusal: '原请求尚未被服务端明确拒绝，不能清除恢复记录',
  },
};

function mayBecome(before: PendingImageRequest, after: PendingImageRequest): boolean {
  const [stateBefore, stateAfter] = [before.generationSubmissionState, after.generationSubmissionState];
  const [payloadBefore, payloadAfter] = [before.regenerateRequest.payload, after.regenerateRequest.payload];
  return (
    requestText(payloadBefore) === requestText(payloadAfter) &&
    before.generationBatchId === after.generationBatchId &&
    (!mayHaveLeft(before) || payloadBefore.quote_fingerprint === payloadAfter.quote_fingerprint) &&
    (!before.taskId || before.taskId === after.taskId) &&
    !(stateBefore === 'unknown' && stateAfter === 'unconfirmed') &&
    !(stateBefore === 'rejected' && stateAfter !== 'rejected')
  );
}

/** The ledgers of this page. */
export const pageLedger = createImageRecoveryLedger(pageStorage);

export const { readImageRecoveryLedger, mergeImageRecoveryRecords, removeImageRecoveryRecords } = pageLedger;
