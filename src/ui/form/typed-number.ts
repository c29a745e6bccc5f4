import { roundTo } from '../../shared/numbers';
import { HALF } from '../../shared/spelled-half';
import { numberOrNull } from '../../shared/stored-values';

/** Blanks between the thousands. Any other blank may stand where a point was meant. */
const GROUPED = /^([+-]?\d{1,3})((?:\s\d{3})+)(?!\d)/;

/** Weather pages and phones' keyboards have a longer minus than "-". */
export const withPlainMinus = (typed: string): string => typed.replace(/^(\s*)[−–‒](?=\s*[\d.,])/, '$1-');

const AND_A_HALF = new RegExp(`(?<=\\d)${HALF}`, 'iu');

const AND_QUARTERS = /(?<=\d)\s+and\s+(?:an?|one|(three))\s+quarters?(?!\p{L})/iu;

/** "½" as " 1/2", and "41 and a half" as "41 1/2" */
const withFractionWritten = (typed: string): string =>
  typed
    .replace(AND_A_HALF, ' 1/2')
    .replace(AND_QUARTERS, (_, three) => (three ? ' 3/4' : ' 1/4'))
    .replace(
      /\s*([¼-¾⅐-⅞])/,
      (_, sign: string, at: number) => (at > 0 ? ' ' : '') + sign.normalize('NFKC').replace('⁄', '/'),
    );

const FRACTION = /^(\s*[+-]?)\s*(?:(\d+)\s+)?(\d+)\/(\d+)(?!\d|[.,]\d)/;

/** Into how many parts scales and rulers divide: "44/46" is no fraction, but two numbers. */
const PARTS = /^(?:[2-9]|1[026]|20|32|64|100)$/;

/** "42 1/2" as "42.5", and "3/4" as "0.75": so scales and rulers are read. */
export const inDecimals = (typed: string): string =>
  withFractionWritten(withPlainMinus(typed)).replace(
    FRACTION,
    (written, side: string, whole = '0', part: string, parts: string) => {
      const share = Number(part) / Number(parts);
      return share > 0 && share < 1 && PARTS.test(parts)
        ? side + whole + String(roundTo(share, 4)).slice(1)
        : written;
    },
  );

const isFraction = (typed: string): boolean =>
  readTypedNumber(typed) !== null && inDecimals(typed) !== withPlainMinus(typed);

/** The number that a person typed into a form, as a fraction, or with a decimal point or comma; null when the text is none. */
export function readTypedNumber(typed: string): number | null {
  const plain = inDecimals(typed)
    .trim()
    .replace(GROUPED, (grouped) => grouped.replace(/\s/g, ''));
  return numberOrNull(plain.replace(',', '.'));
}

export const notANumber = (name: string): string => `${name} must be a valid number.`;

/** The same, for whom a text that is none is a fault; `name` is what the message calls it. */
export function parseEditorNumber(typed: string, name: string, read = readTypedNumber): number {
  const value = read(typed);
  if (value === null) throw new Error(notANumber(name));
  return value;
}

/** "1.000" and "12,500": to whoever counts something, these are thousands. */
const GROUPED_BY_SIGNS = /^[+-]?[1-9]\d{0,2}(?:[.,]\d{3})+$/;

/** The same for what can only be a whole number. */
export function readTypedCount(typed: string): number | null {
  const text = typed.trim();
  return readTypedNumber(GROUPED_BY_SIGNS.test(text) ? text.replace(/[.,]/g, '') : text);
}

/** Whether a number would no longer show the thousands that may have been meant: "1.000" would be 1. */
export const losesThousands = (typed: string): boolean =>
  GROUPED_BY_SIGNS.test(typed.trim()) && String(readTypedNumber(typed)) !== typed.trim();

/** One to three digits, a comma and three more: a decimal to the app, a thousand to many who type it. */
const LOOKS_LIKE_THOUSANDS = /^[+-]?[1-9]\d{0,2},\d{3}$/;

/** "2650" for whoever typed "2,650" and may mean thousands. */
export const withoutThousandsComma = (typed: string): string | undefined =>
  LOOKS_LIKE_THOUSANDS.test(typed.trim()) ? typed.trim().replace(',', '') : undefined;

/** The same for whoever writes them as "2.650", which may as well be a decimal. */
export const withoutThousandsPoint = (typed: string): string | undefined =>
  /^[+-]?[1-9]\d{0,2}\.\d{3}$/.test(typed.trim()) ? typed.trim().replace('.', '') : undefined;

/** Whoever keeps "2,650" must see that they keep 2.65. */
export const asItCounts = (typed: string): string =>
  withoutThousandsComma(typed) === undefined ? typed.trim() : String(readTypedNumber(typed));

/** For a number that nobody knows to three decimals: "1,200" is none until it is clear what it means. */
export const readPlainNumber = (typed: string): number | null =>
  LOOKS_LIKE_THOUSANDS.test(typed.trim()) ? null : readTypedNumber(typed);

/** How a text counts that people may mean otherwise. */
export function readingNote(typed: string, read = readTypedNumber): string | undefined {
  if (isFraction(typed)) return `Counts as ${read(typed)}.`;
  if (!LOOKS_LIKE_THOUSANDS.test(typed.trim())) return undefined;
  const value = read(typed);
  return `${value === null ? '' : `Counts as ${value}. `}Leave the comma out of thousands.`;
}
