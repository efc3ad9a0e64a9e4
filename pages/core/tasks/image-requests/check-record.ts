/*
 * Decides whether a stored value may be used as the recovery record of one paid image request. The
 * ledger pair is checked first, then the identity fields, which narrow the unknown value to a
 * record. The payload is then built again and compared with what was stored, and a terminal
 * receipt, if present, is held against that rebuilt body. A failed check throws, and the record
 * itself is left unchanged.
 */
import type { AccountScopeSnapshot } from '../../base/account-scope.ts';
import { type BusinessMode, serverBusinessMode } from '../../base/business-mode.ts';
import { type Fields, isRecord } from '../../base/read-first.ts';
import { buildGenerationV2Body, type GenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import { assertGenerationV2TerminalReceipt } from '../../contracts/generation-v2/terminal-receipt.ts';
import { isPresent } from '../../contracts/record.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { parseWebAddress } from '../../contracts/web-address.ts';
import { isWholeNumber } from '../../contracts/whole-number.ts';
import { assertLedgerPair, type PendingWorkflow } from './ledger-pairs.ts';
import type { PendingImageRequest } from './pending-request.ts';
import { isUsableReferenceUrl } from './reference-addresses.ts';

/**
 * Typed as unknown so that `includes` takes a state that nothing has narrowed yet.
 */
const submissionStates: readonly unknown[] = ['unconfirmed', 'unknown', 'quote_changed', 'rejected'];

/** Task types that the service can't tell from the workspace. */
const namedTaskTypes = ['hot_clone_image', 'ecommerce_set', 'sku_image', 'detail_collage', 'buyer_show'];

/**
 * Believes a record only for the account, mode and ledger that it lies in, and only when its request can be built again
 * exactly as it was. What is wrong with a record could mean that its points are charged twice, so nothing is mended.
 */
export function assertPendingImageRequest(
  record: unknown,
  businessMode: BusinessMode,
  account: AccountScopeSnapshot,
  workflow: PendingWorkflow,
): asserts record is PendingImageRequest {
  // The page and workspace choose the rules below, so the pair is checked before either is used.
  assertLedgerPair(workflow);
  const isMultiImageSet = workflow.page === 'ecommerce_set_designer' && workflow.workspace === 'multi_image';
  // A multi-image set must have no result index, and any other record must have exactly 0. The
  // identity check stands first because it makes `record` readable.
  refuseUnless(
    isIdentified(record, businessMode, account, workflow) && record.resultIndex === (isMultiImageSet ? undefined : 0),
    '恢复记录身份不完整',
  );

  const { payload } = record.regenerateRequest;
  const body = buildGenerationV2Body(payload, record.generationSubmissionState === 'unconfirmed' ? 'quote' : 'submit');
  const taskType = expectedTaskType(workflow, payload);
  if (workflow.page === 'outfit_batch' && taskType !== 'hot_clone_image') checkOutfitReferences(body);
  if (workflow.page === 'pose_generation') checkPoseReferences(body, record.details?.poseGenerationReferenceVersion);

  const count = payload.output_count;
  // A named task type must be written in the payload. Any other may be left out, but not
  // contradicted: a poster passes with 'poster' or with no type, and fails with 'sku_image'. The
  // query path matters once there is a task id.
  const isComplete =
    payload.client_request_id === record.id &&
    payload.model === 'image_gpt_2_5' &&
    payload.workspace === workflow.workspace &&
    (isMultiImageSet ? isWholeNumber(count, 1, 12) : count === 1) &&
    (payload.task_type === taskType || !(namedTaskTypes.includes(taskType) || isPresent(payload, 'task_type'))) &&
    payload.business_mode === serverBusinessMode(businessMode) &&
    requestText(payload) === requestText(body) &&
    (!record.taskId || record.generationQueryPath === generationV2QueryPath(record.taskId));
  refuseUnless(isComplete, '恢复请求参数不完整');

  // A record without a receipt is done here. One with a receipt needs a task id, since the receipt
  // is checked against it.
  if (record.generationTerminalReceipt === undefined) return;
  refuseUnless(Boolean(record.taskId), '终态凭据缺少已受理任务身份');
  assertGenerationV2TerminalReceipt(record.generationTerminalReceipt, body, record.taskId);
}

/** What two payloads have in common when they stand for the same request. */
export function requestText(payload: Fields): string {
  // JSON text depends on key order, so both sides go through the same builder, and in the same
  // 'quote' stage, before they are compared.
  return JSON.stringify(buildGenerationV2Body(payload, 'quote'));
}

/**
 * Of the account snapshot only the scope is compared, not its generation.
 */
function isIdentified(
  record: unknown,
  businessMode: BusinessMode,
  { accountScope }: AccountScopeSnapshot,
  { page }: PendingWorkflow,
): record is PendingImageRequest {
  // Must come first, as the lines below read fields of both objects.
  if (!isRecord(record) || !isRecord(record.regenerateRequest)) return false;
  const isFilled = (value: unknown) => typeof value === 'string' && value !== '';
  return (
    record.storageAccountScope === accountScope &&
    record.businessMode === businessMode &&
    record.page === page &&
    record.selectedClientModel === 'image_gpt_2_5' &&
    record.generationRoute === 'v2' &&
    record.regenerateRequest.submitMethod === 'generation-v2' &&
    isFilled(record.id) &&
    isFilled(record.generationBatchId) &&
    submissionStates.includes(record.generationSubmissionState) &&
    typeof record.outputDir === 'string' &&
    record.outputDir.trim() !== ''
  );
}

/**
 * The order decides: page rules win over the workspace. An outfit batch is a hot clone only if its
 * payload says so; otherwise 'detail' gives 'detail_collage', and 'poster' stays 'poster'.
 */
function expectedTaskType({ page, workspace }: PendingWorkflow, payload: Fields): string {
  if (page === 'hot_clone') return 'hot_clone_image';
  if (page === 'outfit_batch' && payload.task_type === 'hot_clone_image') return 'hot_clone_image';
  if (page === 'ecommerce_set_designer' && workspace === 'multi_image') return 'ecommerce_set';
  if (workspace === 'image') return 'sku_image';
  return workspace === 'detail' ? 'detail_collage' : workspace;
}

/**
 * Entries that aren't records are dropped, so the callers' length checks refuse them: two entries,
 * one of them null, count as one.
 */
const imageReferences = (body: GenerationV2Body): Fields[] =>
  Array.isArray(body.image_refs) ? body.image_refs.filter(isRecord) : [];

/** The garment and the person who is to wear it. */
function checkOutfitReferences(body: GenerationV2Body): void {
  const references = imageReferences(body);
  const areComplete = references.every(({ asset_id: asset, url }) => asset || parseWebAddress(url, { secure: true }));
  refuseUnless(references.length === 2 && areComplete, '换装原普通图片请求需要两张完整的参考素材');
}

/**
 * Without a version two references are needed, with '3' or '3.5' three. Version '3.5' takes asset
 * ids alone, so a reference that also has a url is refused.
 */
function checkPoseReferences(body: GenerationV2Body, version: string | undefined): void {
  const isKnown = version === undefined || version === '3' || version === '3.5';
  refuseUnless(isKnown, '姿势参考请求版本无法识别，请保留原记录');
  const references = imageReferences(body);
  const areUsable = references.every(({ asset_id: asset, url }) =>
    version === '3.5' ? asset && url === undefined : asset || isUsableReferenceUrl(url),
  );
  refuseUnless(
    references.length === (version === undefined ? 2 : 3) && areUsable,
    '姿势参考生图原请求素材与版本不一致，请保留原记录',
  );
}
