import { Refusal } from '../../base/refusal.ts';
import { isAt, type TaskStatus } from '../../base/task-states.ts';
import { requireGenerationV2ImageSelection } from '../../contracts/generation-v2/capabilities/options.ts';
import {
  type GenerationV2Capabilities,
  requireGenerationV2EcommerceManualCapability,
} from '../../contracts/generation-v2/capabilities/views.ts';
import { gpt25FixedPoints } from '../../contracts/generation-v2/quote.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { runWithConcurrency } from '../concurrency.ts';
import { isLostForLong } from '../repeated-order.ts';
import { followRequest } from './follow-request.ts';
import { hasCapabilityWorkflow } from './ledger-pairs.ts';
import { mayHaveLeft, type PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent, ImageWorkflowReview } from './request-events.ts';
import { sumDecimalPoints } from './request-points.ts';
import { areDistinct, type CoordinatorOptions, createRequestSteps, eventOf, sameText } from './request-steps.ts';
import { submitRequest } from './submit-request.ts';

/** The form that the requests are made from, as it was at the press; nothing for what was written down before that. */
type DraftRevision = number | undefined;

/** Never repeats while the program runs, so that no review can be taken for another one. */
let lastReview = 0;

/**
 * Carries the paid requests of one ledger from quote to outcome, and sends each at most once. What it does next always
 * follows from the ledger; it keeps no timers and saves no results.
 */
