import { Refusal } from '../../base/refusal.ts';
import { ApiRequestError, TaskQueryRecoveryError } from '../../base/request-errors.ts';
import { customerMessage, generalFailure } from './customer-message.ts';

/**
 * What the seller reads of any failure. Refusals of the program, failed calls of the service and tasks that go on there bring
 * a sentence that was written for the purpose; all others are put into general words, or into the page's own where those say
 * nothing.
 */
export function messageForSeller(error: unknown, fallback = generalFailure): string {
  const isWritten =
    error instanceof Refusal || error instanceof ApiRequestError || error instanceof TaskQueryRecoveryError;
  const message = (isWritten && error.message) || customerMessage(error);
  return message === generalFailure ? fallback : message;
}
