/*
 * Saves a generation-v2 task from the service's history list once more. If a matching record here
 * holds the order itself, the work goes to resaveHistoryV2Task. Otherwise the service is asked,
 * its reply becomes a terminal receipt, and a record is built from that receipt, the listing and
 * any fields already stored. Market, identity and image count are checked before the first write,
 * so an entry refused on those grounds leaves the store as it was. Writes made here go through
 * writeHistoryV2Record, which checks the account and the identity again each time.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { SliceSpec, StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { assertGenerationV2Task } from '../../core/contracts/generation-v2/task-reply.ts';
import {
  buildGenerationV2TerminalReceipt,
  type GenerationV2TerminalReceipt,
  generationV2TerminalReceiptHasResults,
} from '../../core/contracts/generation-v2/terminal-receipt.ts';
import { isPresent } from '../../core/contracts/record.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { savedResultFields } from '../../core/tasks/image-requests/saved-results.ts';
import { publicTaskFailureMessage } from '../../core/tasks/public-texts.ts';
import { saveOutcomeMessage } from '../../core/tasks/saving/save-results.ts';
import { saveTaskResults } from '../../core/tasks/saving/save-task-results.ts';
import { slicedImagesFromResult } from '../../core/tasks/slicing/slice-result.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { upsertGenerationTask } from '../../core/tasks/store/task-store.ts';
import { Unfetched } from '../../core/tasks/unfetched.ts';
import { type HistoryWork, historyCopy, isListedAs, storedTask } from './history-work.ts';
import type { ListedTask } from './listed-task.ts';
import { resaveHistoryV2Task } from './resave-v2-task.ts';
import { historyPageFromWorkspace, serverItemMode } from './server-items.ts';
import { identityOf, matchingV2TaskRecords, type TaskIdentity } from './task-identity.ts';
import { isV2ImageRequest, outputFields } from './v2-request.ts';

/** Always the same, and cut edge to edge: the ratio that it was ordered with needn't be known. */
const buyerShowSlice: SliceSpec = { ...legacySliceSpec('buyer_show', {}), tileRatio: '' };

/** Saves a task of the newer road that the service lists. The first time it gets a record of its own, before its files. */
export async function resaveV2Record(work: HistoryWork, listed: ListedTask): Promise<string> {
  const { item, taskId, workspace } = listed;
  const isOwnMode = ['', work.businessMode].includes(serverItemMode(item));
  refuseUnless(isOwnMode, '历史任务属于其他业务工作区，请切换到原工作区恢复');
  const identity = identityOf(listed);
  const { clientRequestId, model } = identity;
  // Records that match without being an order still matter further down: if there is one,
  // intermediate steps aren't written.
  const records = matchingV2TaskRecords(identity, work);
  const ordered = records.find(isV2ImageRequest);
  if (ordered) return resaveHistoryV2Task(work, ordered);
  // Without the order, the grid of a main picture or detail sheet is unknown, so it is refused
  // before the service is asked. A buyer show passes, because its grid is fixed in buyerShowSlice.
  const isCollage = model === 'image_gpt_2_5' && /product_main|detail|母图|详情/i.test(workspace);
  refuseUnless(!isCollage, '这条母图历史缺少原网格请求，请从原工作流恢复；不会把一张母图标记为完整切片');

  const reply = await work.apiClient.queryTask(taskId, 'v2', model);
  // The account or page may have changed during the query, so this stands before the reply is
  // judged or anything is written.
  if (!work.isCurrent()) return '账号或页面已切换，请返回原页面重新保存';
  const count = Number(listed.outputCount);
  const task = assertGenerationV2Task(reply, taskId, model, clientRequestId);
  // A missing count becomes NaN and an empty one 0, and both are refused. A listing of 2 against a
  // reply of 1 is refused as well, while a reply that names no count lets the listing's number
  // stand.
  const isSameCount =
    Number.isInteger(count) && count >= 1 && (!isPresent(task, 'output_count') || task.output_count === count);
  refuseUnless(isSameCount, '记录中的图片数量不一致，请返回生成页面查看原任务');
  const request = { model, client_request_id: clientRequestId, output_count: count };
  const receipt = buildGenerationV2TerminalReceipt(reply, request, taskId);

  const record = recordOf(work, listed, identity, receipt);
  // Every write starts from the same base record, so changes of an earlier write don't carry over:
  // after a status was written, a write without one puts '待保存结果' back.
  const write = (changes: Partial<StoredGenerationTask>) =>
    writeHistoryV2Record(work, identity, { ...record, ...changes });
  /** One that was saved before keeps what it says until this has ended: on a drive that hangs it never may. */
  const writeStep = (changes: Partial<StoredGenerationTask>) => records.length === 0 && write(changes);
  if (receipt.status === 'failed') {
    const message = publicTaskFailureMessage(reply);
    // A failure is a final answer, so it is written even over a record that was here before.
    write({ status: '生成失败', message });
    return message;
  }
  if (!generationV2TerminalReceiptHasResults(receipt)) {
    const message = '结果同步中';
    writeStep({ status: '等待恢复', message });
    throw new Refusal(message);
  }
  // A new task has its record before its first file, so a save that breaks off leaves something to
  // take up again.
  writeStep({});
  const { saveAs } = record;
  try {
    // Cutting stands inside the try so that a failed cut is recorded as a failed save.
    const images = saveAs?.slice ? await slicedImagesFromResult(receipt, saveAs.slice) : receipt.data.result_urls;
    const prepared = { ...record, generationPreparedResultImages: images };
    const outcome = await saveTaskResults(record, receipt, {
      press: work.press,
      images,
      copy: historyCopy(work.businessMode, record.page ?? '', taskId),
      describe: (saved, folder) => ({
        ...savedResultFields({ ...prepared, outputDir: folder }, saved, receipt.partial_success),
        message: saveOutcomeMessage(saved),
      }),
      note: write,
      isWanted: work.isCurrent,
    });
    return outcome ? saveOutcomeMessage(outcome) : '账号或页面已切换，请返回原页面查看保存结果';
  } catch (error) {
    const message = `${messageForSeller(error)}；原任务与输出索引已保留，请重试保存`;
    write({ status: '保存失败', message, isUnfetched: error instanceof Unfetched });
    throw error;
  }
}

