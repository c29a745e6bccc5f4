import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { mountedAt } from '../../../records/rifle/mounted';
import { recipeAt, withFormerRecipe } from '../../../records/rounds/former-recipes';
import { firedAt } from '../../../records/shot-time';
import { remembered } from '../../../shared/remembered';
import {
  isRecord,
  membersOf,
  numberOr,
  numberOrNull,
  type Stored,
  textOf,
} from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { createEmptyCalibrationLedger } from '../../ledger/ledger';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { createDopeObservation } from '../entry/observation';
import { shotOfRecord } from '../entry/save-result';
import { createUsedSolutionShot } from '../entry/used-solution';
import { withScopesAsKnown } from '../scope/scope-then';
import { OF_SENDER } from './of-sender';
import { isSameRound } from './same-round';

// A rifle in a file brings its sender's results as flat records. How its bullets fly is true for whoever fires them: each is read as
// a shot from the zero that the rifle came with. None enters the ledger, from which calibrations are made.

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

/** The ledger with what the sender of this rifle and load had shot; the very same without any. */
export function withSentResults(
  document: Pick<LocalData, 'calibration' | 'dopeRecords' | 'rifles' | 'zeroings'>,
  ledger: CalibrationLedger,
  rifle: RifleProfile | undefined,
  load: LoadProfile,
): CalibrationLedger {
  const sent = document.dopeRecords.flatMap((record) => {
    const result = rifle && sentWith(rifle)(load)(record);
    return result && shotOfRecord(document, record.id) === undefined ? result : [];
  });
  if (sent.length === 0) return ledger;
  // The latest record stands first, and a day alone tells no order.
  const inTurn = sent.reverse().sort((a, b) => compareText(firedAt(a.shot), firedAt(b.shot)));
  const known = withScopesAsKnown(document, {
    ...ledger,
    shotEvents: inTurn.map(({ shot }, index) => ({ ...shot, usedAt: laterBy(index, shot.usedAt) })),
    dopeObservations: sent.map(({ observation }) => observation),
  });
  return {
    ...ledger,
    shotEvents: [...known.shotEvents, ...ledger.shotEvents],
    dopeObservations: [...known.dopeObservations, ...ledger.dopeObservations],
  };
}

/** Each has to be solved, and is asked for at every distance. */
const sentWith = remembered((rifle: RifleProfile) =>
  remembered((load: LoadProfile) =>
    remembered((record: StoredRecord) =>
      isSentWith(record, rifle, load) ? resultOf(record, rifle, load) : null,
    ),
  ),
);

/** Other ammunition tells nothing here, nor does what counted from a former zero of which nothing is known. */
function isSentWith(record: StoredRecord, rifle: RifleProfile, load: LoadProfile): boolean {
  const { rifleId, loadId, confirmed, createdAt, firedFor } = record;
  const { formerZero, zeroThen, isOtherRound } = membersOf(firedFor);
  return (
    rifleId === rifle.id &&
    loadId === load.id &&
    textOf(createdAt) <= load.createdAt &&
    confirmed === true &&
    (!formerZero || isRecord(zeroThen)) &&
    !isOtherRound &&
    isPersonalItemVisible(record)
  );
}

const AIR = ['temperatureC', 'pressureHpa', 'windSpeedKmh'] as const;

function resultOf(record: StoredRecord, rifleNow: RifleProfile, loadNow: LoadProfile): ShotResult | null {
  const { shotAngleDeg, zeroDistanceM, formerZero, muzzleVelocityFps, coriolisRad, click, group } = membersOf(
    record.firedFor,
  );
  const [distanceM, centredMoa] = [record.distanceM, record.elevationMoa].map(numberOrNull);
  if (!distanceM || centredMoa == null) return null;
  const cameAt = loadNow.createdAt;
  const then = mountedAt(rifleNow, cameAt);
  const rifle = { ...then, ...membersOf(click), zeroDistanceM: numberOr(zeroDistanceM, then.zeroDistanceM) };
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
  const centredRad = centredMoa * RADIANS_PER_MOA;
  const highRad = Math.atan2(numberOr(record.impactVerticalCm, 0), distanceM * 100);
  const elevationClicks = wholeClicks(centredRad + highRad, rifle);
  const dialledRad = elevationClicks * clickRadians(rifle);
  const highMm = (rad: number) => Math.tan(dialledRad - rad) * distanceM * 1000;
  // Without what the turning earth did there.
  const besideMm = highMm(centredRad - numberOr(coriolisRad, 0));
  try {
    const shot = createUsedSolutionShot({
      id: record.id,
      // With the rifle came a word on its zero, which tells what counted from that and what from a former one.
      usedAt: laterBy(formerZero ? -HOUR_MS : 1, cameAt),
      rangeSessionId: OF_SENDER,
      targetId: OF_SENDER,
      sequence: 1,
      ballisticProfileVersion: baselineCalibrationProfileVersion(NO_LEDGER, rifle, load, cameAt),
      calculationId: OF_SENDER,
      rifle,
      load,
      solution: calculateBallistics(rifle, load, environment),
      unmeasured: { examples, outdated: [] },
      actualInitialDial: { elevationClicks },
    });
    const observation = createDopeObservation(shot, {
      id: record.id,
      shotEventId: shot.id,
      observedAt: cameAt,
      confidence: { level: 'medium' },
      group: { shotCount: 1, centre: { verticalMm: highMm(centredRad), horizontalMm: 0 } },
      evidence: {
        method: 'measured_impact',
        inspectionState: 'observed',
        vertical: { magnitude: Math.abs(besideMm), unit: 'mm', direction: besideMm > 0 ? 'HIGH' : 'LOW' },
        horizontal: { magnitude: 0, unit: 'mm', direction: 'RIGHT' },
      },
    });
    return {
      shot: { ...shot, enteredAt: timeOf(record) ?? shot.usedAt },
      observation: { ...observation, group: { ...observation.group, shotCount: null, ...membersOf(group) } },
    };
  } catch {
    // What can't be solved tells nothing of clicks.
    return null;
  }
}

const NO_LEDGER = createEmptyCalibrationLedger();

/** Of which day a former velocity was, its sender's sessions tell. */
const withVelocity = (load: LoadProfile, fps: number | null | undefined): LoadProfile =>
  fps && fps !== load.muzzleVelocityFps
    ? { ...load, muzzleVelocityFps: fps, muzzleVelocityTemperatureC: undefined }
    : load;

const HOUR_MS = 3_600_000;

const laterBy = (ms: number, at: string): string => new Date(Date.parse(at) + ms).toISOString();

/** A day alone would be that before, west of Greenwich. */
function timeOf({ observedAt, firedFor }: StoredRecord): string | undefined {
  const { usedAt } = membersOf(firedFor);
  const time = Date.parse(textOf(usedAt) || `${textOf(observedAt).slice(0, 10)}T12:00`);
  return Number.isNaN(time) ? undefined : new Date(time).toISOString();
}
