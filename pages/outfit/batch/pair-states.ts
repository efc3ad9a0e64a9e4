import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { isLostForLong, repeatWarning } from '../../core/tasks/repeated-order.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type OutfitPair, outfitPairId } from '../pairs.ts';
import type { OutfitForm } from './outfit-form.ts';

type Task = Pick<
  StoredGenerationTask,
  | 'id'
  | 'details'
  | 'selectedClientModel'
  | 'status'
  | 'generationBatchId'
  | 'taskId'
  | 'generationSubmissionState'
  | 'createdAt'
  | 'leftAt'
>;
type Allocation = Pick<OutfitForm, 'pairs' | 'settings' | 'allocationBatchId' | 'made'>;
/** A form, or a draft as it lies in the store. */
export type Arrangement = Pick<OutfitForm, 'pairs'> & Partial<OutfitForm>;

/** In the details of a picture that was made anew from its card. */
export const regenerated = 'outfitRegenerated';

/** That an image model has made something of a piece, something of an allocation, or a pair of it. */
export const noteOf = (model: string, ...of: readonly (string | undefined)[]): string =>
  digest(JSON.stringify([model, ...of]));

/** With the service, or perhaps. What never left is ordered anew by the next press. */
const openTasks = <Open extends Task>({ settings }: Pick<OutfitForm, 'settings'>, pending: readonly Open[]): Open[] =>
  pending.filter((task) => task.selectedClientModel === settings.model && !isUnsent(task));

/**
 * Which pairs need a picture. What another model has made counts as new. Where nobody has heard of a request for long, it
 * may have been paid for: such pairs come after all others, and alone.
 */
export function pairStates(form: Allocation, pending: readonly Task[], now: number) {
  const { pairs, settings, allocationBatchId, made } = form;
  const open = openTasks(form, pending);
  const notes = new Set(made);
  const isNoted = (...of: readonly string[]) => notes.has(noteOf(settings.model, ...of));
  const isMade = ({ id, runningIds = [] }: OutfitPair) =>
    [allocationBatchId, ...runningIds].some((maker) => isNoted(maker, id));
  const isOf = (tasks: readonly Task[]) => {
    const ids = new Set(tasks.map(({ details }) => details?.outfitPairId));
    return ({ id }: OutfitPair) => ids.has(id);
  };
  const isOrdered = isOf(open);
  const isProcessing = isOf(open.filter((task) => !isLostForLong(task, now)));
  const isLost = (pair: OutfitPair) => isOrdered(pair) && !isProcessing(pair);
  const missing = pairs.filter((pair) => !isMade(pair));
  const added = missing.filter((pair) => !isOrdered(pair));
  return {
    /** Whether the chosen image model has left the note. */
    isNoted,
    isProcessing,
    isLost,
    newPairs: added.length > 0 ? added : missing.filter(isLost),
    processingPairs: missing.filter(isProcessing),
  };
}

/**
 * What the seller reads before a new batch makes again what he has. What is missing of an allocation that 开始生成 has ordered
 * already is ordered alone.
 */
export function remadePieces(
  form: OutfitForm,
  { isNoted, isLost, newPairs }: ReturnType<typeof pairStates>,
  pending: readonly StoredGenerationTask[],
  now: number,
): string {
  const { garments, pairs, quantities, allocationBatchId, allocationDirty } = form;
  const again = allocationDirty ? 0 : newPairs.filter(isLost).length;
  if (again > 0) return repeatWarning({ paid: again, failed: 0, added: 0, running: again, unsaved: 0, lost: again });
  const open = openTasks(form, pending);
  const isOrdered = isNoted(allocationBatchId) || open.some((task) => isOfAllocation(task, form));
  if (isOrdered && !allocationDirty) return '';
  const wanted = allocationDirty
    ? garments.filter(({ id }) => (quantities[id] ?? 0) > 0).map(({ id }) => id)
    : newPairs.map(({ garmentId }) => garmentId);
  const pieces = [...new Set(wanted)];
  const made = pieces.filter((id) => isNoted(id)).length;
  const isUnanswered = (task: Task) => (!task.taskId && isAt(task, 'lost')) || isLostForLong(task, now);
  const answered = open.filter((task) => !isUnanswered(task));
  // A press leaves out the pairs that are still being made.
  const leftOut: readonly Task[] = allocationDirty
    ? pieces.flatMap((id) => keptOf(id, form, answered))
    : open.filter(({ details }) => pairs.some(({ id }) => id === details?.outfitPairId));
  const ofPieces = open.filter(
    (task) => pieces.includes(task.details?.outfitGarmentId ?? '') && !leftOut.includes(task),
  );
  const unsaved = ofPieces.filter(isUnsaved).length;
  const lost = ofPieces.filter(isUnanswered).length;
  const running = ofPieces.length - unsaved;
  return repeatWarning({ paid: made + ofPieces.length, failed: 0, added: made, running, unsaved, lost });
}

