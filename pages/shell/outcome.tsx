import { customerMessage } from '../core/api/error-texts/customer-message.ts';
import { Message, type Tone } from '../ui/index.ts';

/** What came of an action. */
export interface Outcome {
  tone: Tone;
  text: string;
}

export const succeeded = (text: string): Outcome => ({ tone: 'success', text });
export const refused = (text: string): Outcome => ({ tone: 'danger', text });
export const failed = (error: unknown): Outcome => refused(customerMessage(error));

export function OutcomeMessage({ outcome }: { outcome: Outcome | undefined }) {
  return outcome && <Message tone={outcome.tone}>{outcome.text}</Message>;
}
