import { placesLeftOut, type Velocities } from '../left-out';
import { type FiredRound, firedRounds, placesAmong } from '../same-rounds';

/** Rounds that were loaded in load development, each with its powder. */
export interface ChargedRounds {
  rounds: readonly FiredRound[];
  /** Null where nobody has said it. */
  grains: readonly (number | null)[];
}

type Measured = Parameters<typeof firedRounds>[0] & Velocities;

/** The different charges of a session's rounds that count, the lowest first. */
export function chargesAmong(known: readonly ChargedRounds[], session: Measured): number[] {
  const leftOut = placesLeftOut(session);
  const measured = firedRounds(session).filter(({ v0Fps }) => v0Fps !== null);
  const rounds = measured.filter((_, place) => !leftOut.includes(place));
  const grains = known.flatMap((charged) =>
    placesAmong(charged.rounds, rounds).flatMap((place) =>
      place === null ? [] : (charged.grains[place] ?? []),
    ),
  );
  return [...new Set(grains)].sort((a, b) => a - b);
}

/** What load development knows of the rounds that a chronograph has measured. It is asked only when somebody applies their mean. */
export function createFiredCharges() {
  let known = (): readonly ChargedRounds[] => [];
  return {
    /** Until the function that this gives is called. */
    tellBy(tell: () => readonly ChargedRounds[]): () => void {
      known = tell;
      return () => {
        if (known === tell) known = () => [];
      };
    },
    of: (session: Measured): number[] => chargesAmong(known(), session),
  };
}

export type FiredCharges = ReturnType<typeof createFiredCharges>;
