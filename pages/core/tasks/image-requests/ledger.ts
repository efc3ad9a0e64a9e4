import {
  type AccountScopeSnapshot,
  accountScopedKey,
  currentAccountScope,
  isAccountScopeCurrent,
} from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import type { TextStore } from '../../base/page-storage.ts';
import { isRecord } from '../../base/read-first.ts';
import { Refusal } from '../../base/refusal.ts';
import { accountKeys, installationKeys } from '../../base/storage-keys.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { assertPendingImageRequest, requestText } from './check-record.ts';
import { assertLedgerPair, defaultPendingWorkflow, ledgerKeyPart, type PendingWorkflow } from './ledger-pairs.ts';
import { mayHaveLeft, type PendingImageRequest } from './pending-request.ts';

const maxLedgerLength = 2_000_000;

/**
 * What was paid for must find room for its results, however full the store is by then. So new requests need this many
 * free characters beside their own, and requests that have left may use them up.
 */
const reserveLength = 250_000;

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
  /**
   * By key: the text that was found right, and its records. Every step reads its ledger several times, and checking a long
   * one takes far longer than comparing it. Records are replaced, never changed.
   */
  const checked = new Map<string, { text: string; records: readonly PendingImageRequest[] }>();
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
      const text = storage.getItem(key) || '[]';
      const known = checked.get(key);
      if (known?.text === text) return known.records;
      const list: unknown = JSON.parse(text);
      refuseUnless(Array.isArray(list) && haveDistinctIds(list), 'not a ledger');
      const records = list.map((record: unknown) => {
        assertPendingImageRequest(record, businessMode, account, workflow);
        return record;
      });
      checked.set(key, { text, records });
      return records;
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
    const text = JSON.stringify(records);
    const fits = startsNothing || text.length <= maxLedgerLength;
    refuseUnless(fits, '待处理图片请求超过本地容量，暂不能提交新任务；旧任务仍会继续查询');
    const key = imageRecoveryLedgerKey(businessMode, account, workflow);
    if (checked.get(key)?.text === text) return records;
    let stored: string | null;
    try {
      if (startsNothing) storeWithReserve(key, text);
      else {
        keepReserve();
        storage.setItem(key, text);
      }
      stored = storage.getItem(key);
      refuseUnless(stored === text, 'the store holds something else');
    } catch (cause) {
      throw new Refusal('图片原请求恢复记录无法完整保存，本次未提交；请检查本地存储并保留原请求', { cause });
    }
    // The very text that later reads get: comparing that takes no time.
    checked.set(key, { text: stored, records });
    return records;
  }

  function keepReserve(): void {
    const reserve = storage.getItem(installationKeys.imageRequestReserve) ?? '';
    if (reserve.length === reserveLength) return;
    storage.setItem(installationKeys.imageRequestReserve, ' '.repeat(reserveLength));
  }

  /** Gives up the whole reserve at once: the list of tasks has to show the results too. */
  function storeWithReserve(key: string, text: string): void {
    try {
      storage.setItem(key, text);
    } catch {
      storage.setItem(installationKeys.imageRequestReserve, '');
      storage.setItem(key, text);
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
    mayGo: ({ taskId, status = '' }) => Boolean(taskId) && ['已完成', '部分完成', '生成失败'].includes(status),
    refusal: '图片任务尚未明确结束，不能移除恢复记录',
  },
  'server-rejected': {
    mayGo: ({ taskId, generationSubmissionState: state, status }) =>
      !taskId && state === 'rejected' && status === '生成失败',
    refusal: '原请求尚未被服务端明确拒绝，不能清除恢复记录',
  },
};

function haveDistinctIds(records: readonly unknown[]): boolean {
  return new Set(records.map((record) => isRecord(record) && record.id)).size === records.length;
}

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
export const pageLedger = createImageRecoveryLedger({
  getItem: (key) => localStorage.getItem(key),
  setItem: (key, text) => localStorage.setItem(key, text),
});

export const { readImageRecoveryLedger, mergeImageRecoveryRecords, removeImageRecoveryRecords } = pageLedger;