export function createImageRequestCoordinator(options: CoordinatorOptions) {
  const { pendingWorkflow, capabilityWorkflowId, independentTaskKey, clock } = options;
  refuseUnless(hasCapabilityWorkflow(pendingWorkflow, capabilityWorkflowId), '图片能力与恢复工作流不一致');
  const steps = createRequestSteps(options);
  /** Cards of an earlier press may be closed at any moment of this one. The others still leave. */
  const isWanted = ({ id }: PendingImageRequest) => !options.isClosed?.(id);
  let review: (ImageWorkflowReview & { draftRevision: DraftRevision }) | undefined;
  let isBusy = false;
  let isHeldBack = false;

  async function exclusively<Result>(work: () => Promise<Result>): Promise<Result> {
    steps.assertLifecycle();
    refuseUnless(!isBusy, '原操作正在进行，请勿重复提交');
    isBusy = true;
    try {
      return await work();
    } finally {
      isBusy = false;
    }
  }

  function assertWanted(draftRevision?: DraftRevision): void {
    steps.assertLifecycle();
    refuseUnless(!isHeldBack, '已停止后续提交，未提交的请求没有发出');
    if (draftRevision !== undefined) steps.assertDraft(draftRevision);
  }

  /** Prepares the requests and writes down what they will cost. Nothing is sent before `confirm`. */
  async function quote(
    given: readonly PendingImageRequest[],
    draftRevision: DraftRevision,
  ): Promise<ImageWorkflowReview> {
    review = undefined;
    isHeldBack = false;
    assertWanted(draftRevision);
    refuseUnless(areDistinct(given.map(({ id }) => id)), '生成请求为空或重复');
    const requests = given.filter(isWanted);
    const isOwn = ({ details }: PendingImageRequest) => details?.ecommerceRegenerationKey === independentTaskKey;
    refuseUnless(!independentTaskKey || requests.every(isOwn), '单张任务归属不一致，本次未提交');
    for (const request of requests) {
      const mayLeave = !mayHaveLeft(request) && !steps.latestReplies.has(request.id);
      refuseUnless(mayLeave, '原请求已发送，只能按原任务恢复');
    }
    refuseWhileBatchIsOpen(requests);
    const prepared = requests.map((request) =>
      withBody(request, '准备生成', '按每张 1.50 点准备生成，实际扣点以服务端回执为准'),
    );
    await checkBeforeSending(prepared, draftRevision);

    const stored = steps.store(prepared.filter(isWanted));
    steps.announce(stored.map((record) => eventOf(record, 'awaiting_confirmation')));
    const quoted = stored.map((record) => ({
      ...withBody(record, '准备提交', record.message),
      estimatedPoints: gpt25FixedPoints(steps.bodyOf(record, 'submit').output_count),
    }));
    const totalPoints = sumDecimalPoints([0, ...quoted.map(({ estimatedPoints }) => estimatedPoints)]);
    refuseUnless(totalPoints !== null, '生成金额格式无效，本次未提交');

    const tasks = steps.store(quoted);
    const { accountScope, generation } = options.scope;
    const reviewKey = `${accountScope}:${generation}:review-${++lastReview}`;
    review = { reviewKey, totalPoints, tasks, draftRevision };
    steps.announce(tasks.map((record) => eventOf(record, 'awaiting_confirmation')));
    return structuredClone({ reviewKey, totalPoints, tasks });
  }

  /** An unsent request in the form in which it would leave now. */
  function withBody(record: PendingImageRequest, status: TaskStatus, message: string | undefined): PendingImageRequest {
    return {
      ...record,
      generationSubmissionState: 'unconfirmed',
      status,
      progress: 0,
      message,
      regenerateRequest: { submitMethod: 'generation-v2', payload: steps.bodyOf(record, 'submit') },
    };
  }

  function refuseWhileBatchIsOpen(requests: readonly PendingImageRequest[]): void {
    const ledger = steps.readRecords();
    const ids = requests.map(({ id }) => id);
    if (pendingWorkflow.page === 'outfit_batch') {
      const pairs = requests.flatMap(({ details }) => details?.outfitPairId ?? []);
      const isOther = (record: PendingImageRequest) => !ids.includes(record.id) && !isLostForLong(record, clock.now());
      const isOpen = ledger.some((record) => isOther(record) && pairs.includes(record.details?.outfitPairId ?? ''));
      refuseUnless(!isOpen, '该换装组合仍在处理中，系统会继续查询原任务');
      return;
    }
    // What was left unsent beside a lost one is nothing new.
    const added = requests.filter(({ id }) => !ledger.some((record) => record.id === id));
    const batches = added.map(({ generationBatchId }) => generationBatchId);
    const isOpen = ledger.some(
      (record) =>
        (ids.includes(record.id) && mayHaveLeft(record)) ||
        (batches.includes(record.generationBatchId) &&
          !record.taskId &&
          record.generationSubmissionState === 'unknown'),
    );
    refuseUnless(!isOpen, '本批原请求仍在自动恢复，不能重复提交同一批次');
  }

  /** Whether the results will find a place, and whether the service takes exactly these requests. */
  async function checkBeforeSending(
    records: readonly PendingImageRequest[],
    draftRevision: DraftRevision,
  ): Promise<void> {
    for (const folder of new Set(records.map(({ outputDir }) => outputDir))) {
      const isReady = folder.trim() !== '' && (await options.ensureOutputDirectory(folder)) === true;
      refuseUnless(isReady, '输出目录尚未就绪，本次未提交生成');
      steps.assertLifecycle();
    }
    assertWanted(draftRevision);
    const capabilities = await options.api.getGenerationV2Capabilities();
    steps.assertLifecycle();
    for (const record of records) checkCapability(capabilities, record);
    assertWanted(draftRevision);
  }

  function checkCapability(capabilities: GenerationV2Capabilities, record: PendingImageRequest): void {
    const body = steps.bodyOf(record, 'quote');
    const outfitWorkflow = body.task_type === 'hot_clone_image' ? 'hot_clone_image' : 'poster';
    const workflow = pendingWorkflow.page === 'outfit_batch' ? outfitWorkflow : capabilityWorkflowId;
    requireGenerationV2ImageSelection(capabilities, workflow, body);
    if (body.task_type === 'ecommerce_set' && body.input_mode === 'manual') {
      requireGenerationV2EcommerceManualCapability(capabilities);
    }
  }

  /**
   * Sends the requests of the review, once each. Once the first may leave, the form can change without harm. `onReady` is
   * waited for between the checks and the first request: where it fails, nothing leaves.
   */
  async function confirm(reviewKey: string, onReady?: () => Promise<void>): Promise<ImageRequestEvent[]> {
    if (review?.reviewKey !== reviewKey) throw new Refusal('生成准备已失效，请重新点击生成或继续原请求');
    const { draftRevision } = review;
    assertWanted(draftRevision);
    const tasks = review.tasks.filter(isWanted);
    const records = tasks.flatMap(({ id }) => steps.readRecord(id) ?? []);
    const isUnchanged =
      sameText(records, tasks) && !records.some(({ id, taskId }) => taskId || steps.latestReplies.has(id));
    refuseUnless(isUnchanged, '原请求记录已变化或已受理，不能重复提交；系统会继续查询');
    await checkBeforeSending(records, draftRevision);
    if (onReady) {
      await onReady();
      assertWanted(draftRevision);
    }
    review = undefined;
    const assertCurrent = () => assertWanted();
    const send = (record: PendingImageRequest) => submitRequest(steps, record, assertCurrent);
    return runWithConcurrency(records, send, { concurrency: options.concurrency, assertCurrent });
  }

  return {
    quote: (requests: readonly PendingImageRequest[], draftRevision?: DraftRevision) =>
      exclusively(() => quote(requests, draftRevision)),

    confirm: (reviewKey: string, onReady?: () => Promise<void>) => exclusively(() => confirm(reviewKey, onReady)),

    /** Finds out what has become of requests. It never submits. */
    recover: (ids: readonly string[]) =>
      exclusively(() =>
        runWithConcurrency(steps.recordsById(ids), (record) => followRequest(steps, record), {
          assertCurrent: steps.assertLifecycle,
        }),
      ),

    /** What is being sent stops before the next request leaves. */
    holdBack(): void {
      isHeldBack = true;
    },

    cancelUnconfirmed(ids: readonly string[]): void {
      steps.assertLifecycle();
      refuseUnless(!isBusy && !ids.some((id) => steps.latestReplies.has(id)), '请求处理中或已受理，不能放弃');
      steps.remove(ids, 'cancel-unconfirmed');
      review = undefined;
    },

    /** Lets a finished request go, once its owner has recorded the result. */
    acknowledgeTerminal(task: PendingImageRequest): void {
      steps.assertLifecycle();
      const reply = steps.terminalReplies.get(task.id);
      const savedState = reply?.partial_success === true ? 'partly' : 'saved';
      const isRecorded =
        reply !== undefined &&
        reply.task_id === task.taskId &&
        reply.task_id === steps.readRecord(task.id)?.taskId &&
        isAt(task, reply.status === 'completed' ? savedState : 'failed');
      refuseUnless(isRecorded, '原任务尚未终态或结果尚未确认保存，不能清理恢复记录');
      steps.storeOne(task);
      steps.remove([task.id], 'terminal-recorded');
      steps.latestReplies.delete(task.id);
      steps.terminalReplies.delete(task.id);
    },
  };
}

export type ImageRequestCoordinator = ReturnType<typeof createImageRequestCoordinator>;
