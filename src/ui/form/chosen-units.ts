import { remembered } from '../../shared/remembered';
import { type AllUnits, type ChosenUnit, chosenUnit, inChosenUnits } from '../../shared/units';
import type { FieldProblem, FormField } from './fields';
import { readTypedNumber } from './typed-number';

/** A field as somebody sees it who chose another unit for what it holds: its texts are in that one. */
export interface SeenField {
  field: FormField;
  /** None where the field is filled in with its own unit. */
  unit?: ChosenUnit;
}

/** Each stays the same object, so that a key draws only its own field. */
export const seenIn = remembered((units: AllUnits) =>
  remembered((field: FormField): SeenField => {
    const { unit: own = '', suffix, label } = field;
    const unit = chosenUnit(own, units);
    if (!unit) return { field };
    const seen = { suffix: suffix && unit.name, label: label.replace(`(${own})`, `(${unit.name})`) };
    return { field: { ...field, ...seen }, unit };
  }),
);

/** A text that is no number stays as it was typed. */
const converted = (text: string, convert: ((value: number) => number) | undefined): string => {
  const value = readTypedNumber(text);
  return value === null || !convert ? text : String(convert(value));
};
export const shownText = ({ unit }: SeenField, text: string): string => converted(text, unit?.show);
export const storedText = ({ unit }: SeenField, text: string): string => converted(text, unit?.store);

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
  units: AllUnits,
  isSound: (text: string) => boolean,
): FieldProblem {
  const { unit, field } = seen;
  if (!unit) return problem;
  if (!problem.mayStand) {
    const inUnit = (_: string, limit: string) => `${unit.show(Number(limit))} ${unit.name}.`;
    return { ...problem, message: problem.message.replace(LIMIT, inUnit) };
  }
  const isOwn = isSound(typed);
  return {
    ...problem,
    message: inChosenUnits(problem.message, units).replace(
      LAST_QUESTION,
      isOwn ? ` Is it in ${field.unit}?` : ' Is it right?',
    ),
    instead: isOwn ? shownText(seen, typed) : undefined,
  };
}
