import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { mountedAt } from '../../../records/rifle/mounted';
import { recipeAt, withFormerRecipe } from '../../../records/rounds/former-recipes';
import { remembered } from '../../../shared/remembered';
import { membersOf, numberOr, numberOrNull, type Stored, textOf } from '../../../shared/stored-values';
import { createEmptyCalibrationLedger } from '../../ledger/ledger';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { createDopeObservation } from '../entry/observation';
import { createUsedSolutionShot } from '../entry/used-solution';
import { withScopesAsKnown } from '../scope/scope-then';
import { isSameRound } from './same-round';

// A rifle in a file brings its sender's results as flat records. How its bullets fly is true for whoever fires them: each is read as
// a shot from the zero that the rifle came with. None enters the ledger, from which calibrations are made.

const OF_SENDER = 'sent-with-the-rifle';

export const isOfSender = ({ rangeSessionId }: Pick<UsedSolutionShotEvent, 'rangeSessionId'>): boolean =>
  rangeSessionId === OF_SENDER;

/** What only the shot of a flat record tells, for whoever gets the record alone. */
export function toldOfFlight({ shot, observation }: ShotResult, load: LoadProfile | undefined): Stored {
  const { snapshot } = shot;
  const { shotCount, size } = observation.group;
  return {
    group: { shotCount, size },
    muzzleVelocityFps: snapshot.calculation.inputs.muzzleVelocityFps,
    ...(load && !isSameRound(snapshot.load, load) && { isOtherRound: true }),
  };
}

/** The ledger with what the sender of this rifle and load had shot; the very same without any. */
export function withSentResults(
  document: Pick<LocalData, 'dopeRecords' | 'rifles' | 'zeroings'>,
  ledger: CalibrationLedger,
  rifle: RifleProfile | undefined,
  load: LoadProfile,
): CalibrationLedger {
  const sent = rifle ? document.dopeRecords.flatMap((record) => sentWith(rifle)(load)(record) ?? []) : [];
  if (sent.length === 0) return ledger;
  const known = withScopesAsKnown(document, {
    ...ledger,
    shotEvents: sent.map(({ shot }) => shot),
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

/** What counted from a former zero of the sender's, or was other ammunition, tells nothing here. */
function isSentWith(record: StoredRecord, rifle: RifleProfile, load: LoadProfile): boolean {
  const { rifleId, loadId, confirmed, createdAt, firedFor } = record;
  const { formerZero, isOtherRound } = membersOf(firedFor);
  return (
    rifleId === rifle.id &&
    loadId === load.id &&
    textOf(createdAt) <= load.createdAt &&
    confirmed === true &&
    !formerZero &&
    !isOtherRound &&
    isPersonalItemVisible(record)
  );
}

const AIR = ['temperatureC', 'pressureHpa', 'windSpeedKmh'] as const;

function resultOf(record: StoredRecord, rifleNow: RifleProfile, loadNow: LoadProfile): ShotResult | null {
  const { shotAngleDeg, zeroDistanceM, muzzleVelocityFps, group } = membersOf(record.firedFor);
  const [distanceM, centredMoa] = [record.distanceM, record.elevationMoa].map(numberOrNull);
  if (!distanceM || centredMoa == null) return null;
  const cameAt = loadNow.createdAt;
  const then = mountedAt(rifleNow, cameAt);
  const rifle = { ...then, zeroDistanceM: numberOr(zeroDistanceM, then.zeroDistanceM) };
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
  const highMm = Math.tan(elevationClicks * clickRadians(rifle) - centredRad) * distanceM * 1000;
  try {
    const shot = createUsedSolutionShot({
      id: record.id,
      // After the word that its zero is the sender's.
      usedAt: new Date(Date.parse(cameAt) + 1).toISOString(),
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
      group: { shotCount: 1 },
      evidence: {
        method: 'measured_impact',
        inspectionState: 'observed',
        vertical: { magnitude: Math.abs(highMm), unit: 'mm', direction: highMm > 0 ? 'HIGH' : 'LOW' },
        horizontal: { magnitude: 0, unit: 'mm', direction: 'RIGHT' },
      },
    });
    return {
      shot: { ...shot, enteredAt: dayOf(record) ?? shot.usedAt },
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

/** A day alone would be that before, west of Greenwich. */
function dayOf({ observedAt }: StoredRecord): string | undefined {
  const time = Date.parse(`${textOf(observedAt).slice(0, 10)}T12:00`);
  return Number.isNaN(time) ? undefined : new Date(time).toISOString();
}
