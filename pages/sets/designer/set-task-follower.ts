import { isRefusal, refusal } from '../../core/api/transport/reply-envelope.ts';
import { newestOnly } from '../../core/base/newest-only.ts';
import { statusKeys } from '../../core/base/task-replies.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { analysedSet } from './analysis-result.ts';
import type { DesignerBase } from './designer-base.ts';
import { endsTask, firstTextInLayers, hasAnalysis, replyErrorText, replyItems } from './service-replies.ts';
import { isLastWord, setDesignerErrorText } from './set-errors.ts';
import type { WholeSetTasks } from './whole-set-results.ts';

/** How long the page waits before it lets a task rest for a moment. */
export const patienceMs = 300_000;
const pauseMs = 2_000;
const restMs = 5_000;

/**
 * A busy service may say no with the status of a success. That says nothing of the task, whose status or items it would
 * name, or the failure of its analysis.
 */
export async function askAbout({ apiClient }: DesignerBase, { kind, taskId = '' }: EcommerceSetPendingTask) {
  const ask = kind === 'analysis' ? apiClient.getEcommerceSetAnalysisTask : apiClient.getEcommerceSetTask;
  const reply = await ask(taskId);
  const namesTask = firstTextInLayers(reply, statusKeys) !== '' || replyItems(reply).length > 0;
  if (isRefusal(reply) && !namesTask && !(kind === 'analysis' && tellsOfFailure(reply))) throw refusal(reply);
  return reply;
}

/** Whether it is the analysis that failed, and not the question about it. */
function tellsOfFailure(reply: unknown): boolean {
  const words = replyErrorText(reply, '');
  const isOfTask = /分析|图片|商品/.test(words) && !words.includes('查询');
  return isOfTask && endsTask(reply) && (words.includes('失败') || !/繁忙|稍后/.test(words));
}

export const isOver = ({ kind }: EcommerceSetPendingTask, reply: unknown): boolean =>
  endsTask(reply) || (kind === 'analysis' && hasAnalysis(reply));

/** Waits for the analysis that the page has ordered, and brings its end onto the page. Nothing here ever submits. */
export function createSetTaskFollower(base: DesignerBase, wholeSets: WholeSetTasks) {
  const beginToFollow = newestOnly();

  function say(record: EcommerceSetPendingTask, message: string): void {
    if (record.kind === 'analysis') base.showStatus('analyzing', message);
    else if (wholeSets.isShown(record)) base.showStatus('generating', message);
  }

  /** Asks until the task ends, or the time is up. At least once, however late it is. */
  async function pollSetTask(first: EcommerceSetPendingTask): Promise<void> {
    const isNewest = beginToFollow();
    const isWanted = () => isNewest() && base.isWanted();
    let record = first;
    const note = (status: EcommerceSetPendingTask['status']) => {
      if (record.status === status && base.state().pending === record) return;
      record = { ...record, status };
      base.updatePendingRecord(record);
    };
    note('polling');
    do {
      const answer = await askAbout(base, record).then(
        (reply) => ({ reply }),
        (error: unknown) => ({ error }),
      );
      if (!isWanted()) return;
      if ('error' in answer) {
        if (isLastWord(answer.error)) {
          failPendingSetTask(record, answer.error);
          return;
        }
        note('query_interrupted');
        say(record, '任务仍在后台处理中，查询暂时中断，正在使用原任务恢复。');
        wholeSets.note(record, { status: '生成中', message: '正在恢复连接' });
      } else if (isOver(record, answer.reply)) {
        settle(record, answer.reply);
        return;
      } else {
        note('polling');
        if (record.kind === 'analysis') say(record, '分析中，任务仍在后台处理中');
        else wholeSets.applyWholeSetReply(record, answer.reply);
        wholeSets.note(record, wholeSets.progressOf(answer.reply));
      }
      await base.clock.pause(Math.max(0, Math.min(pauseMs, record.deadlineAt - base.clock.now())));
    } while (isWanted() && base.clock.now() < record.deadlineAt);
    if (isWanted()) rest(record, '任务仍在后台处理中，结果会自动更新');
  }

  /** The page stops asking for a moment. Without a task there is nobody to ask. */
  function rest(record: EcommerceSetPendingTask, message: string): void {
    const resting: EcommerceSetPendingTask = { ...record, status: 'deferred' };
    base.updatePendingRecord(resting);
    say(resting, message);
    wholeSets.note(resting, { status: '等待结果', message: '已停止前台等待，服务端任务仍在处理' });
    void base.clock.pause(restMs).then(() => {
      if (base.isWanted() && base.state().pending === resting) resumeDeferredRecord(resting);
    });
  }

  function resumeDeferredRecord(record: EcommerceSetPendingTask): void {
    if (record.taskId) void pollSetTask({ ...record, deadlineAt: base.clock.now() + patienceMs });
  }

  /** The service has done with the task. */
  function settle(record: EcommerceSetPendingTask, reply: unknown): void {
    try {
      if (record.kind === 'analysis') applyAnalysisResult(record, reply);
      else {
        wholeSets.applyWholeSetReply(record, reply);
        void wholeSets.applyWholeSetReplyToRecord(record, reply);
      }
      forget(record);
    } catch (error) {
      failPendingSetTask(record, error);
    }
  }

  function forget(record: EcommerceSetPendingTask): void {
    base.removePendingSetTask(record);
    base.set({ pending: undefined });
  }

  function applyAnalysisResult(record: EcommerceSetPendingTask, reply: unknown): void {
    const { analysisId, rows } = analysedSet(reply, record);
    const { prompts, meanwhile, mode, analysedPrompts, analysedPhotos } = base.state();
    const photos = (record.photos ?? []).join();
    const { typedRows, hasOtherInput: isStale } = meanwhile;
    // What was typed since stays. The others that it replaces are given up, and don't come back with another number of rows.
    const left = prompts.map((prompt, place) =>
      place >= rows.length || (typedRows.includes(place + 1) && prompt.trim()) ? prompt : '',
    );
    base.set({
      mode: record.mode,
      count: record.imageCount,
      // Otherwise the seller may have chosen another one since.
      ...(mode !== record.mode && { ratio: record.outputRatio }),
      analysisId,
      analysedPrompts: [...rows.map(({ prompt }) => prompt), ...analysedPrompts.slice(rows.length)],
      analysedPhotos: [...rows.map(() => photos), ...analysedPhotos.slice(rows.length)],
      prompts: left,
      rows: rows.map((row, place) => ({ ...row, prompt: left[place] || row.prompt })),
      isStale,
    });
    base.showStatus('analysis_success', isStale ? '分析结果已过期，请重新分析' : '分析成功');
  }

  /** Prompts that were out of date are the seller's own from now on: nothing newer comes to replace them. */
  function tellFailedAnalysis(message: string): void {
    if (base.state().isStale) base.set({ analysisId: '', isStale: false });
    base.showStatus('analysis_failed', message);
  }

  function failPendingSetTask(record: EcommerceSetPendingTask, error: unknown): void {
    const { kind } = record;
    const message = setDesignerErrorText(error, kind);
    forget(record);
    if (kind === 'analysis') tellFailedAnalysis(message);
    else if (wholeSets.isShown(record)) base.showStatus('generation_failed', message);
    wholeSets.note(record, { status: '失败', progress: 100, message });
  }

  return {
    pollSetTask,
    rest,
    settle,
    failPendingSetTask,
    tellFailedAnalysis,
    /** Whoever asks just now finds nobody waiting. */
    letGo: () => void beginToFollow(),
  };
}

export type SetTaskFollower = ReturnType<typeof createSetTaskFollower>;
