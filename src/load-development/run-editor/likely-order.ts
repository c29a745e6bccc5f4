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
 * The order that the velocities speak for, where it explains them far better than the charges that they are taken for; only the
 * shooter knows.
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
  return likely;
}
