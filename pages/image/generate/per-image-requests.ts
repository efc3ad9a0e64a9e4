import { errorMessage } from '../../core/base/error-message.ts';
import { TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import {
  type MultiImageRequestInput,
  multiImageReferenceUrls,
  multiImageRequestForFamily,
} from '../../core/contracts/multi-image/request-bodies.ts';
import { pointsOfReply, runOlderRequest } from '../../core/tasks/older-request-run.ts';
import { areStoredAsWritten, type WrittenRequest } from '../../core/tasks/stored-as-written.ts';
import type { ImageWorkBase } from './image-work-base.ts';
import { acceptedChanges, olderImageRequest, pointsOfFailure } from './older-image-request.ts';
import { resultImageUrls } from './result-addresses.ts';
import type { ResultSaver } from './save-results.ts';

/**
 * Several images of the 3.0 model: one request for each, all at once. `onAllAnswered` is called once the service has said
 * something to every one of them.
 */
export function createFanOut(work: ImageWorkBase, { saveImageResults }: ResultSaver) {
  const { account, tasks } = work;

  async function fanOutGptRequests(input: MultiImageRequestInput, onAllAnswered: () => void): Promise<void> {
    const submission = work.storedTask(input.clientRequestId);
    if (!submission) throw new Error('本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
    const requests = requestsOf(input);
    store(submission, requests);

    const references = multiImageReferenceUrls(input);
    let openCount = requests.length;
    const answered = () => {
      openCount -= 1;
      if (openCount === 0) onAllAnswered();
    };
    await Promise.all(requests.map((request) => run(request, references, answered)));
  }

  /** One task for each image takes the place of the submission's own. Only what is read back may be sent. */
  function store(submission: StoredGenerationTask, requests: readonly WrittenRequest[]): void {
    const updatedAt = new Date().toISOString();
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
    if (areStoredAsWritten(tasks.loadGenerationTasks(), requests, 'generation', account.accountScope)) return;
    const message = '本地任务记录无法完整保存，本次未提交；请检查本地存储空间后重试';
    const failed = { status: '提交失败', progress: 100, chargedPoints: '0', message };
    for (const { id } of requests) tasks.patchGenerationTask(id, failed);
    throw new Error(message);
  }

  async function run({ id, payload }: WrittenRequest, references: string[], answered: () => void): Promise<void> {
    const steps = olderImageRequest(work, id, payload, '连接波动');
    const outcome = await runOlderRequest(
      work.apiClient,
      {
        ...steps,
        send: (onBody) => steps.send(onBody).finally(answered),
        onSubmitted(submitted) {
          const { taskId } = submitted;
          tasks.patchGenerationTask(id, acceptedChanges(submitted));
          const isStored = work.storedTask(id)?.taskId === (taskId || undefined);
          if (!isStored) throw new TaskQueryRecoveryError(taskId, '任务已受理，正在恢复连接');
        },
        async onFinished(reply, { taskId, chargedPoints: firstCharge }) {
          const [image] = resultImageUrls(reply, references);
          if (!image) throw new TaskQueryRecoveryError(taskId, '结果同步中');
          const chargedPoints = pointsOfReply(reply).chargedPoints || firstCharge;
          const sources = [{ taskId, resultIndex: 0, chargedPoints }];
          work.announceQuotaChange();
          await saveImageResults({ images: [image], id, taskId, reply, chargedPoints, sources });
        },
      },
      work.clock,
    );
    if (outcome.state !== 'failed' && outcome.state !== 'recover') return;

    const isOpen = outcome.state === 'recover';
    const message = errorMessage(outcome.error, '图片生成失败');
    if (!isOpen && outcome.submitted) work.announceQuotaChange();
    tasks.patchGenerationTask(id, {
      status: isOpen ? '等待恢复' : '生成失败',
      progress: isOpen ? 55 : 100,
      message,
      ...(outcome.submitted?.taskId && { taskId: outcome.submitted.taskId }),
      ...(!isOpen && !outcome.submitted && pointsOfFailure(outcome.error)),
      ...(!isOpen && { generationSubmissionState: undefined }),
    });
    work.showFor(id, message, !isOpen);
  }

  return fanOutGptRequests;
}

export type FanOut = ReturnType<typeof createFanOut>;

function requestsOf(input: MultiImageRequestInput): WrittenRequest[] {
  return Array.from({ length: input.outputCount }, (_, index) => {
    const id = `${input.clientRequestId}-${index + 1}`;
    return { id, payload: multiImageRequestForFamily({ ...input, outputCount: 1, clientRequestId: id }) };
  });
}
