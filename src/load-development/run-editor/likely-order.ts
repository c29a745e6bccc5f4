import { median } from '../../shared/numbers';
import type { FiringOrder } from '../model/records/plan-types';

/** Where the rounds were fired in this order, their charges leave far less of the velocities unexplained. */
const FAR_LESS = 0.5;
/** How seldom rounds of one charge may look like that: there are many orders, and any round may be missing. */
const BY_CHANCE = 0.0005;

/** What may be left at most of so many rounds: the fewer there are, the sooner some order fits by mere chance. */
const mostLeft = (rounds: number): number =>
  rounds > 2 ? Math.min(FAR_LESS, BY_CHANCE ** (2 / (rounds - 2))) : 0;

const sum = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);

/** Null where the chronograph has a round, but not its velocity. */
type Velocities = readonly (number | null)[];

/** What is left of the velocities' scatter once their charges have had their say. More powder never makes a bullet slower. */
function unexplained(velocities: Velocities, chargeOf: (round: number) => number): number {
  const rounds = velocities.flatMap((fps, i) => (fps === null ? [] : { fps, charge: chargeOf(i) }));
  const speed = sum(rounds.map(({ fps }) => fps)) / rounds.length;
  const charge = sum(rounds.map((round) => round.charge)) / rounds.length;
  const together = sum(rounds.map((round) => (round.fps - speed) * (round.charge - charge)));
  const ofCharges = sum(rounds.map((round) => (round.charge - charge) ** 2));
  const explained = together > 0 ? together ** 2 / ofCharges : 0;
  return Math.max(0, sum(rounds.map(({ fps }) => (fps - speed) ** 2)) - explained);
}

/** The chronograph may have missed one round. Null where more are missing, or too many are there. */
function leastUnexplained(velocities: Velocities, charges: readonly number[]): number | null {
  if (velocities.length === charges.length) return unexplained(velocities, (round) => charges[round]!);
  if (velocities.length + 1 !== charges.length) return null;
  return Math.min(
    ...charges.map((_, missed) =>
      unexplained(velocities, (round) => charges[round < missed ? round : round + 1]!),
    ),
  );
}

/**
 * So many times what rounds differ from one to the next. In simulated ladders, at most one in 20 leaves so much at its right charges, and nine in
 * ten do where 5 × 5 rounds were shot point by point in another order.
 */
const MOST_UNEXPLAINED = 4;
/** No chronograph and no ammunition tells less apart, in fps. */
const LEAST_NOISE = 5;
/** How much the median of their differences is for rounds with a standard deviation of 1. */
const MEDIAN_DIFFERENCE = 0.954;

/** Whether velocities follow neither their charges nor chance: the rounds go up and down together. */
function isOfNoCharge(velocities: Velocities, left: number): boolean {
  const known = velocities.filter((fps) => fps !== null);
  const differences = known.slice(1).map((fps, i) => Math.abs(fps - known[i]!));
  const noise = Math.max(LEAST_NOISE, median(differences) / MEDIAN_DIFFERENCE);
  return (
    left > MOST_UNEXPLAINED * noise ** 2 * (known.length - 2) &&
    left > FAR_LESS * unexplained(velocities, () => 0)
  );
}

/**
 * The order that the velocities speak for, where it explains them far better than the charges that they are taken for; one of the shooter's own
 * where they follow none. Only the shooter knows.
 */
export function likelyOrder(
  velocities: Velocities,
  charges: readonly number[],
  chargesIn: (order: FiringOrder) => readonly number[],
): FiringOrder | null {
  const unlike = leastUnexplained(velocities, charges);
  if (unlike === null) return null;
  let least = unlike * mostLeft(velocities.filter((fps) => fps !== null).length);
  let likely: FiringOrder | null = null;
  for (const order of ['ascending', 'descending', 'round_robin', 'custom'] as const) {
    const left = leastUnexplained(velocities, chargesIn(order));
    if (left === null || left >= least) continue;
    least = left;
    likely = order;
  }
  // Two charges have no third order.
  const mayBeOwn = new Set(charges).size > 2 && isOfNoCharge(velocities, unlike);
  return likely ?? (mayBeOwn ? 'custom' : null);
}
