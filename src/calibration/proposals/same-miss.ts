import { RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import { missedBesideLiftRad } from '../../ballistics/crosswind-lift';
import { TURRET_SIDES, turretText } from '../../ballistics/dial-text';
import { TELLING_SHOTS } from '../../ballistics/group-centre';
import { isHitAtZero } from '../../ballistics/missing-at-zero';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { shotCountOf } from '../shots/learned/told-miss';
import { sightingThen } from '../shots/scope/sighting';
import { togetherAtZero, zeroResults } from '../shots/zero/zero-results';

/** A day without a candidate never gets one, and its blind shot would wait for ever. */
export const NOTHING_TO_FIND =
  'Nothing is left to find out on this Range Day: END EARLY closes it, and its results go on to teach your next clicks.';

/**
 * What makes shots miss by one angle at every distance, which no coefficient does; empty for less than half a click, by which no scope
 * can be zeroed more exactly.
 */
export function sameMissText(
  ledger: CalibrationLedger,
  shots: readonly UsedSolutionShotEvent[],
  missedMoa: number,
): string {
  const [{ actualInitialDial: dial, snapshot }] = shots as [UsedSolutionShotEvent];
  const clicksOf = (rad: number) => wholeClicks(rad, dial);
  const missedRad = missedMoa * RADIANS_PER_MOA;
  const clicks = clicksOf(missedRad);
  if (clicks === 0) return '';
  const { zeroDistanceM } = snapshot.calculation.inputs;
  const isOfWind = shots.every((shot) => clicksOf(missedBesideLiftRad(shot, missedRad)) === 0);
  const hitCount = shotsThatHitAtZero(ledger, snapshot);
  const [cause, way] = isOfWind
    ? ['but a crosswind like theirs, which sends bullets up or down a little.', NOTHING_TO_FIND]
    : hitCount >= TELLING_SHOTS
      ? [`and your zero holds: ${hitCount} shots hit at ${zeroDistanceM} m.`, NOTHING_TO_FIND]
      : [
          'but a zero that is off.',
          `Shoot ${TELLING_SHOTS} shots or more at ${zeroDistanceM} m, and zero the scope by that group.`,
        ];
  return `These results miss by about the same angle at every distance: each needed about ${turretText(clicks, ...TURRET_SIDES.elevationClicks)} more. No G7 does that, ${cause} Beside it, they agree with the present G7, and ask for no other.\n\n${way}`;
}

/** 0 where its last group there missed. */
function shotsThatHitAtZero(ledger: CalibrationLedger, snapshot: UsedSolutionShotEvent['snapshot']): number {
  const ofLoad = zeroResults(ledger, snapshot.rifle.id, sightingThen(snapshot)).filter(
    ({ shot }) => shot.snapshot.load.id === snapshot.load.id,
  );
  const seen = togetherAtZero(ofLoad);
  return seen && isHitAtZero(seen.missingClicks)
    ? ofLoad.reduce((sum, result) => sum + shotCountOf(result), 0)
    : 0;
}
