import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import type { Focusable } from '../Field';
import { useFormState } from './Form';
import { useFormPage } from './FormPage';

/** Makes a field's place known to its form, so that the user can be taken there. */
export function useFieldPlace(key: string) {
  const { guide } = useFormState();
  const page = useFormPage();
  const view = useRef<View>(null);
  const control = useRef<Focusable>(null);
  useEffect(
    () =>
      guide.place(key, () => {
        control.current?.focus();
        if (view.current) page?.scrollTo(view.current);
      }),
    [guide, key, page],
  );
  return { view, control };
}
