import { type PendingImageRequest, unsentOfDraft } from '../core/tasks/image-requests/pending-request.ts';
import { thingsOfPress } from '../core/tasks/store/own-things.ts';
import type { OwnThingsLineProps } from '../forms/own-things-line.tsx';

/**
 * Pictures that wait to be sent and that the main button leaves, since their form no longer shows, as after a restart. `own`:
 * what stands above that button.
 */
export function leftOfOtherForms(
  pending: readonly PendingImageRequest[],
  draftKey: string | undefined,
  own: OwnThingsLineProps,
  send: (ids: readonly string[]) => unknown,
) {
  const left = unsentOfDraft(pending).filter(({ details }) => details?.generationDraftKey !== draftKey);
  const ids = left.map(({ id }) => id);
  return { count: left.length, own: { ...own, things: thingsOfPress(left, []) }, onSend: () => void send(ids) };
}
