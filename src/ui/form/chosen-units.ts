import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { type AllUnits, type ChosenUnit, chosenUnit, decimalsIn, unitOnTarget } from '../../shared/units';
import {
  inChosenUnits,
  onTargetInChosenUnits,
  sizesInChosenUnits,
  withChosenUnits,
} from '../../shared/units-in-text';
import { type FieldProblem, type FormField, isToldInThousands, ownUnitOf } from './fields';
import { isItSo, withNamedSide } from './sides';
import { readingNote, readTypedNumber, withoutThousandsComma } from './typed-number';
import {
  type AnglesRead,
  askingInstead,
  inUnit,
  namesOtherUnit,
  namesUnit,
  unitNote,
  withAngleRead,
} from './typed-unit';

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
  (
    unitName: string,
    { takesUnits, list, isStep, targetDistanceM, clickMil }: FormField,
    note: FormField['note'],
  ): FormField['note'] =>
  (text) => {
    if (takesUnits) return note?.(text);
    if (list) return list.note(text, unitName);
    const angles = { targetDistanceM, clickMil };
    return (
      unitNote(text, unitName, { isStep, ...angles }) ??
      note?.(inUnit(withAngleRead(text, angles), unitName, isStep))
    );
  };

/** The other unit of a length, by the unit for distances, and how many more decimals are as exact there. */
const OTHER_LENGTH: Readonly<Record<string, Readonly<Record<string, { unit: string; finer: number }>>>> = {
  yd: { mm: { unit: 'in', finer: 1 } },
  m: { in: { unit: 'mm', finer: -1 }, thou: { unit: 'mm', finer: 2 } },
};

const otherLength = ({ distanceUnit }: AllUnits, unitName = '') => OTHER_LENGTH[distanceUnit]?.[unitName];

/** To these decimals a calliper reads. A number keeps no 0 at its end: 1.200 in are as exact as 1.213 in. */
const ON_CALLIPER: Readonly<Record<string, number>> = { mm: 2, in: 3 };

/** What a typed length is in the other unit, to the digit that was measured: 71.12 mm are 2.8 in, and 660 mm are 26 in. */
function otherLengthText(typed: string, unitName: string, other: string, finer: number): string | undefined {
  const value = readTypedNumber(typed);
  if (!value) return undefined;
  const decimals = String(value).split('.')[1]?.length ?? 0;
  const least = decimals > 0 ? (ON_CALLIPER[other] ?? 0) : 0;
  const there = Number(inUnit(`${value} ${unitName}`, other));
  const most = Math.max(least, decimals + finer);
  const told = Array.from({ length: most - least + 1 }, (_, more) => roundTo(there, least + more));
  // What was typed there is told in its own digits: 35.91 mm are kept as 1.4138 in, which are 35.911 mm.
  const isSame = (length: number) => Number(inUnit(`${length} ${other}`, unitName)) === value;
  return `${told.find(isSame) ?? told.at(-1)} ${other}`;
}

/** What a text counts as in a field that knows more ways to write it than numbers: 10 for the twist "1/10". */
function asRead({ takesUnits, read }: FormField, typed: string): string {
  if (!takesUnits) return typed;
  try {
    return String(read(typed));
  } catch {
    return '';
  }
}

/**
 * A field that always keeps its own unit, as on paper. Cartridges and rifles are measured in millimetres on every page, bullets
 * in inches: who thinks in the other unit reads that beneath.
 */
export const seenBeside = remembered((units: AllUnits) =>
  remembered((field: FormField): SeenField => {
    const seen = seenAsStored(field);
    const { unitName = '' } = seen;
    const other = otherLength(units, unitName);
    if (!other) return seen;
    const note = (typed: string) =>
      seen.field.note?.(typed) ?? otherLengthText(asRead(field, typed), unitName, other.unit, other.finer);
    return { ...seen, field: { ...seen.field, note } };
  }),
);

const byAngles = remembered((_: FormField) => new Map<string, FormField>());

/** What was measured on a target or a turret, with what an angle makes there. Each stays the same object, too. */
export function measuredAt(field: FormField, { targetDistanceM, clickMil }: AnglesRead): FormField {
  const isInClicks = field.suffix === 'clicks';
  const scale = isInClicks ? clickMil : field.isOnTarget ? targetDistanceM : undefined;
  if (!scale) return field;
  const angles = isInClicks ? { clickMil } : { targetDistanceM, clickMil };
  const key = `${angles.targetDistanceM} ${clickMil}`;
  const known = byAngles(field);
  const measured = known.get(key) ?? { ...field, ...angles };
  known.set(key, measured);
  return measured;
}

/** Nobody would guess from the unit beside a field that it takes the other one as well. */
function invitingOther(seen: SeenField, units: AllUnits): SeenField {
  const { field, unitName } = seen;
  const other = otherLength(units, unitName);
  return other && !field.takesUnits
    ? { ...seen, field: { placeholder: `${unitName} or ${other.unit}`, ...field } }
    : seen;
}

