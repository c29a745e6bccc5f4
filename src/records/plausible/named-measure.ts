import { numberOrNull } from '../../shared/stored-values';
import { GRAINS_PER_GRAM, MM_PER_INCH } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { askingInstead, unitCalled } from '../../ui/form/typed-unit';
import { doubtOf, type Measure, offered, unitOf } from './plausible';

// Tools, parts and worksheets have measures that their owner names, each beside a unit of its own.

/** What they are called in the app, and at the bench. Of two, the first says what is measured. */
const NAMED: readonly (readonly [measure: Measure, name: RegExp])[] = [
  ['shoulderBumpMm', /bump|set-?back/i],
  ['neckTensionMm', /neck tension/i],
  ['cbtoMm', /\bc?bto\b|ogive/i],
  ['coalMm', /\b(c?oal|col)\b|overall length/i],
  ['caseLengthMm', /\b(case|brass|trim(med)?)( to)?( case)? length|\btrim( to)?$/i],
  ['barrelLengthMm', /barrel length/i],
  ['bulletWeightGrains', /(bullet|projectile) weight/i],
];

type Units = Readonly<Record<string, { size: number; question: string }>>;

/** By the unit that a measure is stored in. */
const UNITS: Readonly<Record<string, Units>> = {
  mm: {
    mm: { size: 1, question: 'Millimetres?' },
    in: { size: MM_PER_INCH, question: 'Inches?' },
    thou: { size: MM_PER_INCH / 1000, question: 'Thousandths of an inch?' },
    cm: { size: 10, question: 'Centimetres?' },
  },
  gr: {
    gr: { size: 1, question: 'Grains?' },
    g: { size: GRAINS_PER_GRAM, question: 'Grams?' },
  },
};

/** Why a value can't be what it is called, in the unit beside it. What was typed in another one is offered in this. */
export function namedMeasureDoubt(name: string, value: unknown, unit: string): Doubt | undefined {
  const [measure] = NAMED.find(([, words]) => words.test(name)) ?? [];
  if (!measure) return undefined;
  const units = UNITS[unitOf(measure) ?? ''] ?? {};
  const number = numberOrNull(typeof value === 'string' ? readTypedNumber(value) : value);
  const own = units[unitCalled(unit.trim()) ?? ''];
  const doubt = number && own && doubtOf(measure, number * own.size, { typed: `${number} ${unit.trim()}` });
  if (!doubt) return undefined;
  const meant = Object.values(units).find(({ size }) => !doubtOf(measure, number * size));
  return meant
    ? {
        message: askingInstead(doubt.message, meant.question),
        instead: offered((number * meant.size) / own.size),
      }
    : doubt;
}
