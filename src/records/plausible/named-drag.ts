import { roundTo } from '../../shared/numbers';
import type { DoubtAnswer, FormField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { G7_OF_G1 } from './plausible-load';

/** "0.410 G1", "G1 0.410" or "G1 BC: .410", as boxes print it. */
const WITH_MODEL = /^(?:G\s?([17])\s+(\S*\d)|(.*\d)\s*G\s?([17]))$/i;
const AROUND_MODEL = /\bB\.?C\b\.?|[():=]/gi;

function withModel(typed: string): { value: number; isG1: boolean } | undefined {
  const [, before, behind, number = behind ?? '', model = before] =
    WITH_MODEL.exec(typed.replace(AROUND_MODEL, ' ').trim()) ?? [];
  const value = readTypedNumber(number);
  return value ? { value, isG1: model === '1' } : undefined;
}

/** A field for a G7 that knows what it is when somebody writes the model behind the number, and offers what to enter. */
export const asG7 = <Field extends FormField>(field: Field): Field => ({
  ...field,
  read(typed: string) {
    const named = withModel(typed);
    if (!named) return field.read(typed);
    throw new Error(
      named.isG1
        ? 'This field takes a G7, as the maker tells it. Until you have that, half of the G1 is a first estimate.'
        : 'Enter the G7 as a number alone.',
    );
  },
  readings(typed: string): readonly DoubtAnswer[] | undefined {
    const named = withModel(typed);
    if (!named) return undefined;
    const g7 = String(named.isG1 ? roundTo(named.value * G7_OF_G1, 3) : named.value);
    return [{ label: `CHANGE TO ${g7}`, enters: g7 }];
  },
});
