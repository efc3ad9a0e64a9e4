import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { isLostForLong } from '../../core/tasks/repeated-order.ts';
import type { OutfitPair } from '../pairs.ts';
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

/** That an image model has made a pair: for an allocation, or with a request. */
export const noteOf = (model: string, maker: string | undefined, pairId: string | undefined): string =>
  digest(JSON.stringify([model, maker, pairId]));

/** With the service, or perhaps. What never left is ordered anew by the next press. */
const openTasks = ({ settings }: Pick<OutfitForm, 'settings'>, pending: readonly Task[]): Task[] =>
  pending.filter((task) => task.selectedClientModel === settings.model && !isUnsent(task));

/**
 * Which pairs need a picture. What another model has made counts as new. Where nobody has heard of a request for long, it
 * may have been paid for: such pairs come after all others, and alone.
 */
export function pairStates(form: Allocation, pending: readonly Task[], now: number) {
  const { pairs, settings, allocationBatchId, made } = form;
  const open = openTasks(form, pending);
  const notes = new Set(made);
  const isMade = ({ id, runningIds = [] }: OutfitPair) =>
    [allocationBatchId, ...runningIds].some((maker) => notes.has(noteOf(settings.model, maker, id)));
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
    isProcessing,
    isLost,
    newPairs: added.length > 0 ? added : missing.filter(isLost),
    processingPairs: missing.filter(isProcessing),
  };
}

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
      // Early drafts have no id for their allocation: whatever was made of its pairs is of it.
      noteOf(model, allocationBatchId && generationBatchId, details?.outfitPairId),
      noteOf(model, id, details?.outfitPairId),
    ];
  });
  const now = [...new Set([...made, ...notes])];
  return now.length > made.length ? { ...form, made: now.slice(-mostNotes) } : form;
}
