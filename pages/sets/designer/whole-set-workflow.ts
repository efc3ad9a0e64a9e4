/*
 * Connects the shared image workflow to the page for tasks whose request lists several items.
 * Events from the running workflow arrive in `onWholeSetEvent`, restored results in
 * `onWholeSetPreview`; both ignore tasks that aren't whole sets or that belong to another set than
 * the current one. Each turns what it gets into slots keyed by image number and writes them to the
 * page state. The workflow's own view is copied into that state at every notice.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { ImageRequestEvent, ImageRequestState } from '../../core/tasks/image-requests/request-events.ts';
import { createImageWorkflow } from '../../core/tasks/image-requests/workflow-controller.ts';
import { type DesignerBase, pageId } from './designer-base.ts';
import type { SetPageStatus } from './designer-state.ts';
import { type SetSlotState, setImageResults } from './image-results.ts';

type Task = Pick<StoredGenerationTask, 'id' | 'regenerateRequest'>;

/** The images that one task of the newer road makes; nothing for a task of one image. */
function itemsOf({ regenerateRequest }: Task): { index: number }[] | undefined {
  // An absent payload reads as an empty record. An empty list of items still counts as a whole
  // set, because callers test for `undefined` and not for length.
  const { items } = recordOrEmpty(regenerateRequest?.payload);
  const isWholeSet = regenerateRequest?.submitMethod === 'generation-v2' && Array.isArray(items);
  return isWholeSet ? items.filter(isRecord).map(({ index }) => ({ index: Number(index) })) : undefined;
}

/**
 * States missing here are shown as 'generating' when a response came with them.
 */
const endStatuses: Partial<Record<ImageRequestState, SetPageStatus>> = {
  terminal_failed: 'generation_failed',
  result_ready: 'all_success',
};

/** Nothing more comes for now: rows and choices are free again. */
const pausedStates: readonly ImageRequestState[] = ['unknown', 'query_paused', 'quote_changed', 'storage_blocked'];

/**
 * Tasks of the newer road that make a whole set. New sets have a task for each image, but what an earlier version has
 * ordered is paid for and has to arrive. Also says for how many images prompts are written.
 */
export function createWholeSetWorkflow(base: DesignerBase) {
  const { account, apiClient, businessMode } = base;
  // An empty `currentSetId` lets any whole set in; once a set is chosen, only its own task passes.
  const isShown = (task: Task) => ['', task.id].includes(base.state().currentSetId) && itemsOf(task) !== undefined;

  const specOf = ({ regenerateRequest }: Task, count: number) => {
    const { resolution, mode, format } = recordOrEmpty(regenerateRequest?.payload);
    return { resolution: String(resolution ?? '1K'), count, mode: String(mode ?? ''), format: String(format ?? '') };
  };

  function onWholeSetEvent({ task, state, response, message }: ImageRequestEvent): void {
    if (!isShown(task)) return;
    const items = itemsOf(task) ?? [];
    const text = message || task.message || '原任务状态已更新';
    base.set({ isWholeTask: true, message: text });
    if (response) {
      const slots = setImageResults(response, items, task.id);
      // A finished task may still hold failed images: 'result_ready' with one failed slot of three
      // becomes 'partial_success', not 'all_success'.
      const isPartial = state === 'result_ready' && Object.values(slots).some(({ status }) => status === 'failed');
      const status = isPartial ? 'partial_success' : (endStatuses[state] ?? 'generating');
      // Only events without a response get here, and they leave slots and spec untouched. Other
      // states without a response change just the message.
      base.set({ slots, spec: specOf(task, items.length), status });
    } else if (pausedStates.includes(state)) base.set({ status: 'analysis_success' });
  }

  function onWholeSetPreview(task: StoredGenerationTask, images: readonly string[]): void {
    if (!isShown(task)) return;
    const items = itemsOf(task) ?? [];
    // From here on the page belongs to this task, so events of other sets no longer pass
    // `isShown`.
    base.set({ currentSetId: task.id, shownGroup: task.id, isWholeTask: true, spec: specOf(task, items.length) });
    // Neither a service task nor an image exists yet, so the slots are emptied instead of being
    // marked as failed.
    if (!task.taskId && images.length === 0) {
      base.set({ slots: {} });
      return;
    }
    // `indexes` runs parallel to `images` and counts from 0. With indexes [0, 2] and two images,
    // image 3 looks for 2, finds place 1 and takes the second image; image 2 finds no place and is
    // marked as failed.
    const indexes = task.generationResultIndexes ?? completedIndexes(task);
    const { generationOriginalResultImages: sources = [] } = task;
    const slotOf = (index: number): SetSlotState => {
      const place = indexes.indexOf(index - 1);
      const url = place < 0 ? undefined : images[place];
      const named = task.taskId ? { taskId: task.taskId } : {};
      // `sources` shares the order of `images`; where it has no entry, the shown address serves as
      // the source too.
      if (url) return { status: 'succeeded', url, source: sources[place] ?? url, ...named };
      return { status: 'failed', error: `第 ${index} 张：未返回可保存结果`, ...named };
    };
    const slots = Object.fromEntries(items.map(({ index }) => [index, slotOf(index)]));
    base.set({ slots, message: task.message || '原结果已恢复，可再次保存' });
  }

  const settings = {
    apiClient,
    businessMode,
    pendingWorkflow: { page: pageId, workspace: 'multi_image' },
    capabilityWorkflowId: 'ecommerce_set',
    draftRevisionRef: { current: 0 },
    onEvent: onWholeSetEvent,
    onPreview: onWholeSetPreview,
  };
  // A function, so the session is read at each call and a later sign-in is seen.
  const options = () => ({ ...settings, session: base.session() });
  const workflow = createImageWorkflow({ account, settings, options, parts: base });
  workflow.subscribe(() => base.set({ wholeSetWorkflow: workflow.view() }));

  return { ...workflow, isWholeSet: (task: Task) => itemsOf(task) !== undefined };
}

/**
 * Used when the record has no result indexes of its own. Outputs with the statuses completed,
 * failed, completed at 0, 1 and 2 give [0, 2].
 */
function completedIndexes({ generationOutputs = [] }: StoredGenerationTask): number[] {
  return generationOutputs
    .filter(isRecord)
    .flatMap(({ status, index }) => (status === 'completed' ? Number(index) : []));
}
