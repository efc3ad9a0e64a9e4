import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { createLastOrders, type ShownOrder } from '../../core/tasks/last-orders.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import { hasAllResults, isFailure } from '../results/task-view.ts';
import { selectedOption } from './model-choices.ts';
import type { PoseBase } from './pose-base.ts';
import type { PoseTaskItem, PoseView } from './pose-view.ts';
import { outputCount } from './request-input.ts';

/** What has been ordered of the photo already, so that the seller reads what the next press makes again. */
export function createOrderedPoses({ view }: PoseBase) {
  const orders = createLastOrders({
    loadGenerationTasks: () => listedTasks(view.getState()),
    watchGenerationTasks: (notify) =>
      view.subscribe(({ taskItems, currentTask }, before) => {
        if (taskItems !== before.taskItems || currentTask !== before.currentTask) notify();
      }),
  });

  return {
    follow: orders.follow,

    /** Called at the press. Gives what takes the ids of its requests, in the order of its pictures. */
    press(): (ids: readonly string[]) => void {
      const { things, wishes } = shownOrder(view.getState());
      return (ids) =>
        orders.note(
          ids.map((id, place) => ({ thing: things[place] ?? '', id })),
          wishes,
        );
    },

    repeatWarning(): string {
      const state = view.getState();
      const standing = orders.standing(shownOrder(state));
      // Drawn poses are others each time.
      const remade = state.mode === 'smart' ? { ...standing, running: 0, added: 0, unsaved: 0 } : standing;
      return repeatWarning(remade, someFailed[state.mode]);
    },
  };
}

export type OrderedPoses = ReturnType<typeof createOrderedPoses>;

const fewer = '再次生成会重做并重新扣点，只补失败的图片请减少张数';
const someFailed = { image: '再次生成会重做并重新扣点，请只选择失败的姿势', text: fewer, smart: fewer };

function shownOrder(view: PoseView): ShownOrder {
  const { mode, customerImages, confirmedSelection, textPrompt, choice } = view;
  const { sizeTier, generationMode } = selectedOption(view) ?? {};
  const places = Array.from({ length: outputCount(view) }, (_, place) => place);
  const pictures = mode === 'image' ? confirmedSelection : places;
  return {
    things: pictures.map((picture) => JSON.stringify([mode, fileSignature(customerImages[0]?.file), picture])),
    wishes: JSON.stringify([choice.modelId, sizeTier, generationMode, choice.aspectRatio, textPrompt]),
  };
}

/** As the list of tasks would have them, where none of these stands. */
function listedTasks({ taskItems, currentTask }: PoseView): StoredGenerationTask[] {
  return taskItems.map((item) => {
    // A run of one picture is known by the task that the page shows.
    const task = item.task ?? (item.mainTaskId === currentTask?.mainTaskId ? currentTask : undefined);
    const status = statusOf({ ...item, task });
    return { id: item.clientRequestId, businessMode: 'domestic', workspace: 'pose', status };
  });
}

function statusOf({ status, mainTaskId, task, saved }: PoseTaskItem): string {
  const isRefused = !mainTaskId && (status === 'failed' || status === 'quote_changed');
  if (task ? isFailure(task.status) : isRefused) return '生成失败';
  if (!task || !hasAllResults(task)) return '生成中';
  return saved?.tone === 'danger' ? '保存失败' : '已完成';
}
