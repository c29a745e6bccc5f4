import type { Token, Transcript } from './transcript';
import {
  AFTER_HOUR,
  BELOW,
  LONGEST_UNIT,
  MARKS,
  PLACING,
  type Quantity,
  type Subject,
  UNITS,
  type Unit,
} from './vocabulary';

/** A number of the transcript with its unit and what it is about. */
export interface Mention {
  /** In the canonical unit; null when the number isn't clear. */
  value: number | null;
  quantity?: Quantity;
  subject?: Subject;
  /** The tokens of the number and its unit, the last one not included. */
  from: number;
  to: number;
  /** The token that names the subject. */
  nameAt?: number;
}

/** What names a quantity, also across a comma: "humidity, 40%". */
const NAMES: Record<Quantity, readonly Subject[]> = {
  length: ['distance'],
  speed: ['wind'],
  road: ['wind'],
  hour: ['origin', 'wind'],
  temperature: ['temperature'],
  pressure: ['pressure'],
  percent: ['humidity'],
  degrees: ['angle'],
};

export function readMentions({ tokens }: Transcript): Mention[] {
  const mentions: Mention[] = [];
  for (let at = 0; at < tokens.length; at += 1) {
    if (tokens[at]!.number === undefined) continue;
    const { unit, to } = unitAt(tokens, at + 1);
    const { subject, nameAt, mayBeCut } = lookBack(tokens, at, unit?.quantity, mentions[mentions.length - 1]);
    const isNamed = !subject || !unit || NAMES[unit.quantity].includes(subject);
    const isOfTwo = tokens[at]!.mayBeTwo && !isNamed;
    const mention = {
      value: mayBeCut || isOfTwo ? null : valueAt(tokens, at, to, unit),
      quantity: unit?.quantity,
      subject: subjectAfter(tokens, to, unit?.quantity, subject),
      nameAt,
      from: at,
      to,
    };
    mentions.push(isBareHour(tokens, mention) ? { ...mention, quantity: 'hour' } : mention);
    at = to - 1;
  }
  return mentions;
}

/** "Wind 12 km/h from nine": a number from 1 to 12 that stands alone there is an hour. */
function isBareHour(tokens: Token[], { quantity, subject, value, from, to, nameAt }: Mention): boolean {
  const isAfterName = !quantity && subject === 'origin' && nameAt === from - 1;
  if (!isAfterName || value === null || !Number.isInteger(value) || value < 1 || value > 12) return false;
  const next = tokens[to];
  const standsAlone = !next || AFTER_HOUR.has(next.text) || next.subject !== undefined;
  return standsAlone && tokens.slice(0, from).some(({ subject: said }) => said === 'wind');
}

const isOfWind = ({ quantity, subject }: Mention) =>
  quantity === 'speed' || subject === 'wind' || subject === 'origin';

/** The longest unit that is said from here on. */
function unitAt(tokens: Token[], start: number): { unit?: Unit; to: number } {
  const end = Math.min(tokens.length, start + LONGEST_UNIT);
  let longest: { unit?: Unit; to: number } = { to: start };
  let said = '';
  for (let at = start; at < end; at += 1) {
    said = at === start ? tokens[at]!.text : `${said} ${tokens[at]!.text}`;
    const unit = UNITS.get(said);
    if (unit) longest = { unit, to: at + 1 };
  }
  return longest;
}

/** Only temperatures and angles go below zero; elsewhere a minus is a dash. */
function valueAt(tokens: Token[], at: number, to: number, unit?: Unit): number | null {
  const number = tokens[at]!.number ?? null;
  if (number === null || !unit) return number;
  const below = BELOW[unit.quantity];
  if (!below) return unit.toCanonical(Math.abs(number));
  const isBelow = [tokens[to], unit.quantity === 'degrees' ? tokens[at - 1] : undefined].some(
    (token) => token && below.has(token.text),
  );
  return unit.toCanonical(isBelow ? -Math.abs(number) : number);
}

/** The nearest word before a number that tells what it is about. */
function lookBack(
  tokens: Token[],
  at: number,
  quantity?: Quantity,
  previous?: Mention,
): { subject?: Subject; nameAt?: number; mayBeCut?: boolean } {
  const names = quantity ? NAMES[quantity] : [];
  let isPlaced = false;
  let isApart = false;
  for (let before = at - 1; before >= (previous?.to ?? 0); before -= 1) {
    const { text, subject } = tokens[before]!;
    isApart ||= MARKS.has(text);
    isPlaced ||= PLACING.has(text);
    // "Hold 1 metre left, …": the side belongs to the hold.
    if (subject === 'side' && before === previous?.to) continue;
    // "Hold at 600 metres" asks for the hold, "hold 1 metre" tells it.
    if (!subject || ((subject === 'hold' || subject === 'side') && isPlaced)) continue;
    if (isApart && !names.includes(subject)) continue;
    // An hour or an angle of the wind is where it comes from.
    const isDirection = subject === 'wind' && (quantity === 'hour' || quantity === 'degrees');
    return { subject: isDirection ? 'origin' : subject, nameAt: before };
  }
  if (quantity === 'hour' && previous && isOfWind(previous)) return { subject: 'origin' };
  // "Zero at 100 metres" is the rifle's, "wind zero at 100 metres" is not.
  const isZero = previous?.value === 0 && !previous.quantity && !previous.subject;
  if (isZero && !isApart) return { subject: 'aside' };
  // "6 and a half hundred metres": the number before, which has no unit, may belong to this one.
  return { mayBeCut: previous !== undefined && !previous.quantity && !isApart && !isPlaced };
}

/** "600 metre target" and "40% humidity"; whatever stands before it, "1 metre left" is a hold. */
function subjectAfter(
  tokens: Token[],
  to: number,
  quantity?: Quantity,
  before?: Subject,
): Subject | undefined {
  const next = tokens[to]?.subject;
  if (quantity === 'length' && (next === 'side' || (next === 'aside' && !leadsToNumber(tokens, to))))
    return next;
  if (before) return before;
  if (!quantity) return next === 'wind' ? next : undefined;
  for (const at of [to, to + 1]) {
    const { text = '', subject } = tokens[at] ?? {};
    const belongsToNext = tokens[at + 1]?.number !== undefined;
    if (MARKS.has(text) || belongsToNext) return undefined;
    if (subject && NAMES[quantity].includes(subject)) return subject;
  }
  return undefined;
}

/** Whether a word speaks of a number after it, in the same breath. */
function leadsToNumber(tokens: Token[], at: number): boolean {
  const isEnd = ({ text, number }: Token) => number !== undefined || MARKS.has(text);
  let end = at + 1;
  while (end < tokens.length && !isEnd(tokens[end]!)) end += 1;
  return tokens[end]?.number !== undefined;
}
