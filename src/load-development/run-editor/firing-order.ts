import { drawnPasses } from '../model/plans/drawn-order';
import { firingOrderOf, inDirection } from '../model/plans/firing-order';
import { pointsInKeyOrder } from '../model/plans/point-order';
import type { FiringOrder } from '../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../model/records/run-types';
import type { MeasuredRound } from './measured-sessions';

const settingsOf = (results: readonly DevelopmentPointResult[]) =>
  results.map(({ testPointQuantity: quantity, testPointValue: value, testPointUnit: unit }, place) => ({
    ...{ quantity, value, unit },
    place,
  }));

/**
 * The order that a run was planned in. Velocities tell of charges that were fired otherwise, and of nothing else: there the list
 * counts, as it stood on paper.
 */
export const plannedOrder = (results: readonly DevelopmentPointResult[], said: FiringOrder): FiringOrder =>
  chargesOf(results) ? said : firingOrderOf(settingsOf(results), said);

/**
 * How rounds were fired. Of a RANDOMIZED step only the owner knows whether it was in the order that was drawn for it, or in one that they
 * mixed themselves.
 */
export type FiredOrder = FiringOrder | 'drawn';

/** Whether each pass has one round of every test point. */
export const isInPasses = (order: FiredOrder): boolean => order === 'round_robin' || order === 'drawn';

/** The places of the test points in which each pass over them was fired; empty where only the owner knows, or no two passes are alike. */
export function pointsInTurn(results: readonly DevelopmentPointResult[], order: FiredOrder): number[] {
  if (order === 'custom' || order === 'randomized' || order === 'drawn') return [];
  const isWorkedUp = order === 'round_robin' && chargesOf(results) !== null;
  return inDirection(settingsOf(results), isWorkedUp ? 'ascending' : order).map(({ place }) => place);
}

/** How much powder each test point gets, in grains; null where something else is tested. */
export function chargesOf(results: readonly DevelopmentPointResult[]): number[] | null {
  if (!results.every(({ testPointQuantity }) => testPointQuantity?.semantic === 'powder_charge')) return null;
  const charges = results.map(() => 0);
  for (const { key, point } of pointsInKeyOrder(settingsOf(results))) charges[point.place] = key;
  return charges;
}

/** The rounds of one test point, and how many of them are accounted for already. */
export interface PointRounds {
  loaded: number;
  fired: number;
}

export const roundsLeft = ({ loaded, fired }: PointRounds): number => Math.max(0, loaded - fired);

/** The places of the rounds that are left, where each point was finished before the next one was begun. */
export const pointByPoint = (places: readonly number[], rounds: readonly PointRounds[]): number[] =>
  places.flatMap((place) => Array<number>(roundsLeft(rounds[place]!)).fill(place));

/**
 * The test points' places as the rounds that are left were fired one after the other, one for each round. Empty where only the
 * owner knows the order.
 */
export function firedPlaces(
  { results, repeatNumber }: Pick<DevelopmentRun, 'results' | 'repeatNumber'>,
  order: FiredOrder,
  rounds: readonly PointRounds[],
): number[] {
  const places = pointsInTurn(results, order);
  if (!isInPasses(order)) return pointByPoint(places, rounds);
  const count = Math.max(0, ...rounds.map(({ loaded }) => loaded));
  const passes =
    order === 'drawn'
      ? drawnPasses(
          results.map(({ testPointId }) => testPointId),
          count,
          repeatNumber,
        )
      : Array<number[]>(count).fill(places);
  // Whoever stopped within a pass goes on with that one.
  return passes.flatMap((inPass, pass) =>
    inPass.filter((place) => pass >= rounds[place]!.fired && pass < rounds[place]!.loaded),
  );
}

/** Some lists begin with the last round. The rounds' numbers tell, unless their times say that these count backwards. */
export function inFiredOrder(shots: readonly MeasuredRound[]): readonly MeasuredRound[] {
  const numbered = shots.map((shot) => ({ shot, number: Number(shot.shotId) }));
  const isCount = new Set(numbered.map(({ number }) => number)).size === shots.length;
  if (!isCount || numbered.some(({ number }) => !Number.isFinite(number))) return shots;
  const counted = numbered.sort((a, b) => a.number - b.number).map(({ shot }) => shot);
  const times = counted.map(({ date, time }) => `${date} ${time}`);
  const isBackwards = times[0]! > times.at(-1)! && times.every((time, i) => i === 0 || time <= times[i - 1]!);
  return isBackwards ? counted.reverse() : counted;
}

/** How many numbers are missing before each round: the device counted those, and has lost them since. */
export const missedBefore = (fired: readonly MeasuredRound[]): number[] =>
  fired.map(({ shotId }, i) => {
    const missed = i === 0 ? 0 : Math.abs(Number(shotId) - Number(fired[i - 1]!.shotId)) - 1;
    return Math.max(missed, 0);
  });
