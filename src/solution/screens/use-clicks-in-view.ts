import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from '../../ui/form/FormPage';
import { useKeyboardShown } from '../../ui/use-keyboard-shown';

/** Brings new clicks, with what stands above them on their card, into view once the keyboard has made room. */
export function useClicksInView(calculatedAt: string | undefined) {
  const page = useFormPage();
  const isKeyboardShown = useKeyboardShown();
  const card = useRef<View>(null);
  const clicks = useRef<View>(null);
  const shownAt = useRef(calculatedAt);
  useEffect(() => {
    if (isKeyboardShown || calculatedAt === shownAt.current) return;
    shownAt.current = calculatedAt;
    if (card.current && clicks.current) page?.showWhole(clicks.current, card.current);
  }, [page, isKeyboardShown, calculatedAt]);
  return { card, clicks };
}
