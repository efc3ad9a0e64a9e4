import { isRecord } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isEcommerceSetCount } from '../../core/contracts/ecommerce-set/counts.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { isMadeGood } from '../../core/tasks/store/made-good.ts';
import type { SetResultSpec } from './designer-state.ts';
import type { SetSlots } from './image-results.ts';
import { isSetMode } from './set-choices.ts';

/**
 * An image that is made anew has a set of its own, which says where the image belongs: so the page can show all of a group
 * as one set, also when earlier records have gone.
 */
export interface RegenerationPreview {
  version: 1;
  /** The number of the image, 1 to 12. */
  index: number;
  /** The first set of the group. */
  groupId?: string;
  /** Later ones win. */
  sequence?: number;
  /** The images as they were. */
  results: SetSlots;
  spec: SetResultSpec;
}

/** The detail that holds it. */
export const regenerationDetail = 'ecommerceRegenerationPreview';

/** Nothing for an ordinary set, nor for an entry that isn't whole. */
export function parseRegenerationPreview({ details }: StoredGenerationTask): RegenerationPreview | undefined {
  try {
    const preview: unknown = JSON.parse(details?.[regenerationDetail] ?? 'null');
    return isPreview(preview) ? preview : undefined;
  } catch {
    return undefined;
  }
}

const slotStates = ['queued', 'running', 'succeeded', 'failed'];

function isPreview(preview: unknown): preview is RegenerationPreview {
  if (!isRecord(preview) || preview.version !== 1 || !isRecord(preview.spec) || !isRecord(preview.results))
    return false;
  const { index, groupId, sequence, results, spec } = preview;
  const isSlot = ([number, slot]: [string, unknown]) =>
    /^(?:[1-9]|1[0-2])$/.test(number) &&
    isRecord(slot) &&
    slotStates.some((state) => state === slot.status) &&
    (slot.url === undefined || typeof slot.url === 'string');
  return (
    isWholeNumber(index, 1, 12) &&
    (groupId === undefined || (typeof groupId === 'string' && groupId !== '')) &&
    (sequence === undefined || isWholeNumber(sequence, 1, Number.MAX_SAFE_INTEGER)) &&
    Object.entries(results).every(isSlot) &&
    isEcommerceSetCount(spec.count) &&
    isSetMode(spec.mode) &&
    (spec.format === 'png' || spec.format === 'jpeg') &&
    typeof spec.resolution === 'string'
  );
}

/** The images of a set have its id, and their number behind it. */
export const isImageOf = (set: string, { id, generationBatchId }: StoredGenerationTask): boolean =>
  generationBatchId === set && id !== set;

/** All that is shown together has the id of its first set. */
export function regenerationGroupId(id: string, tasks: readonly StoredGenerationTask[]): string {
  const record = tasks.find((task) => task.id === id);
  if (!record) return id;
  const { generationBatchId: setId } = record;
  if (setId && setId !== id) return regenerationGroupId(setId, tasks);
  return parseRegenerationPreview(record)?.groupId ?? id;
}

/**
 * Whether a failure was made good by other work, which then speaks for it. A set whose own rows have made its images anew
 * goes on showing them. What has made it good may have failed since, and was made good itself.
 */
export function isReplaced(task: StoredGenerationTask, tasks: readonly StoredGenerationTask[]): boolean {
  const groupNow = (id: string): string => {
    const one = tasks.find((other) => other.id === id);
    return one?.madeGoodBy && isMadeGood(one) ? groupNow(one.madeGoodBy) : regenerationGroupId(id, tasks);
  };
  const failures = tasks.filter((one) => (one === task || isImageOf(task.id, one)) && isMadeGood(one));
  return isMadeGood(task) && failures.some(({ id }) => groupNow(id) !== task.id);
}

export interface Regeneration {
  set: StoredGenerationTask;
  preview: RegenerationPreview;
  /** Gone when the list of tasks had no place for it any longer. */
  image: StoredGenerationTask | undefined;
}

/** In the order in which they were started. */
export function regenerationsOf(groupId: string, tasks: readonly StoredGenerationTask[]): Regeneration[] {
  return tasks
    .flatMap((set) => {
      const preview = parseRegenerationPreview(set);
      const isOfGroup = preview && (preview.groupId ?? set.id) === groupId;
      return isOfGroup ? [{ set, preview, image: tasks.find((task) => isImageOf(set.id, task)) }] : [];
    })
    .sort((one, other) => (one.preview.sequence ?? 0) - (other.preview.sequence ?? 0));
}
