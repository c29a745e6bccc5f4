import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt } from '../ledger/distances';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';

/** Less is as likely the shooter's. */
const LEAST_MISS_MOA = 1;

/** The last result at about this distance, where these clicks would miss again as those did. */
export function repeatedMiss(
  ledger: CalibrationLedger,
  {
    rifleId,
    loadId,
    distanceM,
    elevationClicks,
    elevationDirection,
    inputs: { clickUnit, clickValue },
  }: BallisticSolution,
  zeroedAt = '',
): ShotResult | null {
  const results = ledger.shotEvents.flatMap((shot): ShotResult[] => {
    const { snapshot, target } = shot;
    const isOfPair = snapshot.rifle.id === rifleId && snapshot.load.id === loadId;
    // Before that, the same clicks were others.
    if (!isOfPair || shot.usedAt <= zeroedAt || !isNearlyAt(target.distanceM, distanceM)) return [];
    const observation = effectiveObservationForShot(ledger, shot.id);
    return observation?.observedCorrection ? [{ shot, observation }] : [];
  });
  const last = results.sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? -1 : 1)).at(-1);
  const { actualInitialDial: dial } = last?.shot ?? {};
  const centred = last?.observation.observedCorrection?.elevation.clicks;
  if (!last || !dial || centred === undefined) return null;
  if (dial.clickUnit !== clickUnit || dial.clickValue !== clickValue) return null;
  const missed = Math.abs(centred - dial.elevationClicks);
  const solved = elevationDirection === 'DOWN' ? -elevationClicks : elevationClicks;
  const isMiss = (missed * clickRadians(dial)) / RADIANS_PER_MOA > LEAST_MISS_MOA;
  return isMiss && Math.abs(solved - dial.elevationClicks) < missed / 2 ? last : null;
}
