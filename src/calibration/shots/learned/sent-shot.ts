import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import type { StoredRecord } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { mountedAt } from '../../../records/rifle/mounted';
import { recipeAt, withFormerRecipe } from '../../../records/rounds/former-recipes';
import {
  isRecord,
  membersOf,
  numberOr,
  numberOrNull,
  type Stored,
  textOf,
} from '../../../shared/stored-values';
import { spanMeant } from '../../../ui/form/day-span';
import { daysOf } from '../../../ui/form/typed-date';
import { createEmptyCalibrationLedger } from '../../ledger/ledger';
import type { ImpactOffset } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { createDopeObservation } from '../entry/observation';
import { createUsedSolutionShot } from '../entry/used-solution';
import { OF_SENDER } from './of-sender';
import { isSameRound } from './same-round';

// A shot stays with whoever fired it, and its flat record goes along in a file.

/** What only the shot of a flat record tells, for whoever gets the record alone. */
export function toldOfFlight({ shot, observation }: ShotResult, load: LoadProfile | undefined): Stored {
  const { snapshot, actualInitialDial: dial } = shot;
  const { inputs, contributions } = snapshot.calculation;
  const { shotCount, size } = observation.group;
  return {
    usedAt: shot.usedAt,
    group: { shotCount, size },
    click: { clickUnit: dial.clickUnit, clickValue: dial.clickValue },
    muzzleVelocityFps: inputs.muzzleVelocityFps,
    // Where on earth that was, and in which direction, is nobody else’s business.
    coriolisRad: contributions?.coriolis?.elevationRad || undefined,
    ...(load && !isSameRound(snapshot.load, load) && { isOtherRound: true }),
  };
}

const AIR = ['temperatureC', 'pressureHpa', 'windSpeedKmh'] as const;

/** The result of a flat record as if its shot was known here; null where it tells too little. */
export function resultOf(
  record: StoredRecord,
  rifleNow: RifleProfile,
  loadNow: LoadProfile,
): ShotResult | null {
  const { shotAngleDeg, zeroDistanceM, zeroThen, muzzleVelocityFps, coriolisRad, click, group } = membersOf(
    record.firedFor,
  );
  const [distanceM, centredMoa] = [record.distanceM, record.elevationMoa].map(numberOrNull);
  if (!distanceM || centredMoa == null) return null;
  const cameAt = loadNow.createdAt;
  const then = mountedAt(rifleNow, cameAt);
  const rifle = { ...then, ...clickOf(click), zeroDistanceM: numberOr(zeroDistanceM, then.zeroDistanceM) };
  const load = withVelocity(
    withFormerRecipe(loadNow, recipeAt(loadNow, cameAt)),
    numberOrNull(muzzleVelocityFps),
  );
  const examples = AIR.filter((field) => numberOrNull(record[field]) == null);
  const usual = createDefaultEnvironment();
  const environment = {
    ...usual,
    temperatureC: numberOr(record.temperatureC, usual.temperatureC),
    pressureHpa: numberOr(record.pressureHpa, usual.pressureHpa),
    humidityPct: numberOr(record.humidityPct, usual.humidityPct),
    windSpeedKmh: numberOr(record.windSpeedKmh, 0),
    windFromClock: numberOr(record.windFromClock, usual.windFromClock),
    shotAngleDeg: numberOr(shotAngleDeg, 0),
    targetDistanceM: distanceM,
  };
  const shotCount = numberOr(membersOf(group).shotCount, 0);
  const { extremeSpreadMm, meanRadiusMm } = membersOf(membersOf(group).size);
  /** What a turret read, and how far beside the aim that sent the group; `unsolvedRad`: what no solution knew of. */
  const turretOf = (centredMoa: number, besideCm: unknown, unsolvedRad = 0) => {
    const centredRad = centredMoa * RADIANS_PER_MOA;
    const besideRad = Math.atan2(numberOr(besideCm, 0), distanceM * 100);
    const clicks = wholeClicks(centredRad + besideRad, rifle);
    const besideMm = (rad: number) => Math.tan(clicks * clickRadians(rifle) - rad) * distanceM * 1000;
    return { clicks, seenMm: besideMm(centredRad), flownMm: besideMm(centredRad - unsolvedRad) };
  };
  // Without what the turning earth did there.
  const elevation = turretOf(centredMoa, record.impactVerticalCm, numberOr(coriolisRad, 0));
  const wind = turretOf(numberOr(record.windMoa, 0), record.impactHorizontalCm);
  try {
    const shot = createUsedSolutionShot({
      id: record.id,
      // With the rifle came a word on its zero, which tells what counted from that and what from a former one.
      usedAt: laterBy(isRecord(zeroThen) ? -HOUR_MS : 1, cameAt),
      rangeSessionId: OF_SENDER,
      targetId: OF_SENDER,
      sequence: 1,
      ballisticProfileVersion: baselineCalibrationProfileVersion(NO_LEDGER, rifle, load, cameAt),
      calculationId: OF_SENDER,
      rifle,
      load,
      solution: calculateBallistics(rifle, load, environment),
      unmeasured: { examples, outdated: [] },
      writtenDay: writtenDayIn(record),
      actualInitialDial: { elevationClicks: elevation.clicks, windClicks: wind.clicks },
    });
    const observation = createDopeObservation(shot, {
      id: record.id,
      shotEventId: shot.id,
      observedAt: cameAt,
      confidence: { level: 'medium' },
      group: {
        shotCount: shotCount || 1,
        centre: { verticalMm: elevation.seenMm, horizontalMm: wind.seenMm },
        size: { extremeSpreadMm: numberOrNull(extremeSpreadMm), meanRadiusMm: numberOrNull(meanRadiusMm) },
      },
      evidence: {
        method: 'measured_impact',
        inspectionState: 'observed',
        vertical: offsetOf(elevation.flownMm, 'HIGH', 'LOW'),
        horizontal: offsetOf(wind.flownMm, 'RIGHT', 'LEFT'),
      },
    });
    return {
      shot: { ...shot, enteredAt: timeOf(record) },
      observation: shotCount
        ? observation
        : { ...observation, group: { ...observation.group, shotCount: null } },
    };
  } catch {
    // What can't be solved tells nothing of clicks.
    return null;
  }
}

