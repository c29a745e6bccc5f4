import { useRef } from 'react';
import type { View } from 'react-native';
import { onceDrawn } from '../once-drawn';
import { useFormPage } from './FormPage';

/** For the head of a part that opens: whoever presses it low on the screen is shown what is inside. */
export function useOpeningPress(isOpen: boolean, onToggle: () => void) {
  const page = useFormPage();
  const part = useRef<View>(null);
  function press() {
    onToggle();
    if (!isOpen) onceDrawn(() => part.current && page?.showOpened(part.current));
  }
  return { part, press };
}
