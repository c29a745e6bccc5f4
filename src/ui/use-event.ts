import { useCallback, useRef } from 'react';

/** A callback that stays the same object, so that what it is handed to needn't be drawn again. */
export function useEvent<Arguments extends unknown[]>(handler: (...args: Arguments) => void) {
  const latest = useRef(handler);
  latest.current = handler;
  return useCallback((...args: Arguments) => latest.current(...args), []);
}
