import { createContext, type ReactNode, use, useEffect, useMemo, useRef, useState } from 'react';
import { View } from 'react-native';
import { remembered } from '../../shared/remembered';
import type { AllUnits } from '../../shared/units';
import { afterPress } from '../after-press';
import { usePaneShown } from '../PersistentRecordPane';
import { useEvent } from '../use-event';
import { createSeenTexts, measuredAt, seenAsStored, seenBeside, seenIn, seenProblem } from './chosen-units';
import { useFormPage } from './FormPage';
import {
  type Counted,
  canBeMeant,
  type FieldProblem,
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
import { createFormGuide, type FormGuide } from './form-guide';
import { type Overtaken, overtakenDoubt } from './overtaken';
import { type ButtonPress, SaveBar, type SaveBarProps } from './SaveBar';
import { isItSo, sidedText, withNamedSide } from './sides';
import {
  type AnglesRead,
  asksForUnit,
  inUnit,
  namesUnit,
  namingUnit,
  unitNote,
  withAngleRead,
  withoutUnitAsked,
} from './typed-unit';

interface FormLook {
  /** No other form of the page has it; it begins the test ids of the fields. */
  name: string;
  /** Fields whose label ends with a star. */
  marked?: ReadonlySet<string>;
  /** What empty fields show that have nothing of their own to show. */
  placeholder?: string;
  readOnly?: boolean;
  /** The form stands on a dark page. */
  onStrong?: boolean;
  /** The user says that a doubtful text is right. */
  onStoodBy?: (text: string, key: string) => void;
  /**
   * The user has said which one is right where the record was changed: what they type from now on, they type knowing that.
   * `isGivenUp` where it isn't what stands here.
   */
  onHeard?: (key: string, isGivenUp: boolean) => void;
  /** The units that the user chose. The texts are kept in those of the fields always. */
  units?: AllUnits;
  /** The fields are filled in from paper: each keeps its unit, whichever was chosen. */
  keepsUnits?: boolean;
  /** How far away the target was that values were measured on. */
  targetDistanceM?: number;
  /** How much one click of the turret is that others were read on. */
  clickMil?: number;
}

/** Where the fields of a form have their texts from, and where they go. */
export interface FormTextsAccess<Field extends FormField = FormField> {
  /** Tells of texts that change without the form being drawn anew. */
  subscribe(onChange: () => void): () => void;
  textOf(field: Field): string;
  enter(field: Field, text: string): void;
  /** What stood in the field before somebody typed there. */
  before?(field: Field): string;
  /** What is wrong with a text from its first key on, where that is told before the field is left. */
  problemOf?(field: Field): string | undefined;
  /** What there is to say of a field once it is left, or would be of another text in it. */
  judge?(field: Field, text?: string): FieldProblem | undefined;
  /** What counts whatever stands in the field. */
  countedAt?(field: Field): Counted | undefined;
  /** What this field asks about because the record was changed after somebody had entered something else. */
  overtakenAt?(field: Field): { fields: readonly FormField[]; texts: Overtaken } | undefined;
  /** The fields that are judged before the form is saved, from the top down. */
  toCheck?(): readonly Field[];
  /** The keys through which the keyboard's "next" leads. */
  order(): readonly string[];
  /** Every field must be visited: "next" opens the closed part that it leads to, in place of passing it over. */
  nextOpensParts?: boolean;
}

type SeenUnits = Pick<FormLook, 'units' | 'keepsUnits' | keyof AnglesRead>;

export interface FormState extends Omit<FormLook, keyof SeenUnits>, FormTextsAccess {
  guide: FormGuide;
  /** The field as the user sees it, where that differs from what the form's table says. */
  seen?(field: FormField): FormField;
  /** Asks which one is right where the record was changed after somebody had typed something else. */
  overtaken?(field: FormField): FieldProblem | undefined;
  /** Whether all of it can be saved, or just these fields; if not, it tells beside them what is wrong and goes to the first. */
  check(fields?: readonly FormField[]): boolean;
  /** Tells what there is to say of a field once it is left, and of the others beside what it says now. */
  leave(field: FormField): void;
  /** Judges anew what stands on the screen: it may rest on another field, or on a record, that says something else by now. */
  review(): void;
  /** The doubts that the user has answered by keeping their text, in the fields' own units. */
  calledRight(): string[];
}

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
  const {
    name,
    marked,
    placeholder,
    readOnly,
    onStrong,
    onStoodBy,
    units,
    keepsUnits,
    targetDistanceM,
    clickMil,
  } = look;
  const [guide] = useState(createFormGuide);
  const [seenTexts] = useState(() => createSeenTexts());
  const form = useMemo(
    () =>
      formState(
        {
          name,
          marked,
          placeholder,
          readOnly,
          onStrong,
          onStoodBy,
          units,
          keepsUnits,
          targetDistanceM,
          clickMil,
        },
        guide,
        seenTexts,
        access,
      ),
    [
      name,
      marked,
      placeholder,
      readOnly,
      onStrong,
      onStoodBy,
      units,
      keepsUnits,
      targetDistanceM,
      clickMil,
      guide,
      seenTexts,
      access,
    ],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form itself has no need of the records.
  useEffect(() => afterPress(form.review), [form, beside]);
  return form;
}

/** What can't be kept before its unit is typed. */
function untilUnitNamed(problem: FieldProblem, typed: string): FieldProblem {
  const { needsUnit, mayStand, message } = problem;
  if (!needsUnit || !mayStand) return problem;
  const so = asksForUnit(message) ? 'If not' : 'If so';
  return { ...problem, mayStand: false, message: `${message} ${so}, write “${typed.trim()} ${needsUnit}”.` };
}

/** The same texts as somebody sees, types and is asked about them: in the units that they chose, if they did. */
function inUnits(
  access: FormTextsAccess,
  { units, keepsUnits, targetDistanceM, clickMil }: SeenUnits,
  texts: ReturnType<typeof createSeenTexts>,
): FormTextsAccess & Pick<FormState, 'seen' | 'overtaken'> {
  const seeStored = units ? (keepsUnits ? seenBeside : seenIn)(units) : seenAsStored;
  const see = (field: FormField) => seeStored(measuredAt(field, { targetDistanceM, clickMil }));
  const textOf = (field: FormField) => texts.shown(see(field), field.key, access.textOf(field));
  return {
    ...access,
    textOf,
    seen: (field) => see(field).field,
    overtaken(field) {
      const changed = access.overtakenAt?.(field);
      if (!changed) return undefined;
      const seen = changed.fields.map(see);
      const shown = (stored: readonly string[]) =>
        seen.map((each, i) => texts.shown(each, each.field.key, stored[i] ?? ''));
      const { now, here } = changed.texts;
      return overtakenDoubt(
        seen.map((each) => each.field),
        { now: shown(now), here: shown(here) },
      );
    },
    enter: (field, text) =>
      access.enter(field, texts.entered(see(field), field.key, text, access.before?.(field))),
    judge(field, text) {
      const problem = access.judge?.(field, text);
      if (!problem || text !== undefined) return problem;
      const seen = see(field);
      const read = withAngleRead(textOf(field), seen.field);
      // A side may be written behind the number, as a unit may.
      const typed = field.sides ? withNamedSide(read, field.sides) : read;
      // "2.54 gr" may be so many grams, in some languages.
      const isUnitNamed = namesUnit(typed, seen.unitName) && !/\dgr$/i.test(typed.replace(/\s/g, ''));
      // Whoever has named another unit isn't asked for one.
      const isOther = !unitNote(textOf(field), seen.unitName, seen.field);
      const isSound = (other: string) => isOther && canBeMeant(access.judge?.(field, other));
      const mayStand = (other: string) => isOther && (access.judge?.(field, other)?.mayStand ?? true);
      // Where no other unit is offered, "yes" would keep the wrong one.
      const isOffered = problem.instead || problem.answer;
      const asked = isUnitNamed || !isOffered ? withoutUnitAsked(problem, isItSo(field)) : problem;
      const told = { ...asked, message: namingUnit(asked.message, typed, seen.unitName) };
      const shown = seenProblem(seen, told, typed, units, isSound, mayStand);
      return isUnitNamed ? shown : untilUnitNamed(shown, inUnit(typed, seen.unitName));
    },
  };
}

function formState(
  { units, keepsUnits, targetDistanceM, clickMil, ...look }: FormLook,
  guide: FormGuide,
  seenTexts: ReturnType<typeof createSeenTexts>,
  stored: FormTextsAccess,
): FormState {
  const access = inUnits(stored, { units, keepsUnits, targetDistanceM, clickMil }, seenTexts);
  function judged(field: FormField): FieldProblem | undefined {
    const text = access.textOf(field);
    const problem = access.judge?.(field);
    // What can't be read has to be typed anew anyway.
    const overtaken = problem && !problem.mayStand ? undefined : access.overtaken?.(field);
    return guide.unanswered(text, overtaken) ?? guide.unanswered(text, problem);
  }

  const isEmpty = (field: FormField) => {
    const text = access.textOf(field);
    return !(field.sides ? sidedText(text).size : text).trim();
  };

  function review(): void {
    // Half a name or number says nothing yet.
    if (guide.isTyping()) return;
    const { problems } = guide.getState();
    for (const field of access.toCheck?.() ?? []) {
      const { key } = field;
      // What an empty field misses only a save says.
      if (problems[key] || (guide.has(key) && !isEmpty(field))) guide.tell(key, judged(field));
    }
  }

  return {
    ...look,
    ...access,
    enter(field, text) {
      guide.enter();
      access.enter(field, text);
    },
    guide,
    review,
    check(fields = access.toCheck?.() ?? []) {
      const problems = fields.flatMap((field) => judged(field) ?? []);
      guide.show(problems);
      return problems.length === 0;
    },
    leave(field) {
      guide.endTyping(field.key);
      // Whoever only passes an empty field isn't told; what a save has said of it stays.
      if (!isEmpty(field)) guide.tell(field.key, judged(field));
      review();
    },
    calledRight() {
      const fields = access.toCheck?.() ?? [];
      const kept = fields.filter((field) => guide.isConfirmed(field.key, access.textOf(field)));
      return kept.flatMap((field) => stored.judge?.(field)?.message ?? []);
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
    <FormContext value={form}>
      <View
        onStartShouldSetResponderCapture={() => {
          page?.dock.used(name);
          guide.stay();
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
