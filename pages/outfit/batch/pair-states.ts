import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { mayHaveLeft } from '../../core/tasks/image-requests/pending-request.ts';
import { repeatWarning } from '../../core/tasks/repeated-order.ts';
import { isUnsaved } from '../../core/tasks/store/task-records.ts';
import type { OutfitPair } from '../pairs.ts';
import type { OutfitForm } from './outfit-form.ts';

type Task = Pick<StoredGenerationTask, 'details' | 'selectedClientModel' | 'status' | 'generationBatchId'>;

/** Which pairs need a picture. What another model has made counts as new. */
export function pairStates({ pairs, settings }: Pick<OutfitForm, 'pairs' | 'settings'>, pending: readonly Task[]) {
  const processing = new Set(
    pending
      .filter(({ selectedClientModel }) => selectedClientModel === settings.model)
      .map(({ details }) => details?.outfitPairId),
  );
  const isDone = ({ madeBy }: OutfitPair) => madeBy?.includes(settings.model) === true;
  const isProcessing = ({ id }: OutfitPair) => processing.has(id);
  return {
    isDone,
    isProcessing,
    newPairs: pairs.filter((pair) => !isDone(pair) && !isProcessing(pair)),
    processingPairs: pairs.filter((pair) => !isDone(pair) && isProcessing(pair)),
  };
}

/**
 * What the seller reads before a new batch makes again what he has. What is missing of the one that was sent last is ordered
 * alone.
 */
export function remadePieces(form: OutfitForm, pending: readonly StoredGenerationTask[]): string {
  const { garments, quantities, pairs, settings, madePieces, allocationDirty } = form;
  const isNewBatch = allocationDirty || pairStates(form, pending).newPairs.length === pairs.length;
  if (!isNewBatch) return '';
  const wanted = garments.filter(({ id }) => (quantities[id] ?? 0) > 0).map(({ id }) => id);
  const open = pending.filter(
    (task) =>
      mayHaveLeft(task) &&
      task.selectedClientModel === settings.model &&
      wanted.includes(task.details?.outfitGarmentId ?? ''),
  );
  const made = wanted.filter((id) => madePieces[id]?.includes(settings.model)).length;
  const unsaved = open.filter(isUnsaved).length;
  const running = open.length - unsaved;
  return repeatWarning({ paid: made + open.length, failed: 0, added: made, running, unsaved, lost: 0 });
}

/** Notes on the pairs that a press leaves out who is making them, or a new batch would order them once they are there. */
export function withRunningPairs(form: OutfitForm, pending: readonly Task[]): OutfitForm {
  const running = pending.filter(({ selectedClientModel }) => selectedClientModel === form.settings.model);
  const pairs = form.pairs.map((pair) => {
    const runningBatchId = running.find(({ details }) => details?.outfitPairId === pair.id)?.generationBatchId;
    return runningBatchId ? { ...pair, runningBatchId } : pair;
  });
  return { ...form, pairs };
}

/**
 * Notes on the pairs what the tasks of this allocation have made, and which pieces have a picture at all. The same form
 * where that is known already.
 */
export function withMadePairs<Form extends Pick<OutfitForm, 'pairs' | 'allocationBatchId'> & Partial<OutfitForm>>(
  form: Form,
  tasks: readonly Task[],
): Form {
  const { pairs, allocationBatchId, quantities = {}, madePieces = {} } = form;
  const done = tasks.filter(({ status = '' }) => isTaskDone(status));
  const pieces = Object.fromEntries(
    Object.keys(quantities).map((id) => {
      const models = done.flatMap(({ details, selectedClientModel: model }) =>
        details?.outfitGarmentId === id && model ? [model] : [],
      );
      return [id, [...new Set([...(madePieces[id] ?? []), ...models])]];
    }),
  );
  const noted = pairs.map((pair) => {
    const { madeBy = [], runningBatchId } = pair;
    const made = done.filter(
      ({ details, generationBatchId: id }) =>
        details?.outfitPairId === pair.id && (!allocationBatchId || id === allocationBatchId || id === runningBatchId),
    );
    const models = made.flatMap(({ selectedClientModel: model }) => (model && !madeBy.includes(model) ? [model] : []));
    return models.length > 0 ? { ...pair, madeBy: [...new Set([...madeBy, ...models])] } : pair;
  });
  const isNew =
    JSON.stringify(pieces) !== JSON.stringify(madePieces) || noted.some((pair, place) => pair !== pairs[place]);
  return isNew ? { ...form, pairs: noted, madePieces: pieces } : form;
}
