import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { hasEnded, isAt, type TaskState, type TaskStatus, taskStateOf } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { sumDecimalPoints } from '../../core/tasks/image-requests/request-points.ts';
import { folderOfParts } from '../../core/tasks/store/summed-up.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import type { SetPageStatus } from './designer-state.ts';
import type { SetSlots } from './image-results.ts';
import { parseRegenerationPreview } from './regeneration-group.ts';
import { imageOf, placeOf, slotsOfRecord } from './set-slots.ts';

type Changes = Partial<StoredGenerationTask>;

/** Sets of the older models name theirs. */
const routeWords = (set: StoredGenerationTask) =>
  set.selectedClientModel
    ? { from: 40, span: 55, someFailed: (count: number) => `${count} 张失败，已保留成功图片` }
    : { from: 30, span: 65, someFailed: (count: number) => `${count} 张失败，成功图片已保留` };

interface Place {
  image: { url: string; source: string } | undefined;
  ended: boolean;
  /** It was never sent, and nobody sends it just now. */
  waits: boolean;
  unsaved: boolean;
  cancelled: boolean;
  message: string;
  points: string | number | undefined;
}

const placeOfImage = (task: StoredGenerationTask, isSending: boolean): Place => ({
  image: imageOf(task),
  ended: hasEnded(task),
  waits: !hasEnded(task) && isUnsent(task) && !isSending,
  unsaved: isUnsaved(task),
  cancelled: isAt(task, 'cancelled'),
  message: task.message ?? '',
  points: task.chargedPoints,
});

/**
 * What the record of a set says of its images: only what is new, since every change of the list of tasks asks for it. The
 * list has no place for all of them for ever. Images that are gone had ended, as the set knew them last.
 */
export function aggregateSetChildren(
  set: StoredGenerationTask,
  images: readonly StoredGenerationTask[],
  isSending: boolean,
): Changes {
  if (images.length === 0) return {};
  const count = Number(set.outputCount) || images.length;
  const known = slotsOfRecord(set);
  const numbers = numbersOf(count, [...images.map(placeOf), ...Object.keys(known).map(Number)]);
  const places = numbers.map((number): Place => {
    const task = images.find((image) => placeOf(image) === number);
    if (task) return placeOfImage(task, isSending);
    const { url, source } = known[number] ?? {};
    const image = url && source ? { url, source } : undefined;
    return { image, ended: true, waits: false, unsaved: false, cancelled: false, message: '', points: undefined };
  });
  const found = numbers.flatMap((number, place) => {
    const image = places[place]?.image;
    return image ? [{ ...image, index: number - 1 }] : [];
  });
  const isWhole = images.length >= count;
  const points = isWhole ? sumDecimalPoints(places.map((place) => place.points)) : null;
  const changes: Changes = {
    ...outcomeOf(set, places),
    ...folderOfParts(images),
    resultImages: found.map(({ url }) => url),
    generationOriginalResultImages: found.map(({ source }) => source),
    generationResultIndexes: found.map(({ index }) => index),
    ...(points !== null && { chargedPoints: String(Number(points)) }),
  };
  return onlyNew(set, changes);
}

/** They begin with 1, unless only the rest of the set is known. */
function numbersOf(count: number, known: readonly number[]): number[] {
  const numbers = new Set(known.filter((number) => number > 0));
  for (let number = 1; numbers.size < count; number += 1) numbers.add(number);
  return [...numbers].sort((one, other) => one - other);
}

const progressText = (done: number, count: number) => `生成中，已完成 ${done}/${count} 张`;

