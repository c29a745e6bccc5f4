import { countingWords } from '../../shared/number-words';
import { readNumber } from '../../shared/numbers';

const ENGLISH = countingWords('english').set('nought', 0).set('oh', 0);
const AFRIKAANS = countingWords('afrikaans');

type Control = 'and' | 'hundred' | 'thousand' | 'point' | 'minus';

const CONTROLS = new Map<string, Control>([
  ['and', 'and'],
  ['en', 'and'],
  ['hundred', 'hundred'],
  ['honderd', 'hundred'],
  ['thousand', 'thousand'],
  ['duisend', 'thousand'],
  ['point', 'point'],
  ['komma', 'point'],
  ['punt', 'point'],
  ['minus', 'minus'],
  ['min', 'minus'],
  ['negative', 'minus'],
  ['negatief', 'minus'],
]);

/** "A few hundred" is no number, and must not be heard as one hundred. */
const VAGUE = new Set('few couple several half quarter dozen paar halwe kwart dosyn'.split(' '));

const wordValue = (word: string) => ENGLISH.get(word) ?? AFRIKAANS.get(word);

const COMPOUNDED = [
  ...ENGLISH.keys(),
  ...AFRIKAANS.keys(),
  'hundred',
  'honderd',
  'thousand',
  'duisend',
  'en',
];
const NEXT_PART = new RegExp(COMPOUNDED.sort((a, b) => b.length - a.length).join('|'), 'y');

/** Longer than any number somebody says in one word. */
const LONGEST_COMPOUND = 50;

/** "sewehonderd" as "sewe honderd"; null for a word that isn't made of number words alone. */
function partsOf(word: string): string[] | null {
  const isSimple = wordValue(word) !== undefined || CONTROLS.has(word) || VAGUE.has(word);
  if (isSimple || /^[.,]?\d/.test(word)) return [word];
  if (word.length > LONGEST_COMPOUND) return null;
  const parts: string[] = [];
  for (NEXT_PART.lastIndex = 0; NEXT_PART.lastIndex < word.length; ) {
    const [part] = NEXT_PART.exec(word) ?? [];
    if (!part) return null;
    parts.push(part);
  }
  return parts;
}

/** Whether the word, or the digits, can be part of a spoken number. */
export const isNumberWord = (word: string): boolean => partsOf(word) !== null;

/** Whether a number can begin with it: "and six" is six, "oh six hundred" an exclamation. */
export const beginsNumber = (word: string): boolean => word !== 'oh' && CONTROLS.get(word) !== 'and';

/** Whether a number can end with it: what follows "six hundred and" is something else. */
export function endsNumber(word: string): boolean {
  const control = CONTROLS.get(word);
  return control === undefined || control === 'hundred' || control === 'thousand';
}

const GROUPED_THOUSANDS = /^[1-9]\d{0,2}(?:[,\s]\d{3})+$/;
/** What some recognisers write for twelve hundred: "1.200". */
const MAY_BE_GROUPED = /^[1-9]\d{0,2}\.\d{3}$/;

/** "1 200" and "1,200" are twelve hundred; any other comma is a decimal one. */
function writtenNumber(digits: string): number | null {
  if (GROUPED_THOUSANDS.test(digits)) return Number(digits.replace(/[,\s]/g, ''));
  return MAY_BE_GROUPED.test(digits) ? null : readNumber(digits);
}

const numberIn = (part: string): number | null => wordValue(part) ?? writtenNumber(part);

/** More than any number takes, even one with decimals. */
const MOST_WORDS = 20;

/**
 * The value of a run of number words and digits; null when it isn't one clear number. A number that is half
 * understood would be another number, so there is no guessing.
 */
export function spokenNumberValue(run: string): number | null {
  const words = run.match(/[.,]?\d+(?:[.,\s]\d+)*|[^\s-]+/g) ?? [];
  if (words.length > MOST_WORDS) return null;
  const parts = words.flatMap((word) => partsOf(word) ?? [word]);
  const isNegative = CONTROLS.get(parts[0] ?? '') === 'minus';
  const value = unsignedValue(isNegative ? parts.slice(1) : parts);
  if (value === null || !Number.isFinite(value)) return null;
  return isNegative && value !== 0 ? -value : value;
}

