import { errorMessage } from '../../core/base/error-message.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { TaskQueryRecoveryError } from '../../core/base/request-errors.ts';
import { isTaskFailed } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskStatusFromResponse } from '../../core/base/task-replies.ts';
import { givesPartialResults } from '../../core/contracts/image-models/catalogue.ts';
import {
  type MultiImageRequestInput,
  multiImageOmbrix25Request,
  multiImageReferenceUrls,
  multiImageRequestForFamily,
  ombrix21MultiImageRequest,
  ombrix31MultiImageRequest,
} from '../../core/contracts/multi-image/request-bodies.ts';
import { runOlderRequest } from '../../core/tasks/older-request-run.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { type ImageWorkBase, pageId } from './image-work-base.ts';
import {
  acceptedChanges,
  knownPoints,
  olderImageRequest,
  pointsOfFailure,
  waitingText,
} from './older-image-request.ts';
import type { FanOut } from './per-image-requests.ts';
import { resultImageUrls } from './result-addresses.ts';
import type { ResultSaver } from './save-results.ts';
import { filesOf, requestInput, type Submission, startText, submissionRecord } from './task-records.ts';

/** A submission of the older route: one request for all images, except for several images of the 3.0 model. */
export function createSingleRequestRun(
  work: ImageWorkBase,
  { saveImageResults }: ResultSaver,
  fanOutGptRequests: FanOut,
) {
  async function start(submission: Submission): Promise<void> {
    const release = work.beginSubmission();
    const files = filesOf(submission.images);
    const id = makeClientRequestId(`${work.businessMode}-multi-image`, work.session());
    const record = submissionRecord(work, submission, id);
    work.tasks.upsertGenerationTask(record);
    work.select(record);
    work.show(startText(files));
    try {
      const uploaded = await work.upload(work.apiClient, files);
      if (!work.isWanted()) return;
      const message = files.length > 0 ? `已上传 ${files.length} 张参考图` : '无参考图，直接提交任务';
      work.tasks.patchGenerationTask(id, { status: '提交任务', progress: 40, message });

      const input = requestInput(submission, uploaded, work.businessMode, id);
      if (input.modelFamily === 'gpt' && input.outputCount > 1) await fanOutGptRequests(input, release);
      else await run(record, input, release);
    } catch (error) {
      const failed = { status: '提交失败', ...pointsOfFailure(error) };
      if (work.isWanted()) end(id, failed, error, '图片生成任务提交失败，请稍后重试');
    } finally {
      release();
    }
  }

  async function run(record: StoredGenerationTask, input: MultiImageRequestInput, release: () => void): Promise<void> {
    const { id } = record;
    const change = (changes: Partial<StoredGenerationTask>) => work.tasks.patchGenerationTask(id, changes);
    const imagesOf = (reply: unknown) => resultImageUrls(reply, multiImageReferenceUrls(input));
    const mayBePartial = givesPartialResults(record.selectedClientModel);
    work.show('正在提交图片生成任务');

    const outcome = await runOlderRequest(
      work.apiClient,
      {
        ...olderImageRequest(work, id, bodyOf(input), '服务端连接波动'),
        onSubmitted(submitted) {
          change(acceptedChanges(submitted));
          work.show(submitted.taskId ? `已提交，${waitingText(submitted.taskId)}` : '服务端已接收任务');
          release();
        },
        hasPartialResult: (reply) => mayBePartial && imagesOf(reply).length > 0,
        async onFinished(reply, { taskId }) {
          const images = imagesOf(reply);
          if (images.length === 0) throw new TaskQueryRecoveryError(taskId, '结果同步中');
          const isShort = isTaskFailed(taskStatusFromResponse(reply)) || images.length < input.outputCount;
          const isPartial = mayBePartial && isShort;
          const partialText = `部分成功：成功 ${images.length}/${input.outputCount} 张，正在保存`;
          change({
            status: isPartial ? '部分完成' : '生成完成',
            progress: 95,
            ...knownPoints(reply),
            resultImages: images,
            message: isPartial ? partialText : `已收到 ${images.length} 张图片，正在读取结果`,
          });
          work.announceQuotaChange();
          await saveImageResults({ images, id, taskId, reply });
        },
      },
      work.clock,
    );

    if (outcome.state === 'failed') {
      if (!outcome.submitted) throw outcome.error;
      work.announceQuotaChange();
      end(id, { status: '生成失败' }, outcome.error, '图片生成任务失败，请稍后重试');
    }
    // Without a number there is nothing to query: the task is looked up by its request.
    const isNamed = outcome.state === 'recover' && (!outcome.submitted || outcome.submitted.taskId);
    if (isNamed) {
      const message = errorMessage(outcome.error, '图片生成任务失败，请稍后重试');
      change({ status: '等待恢复', progress: 55, message });
      work.show(message);
    }
  }

  function end(id: string, failed: Partial<StoredGenerationTask>, error: unknown, fallback: string): void {
    const message = errorMessage(error, fallback);
    work.tasks.patchGenerationTask(id, { ...failed, progress: 100, message, generationSubmissionState: undefined });
    work.show(message, true);
  }

  /** The program ended before these were sent. Whatever leaves says so in its record first. */
  function endUnsent(): void {
    for (const task of pageTasks(pageId, work.businessMode, work.tasks.loadGenerationTasks())) {
      const { id, status = '', taskId, generationSubmissionState: state, createdAt = '' } = task;
      const isUnsent = ['上传素材', '提交任务'].includes(status) && !taskId && !state;
      if (!isUnsent || !(Date.parse(createdAt) < performance.timeOrigin)) continue;
      const message = '提交前程序已关闭，本次未提交';
      work.tasks.patchGenerationTask(id, { status: '提交失败', progress: 100, chargedPoints: '0', message });
    }
  }

  return { start, endUnsent };
}

function bodyOf(input: MultiImageRequestInput): Fields {
  if (input.modelFamily === 'ombrix21') return ombrix21MultiImageRequest(input);
  if (input.modelFamily === 'ombrix25') return multiImageOmbrix25Request(input);
  return input.modelFamily === 'ombrix31' ? ombrix31MultiImageRequest(input) : multiImageRequestForFamily(input);
}
