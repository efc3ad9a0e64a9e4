import type { PendingImageRequest } from './pending-request.ts';
import type { ImageRequestEvent } from './request-events.ts';
import { refusalReason } from './request-messages.ts';
import type { RequestSteps } from './request-steps.ts';

/** The service never took it and charges nothing: it leaves the ledger, and the same may be ordered anew. */
export function endRefused(steps: RequestSteps, record: PendingImageRequest, message: string): ImageRequestEvent {
  const refused = {
    ...record,
    generationSubmissionState: 'rejected',
    status: '生成失败',
    progress: 0,
    chargedPoints: '0',
    message,
    // Should the program end before the next line, a look-up finds nothing and takes this for the last word.
    details: { ...record.details, [refusalReason]: message },
  } as const;
  const event = steps.emit(steps.storeOne(refused), 'rejected', { message });
  steps.remove([record.id], 'server-rejected');
  return event;
}
