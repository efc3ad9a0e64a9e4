import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { ordersOfTasks } from '../../core/tasks/last-orders.ts';
import { withMadeGood } from '../../core/tasks/made-good.ts';

/**
 * What a failure is made good by: the same picture, in the same pose. Where both poses were drawn out of the same ones, any
 * other will do as well.
 */
const picturesOf: readonly ((task: StoredGenerationTask) => string | undefined)[] = [
  ({ details }) => details?.orderedImage && [details.orderedImage, details.poseGenerationPoseKey].join(),
  ({ details }) => details?.poseDrawnFrom && [details.orderedImage, details.poseDrawnFrom].join(),
];

/**
 * The records say themselves what they are of, also after a restart. `ownOf` picks those of one page. The same list where there
 * is nothing new.
 */
export const withMadeGoodPictures = (
  tasks: readonly StoredGenerationTask[],
  ownOf = (all: readonly StoredGenerationTask[]) => all,
): readonly StoredGenerationTask[] =>
  picturesOf.reduce((marked, pictureOf) => withMadeGood(marked, ordersOfTasks(ownOf(marked), pictureOf)), tasks);
