import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useFormPage } from '../../ui/form/FormPage';

/**
 * For the part of the page that changes with what is open: it comes into view whenever something else is, unless
 * that came by itself.
 */
export function useScrolledTo(openId: string | null, isChosen = true) {
  const part = useRef<View>(null);
  const page = useFormPage();
  const openBefore = useRef(openId);
  useEffect(() => {
    if (openBefore.current !== openId && isChosen && part.current) page?.scrollTo(part.current, false);
    openBefore.current = openId;
  }, [openId, isChosen, page]);
  return part;
}
