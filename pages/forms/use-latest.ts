import { useCallback, useLayoutEffect, useRef } from 'react';

/** Gives what was rendered last, for work that outlives a rendering. Itself it never changes. */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return useCallback(() => latest.current, []);
}
