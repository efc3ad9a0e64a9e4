import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { isLostForLong, repeatWarning } from '../../core/tasks/repeated-order.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import { type OutfitPair, outfitPairId } from '../pairs.ts';
import type { OutfitForm } from './outfit-form.ts';

type Task = Pick<
  StoredGenerationTask,
  | 'details'
  | 'selectedClientModel'
  | 'status'
  | 'generationBatchId'
  | 'taskId'
  | 'generationSubmissionState'
  | 'createdAt'
  | 'leftAt'
>;
type Allocation = Pick<OutfitForm, 'pairs' | 'settings'>;

/** In the details of a picture that was made anew from its card. */
export const regenerated = 'outfitRegenerated';

/** With the service, or perhaps. What never left is ordered anew by the next press. */
const openTasks = <Open extends Task>({ settings }: Pick<OutfitForm, 'settings'>, pending: readonly Open[]): Open[] =>
  pending.filter((task) => task.selectedClientModel === settings.model && !isUnsent(task));

/**
 * Which pairs need a picture. What another model has made counts as new. Where nobody has heard of a request for long, it
 * may have been paid for: such pairs come after all others, and alone.
 */
export function pairStates(form: Allocation, pending: readonly Task[], now: number) {
  const { pairs, settings } = form;
  const open = openTasks(form, pending);
  const isOf = (tasks: readonly Task[]) => {
    const ids = new Set(tasks.map(({ details }) => details?.outfitPairId));
    return ({ id }: OutfitPair) => ids.has(id);
  };
  const isOrdered = isOf(open);
  const isProcessing = isOf(open.filter((task) => !isLostForLong(task, now)));
  const isLost = (pair: OutfitPair) => isOrdered(pair) && !isProcessing(pair);
  const missing = pairs.filter(({ madeBy }) => !madeBy?.includes(settings.model));
  const added = missing.filter((pair) => !isOrdered(pair));
  return {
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
export function remadePieces(form: OutfitForm, pending: readonly StoredGenerationTask[], now: number): string {
  const { garments, pairs, quantities, settings, madePieces, orderedBy, allocationDirty } = form;
  const { newPairs, isLost } = pairStates(form, pending, now);
  const again = allocationDirty ? 0 : newPairs.filter(isLost).length;
  if (again > 0) return repeatWarning({ paid: again, failed: 0, added: 0, running: again, unsaved: 0, lost: again });
  const open = openTasks(form, pending);
  const isOrdered = orderedBy.includes(settings.model) || open.some((task) => isOfAllocation(task, form));
  if (isOrdered && !allocationDirty) return '';
  const wanted = allocationDirty
    ? garments.filter(({ id }) => (quantities[id] ?? 0) > 0).map(({ id }) => id)
    : newPairs.map(({ garmentId }) => garmentId);
  const pieces = [...new Set(wanted)];
  const made = pieces.filter((id) => madePieces[id]?.includes(settings.model)).length;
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
const isOfAllocation = (
  { details, generationBatchId }: Task,
  { pairs, allocationBatchId }: Pick<OutfitForm, 'pairs' | 'allocationBatchId'>,
): boolean =>
  !details?.[regenerated] &&
  (generationBatchId === allocationBatchId ||
    (!allocationBatchId && pairs.some(({ id }) => id === details?.outfitPairId)));

/**
 * Notes on the pairs that a press leaves out who is making them, or a new batch would order them once they are there. What
 * was ordered again for a lost one comes after it.
 */
export function withRunningPairs(form: OutfitForm, pending: readonly Task[]): OutfitForm {
  const running = openTasks(form, pending);
  const pairs = form.pairs.map((pair) => {
    const runningBatchId = running.findLast(({ details }) => details?.outfitPairId === pair.id)?.generationBatchId;
    return runningBatchId ? { ...pair, runningBatchId } : pair;
  });
  return { ...form, pairs };
}

const isMade = (task: Task) => isAt(task, 'saved', 'partly');

/** The same pair where none of the pictures is of it, or its models are known. */
function withMakers(pair: OutfitPair, made: readonly Task[]): OutfitPair {
  const { id, madeBy = [] } = pair;
  const models = made.flatMap(({ details, selectedClientModel: model }) =>
    details?.outfitPairId === id && model && !madeBy.includes(model) ? [model] : [],
  );
  return models.length > 0 ? { ...pair, madeBy: [...new Set([...madeBy, ...models])] } : pair;
}

/** Notes on new pairs what the image model has made of them since the press for which they were found. */
export function withArrivedPairs(form: OutfitForm, tasks: readonly Task[]): OutfitForm {
  const made = tasks.filter((task) => isMade(task) && task.selectedClientModel === form.settings.model);
  return made.length > 0 ? { ...form, pairs: form.pairs.map((pair) => withMakers(pair, made)) } : form;
}

/** The image models that have made one of the pairs. */
export const modelsOf = (pairs: readonly OutfitPair[]): string[] => [
  ...new Set(pairs.flatMap(({ madeBy = [] }) => madeBy)),
];

/**
 * Notes on the pairs what the tasks of this allocation have made, and which pieces have a picture at all. The same form
 * where that is known already.
 */
export function withMadePairs<Form extends Pick<OutfitForm, 'pairs' | 'allocationBatchId'> & Partial<OutfitForm>>(
  form: Form,
  tasks: readonly Task[],
): Form {
  const { pairs, allocationBatchId, madePieces = {}, orderedBy = modelsOf(pairs) } = form;
  const done = tasks.filter(isMade);
  const pieces = withMadePieces(madePieces, done);
  const noted = pairs.map((pair) => {
    const isOfPair = ({ generationBatchId: id }: Task) =>
      !allocationBatchId || id === allocationBatchId || id === pair.runningBatchId;
    return withMakers(pair, done.filter(isOfPair));
  });
  const orderedNow = done.flatMap((task) =>
    task.selectedClientModel && isOfAllocation(task, form) ? [task.selectedClientModel] : [],
  );
  const ordered = [...new Set([...orderedBy, ...orderedNow])];
  const isNew =
    ordered.length > orderedBy.length || pieces !== madePieces || noted.some((pair, place) => pair !== pairs[place]);
  return isNew ? { ...form, pairs: noted, madePieces: pieces, orderedBy: ordered } : form;
}

/** More than a seller has at hand. */
const mostPieces = 500;

/** Also of pieces that have left the form: they may come back. The newest last. */
function withMadePieces(known: OutfitForm['madePieces'], done: readonly Task[]): OutfitForm['madePieces'] {
  return done.reduce((pieces, { details, selectedClientModel: model }) => {
    const id = details?.outfitGarmentId;
    if (!id || !model || pieces[id]?.includes(model)) return pieces;
    const { [id]: models = [], ...others } = pieces;
    return Object.fromEntries([...Object.entries(others), [id, [...models, model]] as const].slice(-mostPieces));
  }, known);
}
