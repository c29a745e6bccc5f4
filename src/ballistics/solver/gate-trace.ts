import type { ApparentG7Shot } from './apparent-g7-types';

/** A fired round with the gates that a fit may use; both lists are in the order of its gates. */
export interface Round {
  shotId: string;
  muzzleVelocityFps: number;
  distancesM: number[];
  velocitiesFps: number[];
  /** The uncertainty of each velocity. */
  sigmasFps: number[];
}

/** A gate may read a little above the muzzle velocity, which is measured too. */
const MUZZLE_VELOCITY_MARGIN_FPS = 15;

/** The rounds and gates that can be true; `isInvalid` tells that others were left out. */
export function tracePoints(
  shots: readonly ApparentG7Shot[],
  defaultSigmaFps: number,
): { rounds: Round[]; isInvalid: boolean } {
  const rounds: Round[] = [];
  let isInvalid = false;
  for (const { shotId, included, muzzleVelocityFps, points } of shots) {
    if (included === false) continue;
    if (!shotId || !Number.isFinite(muzzleVelocityFps) || muzzleVelocityFps <= 0) {
      isInvalid = true;
      continue;
    }
    const gates = points.filter(
      ({ distanceM, velocityFps }) =>
        Number.isFinite(distanceM) &&
        distanceM > 0 &&
        velocityFps > 0 &&
        velocityFps <= muzzleVelocityFps + MUZZLE_VELOCITY_MARGIN_FPS,
    );
    if (gates.length < points.length) isInvalid = true;
    if (gates.length === 0) continue;
    rounds.push({
      shotId,
      muzzleVelocityFps,
      distancesM: gates.map(({ distanceM }) => distanceM),
      velocitiesFps: gates.map(({ velocityFps }) => velocityFps),
      sigmasFps: gates.map(({ snr }) => gateSigma(snr, defaultSigmaFps)),
    });
  }
  return { rounds, isInvalid };
}

function gateSigma(snr: number | null | undefined, defaultSigmaFps: number): number {
  if (!Number.isFinite(snr) || snr! <= 0) return defaultSigmaFps;
  return Math.max(1, Math.min(defaultSigmaFps, (defaultSigmaFps * 20) / snr!));
}
