import { Message } from '../ui/index.ts';
import type { PresenterView } from './presenter-base.ts';

/** The outcome of the last action, above the buttons of the dock. */
export function NoticeLine({ notice }: Pick<PresenterView, 'notice'>) {
  if (!notice) return null;
  const { text, tone } = notice;
  return (
    <Message bare busy={tone === 'busy'} tone={tone === 'busy' ? undefined : tone}>
      {text}
    </Message>
  );
}
