import type { AccountScopeSnapshot } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import type { TextStore } from '../core/base/page-storage.ts';
import { isRecord } from '../core/base/read-first.ts';
import { Refusal } from '../core/base/refusal.ts';
import { videoToolsJournalKey } from '../core/base/storage-keys.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { createRequestLists } from '../core/tasks/request-lists.ts';

/** A paid request that has left, or is about to, and hasn't been seen in the service's list of jobs. */
export interface ToolRequest {
  /** Its client request id. */
  id: string;
  preparationId: string;
  tool: string;
  resolution: string;
  fileName: string;
  /** Absent in records of earlier versions. */
  bytes?: number;
  /** Milliseconds. */
  createdAt: number;
}

/** The same account may pay from several purses, and each market has its own page. */
export function toolJournalKey(
  { accountScope }: AccountScopeSnapshot,
  session: Pick<LoginSession, 'billing_account_id'> | null,
  businessMode: BusinessMode,
): string {
  return `${videoToolsJournalKey}:${accountScope}:billing-${session?.billing_account_id ?? ''}:${businessMode}`;
}

/** What is written is read back. A list that can't be read is left as it is, and holds up new requests. */
export function createToolJournal(storage: TextStore, key: string) {
  const lists = createRequestLists<ToolRequest>(storage);
  function read(): readonly ToolRequest[] {
    try {
      return lists.read(key, assertToolRequest);
    } catch (cause) {
      throw new Refusal('视频处理记录无法读取；请保留本地数据并联系支持，为避免重复扣点暂不创建新任务', { cause });
    }
  }
  function write(records: readonly ToolRequest[], startsNothing: boolean): void {
    try {
      lists.write(key, records, lists.textOf(records), startsNothing);
    } catch (cause) {
      throw new Refusal('视频处理记录无法完整保存，本次未提交；请检查本地存储空间后重试', { cause });
    }
  }
  return {
    read,
    add: (request: ToolRequest) => write([...read(), request], false),
    remove(ids: readonly string[]) {
      const left = read().filter(({ id }) => !ids.includes(id));
      if (left.length < read().length) write(left, true);
    },
  };
}

export type ToolJournal = ReturnType<typeof createToolJournal>;

function assertToolRequest(record: unknown): asserts record is ToolRequest {
  const names = ['id', 'preparationId', 'tool', 'resolution', 'fileName'] as const;
  const isWhole = isRecord(record) && names.every((name) => typeof record[name] === 'string');
  refuseUnless(isWhole && Number.isFinite(record.createdAt), 'not the record of a request');
}