function outcomeOf(set: StoredGenerationTask, places: readonly Place[]): Changes {
  const words = routeWords(set);
  const ended = places.filter((place) => place.ended);
  if (ended.length < places.length) {
    const waiting = places.filter(({ waits }) => waits).length;
    if (ended.length + waiting === places.length) {
      return { status: '等待继续生成', message: '' };
    }
    const progress = Math.round(words.from + (ended.length / places.length) * words.span);
    return { status: '生成中', progress, message: progressText(ended.length, places.length) };
  }
  const without = places.filter(({ image }) => !image);
  const unsaved = places.find((place) => place.unsaved);
  const details = { ...set.details, 自动保存: unsaved ? '失败' : '成功' };
  const end = (status: TaskStatus, message: string): Changes => ({ status, progress: 100, message, details });
  if (without.length === places.length) {
    const [{ message = '' } = {}] = without;
    const isCancelled = without.every(({ cancelled }) => cancelled);
    const reason = without.every((place) => place.message === message) ? message : '';
    return {
      ...end(isCancelled ? '已取消生成' : '生成失败', reason || `${without.length} 张生成失败`),
      details: set.details,
    };
  }
  if (without.length > 0) return end('部分成功', unsaved?.message || words.someFailed(without.length));
  return unsaved ? end('保存失败', unsaved.message) : end('已完成', '全部生成完成');
}

function onlyNew(set: StoredGenerationTask, changes: Changes): Changes {
  const isNew = ([name, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(set[name as keyof StoredGenerationTask] ?? emptyAs(value));
  return Object.fromEntries(Object.entries(changes).filter(isNew));
}

/** The store drops lists without entries. */
const emptyAs = (value: unknown) => (Array.isArray(value) ? [] : undefined);

/** A set in the list of tasks, with its images apart. */
export const isSet = ({ id, generationBatchId }: StoredGenerationTask): boolean => generationBatchId === id;

const pageStatuses: Readonly<Record<TaskState, SetPageStatus>> = {
  open: 'generating',
  waiting: 'idle',
  lost: 'generating',
  made: 'generating',
  unsaved: 'save_failed',
  saved: 'all_success',
  partly: 'partial_success',
  failed: 'generation_failed',
  cancelled: 'idle',
};

/** What the page says while it shows the record. */
export const pageStatusOf = (task: StoredGenerationTask): SetPageStatus => pageStatuses[taskStateOf(task)];

/** How many images are there, and whether more are on their way. */
export function countSlots(slots: SetSlots): { done: number; isMoving: boolean } {
  const isOpen = ({ status }: SetSlots[number]) => status === 'queued' || status === 'running';
  const all = Object.values(slots);
  // An image that could not be made anew is still there.
  return { done: all.filter((slot) => slot.url && !isOpen(slot)).length, isMoving: all.some(isOpen) };
}

/**
 * What the page says of the shown record. Images that were made anew have records of their own: while one of these shows,
 * and once the first record of their set has ended, they are counted with the others. They come here as `madeAnew`. While
 * some are left unsent (`isLeft`), nobody knows how many fail.
 */
export function shownOutcome(
  task: StoredGenerationTask,
  slots: SetSlots,
  madeAnew: readonly StoredGenerationTask[],
  isLeft = false,
): { status: SetPageStatus; message: string } {
  const own = { status: pageStatusOf(task), message: task.message ?? '' };
  const { spec } = parseRegenerationPreview(task) ?? {};
  const isCounted = spec
    ? own.status === 'generating' || own.status === 'all_success'
    : madeAnew.length > 0 && isAt(task, 'saved', 'partly', 'failed', 'cancelled');
  if (!isCounted) return own;
  const count = spec?.count ?? Number(task.outputCount);
  const { done, isMoving } = countSlots(slots);
  if (own.status === 'generating' || isMoving) return { status: 'generating', message: progressText(done, count) };
  if (done === 0) return own;
  // Of its own images a set says so itself.
  const ofSet = task.details?.自动保存 === '失败' ? task.message : '';
  const unsaved = spec ? '' : ofSet || madeAnew.find(isUnsaved)?.message;
  if (done < count && !isLeft) {
    return { status: 'partial_success', message: unsaved || routeWords(task).someFailed(count - done) };
  }
  if (unsaved) return { status: 'save_failed', message: unsaved };
  return done < count ? { status: 'idle', message: '' } : { status: 'all_success', message: '全部生成完成' };
}