/** "Six twenty one" and "ses en twintig" may also be an hour and another number, as after "wind from". */
export function mayBeginWithHour(run: string): boolean {
  const [first = '', ...others] = run.split(/\s+/);
  const rest = CONTROLS.get(others[0] ?? '') === 'and' ? others.slice(1) : others;
  const hour = numberIn(first) ?? 0;
  const isNextNumber = rest.length > 0 && numberIn(rest[0]!) !== null;
  return hour >= 1 && hour <= 12 && isNextNumber && spokenNumberValue(rest.join(' ')) !== null;
}

const positionOf = (parts: string[], control: Control) =>
  parts.findIndex((part) => CONTROLS.get(part) === control);

function unsignedValue(parts: string[]): number | null {
  const point = positionOf(parts, 'point');
  if (point < 0) return wholeValue(parts);
  const whole = point === 0 ? 0 : wholeValue(parts.slice(0, point));
  const decimals = writtenDecimals(parts.slice(point + 1));
  return whole === null || !Number.isInteger(whole) || !decimals ? null : Number(`${whole}.${decimals}`);
}

/** "nine two" and "ninety two" both follow the point as 92. */
function writtenDecimals(parts: string[]): string | null {
  if (parts.length === 1 && /^\d+$/.test(parts[0]!)) return parts[0]!;
  const pair = belowHundred(parts);
  if (pair !== null && parts.every((part) => wordValue(part) !== undefined || part === 'en'))
    return String(pair);
  return digitByDigit(parts);
}

const wholeValue = (parts: string[]): number | null =>
  scaled(parts, 'thousand', 1000, (rest) => scaled(rest, 'hundred', 100, belowHundred)) ??
  numberOrNull(digitByDigit(parts)) ??
  hundredsLeftOut(parts);

const numberOrNull = (digits: string | null) => (digits === null ? null : Number(digits));

/** "six hundred and fifty": what stands before the scale counts as many times, what follows is added. */
function scaled(
  parts: string[],
  scale: 'hundred' | 'thousand',
  factor: number,
  read: (parts: string[]) => number | null,
): number | null {
  const at = positionOf(parts, scale);
  if (at < 0) return read(parts);
  const times = at === 0 ? 1 : read(parts.slice(0, at));
  const isJoined = CONTROLS.get(parts[at + 1] ?? '') === 'and';
  const following = parts.slice(at + (isJoined ? 2 : 1));
  const added = following.length === 0 ? 0 : read(following);
  return times === null || added === null || added >= factor ? null : times * factor + added;
}

const isTens = (value: number | undefined) => value !== undefined && value >= 20 && value % 10 === 0;
const isDigit = (value: number | undefined) => value !== undefined && value < 10;

/** "fifty", "fifty six" or "ses en vyftig". */
function belowHundred(parts: string[]): number | null {
  const [first = '', second = '', third = ''] = parts;
  if (parts.length === 1) return numberIn(first);
  if (parts.length === 2 && isTens(wordValue(first)) && isDigit(wordValue(second))) {
    return wordValue(first)! + wordValue(second)!;
  }
  const isReversed = parts.length === 3 && second === 'en';
  if (isReversed && isDigit(AFRIKAANS.get(first)) && isTens(AFRIKAANS.get(third))) {
    return AFRIKAANS.get(first)! + AFRIKAANS.get(third)!;
  }
  return null;
}

/** "six five zero", as on the radio. */
function digitByDigit(parts: string[]): string | null {
  return parts.length > 0 && parts.every((part) => isDigit(wordValue(part)))
    ? parts.map(wordValue).join('')
    : null;
}

/** "six fifty" for 650 and "ten thirteen" for 1013. In Afrikaans "ses vyftig" may as well be 56. */
function hundredsLeftOut(parts: string[]): number | null {
  if (!parts.every((part) => ENGLISH.has(part))) return null;
  for (const length of [1, 2]) {
    const hundreds = belowHundred(parts.slice(0, length));
    const rest = belowHundred(parts.slice(length));
    if (hundreds && rest !== null && rest >= 10 && parts.length > length) return hundreds * 100 + rest;
  }
  return null;
}