/** Each stays the same object, so that a key draws only its own field. */
export const seenIn = remembered((units: AllUnits) =>
  remembered((field: FormField): SeenField => {
    const { isOnTarget, suffix, label, fullName } = field;
    const own = (isOnTarget ? ownUnitOf(field) : field.unit) ?? '';
    const unit = (isOnTarget ? unitOnTarget : chosenUnit)(own, units);
    if (!unit) return invitingOther(seenBeside(units)(field), units);
    const named = (name: string) => withUnit(name, own, unit.name);
    const seen: Partial<FormField> = {
      unit: own,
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
  if (value === null || !convert) return text;
  // Of a field with sides, it is one.
  const plus = text.trim().startsWith('+') ? '+' : '';
  return plus + String(convert(value));
};
/** Nobody has typed so many decimals: they are left of a calculation. */
const CALCULATED = /^-?\d+\.\d{7,}$/;

function shownNumber({ unit, unitName = '' }: Seen, text: string, read = readTypedNumber): string {
  if (unit || !CALCULATED.test(text)) return converted(text, unit?.show, read);
  return String(roundTo(Number(text), decimalsIn(unitName)));
}

const shownText = (seen: Seen, text: string, read = readTypedNumber): string =>
  seen.field?.list?.shown(text, seen.unitName ?? '') ?? shownNumber(seen, text, read);

/**
 * Texts that are typed in the user's units and kept in the fields' own: "855." must stay so while somebody types on. What
 * `read` takes for no number stays as it was typed.
 */
export function createSeenTexts(read = readTypedNumber) {
  const typed = new Map<string, { text: string; stored: string; unit?: string }>();

  function enteredNumber(seen: Seen, text: string, before: string): string {
    const { sides, takesUnits, isStep } = seen.field ?? {};
    const meant = withAngleRead(sides ? withNamedSide(text, sides) : text, seen.field ?? {});
    const number = takesUnits ? meant : inUnit(meant, seen.unitName, isStep);
    if (number === shownText(seen, before, read)) return before;
    // By way of the unit that is shown, 12.3 km/h would come back as 12.31.
    const isOther = seen.unit && !takesUnits && namesOtherUnit(meant, seen.unitName);
    return isOther ? inUnit(meant, seen.field?.unit) : converted(number, seen.unit?.store, read);
  }

  return {
    shown(seen: Seen, key: string, stored: string): string {
      const last = typed.get(key);
      const isTyped = last?.stored === stored && last.unit === seen.unitName;
      return isTyped ? last.text : shownText(seen, stored, read);
    },

    /** What to keep of a text. Whoever types again what stood there before has changed nothing. */
    entered(seen: Seen, key: string, text: string, before = ''): string {
      const stored =
        seen.field?.list?.entered(text, seen.unitName ?? '', before) ?? enteredNumber(seen, text, before);
      typed.set(key, { text, stored, unit: seen.unitName });
      return stored;
    },
  };
}

const LIMIT = /(-?[\d.]*\d)\.$/;

/**
 * What there is to say of a text that was typed in a unit of the user's own. They can hardly have meant another one than
 * the field's: that is asked where `isSound` says so of their number. What `mayStand` is refused by nothing, though maybe asked about.
 */
export function seenProblem(
  seen: SeenField,
  problem: FieldProblem,
  written: string,
  units: AllUnits | undefined,
  isSound: (text: string) => boolean,
  mayStand = isSound,
): FieldProblem {
  const { unit, field } = seen;
  if (!units) return problem;
  // Its sentence may name a neighbour's value.
  if (!unit) {
    const message = field.isOnTarget ? sizesInChosenUnits(problem.message, units) : problem.message;
    return { ...problem, message: withChosenUnits(message, units) };
  }
  const typed = inUnit(written, unit.name);
  const thousands = withoutThousandsComma(typed);
  const inThousands = (allows: typeof isSound) =>
    thousands && allows(converted(thousands, unit.store)) ? thousands : undefined;
  const meant = inThousands(isSound);
  const possible = meant ?? (isToldInThousands(field) ? inThousands(mayStand) : undefined);
  const leavingComma = (instead: string) => ({
    key: problem.key,
    message: readingNote(typed) ?? problem.message,
    instead,
  });
  if (!problem.mayStand) {
    // It was typed in the field's own unit, before another one was chosen.
    const before = problem.instead && shownText(seen, problem.instead);
    if (before) return { ...problem, message: `Is it ${before} ${unit.name}?`, instead: before };
    const inChosen = (_: string, limit: string) => `${unit.show(Number(limit))} ${unit.name}.`;
    return { ...problem, message: problem.message.replace(LIMIT, inChosen), instead: possible };
  }
  if (meant) return leavingComma(meant);
  const message = (field.isOnTarget ? onTargetInChosenUnits : inChosenUnits)(problem.message, units);
  if (problem.isBeside)
    return { ...problem, message, instead: problem.instead && shownText(seen, problem.instead) };
  const inOwn = thousands ?? typed;
  // Whoever has written the unit means no other one.
  const isOwn = !namesUnit(written, unit.name) && isSound(inOwn);
  if (!isOwn && possible) return leavingComma(possible);
  // It offers nothing that would be in the other unit.
  if (!isOwn && !problem.instead) return { ...problem, message };
  return {
    ...problem,
    message: askingInstead(message, isOwn ? `Is it in ${field.unit}?` : isItSo(field)),
    instead: isOwn ? shownText(seen, inOwn) : undefined,
  };
}
