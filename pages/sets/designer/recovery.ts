/*
 * Brings the page back to where an earlier start has left it, and looks after requests that it no
 * longer waits for. `restore` goes from the draft to the pending request, then to a set to show,
 * and last to single images; the order matters, as later steps read from the state what earlier
 * ones have put there. `sweepParked` asks for parked requests one by one and puts the results into
 * their records. `resuming` and `isSweeping` keep the same work from running twice at a time.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded } from '../../core/base/task-states.ts';
import { isEcommerceSetCount } from '../../core/contracts/ecommerce-set/counts.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import { activeBatchPollTaskIds } from '../../core/tasks/poll-claims.ts';
import type { DesignerBase } from './designer-base.ts';
import { setPromptItems } from './image-types.ts';
import type { OlderSetRun } from './older-set-run.ts';
import { type Parking, wayOn } from './parking.ts';
import { readSetPromptDraft, type SetPromptDraft } from './prompt-draft.ts';
import { isImageOf, parseRegenerationPreview } from './regeneration-group.ts';
import { defaultSetRatio, firstChoices, isSetMode } from './set-choices.ts';
import { isSet, pageStatusOf } from './set-progress.ts';
import { findOlderRouteRegenerations } from './set-slots.ts';
import { askAbout, isOver, type SetTaskFollower } from './set-task-follower.ts';
import type { SetView } from './set-view.ts';
import { isPromptItem, type WholeSetTasks } from './whole-set-results.ts';

interface Parts {
  view: SetView;
  follower: SetTaskFollower;
  parking: Parking;
  older: OlderSetRun;
  wholeSets: WholeSetTasks;
}

/** What earlier starts of the program have left, and what nobody waits for any longer. */
export function createRecovery(base: DesignerBase, { view, follower, parking, older, wholeSets }: Parts) {
  const resuming = new Set<string>();
  let isSweeping = false;

  /** Gives the record whose images stood beside the prompts. */
  function restoreDraft(draft: SetPromptDraft): StoredGenerationTask | undefined {
    const { mode, count, model, prompts, typedRows = [], analysedRows, analysedPhotos = [], setId } = draft;
    const { ratio = defaultSetRatio(mode), resolution = firstChoices.resolution, format = firstChoices.format } = draft;
    const meanwhile = { typedRows, hasOtherInput: false };
    // Goes by `analysedRows` where the draft has it, otherwise by whatever isn't typed: with
    // `typedRows` of [2], row 1 counts as analysed and row 2 doesn't. A draft with neither list
    // falls back to `[index]`, which makes no row count as analysed.
    const isAnalysed = (index: number) =>
      analysedRows?.includes(index) ?? !(draft.typedRows ?? [index]).includes(index);
    // Typed rows leave an empty text, so that the others keep their places.
    const analysedPrompts = prompts.map((prompt, place) => (isAnalysed(place + 1) ? prompt : ''));
    const rows = setPromptItems({ mode, count }, prompts);
    base.set({ mode, count, model, ratio, resolution, format, prompts, meanwhile, rows });
    base.set({ analysedPrompts, analysedPhotos });
    // The list may have dropped the set since. Then only the texts are left, and the remark asks
    // for the photos again.
    const shown = base.setDesignerTasks().find(({ id }) => id === setId);
    if (!shown && prompts.some((prompt) => prompt.trim()))
      base.remark('已恢复本地提示词草稿，请重新上传商品图后生成', ['materials']);
    return shown;
  }

  /** A set counts its images. One image that is made anew says what it waits for. */
  function showAgain(set: StoredGenerationTask): void {
    view.show(set.id);
    const image = base.setDesignerTasks().find((task) => isImageOf(set.id, task));
    if (!parseRegenerationPreview(set) || !image || hasEnded(image)) return;
    base.showStatus('generating', image.taskId ? '正在同步任务结果' : '任务状态尚未确认，正在恢复连接');
  }

  /** What was typed stays below it, in case that it fails. */
  function restorePending(draft?: SetPromptDraft): void {
    const record = base.readPendingSetTask(base.ownerKey);
    if (!record) return;
    const { kind, status, taskId, analysisSnapshot } = record;
    const { mode, count, model } = base.state();
    // Only matters for a request of unknown outcome: its choices are taken if they fit the page
    // and the draft has no ratio of its own.
    const isSameSet = mode === record.mode && count === record.imageCount && model === record.selectedModel;
    const hasOutcome = taskId || analysisSnapshot || kind === 'generation';
    // The page has this request already, as after a late answer. Its choices aren't taken a second
    // time, which would overwrite what has changed on the page since.
    const isTaken = base.state().pending?.clientRequestId === record.clientRequestId;
    // Nothing more comes of a request whose answer was lost: what the seller has put together since stays. Earlier drafts
    // have only a part of it.
    if (!isTaken && (hasOutcome || (isSameSet && !draft?.ratio))) takeChoices(record);
    // Looked at before the task id: an analysis whose answer is stored needs no more polling.
    if (status === 'completed_analysis' && analysisSnapshot) follower.settle(record, analysisSnapshot);
    else if (taskId) {
      const work = kind === 'analysis' ? '分析任务' : '整套生成任务';
      base.showStatus(kind === 'analysis' ? 'analyzing' : 'generating', `正在恢复未完成的${work}`);
      void follower.pollSetTask(record);
    } else {
      // No task id means that nothing can be asked for. The record is put off and the seller told,
      // but nothing is sent again.
      base.updatePendingRecord({ ...record, status: 'deferred' });
      const text = '服务响应超时，提交结果尚未确认；客户端没有重复创建任务。';
      base.showStatus('analysis_failed', text + (kind === 'analysis' ? wayOn : '请到任务记录查看。'));
    }
  }

  function takeChoices(record: EcommerceSetPendingTask): void {
    const { mode, imageCount: count, outputRatio: ratio, selectedModel: model, resolution, format } = record;
    const { analysisId = '', items } = record;
    // Set before the check below, so that the page knows of the request even if its mode or number
    // can't be used.
    base.set({ pending: record, analysisId });
    if (!isSetMode(mode) || !isEcommerceSetCount(count)) return;
    const own = items.filter(isPromptItem);
    // Without items of its own the record takes the prompts of the page, which `restoreDraft` has
    // filled by then.
    const rows = own.length > 0 ? own : setPromptItems({ mode, count }, base.state().prompts);
    base.set({ mode, count, ratio, model, resolution, format, rows });
  }

  /** Asks for the tasks that the page waits for no longer. Whatever fails is asked again. */
  async function sweepParked(): Promise<void> {
    // An analysis that is parked with its answer is left out, as there is nothing more to ask.
    const open = (parking.readParked() ?? []).filter(({ taskId, status }) => taskId && status !== 'completed_analysis');
    if (isSweeping || open.length === 0) return;
    isSweeping = true;
    for (const record of open) {
      const reply = await askAbout(base, record).catch(() => undefined);
      // The page may have gone while the answer was under way. Leaving the loop, and not the
      // function, still frees `isSweeping`.
      if (!base.isWanted()) break;
      if (reply === undefined || !isOver(record, reply)) continue;
      if (record.kind === 'analysis') {
        // An analysis stays parked, now with its answer. A whole set is written into its records
        // instead, and is unparked only when it counts as settled.
        base.parkSetTask({ ...record, status: 'completed_analysis', analysisSnapshot: reply });
      } else {
        await wholeSets.applyWholeSetReplyToRecord(record, reply);
        if (wholeSets.isSettled(record)) base.unparkSetTask(record);
      }
    }
    isSweeping = false;
    parking.readParked();
  }

  /** Images of the older models that were made anew when the program ended. The task engine looks up those without a task. */
  function resumeOlderRouteRegenerations(): void {
    for (const { image } of findOlderRouteRegenerations(base.setDesignerTasks())) {
      const { id, taskId = '' } = image;
      // Skips what this page is resuming already, and tasks that are claimed for polling
      // elsewhere.
      if (!taskId || resuming.has(id) || activeBatchPollTaskIds.has(taskId)) continue;
      resuming.add(id);
      // The id is freed after a failure too, so a later call can try again.
      void older.resumeOlderRouteRegeneration(image).finally(() => resuming.delete(id));
    }
  }

  return {
    sweepParked,
    resumeOlderRouteRegenerations,

    restore(): void {
      const draft = readSetPromptDraft(base.storage, base.account, base.businessMode);
      const shown = draft && restoreDraft(draft);
      restorePending(draft);
      view.follow();
      const isInWork = (task: StoredGenerationTask) => isSet(task) && pageStatusOf(task) === 'generating';
      // The set of the draft comes first; without one, the first set that is still being
      // generated.
      const set = shown ?? base.setDesignerTasks().find(isInWork);
      // Read only now, because `restorePending` may have put a request on the page, and that goes
      // before any set.
      const isFree = !base.state().currentSetId && !base.state().pending;
      if (set && isFree) showAgain(set);
      resumeOlderRouteRegenerations();
    },

    /** An answer has come for an earlier sign-in: the page's own copy of the record is older. */
    takeLateAnswer(): void {
      const { pending } = base.state();
      const stored = base.readPendingSetTask(base.ownerKey);
      // The ids have to match: a record of another request must not touch what the page is waiting
      // for.
      if (pending && stored?.clientRequestId === pending.clientRequestId) restorePending();
    },
  };
}
