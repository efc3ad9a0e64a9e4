import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { PoseSubmitReceipt } from '../../core/api/pose/receipts.ts';
import type { PoseCapabilities, PoseQuote } from '../../core/api/pose/requests.ts';
import type { PoseTaskView } from '../../core/api/pose/task-view.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { refuseFullDisk } from '../../core/base/full-disk.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { PosePendingRecord, PoseRequestTags } from './pending-records.ts';
import { createPendingRecords, notStored, type PoseStorage } from './pending-storage.ts';
import {
  isPrecheckRejectedError,
  isQuoteChangedError,
  isRefusedForGood,
  neverAccepted,
  refusalReason,
  statusOf,
  wasNeverAccepted,
} from './refusals.ts';
import { buildPoseRequestBody, type PoseRequestBody, type PoseRequestInput } from './request-body.ts';

interface PendingParts {
  accountScope: string;
  storage: PoseStorage;
  api: Pick<ApiClient, 'submitPose' | 'findPoseTaskByRequest'>;
}

type NamedInput = PoseRequestInput & { clientRequestId: string };

/**
 * The account's paid requests. Each is written down before it leaves and leaves once; how it ended is looked up by its id.
 * A new attempt is a new request.
 */
export function createPosePendingStore({ accountScope, storage, api }: PendingParts) {
  refuseUnless(Boolean(accountScope.trim()), '未确认当前账号');

  const assertCurrent = () => {
    const current = currentAccountScope();
    refuseUnless(isAccountScopeCurrent(current) && current.accountScope === accountScope, '账号已切换');
  };

  const { isReadable, readAll, find, write, clear, assertReadable } = createPendingRecords(storage, accountScope);

  function writeBeforeSending(record: PosePendingRecord): void {
    assertReadable();
    try {
      write(record);
    } catch (cause) {
      throw new Refusal(notStored, { cause });
    }
  }

  /** Adds what the service has answered. */
  function note(record: PosePendingRecord): void {
    try {
      write(record);
    } catch {
      // The store is full: the record stays open, and is looked up once more.
    }
  }

  async function send(body: PoseRequestBody, tags: PoseRequestTags): Promise<PoseSubmitReceipt> {
    const { clientRequestId: id, modelId } = body;
    await refuseFullDisk();
    assertCurrent();
    refuseUnless(!find(id), '该任务正在处理中');
    const record: PosePendingRecord = { status: 'submit_unknown', body, ...tags };
    writeBeforeSending(record);
    try {
      const receipt = await api.submitPose(body);
      refuseUnless(Boolean(receipt.mainTaskId), '提交回执缺少任务标识');
      assertCurrent();
      accept(record, receipt);
      return receipt;
    } catch (error) {
      if (isQuoteChangedError(error)) {
        refuseUnless(!isOnNewerRoad(modelId), '正在恢复连接');
        write({ ...record, status: 'quote_changed' });
        throw new Refusal('报价已变化，请再次点击立即生成以获取新报价', { cause: error });
      }
      if (isRefusedForGood(error)) clear(id);
      else if (refusalReason(error)) return await askAfterRefusal(record, error);
      throw error;
    }
  }

  const accept = ({ refusal: _, ...record }: PosePendingRecord, { mainTaskId, queryRoute }: TaskName) =>
    note({ ...record, status: 'accepted', mainTaskId, ...(queryRoute && { queryRoute }) });

  /** The second answer that it takes to give a refused request up. */
  async function askAfterRefusal(record: PosePendingRecord, error: unknown): Promise<PoseSubmitReceipt> {
    // Also when the account has signed out meanwhile: else its request would stay open for good.
    note({ ...record, refusal: refusalReason(error) });
    const found = await recover(record.body.clientRequestId).catch((outcome: unknown) => {
      if (wasNeverAccepted(outcome)) throw outcome;
      return null;
    });
    if (found) return found;
    throw error;
  }

  /** Asks the service what became of a request. Null: it can't say yet. */
  async function recover(id: string): Promise<PoseTaskView | null> {
    const record = find(id);
    if (!record || record.status === 'quote_changed') return null;
    assertCurrent();
    try {
      const view = await api.findPoseTaskByRequest(id);
      assertCurrent();
      if (!view) return null;
      refuseUnless(Boolean(view.mainTaskId), '任务查询回执缺少标识');
      accept(find(id) ?? record, view);
      return view;
    } catch (error) {
      const isUnknown = statusOf(error) === 404;
      if (!isUnknown && !isPrecheckRejectedError(error)) throw error;
      assertCurrent();
      const { status, mainTaskId, refusal, body } = find(id) ?? record;
      const isOpen = status === 'submit_unknown' && !mainTaskId;
      if (isOpen && isUnknown && refusal) {
        clear(id);
        throw neverAccepted(refusal, error);
      }
      if (isUnknown) return null;
      if (!isOpen || !isOnNewerRoad(body.modelId)) throw error;
      clear(id);
      throw neverAccepted('原请求未受理，未开始扣点；请检查后重新生成', error);
    }
  }

  return {
    isReadable,
    readAll,
    find,
    clear,
    recover,

    /** Its task ended without a picture: nobody needs to ask about it any more. False: that was known. */
    noteEnd(id: string): boolean {
      const record = find(id);
      const isNews = record !== undefined && !record.hasEnded;
      if (isNews) note({ ...record, hasEnded: true });
      return isNews;
    },

    /** Sends a request at the quoted price. */
    async submit(
      input: NamedInput,
      capabilities: PoseCapabilities,
      { modelId, pricingKey }: PoseQuote,
      tags: PoseRequestTags = {},
    ): Promise<PoseSubmitReceipt> {
      assertCurrent();
      refuseUnless(!isOnNewerRoad(input.modelId), '3.5 请直接提交生成');
      const isQuoted = modelId === input.modelId && Boolean(pricingKey?.trim());
      refuseUnless(isQuoted, '报价与当前模型不一致，请重新确认');
      return send(buildPoseRequestBody({ ...input, pricingKey }, capabilities), tags);
    },

    /** Sends a request on the newer road, where pictures have a fixed price. */
    async submitDirect(
      input: NamedInput,
      capabilities: PoseCapabilities,
      tags: PoseRequestTags = {},
    ): Promise<PoseSubmitReceipt> {
      assertCurrent();
      refuseUnless(isOnNewerRoad(input.modelId), '当前模型需要服务端报价');
      return send(buildPoseRequestBody(input, capabilities), tags);
    },
  };
}

type TaskName = Pick<PoseSubmitReceipt, 'mainTaskId' | 'queryRoute'>;

export type PosePendingStore = ReturnType<typeof createPosePendingStore>;
