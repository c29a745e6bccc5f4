import { hourSaid } from '../../../ballistics/condition-fields';
import type { LocalData } from '../../../document/local-data';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger } from '../flight-ledger';
import { readSideways } from '../learned/read-sideways';
import { besideByResults } from '../learned/sideways-miss';
import { resultsFor } from '../learned/told-miss';
import { impactText } from '../shot-texts';
import { zeroedSidewaysAt } from '../zero/last-zeroed';
import { isZeroLost } from '../zero/zero-texts';
import type { SeenHit } from './entered-hit';
import type { OtherAir } from './other-air';
import { solvedAnew } from './solved-anew';

/**
 * Asks whether the wind came from the other side than was entered: many type where it goes to. Taken for the scope’s, such a miss would ask
 * for clicks that double the next one. Null where that wind doesn’t explain it, or the scope may do so as well: near by, a load that hits a little
 * beside its aim looks the same.
 */
export function windSideQuestion(
  document: LocalData,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
): OtherAir | null {
  const { environment, calculation } = shot.snapshot;
  if (hit?.rawEvidence.method !== 'measured_impact' || isZeroLost(document, calculation)) return null;
  const { load } = shot.snapshot;
  const others = resultsFor(
    flightLedger(document),
    calculation,
    load,
    zeroedSidewaysAt(document, calculation),
  ).filter((result) => result.shot.id !== shot.id);
  const scope = besideByResults(others);
  const read = readSideways({ shot, observation: hit }, scope.missedRad);
  if (!read?.isFromOtherSide || Math.abs(read.missedRad) <= Math.hypot(read.openRad, scope.spreadRad))
    return null;
  const [entered, other] = calculation.windageRadSigned > 0 ? ['right', 'left'] : ['left', 'right'];
  const { windFromClock } = environment;
  const { horizontalMm } = hit.rawEvidence.canonicalImpact;
  return {
    fired: solvedAnew(shot, { environment: { ...environment, windFromClock: 12 - windFromClock } }),
    title: `Did the wind come from the ${other}?`,
    message: `You entered wind from ${hourSaid(windFromClock)} o’clock, which is from the ${entered}. The group went ${impactText(0, horizontalMm / 10).toLowerCase()}: that is where it goes in such a wind from the ${other}. Your next clicks depend on which it was.`,
    confirm: `IT CAME FROM THE ${other}`.toUpperCase(),
    asRecorded: `IT CAME FROM THE ${entered}`.toUpperCase(),
  };
}
