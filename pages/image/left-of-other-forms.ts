import { type PendingImageRequest, unsentOfDraft } from '../core/tasks/image-requests/pending-request.ts';
import type { LastOrders } from '../core/tasks/last-orders.ts';

/** Pictures that wait to be sent and that the main button leaves, since their form no longer shows, as after a restart. */
export function leftOfOtherForms(
  pending: readonly PendingImageRequest[],
  draftKey: string | undefined,
  { isPaidElsewhere }: Pick<LastOrders, 'isPaidElsewhere'>,
  send: (ids: readonly string[]) => unknown,
) {
  const left = unsentOfDraft(pending).filter(({ details }) => details?.generationDraftKey !== draftKey);
  const ids = left.map(({ id }) => id);
  return { count: left.length, isPaidElsewhere: isPaidElsewhere(left), onSend: () => void send(ids) };
}
