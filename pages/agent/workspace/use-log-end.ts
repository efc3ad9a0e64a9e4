import { type RefObject, useLayoutEffect, useRef } from 'react';

/** As near to the end as scrolling by hand comes. */
const endPixels = 24;

/** For a button in the log: while the hand is on it, it stays there. The next one looks alike and must not take its press. */
export const heldInPlace = { 'data-held': true };

interface Held {
  button: Element;
  top: number;
  /** Of the log, as holding the button has left it. */
  scrollTop: number;
}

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
    let held: Held | undefined;
    const hold = (button?: Element) => {
      if (button === held?.button) return;
      held = button ? { button, top: topOf(button), scrollTop: element.scrollTop } : undefined;
      // The browser would hold something else.
      element.style.overflowAnchor = held ? 'none' : '';
    };
    // No such event tells of what has come under the hand by itself.
    const followHand = ({ target }: PointerEvent) => hold((target as Element).closest('[data-held]') ?? undefined);
    const letGo = () => hold();
    const showEnd = () => {
      if (!held?.button.isConnected) letGo();
      if (held) {
        element.scrollTop += topOf(held.button) - held.top;
        held.scrollTop = element.scrollTop;
      } else if (isAtEnd.current) element.scrollTop = element.scrollHeight;
    };
    const notePlace = () => {
      // A hidden page has no height, and its place must not be forgotten.
      if (element.clientHeight === 0 || element.scrollTop === held?.scrollTop) return;
      letGo();
      isAtEnd.current = element.scrollHeight - element.scrollTop - element.clientHeight < endPixels;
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
