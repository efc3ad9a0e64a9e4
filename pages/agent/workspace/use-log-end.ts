import { type RefObject, useLayoutEffect, useRef } from 'react';

/** As near to the end as scrolling by hand comes. */
const endPixels = 24;

/** For a button in the log: while the hand is on it, it stays there. The next one looks alike and must not take its press. */
export const heldInPlace = { 'data-held': true };

const topOf = (button: Element) => button.getBoundingClientRect().top;

/**
 * Keeps the end of the log in view while the reader is there; who has scrolled up stays. A message that is sent and
 * another conversation always show their end.
 */
export function useLogEnd(conversationId: string, isSending: boolean): RefObject<HTMLDivElement | null> {
  const log = useRef<HTMLDivElement>(null);
  const isAtEnd = useRef(true);

  useLayoutEffect(() => {
    const element = log.current;
    if (!element) return;
    let held: { button: Element; top: number } | undefined;
    /** Where the log was last. When the event for it comes, more may have been said, and the hand may have gone. */
    let place = 0;
    const hold = (button?: Element) => {
      if (button === held?.button) return;
      held = button && { button, top: topOf(button) };
      // The browser would hold something else.
      element.style.overflowAnchor = held ? 'none' : '';
    };
    // No such event tells of what has come under the hand by itself.
    const followHand = ({ target }: PointerEvent) => hold((target as Element).closest('[data-held]') ?? undefined);
    const letGo = () => hold();
    const showEnd = () => {
      if (!held?.button.isConnected) letGo();
      if (held) element.scrollTop += topOf(held.button) - held.top;
      else if (isAtEnd.current) element.scrollTop = element.scrollHeight;
      else return;
      place = element.scrollTop;
    };
    const notePlace = () => {
      // A hidden page has no height, and its place must not be forgotten.
      if (element.clientHeight === 0) return;
      const { scrollTop } = element;
      if (scrollTop !== place) letGo();
      const isNearEnd = element.scrollHeight - scrollTop - element.clientHeight < endPixels;
      isAtEnd.current = isNearEnd || (isAtEnd.current && scrollTop >= place);
      place = scrollTop;
    };
    const sizes = new ResizeObserver(showEnd);
    sizes.observe(element);
    if (element.firstElementChild) sizes.observe(element.firstElementChild);
    element.addEventListener('scroll', notePlace);
    element.addEventListener('pointermove', followHand);
    element.addEventListener('pointerleave', letGo);
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', notePlace);
      element.removeEventListener('pointermove', followHand);
      element.removeEventListener('pointerleave', letGo);
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation has another end
  useLayoutEffect(() => {
    isAtEnd.current = true;
    if (log.current) log.current.scrollTop = log.current.scrollHeight;
  }, [conversationId]);
  useLayoutEffect(() => {
    if (!isSending || !log.current) return;
    isAtEnd.current = true;
    log.current.scrollTop = log.current.scrollHeight;
  }, [isSending]);

  return log;
}
