import { ballisticProfileReadiness } from '../ballistics/readiness';
import { withRoundsAsKnown } from '../calibration/ledger/rounds-then';
import { baselineCalibrationProfileVersion } from '../calibration/profiles/baseline-profile';
import {
  calibratedPair,
  calibratedValues,
  type DoubtfulValue,
  type LapsedValue,
  type OutdatedValue,
} from '../calibration/profiles/calibrated-values';
import { type DoubtfulG7, doubtfulG7 } from '../calibration/proposals/taken-over-g7';
import { toldLedger } from '../calibration/shots/put-away';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { activeLoad, activeRifle } from '../records/active-pair';
import { assessLoadRifleCompatibility } from '../records/cartridges/load-fit';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import {
  isMeasuredAfter,
  NEVER_MEASURED,
  openOf,
  type ToldOfVelocities,
  velocityGap,
} from '../records/velocity/measured-velocity';
import { type MeasuredInAir, measuredAtC, measuredNearest } from '../records/velocity/measured-warmth';
import { errorText } from '../shared/error-text';
import { isReadLater } from '../shared/read-later';
import { rememberedBeside, rememberedFor } from '../shared/remembered';

/** The rifle and load that a solution is calculated with, and what it takes to choose and judge them. */
export interface FiringContext extends CalculatedPair {
  visibleRifles: RifleProfile[];
  visibleLoads: LoadProfile[];
  /** The loads that may be fired in their own rifle. */
  compatibleLoads: LoadProfile[];
  activeRifle?: RifleProfile;
  activeLoad?: LoadProfile;
}

interface CalculatedPair {
  /** The active rifle with the calibration laid over it: the calculator sees this one. */
  calibratedRifle?: RifleProfile;
  calibratedLoad?: LoadProfile;
  baselineProfileVersionId?: string;
  /** What is still missing before a solution can be calculated. */
  profileReadiness: string[];
  /** Calibrated values that the records have left behind: the solution uses the records' own. */
  lapsedValues: readonly LapsedValue[];
  /** Calibrated values that the solution uses, though what they were found with has changed. */
  doubtfulValues: readonly DoubtfulValue[];
  /** Calibrated values whose results were corrected since. */
  outdatedValues: readonly OutdatedValue[];
  /** The load's own coefficient, where it came from another load's calibration that no longer stands. */
  doubtfulG7: DoubtfulG7 | null;
  /** How warm it was when the calibrated values were shot that the solution uses, unless its velocity was measured on a later day. */
  calibratedAtC: () => readonly number[];
  /** How far out they were shot; 0 while none is in use. */
  calibratedToM: number;
  /** How warm it was when the velocity in use was measured, as far as its record or, once they are read, its session tells. */
  velocityAtC: () => MeasuredAtC;
  /** Whether nothing tells that anybody has ever measured it. */
  isVelocityOnlyTyped: () => boolean;
  /** What was measured of the load nearest to this temperature, among that of such air, where solutions take its own velocity. */
  measuredNearest: (temperatureC: number, isAmong?: (atC: number) => boolean) => MeasuredInAir | undefined;
}

/** Null where somebody has measured this velocity without that, undefined where nobody is known to have. */
type MeasuredAtC = number | null | undefined;

/** Worked out once for the same records. */
export const firingContext = rememberedFor<LocalData, FiringContext>(
  [
    'rifles',
    'loads',
    'activeRifleId',
    'activeLoadId',
    'calibration',
    'dopeRecords',
    'confirmedChanges',
    'chronographSessions',
    'firedBoxes',
  ],
  contextOf,
);

/** What the calculator sees of a load with its rifle, whether they are in use or not. */
export const contextOfLoad = rememberedBeside<LocalData, LoadProfile, CalculatedPair>(
  ['rifles', 'loads', 'calibration', 'dopeRecords', 'confirmedChanges', 'chronographSessions', 'firedBoxes'],
  (document, load) =>
    calculatedPair(
      document,
      document.rifles.find(({ id }) => id === load.rifleId),
      load,
    ),
);

