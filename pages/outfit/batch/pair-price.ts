import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { formatExactPoints } from '../../core/tasks/points.ts';
import type { OutfitParameters } from '../outfit-models.ts';

type Charge = Pick<StoredGenerationTask, 'selectedClientModel' | 'chargedPoints' | 'details'>;

/**
 * The points of one more picture with these settings: what the service names, else what it took last. '' for a model that
 * hasn't made any yet.
 */
export function pairPrice(
  { model, resolution }: OutfitParameters,
  priceLabel: string,
  tasks: readonly Charge[],
): string {
  if (/\d\s*点/.test(priceLabel)) return formatExactPoints(priceLabel);
  const last = tasks.find(
    ({ selectedClientModel, chargedPoints, details }) =>
      selectedClientModel === model && details?.分辨率?.startsWith(`${resolution} `) && Number(chargedPoints) > 0,
  );
  return last ? formatExactPoints(last.chargedPoints) : '';
}
