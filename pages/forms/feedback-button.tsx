import { useEffect, useState } from 'react';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { Button, type ButtonProps } from '../ui/index.ts';

type FeedbackButtonProps = Omit<ButtonProps, 'onClick' | 'busy'> & {
  /** Shown when the action gives no text of its own. */
  feedback?: string;
  action: () => unknown;
};

const shownMs = 1_400;

/** Shows the outcome of its action for a moment in place of its own words. */
export function FeedbackButton({ feedback = '已处理', action, children, ...look }: FeedbackButtonProps) {
  const [running, setRunning] = useState(false);
  const [outcome, setOutcome] = useState<{ text: string }>();

  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(() => setOutcome(undefined), shownMs);
    return () => clearTimeout(timer);
  }, [outcome]);

  const press = async () => {
    if (running) return;
    setRunning(true);
    try {
      const text = await action();
      setOutcome({ text: typeof text === 'string' && text ? text : feedback });
    } catch (error) {
      setOutcome({ text: messageForSeller(error) });
    } finally {
      setRunning(false);
    }
  };

  return (
    <Button {...look} onClick={press}>
      {outcome?.text ?? children}
    </Button>
  );
}
