import { type RefObject, useRef } from 'react';
import type { View } from 'react-native';
import { onceDrawn } from '../once-drawn';
import { useFormPage } from './FormPage';

/** A form that opens where somebody has pressed for it, often at the lower edge: `show` brings it into view with its buttons. */
export function useOpenedPart(): { part: RefObject<View | null>; show: () => void } {
  const page = useFormPage();
  const part = useRef<View>(null);
  return { part, show: () => onceDrawn(() => part.current && page?.showOpened(part.current)) };
}
