import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../core/base/task-states.ts';
import { isUnsent, mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { isSavableImage } from '../../core/tasks/saving/savable-images.ts';
import type { SetResultSpec } from './designer-state.ts';
import type { SetSlotState, SetSlots } from './image-results.ts';
import {
  isImageOf,
  parseRegenerationPreview,
  type Regeneration,
  regenerationGroupId,
  regenerationsOf,
} from './regeneration-group.ts';

/** Its number in the set; 0 when the record doesn't say. */
export const placeOf = ({ details }: StoredGenerationTask): number =>
  Number(/^\s*(\d+)\s*\//.exec(details?.结果序号 ?? '')?.[1] ?? 0);

/** The saved file where there is one, and where the service keeps the image. */
export function imageOf(task: StoredGenerationTask): { url: string; source: string } | undefined {
  // The store keeps no others: a set that named them would never agree with its own record.
  const [saved] = (task.resultImages ?? []).filter(isSavableImage);
  const [source = saved] = (task.generationOriginalResultImages ?? []).filter(isSavableImage);
  const url = saved ?? source;
  return url && source ? { url, source } : undefined;
}

/** Nothing for an image that was never sent, unless requests are leaving just now: it can be ordered like any other. */
function slotStateOfRecord(task: StoredGenerationTask, isSending: boolean): SetSlotState | undefined {
  const { taskId, message } = task;
  const named = taskId ? { taskId } : {};
  const image = imageOf(task);
  if (image) return { status: 'succeeded', ...image, ...named };
  if (hasEnded(task)) return { status: 'failed', error: message || '图片生成失败', ...named };
  if (mayHaveLeft(task)) return { status: 'running', ...(isAt(task, 'lost') && { isLost: true }), ...named };
  return isUnsent(task) && isSending ? { status: 'queued' } : undefined;
}

/** The images that a record has itself, by their numbers. */
export function slotsOfRecord(task: StoredGenerationTask): SetSlots {
  const { resultImages = [], generationOriginalResultImages: sources = [], generationResultIndexes: indexes } = task;
  const place = placeOf(task);
  const isListed = indexes?.length === resultImages.length && indexes.every((index) => index >= 0);
  const slots = resultImages.map((url, position) => {
    const own = (isListed ? (indexes[position] ?? position) : position) + 1;
    return [place || own, { status: 'succeeded', url, source: sources[position] ?? url }] as const;
  });
  return Object.fromEntries(slots);
}

/** What is shown of a record: its set, with the images that were made anew in their places. */
export function mergeRegenerationGroup(
  id: string,
  tasks: readonly StoredGenerationTask[],
  isSending: boolean,
): SetSlots {
  const groupId = regenerationGroupId(id, tasks);
  const regenerations = regenerationsOf(groupId, tasks);
  const first = tasks.find((task) => task.id === groupId);
  const slots: Record<number, SetSlotState> = {
    ...settled(regenerations.at(-1)?.preview.results ?? {}),
    ...(first && slotsOfRecord(first)),
  };
  for (const image of tasks.filter((task) => isImageOf(groupId, task))) {
    const slot = slotStateOfRecord(image, isSending);
    if (slot) slots[placeOf(image)] = slot;
  }
  for (const regeneration of regenerations) {
    const { index } = regeneration.preview;
    slots[index] = { ...earlierImage(slots[index]), ...slotMadeAnew(regeneration, isSending) };
  }
  return slots;
}

/** What was under way at the time has a record of its own, or has ended since. */
function settled(slots: SetSlots): SetSlots {
  const entries = Object.entries(slots).flatMap(([index, slot]) => {
    if (slot.url) return [[index, { ...slot, status: 'succeeded' }] as const];
    return slot.status === 'failed' ? [[index, slot] as const] : [];
  });
  return Object.fromEntries(entries);
}

/** Images of the older models that are being made anew, whoever looks after them. */
export const findOlderRouteRegenerations = (tasks: readonly StoredGenerationTask[]) =>
  tasks.filter(parseRegenerationPreview).flatMap((set) => {
    const image = tasks.find((task) => isImageOf(set.id, task));
    const isOpen = image?.regenerateRequest?.submitMethod === 'generation' && !hasEnded(image);
    return isOpen ? [{ set, image }] : [];
  });

/** An image stays until there is a new one. */
const earlierImage = ({ url, source }: Partial<SetSlotState> = {}) => ({
  ...(url && { url }),
  ...(source && { source }),
});

function slotMadeAnew({ set, image }: Regeneration, isSending: boolean): SetSlotState {
  const slot = image ? slotStateOfRecord(image, isSending) : slotsOfRecord(set)[1];
  return slot ?? { status: 'failed', error: (image ?? set).message || '本次未提交' };
}

export function specOf({ details, outputCount, resultImages = [] }: StoredGenerationTask): SetResultSpec {
  return {
    resolution: details?.分辨率 ?? '原任务',
    count: Number(outputCount) || resultImages.length,
    mode: details?.模式 === '主图套图' ? 'main_image_set' : 'detail_page_set',
    format: details?.格式 === 'png' ? 'png' : 'jpeg',
  };
}