function recordOf(
  { businessMode, account, userName }: HistoryWork,
  { page, workspace, title, operator, outputCount, outputDir }: ListedTask,
  { clientRequestId, taskId, model, queryPath }: TaskIdentity,
  receipt: GenerationV2TerminalReceipt,
): StoredGenerationTask {
  // The stored record is the base and the fields below override it. The listing fills page and
  // workspace only where they are missing, title and operator also where they are empty.
  const stored = storedTask(clientRequestId);
  const images = receipt.data.result_urls;
  const isBuyerShow = model === 'image_gpt_2_5' && historyPageFromWorkspace(workspace) === 'buyer_show';
  const now = new Date().toISOString();
  return {
    ...stored,
    id: clientRequestId,
    storageAccountScope: account.accountScope,
    taskId,
    generationRoute: 'v2',
    generationQueryPath: queryPath,
    businessMode,
    // A task that is known here stays on its page.
    page: stored?.page ?? page,
    workspace: stored?.workspace ?? workspace,
    title: stored?.title || title,
    operator: stored?.operator || operator || userName,
    outputCount: isBuyerShow ? String(buyerShowSlice.displayOutputCount) : outputCount,
    outputDir,
    ...(isBuyerShow && { saveAs: { ...stored?.saveAs, slice: buyerShowSlice } }),
    status: '待保存结果',
    progress: 100,
    ...(model === 'image_gpt_2_5' && { selectedClientModel: model }),
    generationTerminalReceipt: { ...receipt },
    generationOriginalResultImages: images,
    resultImages: images,
    ...outputFields(receipt),
    generationPreparedResultImages: [],
    chargedPoints: receipt.charged_points,
    createdAt: stored?.createdAt ?? now,
    updatedAt: now,
  };
}

/**
 * Account and identity are checked right before the write, since either may have changed during an
 * await. The result of the match isn't used: only its throwing can stop the write. The last check
 * makes sure that the record is really listed before anyone relies on it.
 */
function writeHistoryV2Record(work: HistoryWork, identity: TaskIdentity, record: StoredGenerationTask): void {
  refuseUnless(work.isCurrent(), '账号或页面已切换，请在原页面恢复结果');
  matchingV2TaskRecords(identity, work);
  upsertGenerationTask(record);
  refuseUnless(isListedAs(record), '历史结果尚未完整写入，请保留原任务后重试保存');
}
