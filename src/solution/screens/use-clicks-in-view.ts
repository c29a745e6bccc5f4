import { type RefObject, useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from '../../ui/form/FormPage';

/** Brings new clicks into view, with what there is room for above them, from `head` on. */
export function useClicksInView(calculatedAt: string | undefined, head?: RefObject<View | null>) {
  const page = useFormPage();
  const clicks = useRef<View>(null);
  const shownAt = useRef(calculatedAt);
  useEffect(() => {
    if (calculatedAt === shownAt.current) return;
    shownAt.current = calculatedAt;
    if (head?.current && clicks.current) page?.showWhole(clicks.current, head.current);
  }, [page, calculatedAt, head]);
  return clicks;
}
