import { createContext, type ReactNode, type Ref, use, useEffect, useMemo, useRef, useState } from 'react';
import { View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { remembered } from '../../shared/remembered';
import { afterPress } from '../after-press';
import { usePaneShown } from '../PersistentRecordPane';
import { useEvent } from '../use-event';
import { createSeenTexts } from './chosen-units';
import { useFormPage } from './FormPage';
import {
  type FormField,
  type FormLine,
  type FormTexts,
  fieldsIn,
  type JudgedThen,
  judgeThen,
  judgeTyped,
  keysToEnter,
  typedIn,
} from './fields';
import { createFormGuide } from './form-guide';
import { type FormLook, type FormState, type FormTextsAccess, formState } from './form-state';
import type { Overtaken } from './overtaken';
import { type ButtonPress, SaveBar, type SaveBarProps } from './SaveBar';

interface FormDetails<Subject> extends FormLook {
  /** What values are judged beside. */
  subject?: Subject;
  /** What the known ones were judged beside: see `Judged`. */
  knownSubject?: NoInfer<Subject>;
  /** The fields from the top down, whether or not all of them are on the screen. */
  lines: readonly FormLine[];
  /** What the user typed so far. */
  texts: FormTexts;
  /** What stood there before: nobody is asked whether that is right. */
  known?: FormTexts;
  /** The same beside what stood there when something was typed, where that was changed elsewhere since. */
  subjectsThen?: readonly JudgedThen[];
  /** What was changed elsewhere after something else had been entered. */
  overtaken?: readonly Overtaken[];
  onEnter(key: string, text: string): void;
}

const NEVER = () => () => {};
const NONE: readonly Overtaken[] = [];

/** A form whose texts the caller keeps. */
export function useForm<Subject = unknown>({
  lines,
  texts,
  known = {},
  subject: given,
  knownSubject,
  subjectsThen = [],
  overtaken = NONE,
  onEnter,
  ...look
}: FormDetails<Subject>): FormState {
  const subject = given ?? texts;
  const [guide] = useState(createFormGuide);
  const [seenTexts] = useState(() => createSeenTexts());
  /** A page may draw a field without all that the form's own table says of it. */
  const told = (drawn: FormField) => fieldsIn(lines).find(({ key }) => key === drawn.key) ?? drawn;
  const before = ({ key }: FormField) => typedIn(known, key);
  const textOf = ({ key }: FormField) => typedIn(texts, key);

  const form = formState(look, guide, seenTexts, {
    subscribe: NEVER,
    textOf,
    before,
    enter: ({ key }, text) => onEnter(key, text),
    judge(drawn, text = textOf(drawn)) {
      const field = told(drawn);
      const known = before(field);
      return (
        judgeTyped(field, text, known, { subject, knownSubject }) ??
        judgeThen(field, text, known, subjectsThen)
      );
    },
    // Drawing one field asks several times, and each time all that is published would be looked through.
    countedAt: remembered((field) => told(field).counted?.(subject)),
    toCheck: () => fieldsIn(lines),
    overtakenAt({ key }) {
      const texts = overtaken.find(({ keys: [first] }) => first === key);
      return (
        texts && {
          texts,
          fields: texts.keys.flatMap((each) => fieldsIn(lines).find((f) => f.key === each) ?? []),
        }
      );
    },
    order: () => keysToEnter(fieldsIn(lines), textOf),
  });
  // Also where a record was changed, here or elsewhere, beside which they are judged.
  const review = useEvent(form.review);
  useEffect(() => afterPress(review));
  // That is told also to whoever is typing there.
  const news = overtaken.map(({ keys, now }) => [keys, now].join()).join();
  const tellNews = useEvent(() => {
    for (const field of fieldsIn(lines)) if (form.overtakenAt?.(field)) form.leave(field);
  });
  useEffect(() => {
    if (news) afterPress(tellNews);
  }, [news, tellNews]);
  return form;
}

/**
 * A form whose texts stand in a store: each field follows its own, and the form isn't drawn anew for a key. Once the records `beside` them say
 * something else, what stands there is judged anew.
 */
export function useStoredForm(look: FormLook, access: FormTextsAccess, beside?: unknown): FormState {
  const [guide] = useState(createFormGuide);
  const [seenTexts] = useState(() => createSeenTexts());
  const sameLook = useShallow((drawn: FormLook) => drawn)(look);
  const form = useMemo(
    () => formState(sameLook, guide, seenTexts, access),
    [sameLook, guide, seenTexts, access],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form itself has no need of the records.
  useEffect(() => afterPress(form.review), [form, beside]);
  return form;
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

/** Presses a button that saves, and once more when all is answered that it has asked. */
export function useAnswered(
  { onPress, disabled }: ButtonPress,
  { guide }: Pick<FormState, 'guide'>,
): () => void {
  const [step, setStep] = useState<'answered' | 'drawn' | null>(null);
  const press = () => guide.press(onPress, () => setStep('answered'));
  const pressAgain = useEvent(() => {
    setStep(null);
    if (!disabled) press();
  });
  // The button saves what it was drawn with, and the page keeps an unsaved form whenever it was drawn: both come first.
  useEffect(() => {
    if (step === 'answered') setStep('drawn');
    if (step === 'drawn') pressAgain();
  }, [step, pressAgain]);
  return press;
}

const NO_BUTTON: ButtonPress = { onPress() {} };

function useAnsweredBar({ save, another, cancel, ...told }: SaveBarProps, form: FormState): SaveBarProps {
  const pressSave = useAnswered(save, form);
  // By an answer, the entries may have become a new record, which has one way to be saved.
  const pressAnother = useAnswered(another ?? save, form);
  const pressCancel = useAnswered(cancel ?? NO_BUTTON, form);
  return {
    ...told,
    save: { ...save, onPress: pressSave },
    another: another && { ...another, onPress: pressAnother },
    cancel: cancel && { ...cancel, onPress: pressCancel },
  };
}

export function Form({ form, bar: given, children }: FormProps) {
  const { name, guide } = form;
  const bar = useAnsweredBar(given, form);
  const page = useFormPage();
  const shown = usePaneShown();
  const view = useRef<View>(null);
  useEffect(
    () =>
      guide.place(FORM_TOP, () => {
        page?.dock.used(name);
        if (view.current) page?.scrollTo(view.current);
      }),
    [guide, name, page],
  );
  useEffect(
    () => (shown && view.current ? page?.addForm(name, view.current) : undefined),
    [page, name, shown],
  );
  useEffect(() => {
    if (shown) page?.dock.put(name, bar);
  });
  return (
    <>
      <FormBody form={form} onTouch={() => page?.dock.used(name)} ref={view}>
        {children}
      </FormBody>
      {!page && <SaveBar {...bar} />}
    </>
  );
}

interface FormBodyProps extends Pick<FormProps, 'form' | 'children'> {
  ref?: Ref<View>;
  onTouch?: () => void;
}

/** By itself, it is a form without a bar: what uses its entries are `FormButton`s among the fields. */
export const FormBody = ({ form, children, ref, onTouch }: FormBodyProps) => (
  <FormContext value={form}>
    <View
      onStartShouldSetResponderCapture={() => {
        onTouch?.();
        form.guide.stay();
        return false;
      }}
      ref={ref}
    >
      {children}
    </View>
  </FormContext>
);
