import { listed } from '../../shared/words';
import { findRangeDay, findShot } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProfileValues,
  CalibrationProposal,
} from '../ledger/ledger-types';
import { applyCalibrationProfileVersion } from '../profiles/apply-profile';
import { calculatedElevationMoa } from '../profiles/predicted-elevation';
import { observationSigmaMoa } from './observation-sigma';
import { fitDayIdOf } from './workflow';

type Candidate = Pick<CalibrationProposal, 'baseProfile' | 'candidateValues' | 'evidence'>;

/** What is left to do about such a candidate. */
export const ANOTHER_DAY =
  'This candidate can’t be applied. Another one takes a new Range Day, with its farthest distance as BLIND HOLDOUT.';

export function requireBlindProof(ledger: CalibrationLedger, candidate: Candidate): void {
  const silent = silentBlindText(ledger, candidate);
  if (silent) throw new Error(`${silent} ${ANOTHER_DAY}`);
}

/**
 * Why no blind shot of its day could speak against a candidate: the profile before it hits the same there, as any does at the
 * zero. Null where one could. It goes by the fitted shots, so that the answer before the freeze still holds after the blind shot.
 */
export function silentBlindText(ledger: CalibrationLedger, candidate: Candidate): string | null {
  const { baseProfile, candidateValues, evidence } = candidate;
  const day = findRangeDay(ledger, fitDayIdOf(candidate) ?? '');
  const fitted = evidence.flatMap(({ inclusion, shotEventId, observationId }) => {
    const shot = findShot(ledger, shotEventId);
    const observation = ledger.dopeObservations.find(({ id }) => id === observationId);
    return inclusion === 'fit' && shot && observation ? [{ shot, observation }] : [];
  });
  const blindM = (day?.rows ?? []).flatMap(({ evidenceRole, distanceM }) =>
    evidenceRole === 'blind_holdout' ? [distanceM] : [],
  );
  const [first] = fitted;
  if (!first || blindM.length === 0) return null;

  const { rifle, load, environment } = first.shot.snapshot;
  const elevationMoa = (values: CalibrationProfileValues, targetDistanceM: number) => {
    const pair = applyCalibrationProfileVersion(rifle, load, { ...baseProfile, values });
    return calculatedElevationMoa(pair.rifle, pair.load, { ...environment, targetDistanceM });
  };
  const apartMoa = (distanceM: number) =>
    Math.abs(elevationMoa(candidateValues, distanceM) - elevationMoa(baseProfile.values, distanceM));
  // Whoever measured the fitted groups measures the blind one no better.
  const exactMoa = Math.min(
    ...fitted.map(({ shot, observation }) => observationSigmaMoa(observation, shot.target.distanceM)),
  );
  try {
    if (blindM.some((distanceM) => apartMoa(distanceM) >= exactMoa)) return null;
  } catch {
    // Nobody can fire at a distance without a solution, so nothing there is judged either.
    return null;
  }
  return `At ${listed(blindM.map((distanceM) => `${distanceM} m`))}, the old and the new G7 hit about the same: a blind shot there agrees with both and proves nothing.`;
}
