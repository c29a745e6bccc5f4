import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useEvent } from '../use-event';
import { type FormPageState, useFormPage } from './FormPage';

/** A part of the page that `bring` takes into view whenever it comes to show something else, which `shown` names. */
export function useShownAnew<Shown>(shown: Shown, bring: (page: FormPageState, part: View) => void) {
  const page = useFormPage();
  const part = useRef<View>(null);
  const shownBefore = useRef(shown);
  const bringPart = useEvent(() => {
    if (page && part.current) bring(page, part.current);
  });
  useEffect(() => {
    if (shown === shownBefore.current) return;
    shownBefore.current = shown;
    bringPart();
  }, [shown, bringPart]);
  return part;
}
