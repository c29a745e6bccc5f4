import type { World } from '../../../account/record-sync/testing/world';
import { effectiveObservationForShot } from '../../../calibration/ledger/shot-results';
import type { Memory } from './memory';
import type { Phones } from './phones';
import type { Physics } from './physics';
import type { Shooter } from './shooter';

const GROUPS = 2;
/** Half a click of a hold or a turret, and what other groups may know better. */
const TOLERATED_MOA = 0.6;
const HOUR_MS = 3_600_000;

/** Somebody who shoots at the same distance in a warm valley and in freezing mountains, on one day or on two. */
export function createMountains(
  { between, chance, pass }: World,
  physics: Physics,
  { document }: Phones,
  memory: Memory,
  shooter: Shooter,
  tell: (what: string) => void,
) {
  const valley = { temperatureC: between(15, 32), pressureHpa: between(960, 1025) };
  const mountains = { temperatureC: between(-12, 3), pressureHpa: between(780, 950) };

  const seenIn = ({ temperatureC }: typeof valley, loadId: string, distanceM: number) =>
    memory.seen(loadId).filter((each) => each.distanceM === distanceM && each.temperatureC === temperatureC);

  /** What was seen in this air is what is asked for there again. */
  function lookAgain(loadId: string, distanceM: number): void {
    const seen = seenIn(physics.air(), loadId, distanceM);
    if (seen.length < GROUPS || !memory.knowsZero() || memory.mistyped()) return;
    const shotCount = seen.reduce((sum, each) => sum + each.shotCount, 0);
    const centredRad = seen.reduce((sum, each) => {
      const { observedCorrection } = effectiveObservationForShot(document().calibration, each.shotId)!;
      return sum + (observedCorrection!.elevation.radians * each.shotCount) / shotCount;
    }, 0);
    const page = shooter.open(loadId, distanceM);
    if (page.isVague('elevation') || page.offMoa('elevation', centredRad) <= TOLERATED_MOA) return;
    const asked = `${seen.length} groups ask for ${(centredRad / page.clickRad).toFixed(1)} clicks up`;
    throw new Error(`${loadId} at ${distanceM} m: ${asked}. The page says: ${page.text()}`);
  }

  return {
    async shoot(loadId: string, distanceM: number): Promise<void> {
      for (const air of chance(0.5) ? [valley, mountains] : [mountains, valley]) {
        physics.changeAir(air);
        tell(`shoots at ${air.temperatureC} °C and ${air.pressureHpa} hPa`);
        const before = seenIn(air, loadId, distanceM).length;
        while (seenIn(air, loadId, distanceM).length < before + GROUPS) shooter.shoot(loadId, distanceM);
        lookAgain(loadId, distanceM);
        await pass((chance(0.5) ? 1 : 24) * HOUR_MS);
      }
      physics.changeAir(chance(0.5) ? valley : mountains);
      lookAgain(loadId, distanceM);
    },
  };
}
