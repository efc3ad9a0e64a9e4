import { Refusal } from '../base/refusal.ts';

/** Ends a check with the customer's text unless the rule holds. */
export function refuseUnless(holds: boolean, message: string, code?: string): asserts holds {
  if (!holds) throw new Refusal(message, { ...(code && { code }) });
}
