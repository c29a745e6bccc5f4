import type { DevelopmentRun } from '../model/records/run-types';
import { type FiredOrder, firedPlaces, isInPasses, type PointRounds, roundsLeft } from './firing-order';
import { missedRound, type Turn } from './missed-round';

export interface MissedRound {
  /** The test point that it was fired at. */
  testPointId: string;
  /** The round after it, and where that one was fired. */
  nextId: string;
  nextPointId: string;
}

export type Turns = ReturnType<typeof turnsIn>;

/** Follows a firing order round by round: whose turn it is, and whose has passed. Test points go by their places. */
export function turnsIn(
  run: Pick<DevelopmentRun, 'results' | 'repeatNumber'>,
  order: FiredOrder,
  ofPoints: readonly PointRounds[],
) {
  const { results } = run;
  const turns = firedPlaces(run, order, ofPoints);
  const lacking = ofPoints.map(roundsLeft);
  const lost = ofPoints.map(() => 0);
  const taken: Turn[] = [];
  let next = 0;
  let begun = -1;
  /** The full test point that got more: how many, nobody can know. */
  let overfilled: number | undefined;

  /** How many of a point's turns have passed without any round of it. */
  function passedAt(place: number): number {
    const came = ofPoints.map((point, at) => roundsLeft(point) - lacking[at]! + lost[at]!);
    const passed = turns.slice(0, next).filter((each) => each === place).length - came[place]!;
    if (!isInPasses(order)) return Math.max(0, passed);
    // Whoever changed the order of a pass has missed nobody's turn: then each point has as many rounds as the others.
    const fired = ofPoints.map((point, at) => point.fired + came[at]!);
    return Math.max(0, Math.min(passed, Math.max(...fired) - fired[place]!));
  }

  return {
    /** The chronograph has lost these rounds, and they had their turns. */
    pass(count: number): void {
      for (const place of turns.slice(next, next + count)) lost[place]! += 1;
      next += count;
    },

    /** Whoever shot the points in an order of their own names the first round of each. */
    due: (): number | undefined =>
      overfilled ?? (order === 'custom' && lacking[begun]! > 0 ? begun : turns[next]),

    /** The owner says that this round and those after it are of that point. */
    goOnAt(place: number): void {
      overfilled = lacking[place]! > 0 ? undefined : place;
    },

    /** Goes on behind the point's next turn. Where that has passed, more rounds were fired than anybody loaded. */
    take(place: number, { id, velocityFps }: Omit<Turn, 'turn'>): void {
      const ahead = turns.indexOf(place, next);
      // In a round robin the turn comes again: then the round was fired right after this point's last one.
      const isPast = order === 'round_robin' && ahead - next > results.length / 2;
      if (ahead >= 0 && !isPast) {
        next = ahead + 1;
        taken.push({ id, velocityFps, turn: ahead });
      }
      begun = place;
      lacking[place]! -= 1;
    },

    /** Nothing is guessed where only the owner knows the order. */
    isKnown: turns.length > 0,
    isOver: (): boolean => next >= turns.length,

    /** The round that the chronograph seems to have missed, and the one after it. */
    likelyMissed(): MissedRound | null {
      const missed = missedRound(taken, turns);
      const pointAt = (place: number) => results[place]!.testPointId;
      return (
        missed && {
          nextId: missed.nextId,
          testPointId: pointAt(missed.place),
          nextPointId: pointAt(missed.nextPlace),
        }
      );
    },

    /** How many of a point's rounds have no velocity. `hasRounds`: some of them have one. */
    missedAt(place: number, hasRounds: boolean): number {
      // Whoever went on to the next charge had fired all of this one.
      if (order === 'custom' && hasRounds && place !== begun) return Math.max(0, lacking[place]!);
      return lost[place]! + passedAt(place);
    },
  };
}
