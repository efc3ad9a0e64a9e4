import { type AccountScopeSnapshot, accountScopedKey, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { TextStore } from '../../core/base/page-storage.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { accountKeys } from '../../core/base/storage-keys.ts';
import type { ChangeMark } from '../document/document.ts';

/** A run that was asked for and whose end isn't known yet. */
export interface RunEntry {
  nodeId: string;
  /** Exactly what is sent. */
  request: ChangeMark;
  /** What the run was started from. */
  snapshot: {
    editor: Fields;
    references: readonly Fields[];
    /** Of the card's content. The result raises it. */
    version?: number;
    /** Cards that get pictures of this run too. */
    otherNodeIds?: readonly string[];
  };
  /** Absent until the service has named the run. */
  runId?: string;
}

export type RunEntries = ReadonlyMap<string, RunEntry>;

const mostCharacters = 2_000_000;

const unreadable = '画布原请求恢复记录无法读取，请保留本地数据并联系支持；暂不创建新任务';
const unwritten = '画布原请求未能完整保存，本次不创建新任务；请保留本地数据后重试';

/** The runs of a canvas that are under way, at most one for each card. What it throws keeps a run from being sent. */
export function createCanvasRunJournal(canvasId: string, account: AccountScopeSnapshot, store: () => TextStore) {
  const key = accountScopedKey(`${accountKeys.pendingCanvasRuns}:${encodeURIComponent(canvasId)}`, account);

  function checkAccount(): void {
    if (!canvasId || !isAccountScopeCurrent(account)) throw new Error('账号已切换，本次未提交');
  }

  function read(): Map<string, RunEntry> {
    checkAccount();
    try {
      const text = store().getItem(key);
      const list: unknown = text === null ? [] : JSON.parse(text);
      if (!Array.isArray(list) || !list.every(isEntry)) throw new Error('恢复记录不完整');
      const entries = new Map(list.map((entry) => [entry.nodeId, entry]));
      if (entries.size !== list.length) throw new Error('恢复记录重复');
      return entries;
    } catch (cause) {
      throw new Error(unreadable, { cause });
    }
  }

  function write(entries: RunEntries): void {
    const text = JSON.stringify([...entries.values()]);
    if (text.length > mostCharacters) throw new Error('本地任务记录空间不足，请联系客服');
    let isStored = false;
    try {
      store().setItem(key, text);
      isStored = store().getItem(key) === text;
    } catch (cause) {
      throw new Error(unwritten, { cause });
    }
    if (!isStored) throw new Error(unwritten);
  }

  return {
    read,

    /** A run that is there already can only get its id. */
    put(entry: RunEntry): void {
      if (!isEntry(entry)) throw new Error('恢复记录不完整');
      const entries = read();
      const known = entries.get(entry.nodeId);
      const isSame = !known || contentOf(known) === contentOf(entry);
      if (!isSame || (known?.runId && known.runId !== entry.runId)) throw new Error('此节点正在处理中');
      write(entries.set(entry.nodeId, entry));
    },

    /** The run has ended, or was never taken on. */
    settle(nodeId: string, operationId: string): void {
      const entries = read();
      const known = entries.get(nodeId);
      if (!known) return;
      if (known.request.client_op_id !== operationId) throw new Error('原任务编号不一致，保留恢复记录');
      entries.delete(nodeId);
      write(entries);
    },
  };
}

export type RunJournal = ReturnType<typeof createCanvasRunJournal>;

const contentOf = ({ request, snapshot }: RunEntry) => JSON.stringify([request, snapshot]);

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

const isTextList = (value: unknown) => Array.isArray(value) && value.every(isText);

function isOperationId(value: unknown): boolean {
  const isPlain = isText(value) && value.trim() !== '' && value.length <= 120;
  return isPlain && [...value].every((character) => character >= ' ');
}

function isEntry(value: unknown): value is RunEntry {
  if (!isRecord(value) || !isText(value.nodeId) || !isRecord(value.request) || !isRecord(value.snapshot)) return false;
  const { expected_revision: revision, client_op_id: operationId, dry_run: dryRun, ...others } = value.request;
  const isRequest = Number.isSafeInteger(revision) && Number(revision) >= 0 && isOperationId(operationId);
  return (
    isRequest &&
    dryRun !== true &&
    Object.keys(others).length === 0 &&
    isRecord(value.snapshot.editor) &&
    Array.isArray(value.snapshot.references) &&
    (value.snapshot.otherNodeIds === undefined || isTextList(value.snapshot.otherNodeIds)) &&
    (value.runId === undefined || isText(value.runId))
  );
}
