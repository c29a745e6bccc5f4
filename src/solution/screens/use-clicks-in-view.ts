import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from '../../ui/form/FormPage';

/** Brings new clicks into view, with what stands above them on their card. */
export function useClicksInView(calculatedAt: string | undefined) {
  const page = useFormPage();
  const card = useRef<View>(null);
  const clicks = useRef<View>(null);
  const shownAt = useRef(calculatedAt);
  useEffect(() => {
    if (calculatedAt === shownAt.current) return;
    shownAt.current = calculatedAt;
    if (card.current && clicks.current) page?.showWhole(clicks.current, card.current);
  }, [page, calculatedAt]);
  return { card, clicks };
}