function contextOf(document: LocalData): FiringContext {
  const visibleRifles = document.rifles.filter(isPersonalItemVisible);
  const visibleLoads = document.loads.filter(isPersonalItemVisible);
  const compatibleLoads = visibleLoads.filter((load) => {
    const rifle = visibleRifles.find(({ id }) => id === load.rifleId);
    return rifle && assessLoadRifleCompatibility(rifle, load).compatible;
  });
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  return {
    visibleRifles,
    visibleLoads,
    compatibleLoads,
    activeRifle: rifle,
    activeLoad: load,
    ...calculatedPair(document, rifle, load),
  };
}

function velocityAtC(load: LoadProfile, rifle: RifleProfile, told: LocalData): MeasuredAtC {
  const known = measuredAtC(load, told);
  // The first screen doesn't wait for years of sessions.
  if (known !== null || isReadLater(told.chronographSessions)) return known ?? undefined;
  // What has to be measured again anyway is told as that.
  return velocityGap(load, told, rifle) ? undefined : null;
}

const isOnlyTyped = (load: LoadProfile, rifle: RifleProfile, told: LocalData): boolean =>
  !isReadLater(told.chronographSessions) &&
  openOf(load, told.chronographSessions, rifle, undefined) === NEVER_MEASURED;

const wasMeasuredAfter = (
  at: string,
  load: LoadProfile,
  rifle: RifleProfile,
  told: ToldOfVelocities,
): boolean => !isReadLater(told.chronographSessions) && isMeasuredAfter(at, load, told, rifle);

function calculatedPair(
  document: LocalData,
  rifle: RifleProfile | undefined,
  load: LoadProfile | undefined,
): CalculatedPair {
  const { calibration, confirmedChanges } = document;
  const noValues = {
    lapsedValues: [],
    doubtfulValues: [],
    outdatedValues: [],
    doubtfulG7: null,
    calibratedAtC: () => [],
    calibratedToM: 0,
    velocityAtC: () => (rifle && load ? velocityAtC(load, rifle, document) : undefined),
    isVelocityOnlyTyped: () => !!rifle && !!load && isOnlyTyped(load, rifle, document),
    measuredNearest: () => undefined,
  };
  const asRecorded = { calibratedRifle: rifle, calibratedLoad: load, ...noValues };
  if (!rifle || !load) return { ...asRecorded, profileReadiness: ballisticProfileReadiness(rifle, load) };
  try {
    const calibrated = calibratedPair(calibration, rifle, load);
    const { lapsed, doubtful, outdated, shotIn, farthestM } = calibratedValues(
      withRoundsAsKnown(document, calibration),
      rifle,
      load,
      {
        confirmedChanges,
        standing: toldLedger(document),
        chronographSessions: document.chronographSessions,
      },
    );
    return {
      calibratedRifle: calibrated.rifle,
      // Nothing is applied that a blind test hasn't confirmed, but that may have been a slip, or with other rounds.
      calibratedLoad:
        calibrated.load === load || [...outdated, ...doubtful].some(({ isKept }) => !isKept)
          ? calibrated.load
          : { ...calibrated.load, verified: true },
      baselineProfileVersionId: baselineCalibrationProfileVersion(calibration, rifle, load).id,
      profileReadiness: ballisticProfileReadiness(calibrated.rifle, calibrated.load),
      lapsedValues: lapsed,
      doubtfulValues: doubtful,
      outdatedValues: outdated,
      doubtfulG7: doubtfulG7(document, load),
      calibratedAtC: () =>
        shotIn
          .filter(({ firedAt }) => !wasMeasuredAfter(firedAt, calibrated.load, rifle, document))
          .map(({ temperatureC }) => temperatureC),
      calibratedToM: farthestM,
      velocityAtC: () => velocityAtC(calibrated.load, rifle, document),
      isVelocityOnlyTyped: () => isOnlyTyped(calibrated.load, rifle, document),
      measuredNearest: (temperatureC, isAmong) =>
        calibrated.load.muzzleVelocityFps === load.muzzleVelocityFps
          ? measuredNearest(temperatureC, load, document, isAmong)
          : undefined,
    };
  } catch (error) {
    // Neither the records alone nor an impossible profile may be fired with, so nothing is calculated.
    const reason = errorText(error, 'The applied calibration profile cannot be used.');
    return { ...asRecorded, profileReadiness: [reason] };
  }
}
