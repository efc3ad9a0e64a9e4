import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { LastOrders, ShownOrder } from '../../core/tasks/last-orders.ts';
import type { DesignerState } from './designer-state.ts';
import type { SetPromptItem } from './image-types.ts';
import { preparedRow, referencesForRow } from './materials.ts';

/**
 * What is paid for one by one: a prompt in its place, with the photos of the product and those that it names. An analysis may
 * send fewer along; it is gone after a restart, and the image is the same.
 */
function imageOf(state: DesignerState, row: SetPromptItem): string {
  const { mode, materials } = state;
  const named = referencesForRow(row, { ...state, analysisId: '' });
  const photos = materials.filter(({ token }) => named.includes(token)).map(({ signature }) => signature);
  return digest(JSON.stringify([mode, row.index, row.prompt, photos.sort()]));
}

const wishesOf = ({ model, ratio, resolution }: DesignerState): string => [model, ratio, resolution].join();

export const shownOrder = (state: DesignerState): ShownOrder => ({
  things: state.rows.map((row) => imageOf(state, preparedRow(row, state))),
  wishes: wishesOf(state),
});

/** The record of an image says what it is of: after a restart nothing else does. The row is prepared. */
export const orderedDetails = (state: DesignerState, row: SetPromptItem): Record<string, string> => ({
  orderedImage: imageOf(state, row),
  orderedWishes: wishesOf(state),
});

/** The same for all requests for the same image. */
export const imageAsked = ({ details }: StoredGenerationTask): string =>
  [details?.orderedImage, details?.orderedWishes].join();

/** Notes the images of a press, which have all the same wishes. */
export function noteImages({ note }: LastOrders, images: readonly StoredGenerationTask[]): void {
  const wishes = images[0]?.details?.orderedWishes ?? '';
  note(
    images.map(({ id, details }) => ({ thing: details?.orderedImage ?? '', id })),
    wishes,
  );
}
