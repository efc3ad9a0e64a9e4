import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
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

/** Notes on the pairs what the tasks of this allocation have made. The same form where that is known already. */
export function withMadePairs<Form extends Pick<OutfitForm, 'pairs' | 'allocationBatchId'>>(
  form: Form,
  tasks: readonly Task[],
): Form {
  const { pairs, allocationBatchId } = form;
  const made = tasks.filter(
    ({ status = '', generationBatchId }) =>
      isTaskDone(status) && (!allocationBatchId || generationBatchId === allocationBatchId),
  );
  const noted = pairs.map((pair) => {
    const { madeBy = [] } = pair;
    const models = made.flatMap(({ details, selectedClientModel: model }) =>
      details?.outfitPairId === pair.id && model && !madeBy.includes(model) ? [model] : [],
    );
    return models.length > 0 ? { ...pair, madeBy: [...new Set([...madeBy, ...models])] } : pair;
  });
  return noted.some((pair, place) => pair !== pairs[place]) ? { ...form, pairs: noted } : form;
}
