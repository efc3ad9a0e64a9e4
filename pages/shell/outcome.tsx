/*
 * Gives the result of an action one shape, a tone with a text, and shows it. Callers build it with
 * one of the three helpers; `failed` first turns the error into a text for the seller.
 */
import { useEffect, useRef } from 'react';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { Message, type Tone } from '../ui/index.ts';

/** What came of an action. */
export interface Outcome {
  tone: Tone;
  text: string;
}

export const succeeded = (text: string): Outcome => ({ tone: 'success', text });
export const refused = (text: string): Outcome => ({ tone: 'danger', text });
export const failed = (error: unknown, fallback?: string): Outcome => refused(messageForSeller(error, fallback));

/** Comes into view by itself: what caused it may lie far above. */
export function OutcomeMessage({ outcome }: { outcome: Outcome | undefined }) {
  const place = useRef<HTMLDivElement>(null);
  // Depends on the object, not its text: a new outcome with the same words scrolls again. With
  // 'nearest', a message already in full view doesn't move the page.
  useEffect(() => {
    if (outcome) place.current?.scrollIntoView({ block: 'nearest' });
  }, [outcome]);
  return (
    outcome && (
      <div ref={place} style={{ scrollMargin: 'var(--space-12)' }}>
        <Message tone={outcome.tone}>{outcome.text}</Message>
      </div>
    )
  );
}
