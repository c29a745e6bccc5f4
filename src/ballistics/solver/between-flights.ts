import type { Round } from './gate-trace';
import { type FlyRound, HUBER_LIMIT } from './round-flights';

const CLOSE_ENOUGH_BC_G7 = 1e-10;
const MOST_STEPS = 60;

/**
 * The coefficient from `lower` to `upper` that explains the rounds best, by Newton's method. Over so short a way a
 * gate's velocity is a parabola through three flights. Null when one of them failed.
 */
export function bestBetweenFlights(
  rounds: readonly Round[],
  fly: FlyRound,
  [lower, middle, upper]: readonly [number, number, number],
): number | null {
  const gates = parabolas(rounds, fly, [lower, middle, upper]);
  if (!gates) return null;
  let [from, to, best] = [lower, upper, middle];
  for (let step = 0; step < MOST_STEPS; step += 1) {
    const { slope, curvature } = misfitSlope(gates, best - middle);
    if (slope > 0) to = best;
    else from = best;
    const newton = best - slope / curvature;
    const next = newton >= from && newton <= to ? newton : (from + to) / 2;
    if (Math.abs(next - best) < CLOSE_ENOUGH_BC_G7) return next;
    best = next;
  }
  return best;
}

/**
 * For each gate, in units of its uncertainty: its error at the middle, and how much the slope and the bend of its
 * velocity take off that error on the way from there. Lists of numbers: the phone's engine is slow with records.
 */
interface Parabolas {
  errors: number[];
  slopes: number[];
  bends: number[];
}

function parabolas(
  rounds: readonly Round[],
  fly: FlyRound,
  [lower, middle, upper]: readonly [number, number, number],
): Parabolas | null {
  const gates: Parabolas = { errors: [], slopes: [], bends: [] };
  const below = middle - lower;
  const above = upper - middle;
  for (const round of rounds) {
    const [low, mid, high] = [fly(round, lower), fly(round, middle), fly(round, upper)];
    if (!Number.isFinite(low.misfit + mid.misfit + high.misfit)) return null;
    for (let i = 0; i < round.distancesM.length; i += 1) {
      const sigmaFps = round.sigmasFps[i]!;
      const at = mid.velocitiesFps[i]!;
      const slopeBelow = (at - low.velocitiesFps[i]!) / below;
      const slopeAbove = (high.velocitiesFps[i]! - at) / above;
      const bend = (slopeAbove - slopeBelow) / (below + above);
      gates.errors.push((round.velocitiesFps[i]! - at) / sigmaFps);
      gates.slopes.push((slopeBelow + bend * below) / sigmaFps);
      gates.bends.push(bend / sigmaFps);
    }
  }
  return gates;
}

/** How the misfit of all gates changes with the coefficient, `way` beyond the middle. */
function misfitSlope(
  { errors, slopes, bends }: Parabolas,
  way: number,
): { slope: number; curvature: number } {
  let slope = 0;
  let curvature = 0;
  for (let i = 0; i < errors.length; i += 1) {
    const error = errors[i]! - way * (slopes[i]! + way * bends[i]!);
    const rise = slopes[i]! + 2 * way * bends[i]!;
    if (error > HUBER_LIMIT) slope -= HUBER_LIMIT * rise;
    else if (error < -HUBER_LIMIT) slope += HUBER_LIMIT * rise;
    else {
      slope -= error * rise;
      curvature += rise * rise;
    }
  }
  return { slope, curvature };
}
