/*
 * Works out evenly spaced decimal values from typed texts, in whole BigInt steps, so no rounding
 * error creeps in. Filling a ladder demands an end that the increment hits exactly and throws
 * otherwise; the search for the nearest ends serves just that refused case and throws when the end
 * is hit. Both read the texts, check the increment and maximum, and only then divide, through the
 * same step calculation.
 */
import { alignDecimals, type ExactDecimal, readDecimal, writeDecimal } from './decimals';

/** The values of a ladder of test points. */
export interface DecimalProgression {
  values: string[];
  count: number;
  /**
   * The last of the values in canonical form, not the text that was entered: an end typed as
   * '40.60' comes back as '40.6'.
   */
  end: string;
}

/** An end that the increment does reach, and how many values lead to it. */
export interface ProgressionEnd {
  end: string;
  /**
   * Counts the start as well: from 40 by 0.3 to 41.5 there are five increments, but six values.
   */
  count: number;
}

/**
 * Default for the maximum and also a fixed cap when a ladder is filled: a caller may lower it, but
 * not raise it.
 */
const MOST_VALUES = 100;

interface Ladder {
  startText: string;
  incrementText: string;
  /**
   * Blank counts as left out; then the count alone decides the length.
   */
  endText?: string;
  count?: number | null;
  maximumCount?: number;
}

/** Fills a ladder from its start to its end, to a number of values, or to both when they agree. */
export function resolveCanonicalDecimalProgression(ladder: Ladder): DecimalProgression {
  const { endText = '', maximumCount = MOST_VALUES } = ladder;
  const start = readDecimal(ladder.startText);
  const increment = readDecimal(incrementMeant(ladder));
  if (!start || !increment) {
    throw new Error('Progression start and increment must be ordinary decimal values.');
  }
  // Has to come before countTo, which divides by the increment: a BigInt division by zero would
  // throw a RangeError of its own.
  assertUsable(increment, maximumCount);
  // A given end decides, and the count is merely compared with it below. With neither, the count
  // is 0 and the range check refuses it.
  const count = endText.trim() ? countTo(endText, start, increment) : (ladder.count ?? 0);
  if (!Number.isInteger(count) || count < 1 || count > maximumCount) {
    throw new Error(`Progression must contain between 1 and ${maximumCount} points.`);
  }
  if (count !== (ladder.count ?? count)) {
    throw new Error('Progression end and number of points do not describe the same exact sequence.');
  }
  // Reached only when the caller's maximum is above the cap, as with 101 values and a maximum of
  // 200.
  if (count > MOST_VALUES) {
    throw new Error(`Progression count must be a whole number from 1 to ${MOST_VALUES}.`);
  }
  // On a common scale 40 and 0.3 become 400 and 3, so the sixth value is 400 + 5 × 3 = 415,
  // written as 41.5. Each value is computed from the start, not from the one before it.
  const { scale, scaled } = alignDecimals(start, increment);
  const values = Array.from({ length: count }, (_, i) =>
    writeDecimal({ scaled: scaled[0] + BigInt(i) * scaled[1], scale }),
  );
  return { values, count, end: values[count - 1]! };
}

/** One point has no next one: whoever leaves the increment out there, or enters 0, is right. */
function incrementMeant({ startText, incrementText, endText = '', count }: Ladder): string {
  // Where an end is given, the count is not looked at: one point means that the end equals the
  // start.
  const isOne = endText.trim() ? isSameNumber(startText, endText) : count === 1;
  const isNone = incrementText.trim() === '' || isSameNumber(incrementText, '0');
  // Any increment but zero would do, as a single value is the start plus zero increments; the 1
  // never shows in the result.
  return isOne && isNone ? '1' : incrementText;
}

/**
 * Compares canonical texts, so '40,6' equals '40.60'. A text that is no decimal equals nothing,
 * not even itself.
 */
function isSameNumber(a: string, b: string): boolean {
  const [one, other] = [readDecimal(a), readDecimal(b)];
  return one !== null && other !== null && writeDecimal(one) === writeDecimal(other);
}

function countTo(endText: string, start: ExactDecimal, increment: ExactDecimal): number {
  const end = readDecimal(endText);
  if (!end) throw new Error('Progression end must be an ordinary decimal value.');
  const { steps, isReached } = stepsBetween(start, increment, end);
  if (!isReached) throw new Error('Progression end is not exactly reachable from start by this increment.');
  return Number(steps) + 1;
}

/** For an end that the increment misses: the last value before it and the first one behind it. */
export function nearestCanonicalDecimalProgressionEnds(ladder: {
  startText: string;
  incrementText: string;
  requestedEndText: string;
  maximumCount?: number;
}): { below: ProgressionEnd | null; above: ProgressionEnd | null } {
  const { maximumCount = MOST_VALUES } = ladder;
  const start = readDecimal(ladder.startText);
  const increment = readDecimal(ladder.incrementText);
  const requestedEnd = readDecimal(ladder.requestedEndText);
  if (!start || !increment || !requestedEnd) {
    throw new Error('Progression start, end, and increment must be ordinary decimal values.');
  }
  assertUsable(increment, maximumCount);
  const { steps, isReached, valueAfter } = stepsBetween(start, increment, requestedEnd);
  if (isReached) throw new Error('Progression end is already exactly reachable.');
  // Step 0 is the start, so a step leads to one value more than its number. With a maximum of 6,
  // step 5 still fits and step 6 gives null.
  const endAfter = (step: bigint): ProgressionEnd | null =>
    step < BigInt(maximumCount) ? { end: valueAfter(step), count: Number(step) + 1 } : null;
  const nearer = endAfter(steps);
  const farther = endAfter(steps + 1n);
  // The nearer end is the last value before the requested one. Going down from 40 by 0.3 to 38.4,
  // that is 38.5 and lies above, while the farther 38.2 lies below; hence the swap.
  return increment.scaled > 0n ? { below: nearer, above: farther } : { below: farther, above: nearer };
}

function assertUsable(increment: ExactDecimal, maximumCount: number): void {
  if (increment.scaled === 0n) throw new Error('Progression increment cannot be zero.');
  if (!Number.isSafeInteger(maximumCount) || maximumCount < 1) {
    throw new Error('Progression maximum count is invalid.');
  }
}

/** How many whole increments fit between the start and the end. */
function stepsBetween(start: ExactDecimal, increment: ExactDecimal, end: ExactDecimal) {
  const { scale, scaled } = alignDecimals(start, increment, end);
  const [from, step, to] = scaled;
  const distance = to - from;
  // An end equal to the start has no direction and passes with either sign. Past this check
  // distance and step agree in sign, so the division, which truncates towards zero, gives a count
  // that is not negative and does not overshoot: 16 / 3 is 5.
  if (distance !== 0n && distance > 0n !== step > 0n) {
    throw new Error('Progression increment points away from the requested end.');
  }
  return {
    steps: distance / step,
    isReached: distance % step === 0n,
    valueAfter: (count: bigint) => writeDecimal({ scaled: from + count * step, scale }),
  };
}
