import type { StationAtmosphere } from './atmosphere';
import type { Round } from './gate-trace';
import type { G7VelocityPredictor } from './velocity-predictor';

/** A round as a coefficient would have slowed it down. */
export interface RoundFlight {
  /** At the round's gates. */
  velocitiesFps: readonly number[];
  /** How badly the coefficient explains the round; infinite when it couldn't reach every gate. */
  misfit: number;
}

export type FlyRound = (round: Round, bcG7: number) => RoundFlight;

/** Flies a round only once with each coefficient: all searches begin with the same ones, and end close together. */
export function rememberedFlights(predictor: G7VelocityPredictor, atmosphere: StationAtmosphere): FlyRound {
  const flights = new Map<Round, Map<number, RoundFlight>>();
  return (round, bcG7) => {
    const known = flights.get(round) ?? new Map<number, RoundFlight>();
    flights.set(round, known);
    let flight = known.get(bcG7);
    if (!flight) {
      const { muzzleVelocityFps, distancesM } = round;
      const request = { bcG7, muzzleVelocityFps, atmosphere };
      const velocitiesFps =
        predictor.predictVelocitiesFps?.({ ...request, distancesM }) ??
        distancesM.map((distanceM) => predictor.predictVelocityFps({ ...request, distanceM }));
      flight = { velocitiesFps, misfit: misfitOf(round, velocitiesFps) };
      known.set(bcG7, flight);
    }
    return flight;
  };
}

/** Errors above this many times their uncertainty count by their distance, not by their square. */
export const HUBER_LIMIT = 1.5;

function misfitOf(round: Round, predictedFps: readonly number[]): number {
  let misfit = 0;
  for (let i = 0; i < predictedFps.length; i += 1) {
    const predicted = predictedFps[i]!;
    if (!(predicted > 0 && predicted < Number.POSITIVE_INFINITY)) return Number.POSITIVE_INFINITY;
    const ratio = Math.abs(round.velocitiesFps[i]! - predicted) / round.sigmasFps[i]!;
    misfit += ratio <= HUBER_LIMIT ? 0.5 * ratio * ratio : HUBER_LIMIT * (ratio - HUBER_LIMIT / 2);
  }
  return misfit;
}
