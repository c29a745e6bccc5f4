/** A measured round, and the turn in the firing order that it has taken. */
export interface Turn {
  id: string;
  velocityFps: number | null;
  turn: number;
}

type Measured = Turn & { velocityFps: number };

/** How many times likelier one place must be than the next best, as a logarithm: 20 times. */
const CLEARLY = 3;

/** How far velocities lie from the mean of their test point, all squared and added. */
function scatterOf(rounds: readonly Measured[], places: readonly number[]): number {
  const points = new Map<number, number[]>();
  for (const { velocityFps, turn } of rounds) {
    points.set(places[turn]!, [...(points.get(places[turn]!) ?? []), velocityFps]);
  }
  let scatter = 0;
  for (const velocities of points.values()) {
    const mean = velocities.reduce((sum, fps) => sum + fps, 0) / velocities.length;
    for (const fps of velocities) scatter += (fps - mean) ** 2;
  }
  return scatter;
}

/**
 * The turn whose round a chronograph has most likely missed, and the round after that; null where the velocities fit another turn nearly
 * as well. It is only a hint: nobody but the shooter knows.
 */
export function missedRound(
  taken: readonly Turn[],
  places: readonly number[],
): { place: number; nextId: string; nextPlace: number } | null {
  const rounds = taken.filter((round): round is Measured => round.velocityFps !== null);
  if ((rounds.at(-1)?.turn ?? places.length) + 1 >= places.length) return null;
  const found = rounds.map((next, i) => {
    const moved = rounds.map((each, j) => (j < i ? each : { ...each, turn: each.turn + 1 }));
    return { next, scatter: scatterOf(moved, places) };
  });
  // The last one may be missing as well.
  const scatters = [scatterOf(rounds, places), ...found.map(({ scatter }) => scatter)];
  const least = Math.min(...scatters) + 1e-6;
  // Among the rounds of one charge it doesn't matter which is missing: then those of the next one begin earlier.
  const next = found.findLast(({ scatter }) => scatter <= least)?.next;
  const nextBest = Math.min(...scatters.filter((scatter) => scatter > least));
  const isClear = scatters[0]! > least && nextBest >= least * Math.exp((2 * CLEARLY) / rounds.length);
  return next && isClear
    ? { place: places[next.turn]!, nextId: next.id, nextPlace: places[next.turn + 1]! }
    : null;
}
