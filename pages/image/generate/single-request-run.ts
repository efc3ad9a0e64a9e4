/*
 * Starts a submission of the older route: it stores and shows a record, uploads the reference
 * images, and sends either one request for all images or, for several images of one model, hands
 * over to the fan-out. The upload is passed along as a function, so that it runs, and may fail,
 * within the path chosen. Both paths use the id of the record, which therefore has to be stored
 * first.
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
import { runOlderTask } from '../../core/tasks/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import type { PageWorkBase } from './page-work-base.ts';
import type { FanOut } from './per-image-requests.ts';
import type { ResultCards } from './result-cards.ts';
import { filesOf, requestInput, type Submission, startText, submissionRecord } from './task-records.ts';

/**
 * Fallback words for both paths, when the error itself has none for the seller.
 */
const failureText = '图片生成任务提交失败，请稍后重试';

/** A submission of the older route: one request for all images, except for several images of the 3.0 model. */
export function createSingleRequestRun(work: PageWorkBase, { saveReply }: ResultCards, fanOutGptRequests: FanOut) {
  async function start(submission: Submission): Promise<void> {
    const release = work.beginSubmission();
    // Names the record and also goes into the request's input, which ties the two together.
    const id = makeClientRequestId(`${work.businessMode}-multi-image`, work.session());
    const task = submissionRecord(work, submission, id);
    work.tasks.upsertGenerationTask(task);
    work.select(task);
    work.show(startText(filesOf(submission.images)));
    const upload = () => uploadedInput(submission, id);
    // The output count is text, so it is compared with '1'. A single image of this model takes the
    // ordinary path.
    if (task.selectedClientModel === 'image_gpt' && task.outputCount !== '1') await fanOut(id, upload, release);
    else await run(task, upload, release);
    // Both paths get this function too and may call it earlier. Here it covers an end at which
    // they didn't.
    release();
  }

  // Patches the stored record only after the upload has succeeded, so a failed upload never shows
  // the task as being submitted.
  async function uploadedInput(submission: Submission, id: string): Promise<MultiImageRequestInput> {
    const files = filesOf(submission.images);
    const uploaded = await work.upload(work.apiClient, files);
    const message = files.length > 0 ? `已上传 ${files.length} 张参考图` : '无参考图，直接提交任务';
    work.tasks.patchGenerationTask(id, { status: '提交任务', progress: 40, message });
    return requestInput(submission, uploaded, work.businessMode, id);
  }

  async function fanOut(id: string, upload: () => Promise<MultiImageRequestInput>, release: () => void): Promise<void> {
    try {
      const input = await upload();
      // The page may have been left during the upload; then nothing is sent.
      if (work.isWanted()) await fanOutGptRequests(input, release);
    } catch (error) {
      // Once the page is left, the record stays as it is and no message appears.
      if (!work.isWanted()) return;
      const message = messageForSeller(error, failureText);
      const failed = { status: '提交失败', progress: 100, chargedPoints: '0', generationSubmissionState: undefined };
      work.tasks.patchGenerationTask(id, { ...failed, message });
      work.show(message, true);
    }
  }

  async function run(
    task: StoredGenerationTask,
    upload: () => Promise<MultiImageRequestInput>,
    onAnswered: () => void,
  ): Promise<void> {
    // The upload happens when the body is asked for, not when the run is set up.
    const body = async () => bodyOf(await upload());
    const words = { unstable: '服务端连接波动', failure: failureText };
    // The last reply goes to the result cards, which save its images.
    await runOlderTask(work.apiClient, { task, body, words, onAnswered, tell: work.show, finish: saveReply }, work);
  }

  return { start };
}

/**
 * Chooses the body by model family. Families not named here share the general form, which takes
 * the family from the input.
 */
function bodyOf(input: MultiImageRequestInput): Fields {
  if (input.modelFamily === 'ombrix21') return ombrix21MultiImageRequest(input);
  if (input.modelFamily === 'ombrix25') return multiImageOmbrix25Request(input);
  return input.modelFamily === 'ombrix31' ? ombrix31MultiImageRequest(input) : multiImageRequestForFamily(input);
}
