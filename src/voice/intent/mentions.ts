import type { Token, Transcript } from './transcript';
import {
  AFTER_HOUR,
  BELOW,
  clockHour,
  JOINING,
  LINKS,
  LONGEST_UNIT,
  MARKS,
  PLACING,
  type Quantity,
  SPEED_NAMES,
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
    const { subject, nameAt, mayBeCut, hasOwnWords } = lookBack(
      tokens,
      at,
      unit?.quantity,
      mentions[mentions.length - 1],
    );
    const isNamed = !subject || !unit || NAMES[unit.quantity].includes(subject);
    const isOfTwo = tokens[at]!.mayBeTwo && !isNamed;
    const mention = {
      value: mayBeCut || isOfTwo ? null : valueAt(tokens, { from: at, to, nameAt }, unit),
      quantity: unit?.quantity,
      subject: subjectAfter(tokens, to, unit?.quantity, subject, hasOwnWords),
      nameAt,
      from: at,
      to,
    };
    const hour = mention.value !== null && tokens[at]!.mayBeTwo ? clockHour(mention.value) : mention.value;
    const isHour = isBareHour(tokens, { ...mention, value: hour }, mentions);
    mentions.push(isHour ? { ...mention, value: hour, quantity: 'hour' } : mention);
    at = to - 1;
  }
  return mentions;
}

/** "Wind 12 km/h from nine": a number from 1 to 12 that stands alone there is an hour. */
function isBareHour(
  tokens: Token[],
  { quantity, subject, value, from, to, nameAt }: Mention,
  before: Mention[],
): boolean {
  const isAfterName = !quantity && subject === 'origin' && nameAt === from - 1;
  if (!isAfterName || value === null || !Number.isInteger(value * 2) || value < 1 || value >= 13)
    return false;
  const next = tokens[to];
  const standsAlone = !next || AFTER_HOUR.has(next.text) || next.subject !== undefined;
  return standsAlone && [...tokens.slice(0, from), ...before].some(({ subject: said }) => said === 'wind');
}

const isOfWind = ({ subject }: Mention) => subject === 'wind' || subject === 'origin';

/** "Hoek van 20 grade", "wind van 12 km/h": behind the name of a value "van" only leads to it. */
function isOf(tokens: Token[], van: number, at: number, quantity?: Quantity): boolean {
  const { text = '', subject } = tokens[van - 1] ?? {};
  if (subject !== 'wind') return subject !== undefined && subject !== 'origin';
  // "Wind from five forty kph" is an hour and a speed.
  return SPEED_NAMES.has(text) || (quantity === 'speed' && !tokens[at]!.mayBeTwo);
}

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
function valueAt(
  tokens: Token[],
  { from, to, nameAt = from - 1 }: Pick<Mention, 'from' | 'to' | 'nameAt'>,
  unit?: Unit,
): number | null {
  const number = tokens[from]!.number ?? null;
  if (number === null || !unit) return number;
  const below = BELOW[unit.quantity];
  if (!below) return unit.toCanonical(Math.abs(number));
  // "Downhill at 10 degrees", "a downhill slope of 10 degrees"
  const before = unit.quantity === 'degrees' ? tokens.slice(Math.max(nameAt - 1, 0), from) : [];
  const isBelow = [tokens[to], ...before].some((token) => token && below.has(token.text));
  return unit.toCanonical(isBelow ? -Math.abs(number) : number);
}

/** "Temperature up to 25 degrees" */
const isUpTo = (tokens: Token[], at: number): boolean =>
  ['up', 'down'].includes(tokens[at]!.text) && tokens[at + 1]?.text === 'to';

