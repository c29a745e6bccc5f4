import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from '../../ui/form/FormPage';

interface Way {
  animated?: boolean;
  /** The user is busy elsewhere on the page. */
  isHeld?: boolean;
}

/** Takes the page to a part of it whenever that comes to show something else, which `shown` names. */
export function useBroughtIntoView(shown: string | boolean, { animated = true, isHeld = false }: Way = {}) {
  const page = useFormPage();
  const part = useRef<View>(null);
  const shownBefore = useRef(shown);
  useEffect(() => {
    if (shown === shownBefore.current) return;
    shownBefore.current = shown;
    if (shown && !isHeld && part.current) page?.scrollTo(part.current, animated);
  }, [page, shown, animated, isHeld]);
  return part;
}
