import type { GenerationV2TaskReply } from '../../contracts/generation-v2/task-reply.ts';
import type { PendingImageRequest } from './pending-request.ts';

export type ImageRequestState =
  /** Prepared or quoted and not sent; also after a failure before sending. */
  | 'awaiting_confirmation'
  /** Refused because of its price; waits until the seller starts it again. */
  | 'quote_changed'
  | 'accepted'
  /** Sent or accepted, but its outcome can't be read now. */
  | 'query_paused'
  /** May have left, and the service's id isn't known: to be looked up again. */
  | 'unknown'
  /** The service never accepted it. */
  | 'rejected'
  /** The reply carries the results. */
  | 'result_ready'
  | 'terminal_failed'
  /** The service accepted it, but the ledger could not take that down. */
  | 'storage_blocked';

/** A step of a paid request. The ledger and all others who are told share its record. */
export interface ImageRequestEvent {
  /** The record as written; for `storage_blocked` as it would have been. */
  task: PendingImageRequest;
  state: ImageRequestState;
  taskId?: string;
  /** The checked reply of the service. */
  response?: Readonly<Record<string, unknown>>;
  message?: string;
}

/** What the record of a request says while it leaves and after a reply, where its page has words of its own. */
export type RequestWords = Partial<Record<ImageRequestState, (reply?: GenerationV2TaskReply) => string>>;

/** Requests that are quoted and can be confirmed while nothing about them changes. */
export interface ImageWorkflowReview {
  reviewKey: string;
  totalPoints: string;
  tasks: PendingImageRequest[];
}