const offsetOf = <Side>(besideMm: number, positive: Side, negative: Side): ImpactOffset<Side> => ({
  magnitude: Math.abs(besideMm),
  unit: 'mm',
  direction: besideMm > 0 ? positive : negative,
});

const clickOf = (stored: unknown): Partial<Pick<RifleProfile, 'clickUnit' | 'clickValue'>> => {
  const { clickUnit, clickValue } = membersOf(stored);
  const size = numberOr(clickValue, 0);
  return (clickUnit === 'mil' || clickUnit === 'moa') && size > 0 ? { clickUnit, clickValue: size } : {};
};

const NO_LEDGER = createEmptyCalibrationLedger();

/** Of which day a former velocity was, its sender's sessions tell. */
const withVelocity = (load: LoadProfile, fps: number | null | undefined): LoadProfile =>
  fps && fps !== load.muzzleVelocityFps
    ? { ...load, muzzleVelocityFps: fps, muzzleVelocityTemperatureC: undefined }
    : load;

const HOUR_MS = 3_600_000;

export const laterBy = (ms: number, at: string): string => new Date(Date.parse(at) + ms).toISOString();

/** "spring '22", where its sender or owner knows no more of a flat record's day; else empty. */
export const writtenDayIn = ({ observedAt, firedFor }: Stored): string =>
  textOf(spanMeant(textOf(observedAt)) ? observedAt : membersOf(firedFor).writtenDay);

/** A day alone would be that before, west of Greenwich; of a half-known one, this is the first that it can be. */
export function timeOf({ observedAt, createdAt, firedFor }: StoredRecord): string {
  const { usedAt } = membersOf(firedFor);
  const [day] = daysOf(textOf(observedAt)) ?? [];
  const time = Date.parse(textOf(usedAt) || `${day}T12:00`);
  return Number.isNaN(time) ? textOf(createdAt) : new Date(time).toISOString();
}
