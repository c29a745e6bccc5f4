/** A decimal number as it was typed, without rounding: `scaled` has its last `scale` digits behind the point. */
export interface ExactDecimal {
  scaled: bigint;
  scale: number;
}

/** An optional sign, then digits with an optional point among, before or behind them. */
const DECIMAL = /^([+-]?)(?=\.?\d)(\d*)(?:\.(\d*))?$/;

/** The number in a text with a decimal point or comma; null for anything else. */
export function readDecimal(typed: string): ExactDecimal | null {
  const match = DECIMAL.exec(typed.trim().replace(',', '.'));
  if (!match) return null;
  const [, sign, whole, digits = ''] = match;
  const fraction = withoutTrailingZeros(digits);
  const size = BigInt(`${whole}${fraction}` || '0');
  return { scaled: sign === '-' ? -size : size, scale: fraction.length };
}

/** The one text that every way of typing the same number comes to. */
export function writeDecimal({ scaled, scale }: ExactDecimal): string {
  const sign = scaled < 0n ? '-' : '';
  const digits = String(scaled < 0n ? -scaled : scaled).padStart(scale + 1, '0');
  const wholeLength = digits.length - scale;
  const fraction = withoutTrailingZeros(digits.slice(wholeLength));
  return `${sign}${digits.slice(0, wholeLength)}${fraction && '.'}${fraction}`;
}

/** The shortest digits that read back as this number, also where it would be written as "7e-15". */
export function plainDecimal(value: number): string {
  const [digits = '', exponent] = String(value).split('e');
  const decimal = exponent ? readDecimal(digits) : null;
  if (!decimal) return digits;
  const scale = decimal.scale - Number(exponent);
  const zeros = '0'.repeat(Math.max(0, -scale));
  return writeDecimal({ scaled: BigInt(`${decimal.scaled}${zeros}`), scale: Math.max(0, scale) });
}

const withoutTrailingZeros = (digits: string): string => digits.replace(/0+$/, '');

/** The numbers with as many digits behind the point as the one that has most, so that they can be calculated with. */
export function alignDecimals<Numbers extends readonly ExactDecimal[]>(
  ...numbers: Numbers
): { scale: number; scaled: { [Index in keyof Numbers]: bigint } } {
  const scale = Math.max(...numbers.map((number) => number.scale));
  // Written as digits: the phone's build turns the power operator into one that knows no big integers.
  const factor = (number: ExactDecimal) => BigInt(`1${'0'.repeat(scale - number.scale)}`);
  const scaled = numbers.map((number) => number.scaled * factor(number));
  return { scale, scaled: scaled as { [Index in keyof Numbers]: bigint } };
}

/** -1, 0 or 1 as the first number is below, equal to or above the second. */
export function canonicalDecimalCompare(a: string, b: string): -1 | 0 | 1 {
  const { scaled } = alignTexts(a, b, 'Comparison');
  const [first, second] = scaled;
  if (first === second) return 0;
  return first < second ? -1 : 1;
}

/** How far the second number lies above the first. */
export function canonicalDecimalDifference(a: string, b: string): string {
  const { scale, scaled } = alignTexts(a, b, 'Difference');
  return writeDecimal({ scaled: scaled[1] - scaled[0], scale });
}

function alignTexts(a: string, b: string, operation: string) {
  const first = readDecimal(a);
  const second = readDecimal(b);
  if (!first || !second) throw new Error(`${operation} inputs must be ordinary decimal values.`);
  return alignDecimals(first, second);
}
