import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { type AllUnits, type ChosenUnit, chosenUnit, decimalsIn, inChosenUnits } from '../../shared/units';
import type { FieldProblem, FormField } from './fields';
import { withNamedSide } from './sides';
import { readingNote, readTypedNumber } from './typed-number';
import { inUnit, unitCalled, unitNote } from './typed-unit';

interface Seen {
  /** None where a value is typed in the unit that it is stored in. */
  unit?: ChosenUnit;
  /** What the unit is called that a number is typed in. It may be typed behind the number, and isn't kept. */
  unitName: string | undefined;
  /** The side may be typed beside the number, too. */
  field?: FormField;
}

/** A field as somebody sees it who chose another unit for what it holds: its texts are in that one. */
export interface SeenField extends Seen {
  field: FormField;
}

/** "Distance (m)" */
const IN_LABEL = /\(([^()]+)\)$/;

function ownUnitOf({ keyboard, unit, suffix, label }: FormField): string | undefined {
  if (!keyboard) return undefined;
  const [, named = ''] = IN_LABEL.exec(label) ?? [];
  const own = unit ?? suffix;
  return unitCalled(own ?? named) ?? own;
}

/** A field as its table describes it. */
export const seenAsStored = remembered((field: FormField): SeenField => {
  const unitName = ownUnitOf(field);
  const note = unitName && noteIn(unitName, field, field.note);
  return { field: note ? { ...field, note } : field, unitName };
});

/** A field that keeps the unit with what was typed: nobody is asked for it again, also when the app has ended meanwhile. */
export const withTypedUnit = <Field extends FormField>(field: Field, unit: string): Field => ({
  ...field,
  takesUnits: true,
  note: (typed: string) => unitNote(typed, unit) ?? field.note?.(typed),
  read: (typed: string) => field.read(inUnit(typed, unit)),
});

/** What there is to say of a text that may name its unit. */
const noteIn =
  (unitName: string, { takesUnits }: FormField, note: FormField['note']): FormField['note'] =>
  (typed) =>
    takesUnits ? note?.(typed) : (unitNote(typed, unitName) ?? note?.(inUnit(typed, unitName)));

/** Each stays the same object, so that a key draws only its own field. */
export const seenIn = remembered((units: AllUnits) =>
  remembered((field: FormField): SeenField => {
    const { unit: own = '', suffix, label, fullName } = field;
    const unit = chosenUnit(own, units);
    if (!unit) return seenAsStored(field);
    const named = (name: string) => withUnit(name, own, unit.name);
    const seen: Partial<FormField> = {
      suffix: suffix && unit.name,
      label: named(label),
      fullName: fullName && named(fullName),
      note: noteIn(
        unit.name,
        field,
        (typed) => readingNote(typed) ?? field.note?.(converted(typed, unit.store)),
      ),
    };
    return { field: { ...field, ...seen }, unit, unitName: unit.name };
  }),
);

/** "Muzzle velocity (fps)", "Summary average fps" */
const withUnit = (label: string, own: string, chosen: string): string =>
  label.endsWith(` ${own}`) ? label.slice(0, -own.length) + chosen : label.replace(`(${own})`, `(${chosen})`);

/** A text that is no number stays as it was typed. */
const converted = (
  text: string,
  convert: ((value: number) => number) | undefined,
  read = readTypedNumber,
): string => {
  const value = read(text);
  return value === null || !convert ? text : String(convert(value));
};
/** Nobody has typed so many decimals: they are left of a calculation. */
const CALCULATED = /^-?\d+\.\d{7,}$/;

function shownText({ unit, unitName = '' }: Seen, text: string, read = readTypedNumber): string {
  if (unit || !CALCULATED.test(text)) return converted(text, unit?.show, read);
  return String(roundTo(Number(text), decimalsIn(unitName)));
}

/**
 * Texts that are typed in the user's units and kept in the fields' own: "855." must stay so while somebody types on. What
 * `read` takes for no number stays as it was typed.
 */
export function createSeenTexts(read = readTypedNumber) {
  const typed = new Map<string, { text: string; stored: string; unit?: string }>();
  return {
    shown(seen: Seen, key: string, stored: string): string {
      const last = typed.get(key);
      const isTyped = last?.stored === stored && last.unit === seen.unitName;
      return isTyped ? last.text : shownText(seen, stored, read);
    },

    /** What to keep of a text. Whoever types again what stood there before has changed nothing. */
    entered(seen: Seen, key: string, text: string, before = ''): string {
      const sides = seen.field?.sides;
      const meant = sides ? withNamedSide(text, sides) : text;
      const number = seen.field?.takesUnits ? meant : inUnit(meant, seen.unitName);
      const isBefore = number === shownText(seen, before, read);
      const stored = isBefore ? before : converted(number, seen.unit?.store, read);
      typed.set(key, { text, stored, unit: seen.unitName });
      return stored;
    },
  };
}

const LAST_QUESTION = /[^.?]*\?$/;
const LIMIT = /(-?[\d.]*\d)\.$/;

/**
 * What there is to say of a text that was typed in a unit of the user's own. They can hardly have meant another one than
 * the field's: that is asked where `isSound` says so of their number.
 */
export function seenProblem(
  seen: SeenField,
  problem: FieldProblem,
  typed: string,
  units: AllUnits | undefined,
  isSound: (text: string) => boolean,
): FieldProblem {
  const { unit, field } = seen;
  if (!unit || !units) return problem;
  if (!problem.mayStand) {
    const inUnit = (_: string, limit: string) => `${unit.show(Number(limit))} ${unit.name}.`;
    return { ...problem, message: problem.message.replace(LIMIT, inUnit) };
  }
  const message = inChosenUnits(problem.message, units);
  if (problem.isBeside)
    return { ...problem, message, instead: problem.instead && shownText(seen, problem.instead) };
  const isOwn = isSound(typed);
  return {
    ...problem,
    message: message.replace(LAST_QUESTION, isOwn ? ` Is it in ${field.unit}?` : ' Is it right?'),
    instead: isOwn ? shownText(seen, typed) : undefined,
  };
}
