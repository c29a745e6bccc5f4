import { dialText } from '../../../ballistics/dial-text';
import { missedInAnyWind } from '../../../ballistics/slope-wind';
import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { FAR_FROM_ZERO_RAD } from '../turret-tests';
import { zeroOfLoad } from '../zero/zero-of-load';
import { enteredHit } from './entered-hit';
import type { ResultEntries } from './result-entries';

/**
 * Asked before a hit at the zero is saved that was dialled far for, with a load that was never seen to need that: whoever tries the
 * turret may tell how far it hit from another mark than the aim.
 */
export function aimQuestion(
  document: LocalData,
  shot: UsedSolutionShotEvent,
  entries: ResultEntries,
): Question | null {
  const { calculation } = shot.snapshot;
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  if (!isNearlyAt(shot.target.distanceM, calculation.inputs.zeroDistanceM)) return null;
  const hit = enteredHit(shot, entries);
  if (hit?.rawEvidence.method !== 'measured_impact' || !hit.observedCorrection) return null;
  const { verticalMm, horizontalMm } = hit.rawEvidence.canonicalImpact;
  const { elevation, wind } = hit.observedCorrection;
  const besideRad = Math.hypot(verticalMm, horizontalMm) / (shot.target.distanceM * 1000);
  const missedRad = Math.hypot(
    missedInAnyWind(shot, elevation.radians),
    wind.radians - calculation.windageRadSigned,
  );
  const isSurprise = missedRad > FAR_FROM_ZERO_RAD && besideRad < missedRad / 2;
  if (!isSurprise || zeroOfLoad(document, calculation)?.state === 'misses') return null;
  return {
    title: 'Is that where you aimed?',
    message: `You dialled ${dialText(elevationClicks, windClicks)} at the zero distance. Saved like this, the load needs about as much more at every distance.\n\nIf you tried the turret, enter how far it hit from the mark that you aimed at.`,
    confirm: 'YES, SAVE IT',
    cancel: 'CHANGE IT',
    isCancelFirst: true,
  };
}
