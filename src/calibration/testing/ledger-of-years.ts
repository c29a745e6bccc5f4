/*
 * Makes a large ledger quickly by firing a few real shots and copying them under new ids. A
 * simulated shooter first gets a calibration, then fires once at each distance. Range Days are
 * planned and started from those shots, the copies fill their rows, and the days are completed
 * last, because completing reads the ledger that holds the shots.
 */
import type { StoredRecord } from '../../document/local-data';
import { recordFingerprint } from '../../shared/record-integrity';
import type { CalibrationLedger, CalibrationRangeDay } from '../ledger/ledger-types';
import { completeCalibrationRangeDay, startCalibrationRangeDay } from '../range-day/lifecycle';
import { createCalibrationRangeDay } from '../range-day/plan';
import { actorId, createShooter } from './outing';

const RANGE_DAYS = 20;
const DISTANCES_M = [300, 400, 500, 600, 700];

/** A shot with its result, to be told again and again. */
function firedWithResults(shooter: ReturnType<typeof createShooter>) {
  // The observation is read as the last one in the ledger, so it has to be picked up before the
  // next shot gets its result.
  return DISTANCES_M.map((distanceM) => {
    const shot = shooter.fire(distanceM);
    const { dopeRecord } = shooter.enterResult(shot);
    return { shot, observation: shooter.ledger.dopeObservations.at(-1)!, dopeRecord: dopeRecord! };
  });
}

const daysBefore = (time: string, days: number): string =>
  new Date(Date.parse(time) - days * 86_400_000).toISOString();

/** Years of shooting: one applied calibration, 20 more completed days of five rows, and so many shots with their results. */
export function ledgerOfYears(shotCount = 1000): {
  ledger: CalibrationLedger;
  dopeRecords: StoredRecord[];
} {
  const shooter = createShooter();
  shooter.calibrate();

  const fired = firedWithResults(shooter);
  // Fired after the calibration, so the planned days name the profile version that these shots
  // used.
  const { ballisticProfileVersionId: profileVersionId } = fired[0]!.shot.snapshot;
  const rangeDays = Array.from({ length: RANGE_DAYS }, (_, day): CalibrationRangeDay => {
    const id = `day-${day}`;
    const rows = fired.map(({ shot: { target, evidenceRole } }, i) => ({
      id: `${id}-row-${i}`,
      targetId: `${id}-target-${i}`,
      distanceM: target.distanceM,
      purpose: 'trajectory_validation' as const,
      evidenceRole,
    }));
    const names = { rifleId: shooter.rifle.id, loadId: shooter.load.id, profileVersionId };
    const planned = createCalibrationRangeDay({ id, name: id, createdAt: shooter.now(), rows, ...names });
    return startCalibrationRangeDay(planned, { at: shooter.now(), actorId });
  });
  // Each day lists its rows in the order of `fired`, so row i has the distance of `fired[i % 5]`:
  // row 7 is the third row of the second day, at 500 m.
  const rows = rangeDays.flatMap((day) => day.rows);

  const { shotEvents, dopeObservations } = shooter.ledger;
  // Shots already in the ledger count towards the total. If they exceed `shotCount`, the negative
  // length yields no copies.
  const again = Array.from({ length: shotCount - shotEvents.length }, (_, i) => {
    const { shot, observation, dopeRecord } = fired[i % fired.length]!;
    const row = rows[i];
    // The first 100 copies take the 20 times 5 rows. Copy 100 has none and is dated 100 / 5 = 20
    // days back, copy 105 one day more.
    const own = {
      id: `shot-${i}`,
      sequence: i + 10,
      // What was shot beside the plans went at each distance once a day.
      ...(row
        ? { rangeDayRowId: row.id, targetId: row.targetId }
        : { usedAt: daysBefore(shot.usedAt, Math.floor(i / fired.length)) }),
    };
    // The old fingerprint is taken out before hashing, since it covered the former ids.
    const { recordFingerprint: _seal, ...said } = {
      ...observation,
      id: `observation-${i}`,
      shotEventId: own.id,
    };
    return {
      shot: { ...shot, ...own },
      observation: { ...said, recordFingerprint: recordFingerprint(said) },
      dopeRecord: { ...dopeRecord, id: `dope-${i}` },
    };
  });
  const shot = {
    ...shooter.ledger,
    shotEvents: [...shotEvents, ...again.map(({ shot }) => shot)],
    dopeObservations: [...dopeObservations, ...again.map(({ observation }) => observation)],
  };
  const completed = rangeDays.map((day) =>
    completeCalibrationRangeDay(day, shot, { at: shooter.now(), actorId }),
  );
  return {
    ledger: { ...shot, rangeDays: [...shot.rangeDays, ...completed] },
    dopeRecords: again.map(({ dopeRecord }) => dopeRecord),
  };
}