/**
 * What is being made of a piece, where a new allocation orders nothing in its place: it has all of that, or nothing else. It
 * takes no model a second time before all others have come.
 */
function keptOf(garmentId: string, form: OutfitForm, running: readonly Task[]): readonly Task[] {
  const { models, quantities, avoidDuplicatePoses, poseGroups } = form;
  const rounds = (quantities[garmentId] ?? 0) / Math.max(models.length, 1);
  const pairsOf = (count: number) =>
    Array.from({ length: count }, (_, round) =>
      models.map(({ id }) => outfitPairId(garmentId, id, round > 0 ? round + 1 : undefined)),
    ).flat();
  const ofPiece = running.filter(({ details }) => details?.outfitGarmentId === garmentId);
  const ids = ofPiece.map(({ details }) => details?.outfitPairId ?? '');
  // Where only some models share a pose, the poses decide who comes after the first round. A press recognises them first.
  const poses = new Set(models.map(({ id }) => poseGroups[id]?.group || id)).size;
  const areKnown = models.every(({ id }) => poseGroups[id]?.group || poseGroups[id]?.message);
  const isInTurn = !avoidDuplicatePoses || models.length === 1 || (areKnown && [1, models.length].includes(poses));
  const sure = pairsOf(isInTurn ? Math.floor(rounds) : Math.min(Math.floor(rounds), 1));
  const hasAll = ids.every((id) => sure.includes(id));
  const hasNothingElse = (isInTurn || rounds <= 1) && pairsOf(Math.ceil(rounds)).every((id) => ids.includes(id));
  return hasAll || hasNothingElse ? ofPiece : [];
}

/** Ordered by 开始生成 since the pairs were found. Early drafts have no id for that. */
const isOfAllocation = ({ details, generationBatchId }: Task, { pairs, allocationBatchId }: Arrangement): boolean =>
  !details?.[regenerated] &&
  (generationBatchId === allocationBatchId ||
    (!allocationBatchId && pairs.some(({ id }) => id === details?.outfitPairId)));

/** Notes on the pairs that a press leaves out who is making them, or a new batch would order them once they are there. */
export function withRunningPairs(form: OutfitForm, pending: readonly Task[]): OutfitForm {
  const running = openTasks(form, pending);
  const pairs = form.pairs.map((pair) => {
    const ids = running.filter(({ details }) => details?.outfitPairId === pair.id).map(({ id }) => id);
    return { ...pair, runningIds: [...new Set([...(pair.runningIds ?? []), ...ids])] };
  });
  return { ...form, pairs };
}

/** More than a seller has at hand. */
const mostNotes = 10_000;

/** Notes what the tasks have made. The same form where that is known already. */
export function withMadePairs<Form extends Arrangement>(form: Form, tasks: readonly Task[]): Form {
  const { allocationBatchId = '', made = [] } = form;
  const notes = tasks.flatMap((task) => {
    const { id, details, selectedClientModel: model, generationBatchId } = task;
    if (!isAt(task, 'saved', 'partly') || !model) return [];
    return [
      noteOf(model, details?.outfitGarmentId),
      // Early drafts have no id for their allocation: whatever was made of its pairs is of it.
      noteOf(model, allocationBatchId && generationBatchId, details?.outfitPairId),
      noteOf(model, id, details?.outfitPairId),
      ...(isOfAllocation(task, form) ? [noteOf(model, allocationBatchId)] : []),
    ];
  });
  const now = [...new Set([...made, ...notes])];
  return now.length > made.length ? { ...form, made: now.slice(-mostNotes) } : form;
}
