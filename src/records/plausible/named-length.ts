import { numberOrNull } from '../../shared/stored-values';
import { MM_PER_INCH } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { askingInstead, unitCalled } from '../../ui/form/typed-unit';
import { doubtOf, type Measure, offered } from './plausible';

// Tools, parts and worksheets have lengths that their owner names, each beside a unit of its own.

/** What they are called in the app, and at the bench. Of two, the first says what is measured. */
const NAMED: readonly (readonly [measure: Measure, name: RegExp])[] = [
  ['shoulderBumpMm', /bump|set-?back/i],
  ['neckTensionMm', /neck tension/i],
  ['cbtoMm', /\bc?bto\b|ogive/i],
  ['coalMm', /\b(c?oal|col)\b|overall length/i],
  ['caseLengthMm', /\b(case|brass|trim(med)?)( to)?( case)? length|\btrim( to)?$/i],
  ['barrelLengthMm', /barrel length/i],
];

const UNITS: Readonly<Record<string, { mm: number; question: string }>> = {
  mm: { mm: 1, question: 'Millimetres?' },
  in: { mm: MM_PER_INCH, question: 'Inches?' },
  thou: { mm: MM_PER_INCH / 1000, question: 'Thousandths of an inch?' },
  cm: { mm: 10, question: 'Centimetres?' },
};

/** Why a length can't be what it is called, in the unit beside it. What was typed in another one is offered in this. */
export function namedLengthDoubt(name: string, value: unknown, unit: string): Doubt | undefined {
  const [measure] = NAMED.find(([, words]) => words.test(name)) ?? [];
  const size = numberOrNull(typeof value === 'string' ? readTypedNumber(value) : value);
  const own = UNITS[unitCalled(unit.trim()) ?? ''];
  const doubt =
    measure && size && own && doubtOf(measure, size * own.mm, { typed: `${size} ${unit.trim()}` });
  if (!doubt) return undefined;
  const meant = Object.values(UNITS).find(({ mm }) => !doubtOf(measure, size * mm));
  return meant
    ? {
        message: askingInstead(doubt.message, meant.question),
        instead: offered((size * meant.mm) / own.mm),
      }
    : doubt;
}
