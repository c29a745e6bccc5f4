import { RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import type { DevelopedByLoad } from '../../records/velocity/retold-velocities';
import { storedText } from '../../shared/units';
import { counted } from '../../shared/words';
import { findShot } from '../ledger/ledger-lookup';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { calculatedElevationMoa, flown, predictedElevationMoa } from '../profiles/predicted-elevation';
import { velocityToSettle } from './before-fit';
import type { G7FitResult } from './g7-fit';
import { CHANCE } from './g7-proof';
import { sum } from './g7-search';

/** A velocity that nobody has measured is hardly farther off. */
const MOST_OFF = 0.1;

/** Both ways of it are flown, to see what a velocity changes. */
const STEP = 0.02;

interface VelocityInstead {
  fps: number;
  /** By how many clicks the fitted coefficient is off twice as far out, if this velocity is the true one. */
  offClicks: number;
}

/** Which other velocity explains fitted results with the old coefficient, about as well as the new one does. */
export function velocityInstead(ledger: CalibrationLedger, fit: G7FitResult): VelocityInstead | null {
  const { baseBcG7, fittedBcG7, evidence, residuals } = fit;
  const shots = evidence.flatMap(({ shotEventId }) => findShot(ledger, shotEventId) ?? []);
  const [first] = shots;
  if (!first) return null;
  const { rifle, load, environment } = first.snapshot;
  const flying = (share: number, bcG7 = baseBcG7) => ({
    ...flown(load, bcG7),
    muzzleVelocityFps: load.muzzleVelocityFps * (1 + share),
  });
  const predicted = (share: number) =>
    shots.map((shot) =>
      predictedElevationMoa(
        shot.snapshot.rifle,
        flying(share),
        shot,
        shot.snapshot.ballisticProfileVersionId,
      ),
    );
  const [faster, slower] = [predicted(STEP), predicted(-STEP)];
  const seen = residuals.map(({ observedMoa, predictedBeforeMoa, afterMoa, weight }, i) => ({
    ...{ weight, afterMoa, missedMoa: observedMoa - predictedBeforeMoa },
    slope: (faster[i]! - slower[i]!) / (2 * STEP),
  }));
  const share =
    sum(seen.map(({ weight, slope, missedMoa }) => weight * slope * missedMoa)) /
    sum(seen.map(({ weight, slope }) => weight * slope ** 2));
  const misfit = sum(seen.map(({ weight, slope, missedMoa }) => weight * (missedMoa - share * slope) ** 2));
  const fittedMisfit = sum(seen.map(({ weight, afterMoa }) => weight * afterMoa ** 2));
  if (!(Math.abs(share) <= MOST_OFF && misfit <= fittedMisfit + CHANCE ** 2)) return null;

  const farM = 2 * Math.max(...shots.map(({ target }) => target.distanceM));
  const [withNewG7, withVelocity] = [flying(0, fittedBcG7), flying(share)].map((pair) =>
    calculatedElevationMoa(rifle, pair, { ...environment, targetDistanceM: farM }),
  ) as [number, number];
  return {
    fps: load.muzzleVelocityFps * (1 + share),
    offClicks: Math.abs(wholeClicks((withNewG7 - withVelocity) * RADIANS_PER_MOA, rifle)),
  };
}

/**
 * Asked before a candidate is frozen whose load has a velocity that nobody has measured: near the shots, another G7 makes up for that, and
 * farther out it misses.
 */
export function velocityFirstQuestion(
  document: LocalData,
  fit: G7FitResult,
  developed: DevelopedByLoad,
): Question | null {
  const { rifleId, loadId } = fit.baseProfile;
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const load = document.loads.find(({ id }) => id === loadId);
  const open = rifle && load && velocityToSettle({ rifle, load }, document, developed.get(loadId));
  const instead = open ? velocityInstead(document.calibration, fit) : null;
  if (!load || !open || !instead || instead.offClicks === 0) return null;
  const { fps, offClicks } = instead;
  return {
    title: `Is ${storedText(load.muzzleVelocityFps, 'fps')} right?`,
    message: `${open.why} With ${storedText(Math.round(fps), 'fps')}, these hits fit the old G7 about as well, and then the new one is ${counted(offClicks, 'click')} off twice as far out.\n\nSo ${open.toDo} first. If the load gets another velocity, end this day and plan the next one with that. What you have shot goes on telling your clicks.`,
    confirm: 'IT IS RIGHT, GO ON',
    cancel: 'MEASURE FIRST',
    isCancelFirst: true,
  };
}
