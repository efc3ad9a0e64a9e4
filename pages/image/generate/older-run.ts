/*
 * Sends a submission over the older road and keeps its task cards in step. The card is in the list
 * before the upload begins. Then either one request for all images goes to runOlderTask, or, for
 * several images of image_gpt, the card is replaced by one record for each image and these run
 * side by side. The upload is passed along as a function, so each path starts it at its own
 * moment. The release from beginSubmission opens the page for the next submission, at the
 * service's answer or at the latest when start ends.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import {
  type MultiImageRequestInput,
  multiImageOmbrix25Request,
  multiImageRequestForFamily,
  ombrix21MultiImageRequest,
  ombrix31MultiImageRequest,
} from '../../core/contracts/multi-image/request-bodies.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import type { TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { areStoredAsWritten } from '../../core/tasks/stored-as-written.ts';
import type { PageWorkBase } from './page-work-base.ts';
import type { ResultCards } from './result-cards.ts';
import { filesOf, requestInput, type Submission, sendingText, startText, submissionRecord } from './task-records.ts';

const failureText = '图片生成任务提交失败，请稍后重试';
const unwrittenText = '本地任务记录无法完整保存，本次未提交；请检查本地存储空间后重试';

/** A submission of the older road: one request for all images, except for several images of the 3.0 model. */
export function createOlderRun(work: PageWorkBase, { saveReply: finish }: ResultCards) {
  const { account, apiClient, businessMode, tasks } = work;

  async function start(submission: Submission): Promise<void> {
    const release = work.beginSubmission();
    const id = makeClientRequestId(`${businessMode}-multi-image`, work.session());
    const task = submissionRecord(work, submission, id);
    // Comes before the upload, because the later steps patch this card by its id and the fan-out
    // refuses to go on without it.
    tasks.upsertGenerationTask(task);
    work.select(task);
    work.show(startText(filesOf(submission.images)));
    const upload = () => uploadedInput(submission, id);
    // A task holds its count as text, hence '1'. One image of image_gpt takes the plain path;
    // three are fanned out.
    if (task.selectedClientModel === 'image_gpt' && task.outputCount !== '1')
      await fanOutGptRequests(id, upload, release);
    else {
      // A function and not a value, so nothing is uploaded until runOlderTask asks for the body.
      const body = async () => bodyOf(await upload());
      const words = { unstable: '服务端连接波动', failure: failureText };
      const tell = (message: string, hasFailed: boolean) => work.showMessageOf(id, message, hasFailed);
      await runOlderTask(apiClient, { task, body, words, onAnswered: release, tell, finish }, work);
    }
    // onAnswered may have called it already. This call covers the ways out that never came to an
    // answer, so release has to bear being called twice.
    release();
  }

  async function uploadedInput(submission: Submission, id: string): Promise<MultiImageRequestInput> {
    const files = filesOf(submission.images);
    const uploaded = await work.upload(apiClient, files);
    // Stands before the patch, so that an account switched to during the upload gets no changes
    // from this submission.
    refuseUnless(work.isWanted(), '账号已切换，本次未提交');
    const message = files.length > 0 ? `已上传 ${files.length} 张参考图` : '无参考图，直接提交任务';
    tasks.patchGenerationTask(id, { status: '提交任务', progress: 40, message });
    work.show(sendingText);
    return requestInput(submission, uploaded, businessMode, id);
  }

  /** One request for each image, all at once. The next submission may come when the service has answered them all. */
  async function fanOutGptRequests(
    id: string,
    upload: () => Promise<MultiImageRequestInput>,
    release: () => void,
  ): Promise<void> {
    try {
      // Checked before the upload, so no files are sent for a card that storage didn't keep.
      refuseUnless(work.storedTask(id) !== undefined, unwrittenText);
      const input = await upload();
      if (!work.isWanted()) return;
      // Read anew, because the seller can close the card while the files are uploading; that calls
      // the order off before any record is made.
      const submission = work.storedTask(id);
      refuseUnless(submission !== undefined, '任务卡片已关闭，本次未提交');
      const records = store(input, submission);
      // Counts down the answers: with three records the third one releases. It relies on a single
      // call from each run.
      let openCount = records.length;
      const onAnswered = () => {
        openCount -= 1;
        if (openCount === 0) release();
      };
      const words: TaskWords = { failure: '图片生成失败', failed: () => ({ status: '生成失败' }) };
      const run = (task: StoredGenerationTask) => {
        const body = task.regenerateRequest?.payload ?? {};
        const tell = (message: string, hasFailed: boolean) => work.showMessageFor(task.id, message, hasFailed);
        return runOlderTask(apiClient, { task, body, words, onAnswered, tell, finish }, work);
      };
      await Promise.all(records.map(run));
    } catch (error) {
      if (!work.isWanted()) return;
      const message = messageForSeller(error, failureText);
      // The id is that of the submission's own card, which is still in the list when the error
      // came before store replaced it.
      noteUnsent(id, message);
      work.show(message, true);
    }
  }

  /** One task for each image takes the place of the submission's own. Only what is read back may be sent. */
  function store(input: MultiImageRequestInput, submission: StoredGenerationTask): StoredGenerationTask[] {
    const updatedAt = new Date().toISOString();
    // An id of "a" with three images gives a-1, a-2 and a-3. Card and request share the id, so
    // either can be found by the other.
    const requests = Array.from({ length: input.outputCount }, (_, index) => {
      const id = `${input.clientRequestId}-${index + 1}`;
      return { id, payload: multiImageRequestForFamily({ ...input, outputCount: 1, clientRequestId: id }) };
    });
    // The submission is spread first, so the fields below it win. Each record has one result,
    // hence index 0 and count '1'; its place in the order remains in the details, as in 2/3.
    const records = requests.map(
      ({ id, payload }, index): StoredGenerationTask => ({
        ...submission,
        id,
        storageAccountScope: account.accountScope,
        resultIndex: 0,
        outputCount: '1',
        status: '提交任务',
        progress: 40,
        chargedPoints: '',
        estimatedPoints: '',
        regenerateRequest: { submitMethod: 'generation', payload },
        details: { ...submission.details, 结果序号: `${index + 1}/${requests.length}` },
        message: '正在提交单张图片任务',
        updatedAt,
      }),
    );
    work.putFirst(records, (id) => id === submission.id);
    // Looks at what storage holds now and not at the records in memory. One that is missing or
    // differs holds back the whole batch, and all its cards are closed before the refusal is
    // thrown.
    const isWritten = areStoredAsWritten(tasks.loadGenerationTasks(), requests, 'generation', account.accountScope);
    if (!isWritten) for (const { id } of requests) noteUnsent(id, unwrittenText);
    refuseUnless(isWritten, unwrittenText);
    return records;
  }

  function noteUnsent(id: string, message: string): void {
    const unsent = { progress: 100, chargedPoints: '0', generationSubmissionState: undefined };
    tasks.patchGenerationTask(id, { ...unsent, status: '提交失败', message });
  }

  return { start };
}

/**
 * The three ombrix families have bodies of their own. Any other family, a single image of the 3.0
 * model included, falls through to the shared builder, so a new family needs a branch only if its
 * body differs.
 */
function bodyOf(input: MultiImageRequestInput): Fields {
  if (input.modelFamily === 'ombrix21') return ombrix21MultiImageRequest(input);
  if (input.modelFamily === 'ombrix25') return multiImageOmbrix25Request(input);
  return input.modelFamily === 'ombrix31' ? ombrix31MultiImageRequest(input) : multiImageRequestForFamily(input);
}
