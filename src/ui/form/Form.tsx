import { createContext, type ReactNode, use, useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { usePaneShown } from '../PersistentRecordPane';
import { useFormPage } from './FormPage';
import { type FormLine, type FormTexts, formProblems } from './fields';
import { createFormGuide, type FormGuide } from './form-guide';
import { SaveBar, type SaveBarProps } from './SaveBar';

interface FormDetails {
  /** No other form of the page has it; it begins the test ids of the fields. */
  name: string;
  /** The fields from the top down, whether or not all of them are on the screen. */
  lines: readonly FormLine[];
  /** What the user typed so far. */
  texts: FormTexts;
  onEnter(key: string, text: string): void;
  /** Fields whose label ends with a star. */
  marked?: ReadonlySet<string>;
  readOnly?: boolean;
}

export interface FormState extends FormDetails {
  guide: FormGuide;
  /** Whether all of it can be saved; if not, it tells beside the fields what is wrong and goes to the first. */
  check(): boolean;
}

/** A form whose texts the caller keeps. */
export function useForm(details: FormDetails): FormState {
  const [guide] = useState(createFormGuide);
  return {
    ...details,
    guide,
    check() {
      const problems = formProblems(details.lines, details.texts);
      guide.show(problems);
      return problems.length === 0;
    },
  };
}

const FormContext = createContext<FormState | null>(null);

export function useFormState(): FormState {
  const form = use(FormContext);
  if (!form) throw new Error('This field stands outside a form.');
  return form;
}

/** The key under which a form's guide knows the form's own beginning. */
export const FORM_TOP = '';

interface FormProps {
  form: FormState;
  /** Docked at the bottom of the page while the form is in view. */
  bar: SaveBarProps;
  children: ReactNode;
}

export function Form({ form, bar, children }: FormProps) {
  const { name, guide } = form;
  const page = useFormPage();
  const shown = usePaneShown();
  const view = useRef<View>(null);
  useEffect(() => guide.place(FORM_TOP, () => view.current && page?.scrollTo(view.current)), [guide, page]);
  useEffect(
    () => (shown && view.current ? page?.addForm(name, view.current) : undefined),
    [page, name, shown],
  );
  useEffect(() => {
    if (shown) page?.dock.put(name, bar);
  });
  return (
    <FormContext value={form}>
      <View
        onStartShouldSetResponderCapture={() => {
          page?.dock.used(name);
          return false;
        }}
        ref={view}
      >
        {children}
      </View>
      {!page && <SaveBar {...bar} />}
    </FormContext>
  );
}
