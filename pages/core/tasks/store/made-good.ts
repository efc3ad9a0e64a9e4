import type { StoredGenerationTask } from '../../base/stored-generation-task.ts';
import { hasEnded, isAt } from '../../base/task-states.ts';
import { mayHaveLeft } from '../image-requests/pending-request.ts';
import { batchStorageGroupId } from '../request-ids.ts';
import { countOrdered, isOfThing, type OwnThing } from './own-things.ts';
import { isHeldElsewhere, isUnanswered, lostSince, notFoundSince } from './task-records.ts';

type Tasks = readonly StoredGenerationTask[];

/**
 * A failure whose picture was ordered once more. To show it would be to sell what is there: only the history still tells why
 * it has failed.
 */
export const isMadeGood = ({ madeGoodBy, status }: { madeGoodBy?: unknown; status?: unknown }): boolean =>
  Boolean(madeGoodBy) && isAt({ status: String(status) }, 'failed');

/**
 * Nothing has come of it, as far as anybody knows. What got lost on its way is said to have failed only after a while, and by
 * then its page may have forgotten what was ordered since.
 */
export const isInVain = (task: StoredGenerationTask): boolean =>
  isAt(task, 'failed') || (isAt(task, 'lost') && isUnanswered(task));

/** Since when. To look for it changes its record. */
const inVainSince = ({ taskId, details, updatedAt = '' }: StoredGenerationTask): string =>
  (!taskId && (details?.[lostSince] ?? details?.[notFoundSince])) || updatedAt;

/** On its way, only what is held elsewhere may still come back unsent, without a connection or after a change of price. */
const hasLeft = (task: StoredGenerationTask): boolean =>
  Boolean(task.taskId) ||
  isAt(task, 'lost') ||
  (mayHaveLeft(task) && !isHeldElsewhere(task)) ||
  (hasEnded(task) && !isAt(task, 'cancelled'));

/**
 * Orders that ran at the same time were both wanted. Some records name the second of their order alone: all of it counts. An
 * end that lies ahead was written before the clock was set back.
 */
function hadEnded(task: StoredGenerationTask, { createdAt = '' }: StoredGenerationTask, now: number): boolean {
  const orderedAt = Date.parse(createdAt) + (createdAt.includes('.') ? 0 : 999);
  const endedAt = Date.parse(inVainSince(task));
  return endedAt <= orderedAt || endedAt > now;
}

/** Nothing of it was made. */
const isFailure = (task: StoredGenerationTask): boolean =>
  isInVain(task) && !task.madeGoodBy && !task.resultImages?.length;

/** The seller orders anew what reads like a failure, and waits for what is still being looked for. */
const shownFirst = (one: StoredGenerationTask, other: StoredGenerationTask): number =>
  Number(isAt(other, 'failed')) - Number(isAt(one, 'failed')) || countOrdered(other) - countOrdered(one);

const isSame = (one: StoredGenerationTask, other: StoredGenerationTask): boolean =>
  one.details?.orderedThing === other.details?.orderedThing;

/** Of one thing, several pictures may be ordered. */
const pictureOf = ({ details }: StoredGenerationTask) => details?.poseGenerationPoseKey ?? details?.outfitPairId;

/** A failure whose card is closed, or that the list has dropped. */
const recordOf = ([id, { thing: orderedThing, pose = '' }]: [string, OwnThing]): StoredGenerationTask => ({
  ...{ id, businessMode: 'domestic', workspace: '', status: '生成失败', updatedAt: new Date(0).toISOString() },
  details: { orderedThing, poseGenerationPoseKey: pose },
});

interface Known {
  /** The list as it is stored. */
  before: Tasks;
  /** By request: what the list may have forgotten (`own-things.ts`). */
  noted: ReadonlyMap<string, OwnThing>;
  readDropped: () => Tasks;
  now: number;
}

/**
 * By failure: the later request for the same that has just left. Whoever went by the card of the failure would pay for what
 * is there. Each makes good one, and fewer pictures no larger order.
 */
export function madeGoodNow(tasks: Tasks, { before, noted, readDropped, now }: Known): ReadonlyMap<string, string> {
  const madeGood = new Map<string, string>();
  const left = new Set(before.filter((task) => isOfThing(task) && hasLeft(task)).map(({ id }) => id));
  const isNew = ({ id }: StoredGenerationTask) =>
    ![id, batchStorageGroupId(id)].some((known) => left.has(known) || noted.has(known));
  const leaving = tasks.filter((task) => isOfThing(task) && hasLeft(task) && isNew(task));
  if (leaving.length === 0) return madeGood;
  const dropped = readDropped();
  const listed = new Set([...tasks, ...dropped].map(({ id }) => id));
  const forgotten = [...noted].filter(([id, { pictures }]) => pictures === 0 && !listed.has(id)).map(recordOf);
  const failures = [...tasks, ...dropped, ...forgotten].filter(isFailure).toSorted(shownFirst);
  for (const later of leaving) {
    const isOfPress = ({ id }: StoredGenerationTask) => batchStorageGroupId(id) === batchStorageGroupId(later.id);
    const ordered = tasks
      .filter((task) => isSame(task, later) && isOfPress(task))
      .reduce((sum, task) => sum + countOrdered(task), 0);
    const meant = failures.filter(
      (task) =>
        !isOfPress(task) &&
        isSame(task, later) &&
        !madeGood.has(task.id) &&
        countOrdered(task) <= ordered &&
        hadEnded(task, later, now),
    );
    const failure = meant.find((task) => pictureOf(task) === pictureOf(later)) ?? meant[0];
    if (failure) madeGood.set(failure.id, later.id);
  }
  return madeGood;
}
