import type { World } from '../../../account/record-sync/testing/world';
import { withConfirmed } from '../../../records/called-right';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { makeId } from '../../../shared/ids';
import { localDateOnly, nowIso } from '../../../shared/times';
import { openInUse } from '../../../solution/velocity-in-use';
import type { Memory } from './memory';
import type { Phones } from './phones';
import type { Physics } from './physics';
import type { Shooter } from './shooter';

/** A series of five on this day. */
function sessionOf(loadId: string, meanFps: number): ChronographSession {
  const at = nowIso();
  const velocities = [2, -4, 4, -2, 0].map((more) => meanFps + more);
  return {
    ...{ id: makeId('session'), loadId, source: 'csv', meanFps, facts: { firedOn: localDateOnly() } },
    ...{ rawVelocitiesFps: velocities, acceptedVelocitiesFps: velocities, rejectedVelocitiesFps: [] },
    ...{
      evidenceScope: null,
      evidenceScopeIntegrityError: null,
      calibrationEvents: [],
      evidenceLinkEvents: [],
    },
    ...{ createdAt: at, updatedAt: at },
  };
}

/** Measures what a load's velocity is in today's air, for the record or to calculate with it. */
export function createChronograph(
  { between, chance }: World,
  physics: Physics,
  { change }: Phones,
  memory: Memory,
  { open }: Shooter,
  tell: (what: string) => void,
) {
  /** Enters it in the load, with how warm it was. */
  function enter(loadId: string, fps: number, barrel: number): void {
    const { temperatureC } = physics.air();
    // Whoever enters both means that temperature, also where it is the former one.
    const entered = {
      muzzleVelocityFps: fps,
      muzzleVelocityTemperatureC: temperatureC,
      temperatureOfFps: fps,
    };
    change((now) => {
      const updatedAt = nowIso();
      const loads = now.loads.map((load) => (load.id === loadId ? { ...load, ...entered, updatedAt } : load));
      return { ...now, loads };
    });
    // The same number as before says nothing new: then they are asked.
    const asked = openInUse(open(loadId, 100).document, {});
    if (asked) change(withConfirmed(asked.answers));
    memory.hears({ what: 'measured', loadId, fps, temperatureC, barrel });
    tell(`measures ${loadId}: ${fps} fps at ${temperatureC} °C`);
  }

  function save(loadId: string, fps: number, barrel: number): void {
    change((now) => ({
      ...now,
      chronographSessions: [...now.chronographSessions, sessionOf(loadId, fps)],
    }));
    memory.hears({ what: 'recorded', loadId, fps, barrel });
    tell(`saves a session of ${loadId}: ${fps} fps`);
  }

  const measuredFps = (loadId: string): number => Math.round(physics.velocityOf(loadId));

  return {
    /** `barrel` is the one that is on. */
    measure(loadId: string, barrel: number): void {
      const fps = measuredFps(loadId);
      const isSaved = chance(0.5);
      if (isSaved) save(loadId, fps, barrel);
      if (!isSaved || chance(0.5)) enter(loadId, fps, barrel);
    },
    /** Whoever begins a new lot has measured the last one, too. */
    measureNewLot(loadId: string, barrel: number): void {
      const byFps = between(20, 70) * (chance(0.5) ? 1 : -1);
      for (const fasterFps of [0, byFps]) {
        physics.changeLot(loadId, fasterFps);
        save(loadId, measuredFps(loadId), barrel);
        enter(loadId, measuredFps(loadId), barrel);
      }
      memory.hears({ what: 'new lot', loadId });
    },
  };
}
