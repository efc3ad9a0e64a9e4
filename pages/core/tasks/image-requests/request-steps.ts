import type { ApiClient } from '../../api/client/create-client.ts';
import { type AccountScopeSnapshot, isAccountScopeCurrent } from '../../base/account-scope.ts';
import type { BusinessMode } from '../../base/business-mode.ts';
import { Refusal } from '../../base/refusal.ts';
import { buildGenerationV2Body, type GenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import type { GenerationV2TaskReply } from '../../contracts/generation-v2/task-reply.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import type { Clock } from '../clock.ts';
import { formChanged } from '../notice.ts';
import type { ImageRecoveryLedger, RemovalReason } from './ledger.ts';
import type { PendingWorkflow } from './ledger-pairs.ts';
import type { PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent, ImageRequestState, RequestWords } from './request-events.ts';

export interface CoordinatorOptions {
  api: Pick<
    ApiClient,
    'getGenerationV2Capabilities' | 'submitGenerationV2' | 'queryTask' | 'lookupGenerationV2Request'
  >;
  ledger: ImageRecoveryLedger;
  /** The account that was signed in when the coordinator was made. */
  scope: AccountScopeSnapshot;
  businessMode: BusinessMode;
  pendingWorkflow: PendingWorkflow;
  capabilityWorkflowId: string;
  /** Leaves all requests alone but those of one image that is made apart from its set. */
  independentTaskKey?: string | undefined;
  /** Whether the screen that made the coordinator still wants its work. */
  isLifecycleCurrent: () => boolean;
  /** Whether the page's form is still as it was at that revision. */
  isDraftCurrent: (revision: number) => boolean;
  /** Resolves to true when results can be saved there. */
  ensureOutputDirectory: (folder: string) => Promise<boolean>;
  /** Gets every step of every request; steps that many requests take at once come together. */
  onTasksChanged: (events: readonly ImageRequestEvent[]) => void;
  /** Called once the ledger says so, in the instant before the request leaves. */
  onLeaving?: (request: PendingImageRequest) => void;
  /** How many requests leave at once. */
  concurrency?: number | undefined;
  words?: RequestWords | undefined;
  keepsUnsent?: boolean | undefined;
  /** Whether the seller has given up the request by closing its card. */
  isClosed?: (id: string) => boolean;
  clock: Clock;
}

/** What a coordinator remembers beside the ledger, and the small steps of which its operations are made. */
export function createRequestSteps(options: CoordinatorOptions) {
  const { ledger, scope, businessMode, pendingWorkflow, independentTaskKey } = options;
  /** By request: the last reply that was applied to it. Whatever has one was accepted. */
  const latestReplies = new Map<string, GenerationV2TaskReply>();
  /** By request: the final reply whose result the owner hasn't acknowledged yet. */
  const terminalReplies = new Map<string, GenerationV2TaskReply>();

  function assertLifecycle(): void {
    refuseUnless(options.isLifecycleCurrent(), '页面已切换，原请求仍保留；返回原工作区后会继续查询');
    refuseUnless(isAccountScopeCurrent(scope), '账号已切换，原操作已停止；登录原账号后会继续查询');
  }

  function assertDraft(revision: number): void {
    assertLifecycle();
    const isUnchanged = options.isDraftCurrent(revision);
    refuseUnless(isUnchanged, '生成参数已变化，尚未提交；请重新点击生成或继续原请求', formChanged);
  }

  function readRecords(): readonly PendingImageRequest[] {
    const records = ledger.readImageRecoveryLedger(businessMode, scope, pendingWorkflow);
    const isOwn = ({ details }: PendingImageRequest) => details?.ecommerceRegenerationKey === independentTaskKey;
    return independentTaskKey === undefined ? records : records.filter(isOwn);
  }

  /** The request as the ledger holds it now; nothing when it has left the ledger. */
  const readRecord = (id: string) => readRecords().find((record) => record.id === id);

  function recordsById(ids: readonly string[]): PendingImageRequest[] {
    refuseUnless(areDistinct(ids), '原请求标识为空或重复');
    const records = readRecords();
    return ids.map((id) => {
      const record = records.find((one) => one.id === id);
      if (!record) throw new Refusal('原请求记录缺失，不能新建请求替代');
      return record;
    });
  }

  /** Writes the records and gives them as they were read back: only what is known to be stored may be acted upon. */
  function store(records: readonly PendingImageRequest[]): PendingImageRequest[] {
    if (records.length === 0) return [];
    ledger.mergeImageRecoveryRecords(businessMode, records, scope, pendingWorkflow);
    const stored = recordsById(records.map(({ id }) => id));
    refuseUnless(sameText(stored, records), '原请求无法完整保存，本次未提交；请保留本地记录');
    return stored;
  }

  function storeOne(record: PendingImageRequest): PendingImageRequest {
    const [stored] = store([record]);
    return stored ?? record;
  }

  const remove = (ids: readonly string[], reason: RemovalReason) =>
    ledger.removeImageRecoveryRecords(businessMode, ids, reason, scope, pendingWorkflow);

  function announce(events: readonly ImageRequestEvent[]): void {
    assertLifecycle();
    options.onTasksChanged(events);
  }

  function emit(
    task: PendingImageRequest,
    state: ImageRequestState,
    more?: Pick<ImageRequestEvent, 'message' | 'response'>,
  ): ImageRequestEvent {
    const event = eventOf(task, state, more);
    announce([event]);
    return event;
  }

  /** The request's body in the one form in which it is sent, once it is certain that it is this ledger's. */
  function bodyOf(record: PendingImageRequest, form: 'quote' | 'submit'): GenerationV2Body {
    const { submitMethod, payload } = record.regenerateRequest;
    refuseUnless(!record.generationTerminalReceipt || Boolean(record.taskId), '终态凭据缺少受理任务号，不能重新提交');
    refuseUnless(submitMethod === 'generation-v2', '缺少图片原请求，不能改走旧接口');
    const body = buildGenerationV2Body(payload, form);
    const isSame =
      body.model === 'image_gpt_2_5' &&
      body.client_request_id === record.id &&
      body.workspace === pendingWorkflow.workspace;
    refuseUnless(isSame, '原图片请求身份不一致');
    return body;
  }

  return {
    ...options,
    latestReplies,
    terminalReplies,
    assertLifecycle,
    assertDraft,
    readRecords,
    readRecord,
    recordsById,
    store,
    storeOne,
    remove,
    announce,
    emit,
    bodyOf,
  };
}

export type RequestSteps = ReturnType<typeof createRequestSteps>;

export function eventOf(
  task: PendingImageRequest,
  state: ImageRequestState,
  more: Pick<ImageRequestEvent, 'message' | 'response'> = {},
): ImageRequestEvent {
  const taskId = more.response?.task_id;
  return { task, state, taskId: typeof taskId === 'string' ? taskId : task.taskId, ...more };
}

/** Somebody else has taken the request further, perhaps to its end: nothing is left to write. */
export const takenUpElsewhere = (request: PendingImageRequest) => eventOf(request, 'accepted');

/** Records and bodies keep their key order, so equal content has equal text. */
export const sameText = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export const areDistinct = (ids: readonly string[]) => ids.length > 0 && new Set(ids).size === ids.length;
