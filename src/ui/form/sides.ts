import type { FormField } from './fields';

/** What a number is called above zero, and below. */
export type Sides = readonly [positive: string, negative: string];

/** Asked of a number that may stand. Of one that has a side, "right" would be another. */
export const isItSo = ({ sides }: Pick<FormField, 'sides'>): string =>
  sides ? 'Is it correct?' : 'Is it right?';

/** A text such as "-6" as it is drawn: its side is chosen beside the number, and empty until then. */
export interface SidedText {
  sign: '' | '+' | '-';
  size: string;
}

export function sidedText(text: string): SidedText {
  const typed = text.trim();
  const sign = typed.startsWith('+') ? '+' : /^[-−]/.test(typed) ? '-' : '';
  return { sign, size: sign ? typed.slice(1).trimStart() : text };
}

/** People write "6 left", "L6" or "6 L" as well as they choose the side; what they write goes before what was chosen. */
export function withNamedSide(text: string, [positive, negative]: Sides): string {
  const names = text.match(/[a-z]+/gi) ?? [];
  const signOf = (name: string) =>
    [positive, negative].map((side) => side.startsWith(name.toUpperCase())).indexOf(true);
  const [named, ...others] = names.filter((name) => signOf(name) >= 0);
  if (!named || others.length > 0 || !/[\d¼-¾⅐-⅞]/.test(text)) return text;
  return (signOf(named) === 0 ? '+' : '-') + sidedText(text.replace(named, '')).size.trim();
}

/** The text after a number was typed over the one whose side was pressed. */
export const withTypedSize = (text: string, typed: string): string => sidedText(text).sign + typed;

/** A stored number as such a field's text. */
export const sidedTextOf = (value: number | string): string =>
  Number(value) > 0 ? `+${value}` : String(value);

/** "6 LOW" */
export function toldWithSide(text: string, [positive, negative]: Sides): string {
  const { sign, size } = sidedText(text);
  return [size, sign && (sign === '-' ? negative : positive)].filter(Boolean).join(' ');
}

/** Makes a field for the size of something one for its place: nobody has to remember which side has the minus. */
export function withSides<Key extends string, Value extends number | null, Subject>(
  field: FormField<Key, Value, Subject>,
  sides: Sides,
): FormField<Key, Value, Subject> {
  const sizeOf = (value: Value) => (value && Math.abs(value)) as Value;
  return {
    ...field,
    sides,
    read(typed) {
      const { sign, size } = sidedText(withNamedSide(typed, sides));
      const value = field.read(size);
      if (value && !sign) throw new Error(`Choose ${sides.join(' or ')}.`);
      return (value && sign === '-' ? -value : value) as Value;
    },
    problem: (value, subject) => field.problem?.(sizeOf(value), subject),
    doubt(value, subject) {
      const doubt = field.doubt?.(sizeOf(value), subject);
      const sign = (value ?? 0) < 0 ? '-' : '+';
      const { instead, answer } = doubt ?? {};
      return (
        doubt && {
          ...doubt,
          ...(instead && { instead: sign + instead }),
          ...(answer && { answer: { ...answer, enters: sign + answer.enters } }),
        }
      );
    },
  };
}
