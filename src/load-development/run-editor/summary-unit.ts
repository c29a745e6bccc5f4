import { roundTo } from '../../shared/numbers';
import { METRES_PER_FOOT } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { RunDraft } from './draft';
import type { RunField } from './run-fields';

// A chronograph's display has one unit: whoever says it of one value of a summary has said it of all.

type Entries = RunDraft['entries'];

/** By what to multiply a value that was typed in another unit than its field's; which one that was. */
const FACTORS = { mps: 1 / METRES_PER_FOOT, fps: METRES_PER_FOOT };
type TypedIn = keyof typeof FACTORS;

const UNITS: Record<TypedIn, string> = { mps: 'metres', fps: 'feet' };

/** As exactly as displays show them. */
const converted = (text: string, typedIn: TypedIn): string | undefined => {
  const value = readTypedNumber(text);
  return value === null ? undefined : String(roundTo(value * FACTORS[typedIn], 1));
};

/** Whether the new text is what the old one says in the other unit: nobody comes to that by typing on. */
const unitTold = (before: string, text: string): TypedIn | undefined =>
  (['mps', 'fps'] as const).find((typedIn) => {
    const meant = readTypedNumber(converted(before, typedIn) ?? '');
    return meant && Math.abs(meant - (readTypedNumber(text) ?? 0)) <= meant / 5000;
  });

/** The entries once the field says this: where that tells the unit of its display, the values beside it were typed in that, too. */
export function withEntry(
  field: RunField,
  entries: Entries,
  text: string,
  before: string,
  over: string,
): Entries {
  const { key, display = [] } = field;
  const typedIn = display.length > 0 ? unitTold(before, text) : undefined;
  const entered = { ...entries, [key]: { text, over, ...(typedIn && { typedIn }) } };
  if (!typedIn) return entered;
  const others = display.flatMap((other) => {
    const entry = entries[other];
    const meant = other !== key && entry && !entry.typedIn && converted(entry.text, typedIn);
    return meant ? [[other, { ...entry, text: meant, typedIn }] as const] : [];
  });
  return { ...entered, ...Object.fromEntries(others) };
}

/** Of a value that was typed after somebody has told the unit of the others. */
export function displayDoubt(
  { key, display = [] }: Pick<RunField, 'key' | 'display'>,
  entries: Entries,
): Doubt | undefined {
  const entry = entries[key];
  const typedIn = display.map((other) => entries[other]?.typedIn).find(Boolean);
  const instead = entry && !entry.typedIn && typedIn && converted(entry.text, typedIn);
  if (!instead || Number(instead) === 0) return undefined;
  return {
    message: `The values beside it were in ${UNITS[typedIn]} per second. Is this one, too?`,
    instead,
    isBeside: true,
  };
}
