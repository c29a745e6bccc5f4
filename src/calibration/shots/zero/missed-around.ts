import { missedInAnyWind } from '../../../ballistics/slope-wind';
import { rememberedBeside } from '../../../shared/remembered';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import { flightLedger, OF_SHOTS, type Shots } from '../flight-ledger';

/** Angles, whichever side they are to. */
export type MissedAround = Readonly<Record<'elevation' | 'wind', number>>;

/**
 * How far from their solutions this rifle's results just before and after a shot were, with any load: a scope that was knocked is
 * off by as much until somebody has zeroed it, and its owner has told so once.
 */
export const missedAround = rememberedBeside(
  OF_SHOTS,
  (document: Shots, { id, usedAt, snapshot }: UsedSolutionShotEvent): MissedAround => {
    const ledger = flightLedger(document);
    let before: ShotResult | undefined;
    let after: ShotResult | undefined;
    for (const shot of ledger.shotEvents) {
      if (shot.id === id || shot.snapshot.rifle.id !== snapshot.rifle.id) continue;
      const isBefore = shot.usedAt < usedAt;
      const nearest = isBefore ? before : after;
      if (nearest && isBefore === shot.usedAt < nearest.shot.usedAt) continue;
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation?.observedCorrection) continue;
      if (isBefore) before = { shot, observation };
      else after = { shot, observation };
    }
    const misses = [before, after].flatMap((result) => (result ? missOf(result) : []));
    const most = (turret: keyof MissedAround) => Math.max(0, ...misses.map((miss) => Math.abs(miss[turret])));
    return { elevation: most('elevation'), wind: most('wind') };
  },
);

function missOf({ shot, observation }: ShotResult): MissedAround {
  const { elevation, wind } = observation.observedCorrection!;
  return {
    elevation: missedInAnyWind(shot, elevation.radians),
    wind: wind.radians - shot.snapshot.calculation.windageRadSigned,
  };
}