/** The nearest word before a number that tells what it is about. */
function lookBack(
  tokens: Token[],
  at: number,
  quantity?: Quantity,
  previous?: Mention,
): { subject?: Subject; nameAt?: number; mayBeCut?: boolean; hasOwnWords?: boolean } {
  const names = quantity ? NAMES[quantity] : [];
  let isPlaced = false;
  let isApart = false;
  let isFromSide = false;
  /** The number's own breath speaks of something: "no wind, the car does 80 km/h". */
  let hasOwnWords = false;
  for (let before = at - 1; before >= (previous?.to ?? 0); before -= 1) {
    const { text, subject } = tokens[before]!;
    isApart ||= MARKS.has(text);
    isPlaced ||= PLACING.has(text);
    hasOwnWords ||= !isApart && !subject && !LINKS.has(text);
    // "Hold 1 metre left, …": the side belongs to the hold.
    if (subject === 'side' && before === previous?.to) continue;
    // "Hold at 600 metres" asks for the hold, "hold 1 metre" tells it.
    if (!subject || ((subject === 'hold' || subject === 'side') && isPlaced)) continue;
    if (subject === 'motion' && quantity === 'length') continue;
    // "The wind is up to 20 km/h": only degrees go up or down a slope.
    if (subject === 'angle' && quantity && quantity !== 'degrees') continue;
    if (isUpTo(tokens, before)) continue;
    // "Wind from the left, 10 km/h"
    isFromSide ||= subject === 'side' && quantity === 'speed';
    if (isFromSide && (subject === 'side' || subject === 'origin')) continue;
    if (subject === 'origin' && isOf(tokens, before, at, quantity)) continue;
    if (isApart && (hasOwnWords || !names.includes(subject))) continue;
    // An hour or an angle of the wind is where it comes from.
    const isDirection = subject === 'wind' && (quantity === 'hour' || quantity === 'degrees');
    return { subject: isDirection ? 'origin' : subject, nameAt: before };
  }
  if (previous && isOfWind(previous) && !hasOwnWords) {
    if (quantity === 'hour') return { subject: 'origin' };
    // "Wind 10 to 15 km/h" is no clear speed.
    if (quantity === 'speed') return { subject: 'wind', mayBeCut: !previous.quantity };
  }
  // "Zero at 100 metres" is the rifle's, "wind zero at 100 metres" is not.
  const isZero = previous?.value === 0 && !previous.quantity && !previous.subject;
  if (isZero && !isApart) return { subject: 'aside' };
  // "6 and a half hundred metres": the number before, which has no unit, may belong to this one.
  return { hasOwnWords, mayBeCut: previous !== undefined && !previous.quantity && !isApart && !isPlaced };
}

/** "600 metre target" and "40% humidity"; whatever stands before it, "1 metre left" is a hold. */
function subjectAfter(
  tokens: Token[],
  to: number,
  quantity?: Quantity,
  before?: Subject,
  hasOwnWords?: boolean,
): Subject | undefined {
  const following = tokens[to]?.subject;
  if (
    quantity === 'length' &&
    (following === 'side' || (following === 'aside' && numberAfter(tokens, to) === undefined))
  )
    return following;
  if (before) return before;
  if (!quantity) {
    // "Thirty up" is an angle, "387 up the road" is none.
    const isAngle = following === 'angle' && Number(tokens[to - 1]!.number) < 90;
    return following === 'wind' || isAngle ? following : undefined;
  }
  // "600 metres, 12 km/h from nine"
  if (quantity === 'speed' && following === 'origin' && !hasOwnWords) return 'wind';
  for (const at of [to, to + 1, to + 2]) {
    const { text = '', subject } = tokens[at] ?? {};
    const nextNumber = numberAfter(tokens, at);
    const next = nextNumber && unitAt(tokens, nextNumber + 1).unit;
    const belongsToNext = next ? next.quantity === quantity : nextNumber === at + 1;
    if (MARKS.has(text) || JOINING.has(text) || belongsToNext) return undefined;
    if (subject && NAMES[quantity].includes(subject)) return subject;
  }
  return undefined;
}

/** The next number in the same breath. */
function numberAfter(tokens: Token[], at: number): number | undefined {
  const isEnd = ({ text, number }: Token) => number !== undefined || MARKS.has(text);
  let end = at + 1;
  while (end < tokens.length && !isEnd(tokens[end]!)) end += 1;
  return tokens[end]?.number === undefined ? undefined : end;
}
