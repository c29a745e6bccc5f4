import { useCallback, useEffect, useState } from 'react';
import { useEvent } from '../../ui/use-event';

/** Goes on once the form is drawn with what an answer has changed: only then its entries are judged by that. */
export function useAfterDrawing<Value>(goOn: (value: Value) => void): (value: Value) => void {
  const [next, setNext] = useState<{ value: Value } | null>(null);
  const goOnNow = useEvent((value: Value) => {
    setNext(null);
    goOn(value);
  });
  useEffect(() => {
    if (next) goOnNow(next.value);
  }, [next, goOnNow]);
  return useCallback((value) => setNext({ value }), []);
}
