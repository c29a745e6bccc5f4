/** A measured round, and the turn in the firing order that it has taken. */
export interface Turn {
  id: string;
  velocityFps: number | null;
  turn: number;
}

type Measured = Turn & { velocityFps: number };

/** Where the right round is found, the velocities at each charge lie far closer together. */
const FAR_LESS = 0.5;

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
 * The turn whose round a chronograph has most likely missed, and the round after that. It is only a hint: nobody but the shooter
 * knows.
 */
export function missedRound(
  taken: readonly Turn[],
  places: readonly number[],
): { place: number; nextId: string; nextPlace: number } | null {
  const rounds = taken.filter((round): round is Measured => round.velocityFps !== null);
  if ((rounds.at(-1)?.turn ?? places.length) + 1 >= places.length) return null;
  let least = scatterOf(rounds, places) * FAR_LESS;
  let next: Measured | null = null;
  for (const [i, round] of rounds.entries()) {
    const moved = rounds.map((each, j) => (j < i ? each : { ...each, turn: each.turn + 1 }));
    const scatter = scatterOf(moved, places);
    // Among the rounds of one charge it doesn't matter which is missing: then those of the next one begin earlier.
    if (scatter > least + 1e-6) continue;
    least = scatter;
    next = round;
  }
  return next && { place: places[next.turn]!, nextId: next.id, nextPlace: places[next.turn + 1]! };
}
