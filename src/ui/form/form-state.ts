import type { AllUnits } from '../../shared/units';
import {
  type createSeenTexts,
  measuredAt,
  seenAsStored,
  seenBeside,
  seenIn,
  seenProblem,
} from './chosen-units';
import { type Counted, canBeMeant, type FieldProblem, type FormField } from './fields';
import type { FormGuide } from './form-guide';
import { type Overtaken, overtakenDoubt } from './overtaken';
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

export interface FormLook {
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

/** A form as its fields know it. */
export function formState(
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
