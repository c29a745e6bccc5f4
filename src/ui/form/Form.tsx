import { createContext, type ReactNode, use, useState } from 'react';
import { createFormGuide, type FormGuide } from './form-guide';
import { type FormLine, type FormTexts, formProblems } from './fields';

interface FormDetails {
  /** Begins the test ids of its fields. */
  name: string;
  /** The fields from the top down, whether or not all of them are on the screen. */
  lines: readonly FormLine[];
  /** What the user typed so far. */
  texts: FormTexts;
  onEnter(key: string, text: string): void;
  /** Fields that end their label with a star until they are filled. */
  marked?: ReadonlySet<string>;
  readOnly?: boolean;
}

export interface FormState extends FormDetails {
  guide: FormGuide;
  /** Whether all of it can be saved; if not, tells beside the fields what is wrong and goes to the first. */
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

export function Form({ form, children }: { form: FormState; children: ReactNode }) {
  return <FormContext value={form}>{children}</FormContext>;
}

export function useFormState(): FormState {
  const form = use(FormContext);
  if (!form) throw new Error('This field stands outside a form.');
  return form;
}
