import { type RefObject, useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from './FormPage';

/**
 * Brings a part of the page into view whenever it shows something else, which `shown` names, with what there is room
 * for above it, from `head` on.
 */
export function useShownWhole(shown: string | undefined, head?: RefObject<View | null>) {
  const page = useFormPage();
  const part = useRef<View>(null);
  const shownBefore = useRef(shown);
  useEffect(() => {
    if (shown === shownBefore.current) return;
    shownBefore.current = shown;
    if (head?.current && part.current) page?.showWhole(part.current, head.current);
  }, [page, shown, head]);
  return part;
}
