import { isTaskDone } from '../../core/base/status-words.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { OutfitPair } from '../pairs.ts';
import type { OutfitForm } from './outfit-form.ts';

type Task = Pick<StoredGenerationTask, 'details' | 'selectedClientModel' | 'status' | 'generationBatchId'>;

/** Which pairs need a picture. What another model has made, or an earlier allocation, counts as new. */
export function pairStates(
  { pairs, settings, allocationBatchId }: Pick<OutfitForm, 'pairs' | 'settings' | 'allocationBatchId'>,
  tasks: readonly Task[],
  pending: readonly Task[],
) {
  const pairIdsOf = (list: readonly Task[]) =>
    new Set(
      list
        .filter(({ selectedClientModel }) => selectedClientModel === settings.model)
        .map(({ details }) => details?.outfitPairId),
    );
  const isOfBatch = ({ generationBatchId }: Task) => !allocationBatchId || generationBatchId === allocationBatchId;
  const done = pairIdsOf(tasks.filter((task) => isTaskDone(task.status ?? '') && isOfBatch(task)));
  const processing = pairIdsOf(pending);
  const isDone = ({ id }: OutfitPair) => done.has(id);
  const isProcessing = ({ id }: OutfitPair) => processing.has(id);
  return {
    isDone,
    isProcessing,
    newPairs: pairs.filter((pair) => !isDone(pair) && !isProcessing(pair)),
    processingPairs: pairs.filter((pair) => !isDone(pair) && isProcessing(pair)),
  };
}
