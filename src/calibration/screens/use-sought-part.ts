import { type RefObject, useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { createDopeParts, type DopePart } from '../../records/dope-parts';
import { useFormPage } from '../../ui/form/FormPage';
import { onceDrawn } from '../../ui/once-drawn';
import { usePaneShown } from '../../ui/PersistentRecordPane';

/** A part of the page that others lead to: it comes into view, and whatever folds it opens while it is sought. */
export function useSoughtPart(part: DopePart): { isSought: boolean; place: RefObject<View | null> } {
  const parts = useSubject(createDopeParts);
  const isSought = useStore(parts, ({ sought }) => sought === part);
  const shown = usePaneShown();
  const page = useFormPage();
  const place = useRef<View>(null);
  useEffect(() => {
    if (!isSought || !shown) return;
    parts.found();
    onceDrawn(() => place.current && page?.scrollTo(place.current));
  }, [parts, isSought, shown, page]);
  return { isSought, place };
}
