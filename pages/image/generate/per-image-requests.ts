/*
 * Splits a submission for several images into single-image requests that run side by side. The
 * submission's stored task is first replaced by one record for each image, and these are read back
 * from storage before anything is sent. Each record and its request share one id, which ties the
 * reply, the messages and the saved result to the right card.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import {
  type MultiImageRequestInput,
  multiImageRequestForFamily,
} from '../../core/contracts/multi-image/request-bodies.ts';
import { runOlderTask } from '../../core/tasks/older-task.ts';
import { areStoredAsWritten, type WrittenRequest } from '../../core/tasks/stored-as-written.ts';
import type { PageWorkBase } from './page-work-base.ts';
import type { ResultCards } from './result-cards.ts';

/**
 * Several images of the 3.0 model: one request for each, all at once. `onAllAnswered` is called once the service has said
 * something to every one of them.
 */
export function createFanOut(work: PageWorkBase, { saveReply }: ResultCards) {
  const { account, tasks } = work;

  // Throws before any request leaves when the submission has no stored task or its records were
  // not stored whole; `onAllAnswered` is not called then.
  async function fanOutGptRequests(input: MultiImageRequestInput, onAllAnswered: () => void): Promise<void> {
    const submission = work.storedTask(input.clientRequestId);
    if (!submission) throw new Error('本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
    const requests = requestsOf(input);
    const records = store(submission, requests);

    // Three requests count 3, 2, 1, 0, and the last answer triggers the callback. This needs
    // `onAnswered` to be called just once for each request, since a second call would reach zero
    // too early.
    let openCount = requests.length;
    const onAnswered = () => {
      openCount -= 1;
      if (openCount === 0) onAllAnswered();
    };
    const words = { failure: '图片生成失败', failed: () => ({ status: '生成失败' }) };
    const run = async (task: StoredGenerationTask) => {
      const body = task.regenerateRequest?.payload ?? {};
      const tell = (message: string, hasFailed: boolean) => work.showFor(task.id, message, hasFailed);
      await runOlderTask(work.apiClient, { task, body, words, onAnswered, tell, finish: saveReply }, work);
    };
    await Promise.all(records.map(run));
  }

  /** One task for each image takes the place of the submission's own. Only what is read back may be sent. */
  function store(submission: StoredGenerationTask, requests: readonly WrittenRequest[]): StoredGenerationTask[] {
    const updatedAt = new Date().toISOString();
    // The copy keeps the submission's shared fields and resets those that belong to one image.
    // Each record holds a single result, so its index is 0, and its place in the set is kept only
    // in the details, such as 2/3.
    const records = requests.map(
      ({ id, payload }, index): StoredGenerationTask => ({
        ...submission,
        id,
        storageAccountScope: account.accountScope,
        resultIndex: 0,
        outputCount: '1',
        status: '提交任务',
        progress: 40,
        resultImages: [],
        chargedPoints: '',
        estimatedPoints: '',
        regenerateRequest: { submitMethod: 'generation', payload },
        details: { ...submission.details, 结果序号: `${index + 1}/${requests.length}` },
        message: '正在提交单张图片任务',
        updatedAt,
      }),
    );
    work.putFirst(records, (id) => id === submission.id);
    // This check has to come after the write and before the first request, because a full store
    // may have kept only part of the records.
    if (areStoredAsWritten(tasks.loadGenerationTasks(), requests, 'generation', account.accountScope)) return records;
    const message = '本地任务记录无法完整保存，本次未提交；请检查本地存储空间后重试';
    // Nothing was sent, so the charge is zero, and the submission state copied from the original
    // task is cleared.
    const failed = { status: '提交失败', progress: 100, chargedPoints: '0', generationSubmissionState: undefined };
    for (const { id } of requests) tasks.patchGenerationTask(id, { ...failed, message });
    throw new Error(message);
  }

  return fanOutGptRequests;
}

export type FanOut = ReturnType<typeof createFanOut>;

function requestsOf(input: MultiImageRequestInput): WrittenRequest[] {
  return Array.from({ length: input.outputCount }, (_, index) => {
    // An id of `abc` with three images gives `abc-1`, `abc-2` and `abc-3`. The overrides follow
    // the spread, so each body asks for one image under its own id and not for the whole count.
    const id = `${input.clientRequestId}-${index + 1}`;
    return { id, payload: multiImageRequestForFamily({ ...input, outputCount: 1, clientRequestId: id }) };
  });
}
