import { legacySubmission } from '../../core/api/legacy-generation/dispatch.ts';
import { type AccountScopeSnapshot, accountScopedKey, currentAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { pageStorage, type TextStore } from '../../core/base/page-storage.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { createRequestLists, maxListLength } from '../../core/tasks/request-lists.ts';
import { assertOutfitLegacyRecord, type JournalOwner } from './check-record.ts';
import { type OutfitLegacyPendingRequest, type OutfitPage, sentBody } from './pending-outfit.ts';

const maxRecords = 1000;

/** The journal could not be written: nothing may leave until it can. */
export const storageBlocked = 'outfit_storage_blocked';

/**
 * - adds: new requests come
 * - sends: one is about to leave
 * - follows: something has become known of those that have left, or some are gone
 */
type JournalStep = 'adds' | 'sends' | 'follows';

const keyByPage = { outfit_batch: accountKeys.pendingOutfits, pose_generation: accountKeys.pendingPoseReferences };

/**
 * The pictures of the older road that aren't finished, one list for each account, mode and page. A request is written
 * here before it leaves, and stays until its picture is saved or the service says how it ended.
 */
export function createOutfitJournal(storage: TextStore) {
  const lists = createRequestLists<OutfitLegacyPendingRequest>(storage);

  const keyOf = ({ businessMode, account, page }: JournalOwner) =>
    accountScopedKey(`${keyByPage[page]}:${businessMode}`, account);

  function readOutfitLegacyPending(
    businessMode: BusinessMode,
    account: AccountScopeSnapshot = currentAccountScope(),
    page: OutfitPage = 'outfit_batch',
  ): readonly OutfitLegacyPendingRequest[] {
    if (!account.accountScope) return [];
    const owner = { businessMode, account, page };
    try {
      return lists.read(keyOf(owner), (record): asserts record is OutfitLegacyPendingRequest =>
        assertOutfitLegacyRecord(record, owner),
      );
    } catch (cause) {
      throw new Refusal('批量换装原请求无法读取，请保留本地数据并联系支持；为避免重复扣点暂不新建任务', { cause });
    }
  }

  /** Always the whole list. Gives it as it was written: copies of what is new in it. */
  function writeOutfitLegacyPending(
    owner: JournalOwner,
    given: readonly OutfitLegacyPendingRequest[],
    step: JournalStep,
  ): readonly OutfitLegacyPendingRequest[] {
    refuseUnless(given.length <= maxRecords, '未完成换装请求已达1000项，暂不能提交新任务；旧任务仍会继续查询');
    refuseUnless(new Set(given.map(({ id }) => id)).size === given.length, '换装原请求标识重复');
    const known = new Set(readOutfitLegacyPending(owner.businessMode, owner.account, owner.page));
    const records = given.map((record) => {
      if (known.has(record)) return record;
      const copy: unknown = JSON.parse(JSON.stringify(record));
      assertOutfitLegacyRecord(copy, owner);
      return copy;
    });
    const room = step === 'adds' ? records.reduce((sum, record) => sum + roomForBody(record), 0) : 0;
    const text = lists.textOf(records) + ' '.repeat(room);
    if (step === 'adds' && text.length > maxListLength) {
      throw blocked('未完成换装记录超过本地容量，暂不能提交新任务；请检查本地存储空间');
    }
    try {
      lists.write(keyOf(owner), records, text, step === 'follows');
      return records;
    } catch (cause) {
      throw blocked('本地任务记录保存失败，已停止后续提交；请检查磁盘空间', cause);
    }
  }

  return { readOutfitLegacyPending, writeOutfitLegacyPending };
}

export type OutfitJournal = ReturnType<typeof createOutfitJournal>;

const blocked = (message: string, cause?: unknown) => new Refusal(message, { code: storageBlocked, cause });

/**
 * Each request writes down its body when it leaves, which makes its record twice as long. Blanks take that room once, when
 * a batch is written down with its tasks: it either fits or doesn't start.
 */
function roomForBody({ regenerateRequest, details, taskId }: OutfitLegacyPendingRequest): number {
  if (taskId || details?.[sentBody] !== undefined) return 0;
  const { body } = legacySubmission(regenerateRequest.payload);
  return JSON.stringify({ [sentBody]: JSON.stringify(body) }).length;
}

/** The journals of this page. */
export const pageJournal = createOutfitJournal(pageStorage);

export const { readOutfitLegacyPending } = pageJournal;
