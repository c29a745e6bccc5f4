import { useEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useStore } from 'zustand';
import type { Focusable } from '../Field';
import { useFormState } from './Form';
import { useFormPage } from './FormPage';

/** Makes a control known to the form around it: the user can be taken there, and told what is wrong with it. */
export function useFormPlace(key: string, text: string) {
  const { guide, name } = useFormState();
  const page = useFormPage();
  const view = useRef<View>(null);
  const control = useRef<Focusable>(null);
  useEffect(
    () =>
      guide.place(key, () => {
        control.current?.focus();
        page?.dock.used(name);
        if (view.current) page?.reveal(view.current);
      }),
    [guide, key, name, page],
  );

  // What was said of the old text doesn't hold for the new one, wherever that comes from.
  const known = useRef(text);
  useEffect(() => {
    if (known.current !== text) guide.forget(key, text);
    known.current = text;
  }, [guide, key, text]);

  return { view, control, problem: useStore(guide, ({ problems }) => problems[key]) };
}
