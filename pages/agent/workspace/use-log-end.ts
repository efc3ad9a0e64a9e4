import { type RefObject, useLayoutEffect, useRef } from 'react';

/** As near to the end as scrolling by hand comes. */
const endPixels = 24;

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
    const showEnd = () => {
      if (isAtEnd.current) element.scrollTop = element.scrollHeight;
    };
    const notePlace = () => {
      // A hidden page has no height, and its place must not be forgotten.
      if (element.clientHeight === 0) return;
      isAtEnd.current = element.scrollHeight - element.scrollTop - element.clientHeight < endPixels;
    };
    const sizes = new ResizeObserver(showEnd);
    sizes.observe(element);
    if (element.firstElementChild) sizes.observe(element.firstElementChild);
    element.addEventListener('scroll', notePlace);
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', notePlace);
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
