import { clickRadians } from '../../../ballistics/angles';
import { dialText, TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import { leastMissRad } from '../../../ballistics/group-centre';
import { radToCentre } from '../../../ballistics/missing-at-zero';
import { elevationInWindOf, moreInLevelWindRad } from '../../../ballistics/slope-wind';
import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { InitialDial, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { byOthers } from '../learned/by-others';
import { apartFrom, type ExpectedCentre } from '../learned/expected-centre';
import { impactText } from '../shot-texts';
import { zeroOfLoad } from '../zero/zero-of-load';
import { isZeroLost } from '../zero/zero-texts';
import type { ActualDial } from './actual-dial';
import type { SeenHit } from './entered-hit';
import { dialsRead, type ForgottenDial, forgottenDials, isTurnedBy } from './forgotten-dials';

/** Asks whether the turrets stood elsewhere than a shot was recorded with, and where. */
export interface OtherDial extends Question {
  dial: InitialDial;
  /** The answer that it was as recorded. */
  asRecorded: string;
}

/**
 * A turret that was forgotten makes a miss of just as many clicks. Taken for the load’s, that would double its next dial, or take the zero from
 * a scope that has it. Null where the miss is no such one, or no surprise.
 */
export function dialQuestion(
  document: LocalData,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
): OtherDial | null {
  const { actualInitialDial: recorded, snapshot, target } = shot;
  const { calculation } = snapshot;
  if (hit?.rawEvidence.method !== 'measured_impact' || !hit.observedCorrection) return null;
  // Once a scope was put on, its load may go anywhere.
  if (isZeroLost(document, calculation)) return null;
  const { verticalMm } = hit.rawEvidence.canonicalImpact;
  const { elevation, wind } = hit.observedCorrection;
  const isHit = Math.atan(Math.abs(verticalMm) / 1000 / target.distanceM) <= leastMissRad();
  const clickRad = clickRadians(recorded) * recorded.scopeTrackingScale;
  const centredRad = ({ elevationClicks }: ActualDial): number =>
    elevation.radians + (elevationClicks - recorded.elevationClicks) * clickRad;
  const expected = expectedCentres(document, shot);
  /** Whether the group went where it was to go, if the turret stood there. */
  const isExpected = (dial: ActualDial): boolean =>
    apartFrom(centredRad(dial), expected, hit.group ?? {}, target.distanceM) <= 1;
  if (isExpected(recorded)) return null;
  const leftRad = (dial: ActualDial): number =>
    Math.min(...expected.map(({ rad }) => Math.abs(centredRad(dial) - rad)));
  const leftSidewaysRad = ({ windClicks }: ActualDial): number => {
    const neededRad = wind.radians + (windClicks - recorded.windClicks) * clickRad;
    return Math.abs(neededRad - calculation.windageRadSigned);
  };
  // Who hits has forgotten no turret, but may have noted what it reads.
  const others = isHit ? [] : forgottenDials(document.calibration, shot);
  const [likeliest] = [...dialsRead(shot), ...others]
    .filter((dial) => isExpected(dial) && isTurnedBy(leftRad(dial), recorded, dial))
    .sort((one, other) => leftRad(one) - leftRad(other));
  if (!likeliest) return null;
  const { windClicks } = leftSidewaysRad(likeliest) < leftSidewaysRad(recorded) ? likeliest : recorded;
  return questionOf(recorded, { ...likeliest, windClicks }, verticalMm);
}

function questionOf(
  recorded: InitialDial,
  { asAtM, elevationClicks, windClicks }: ForgottenDial,
  verticalMm: number,
): OtherDial {
  const dial = { ...recorded, elevationClicks, windClicks, source: 'user_entered' as const };
  const [was, is] = [recorded, dial].map((each) =>
    windClicks === recorded.windClicks
      ? turretText(each.elevationClicks, ...TURRET_SIDES.elevationClicks)
      : dialText(each.elevationClicks, each.windClicks),
  );
  const ofBefore = asAtM ? `, as for your shot at ${asAtM} m before` : '';
  return {
    dial,
    title: `Did the turret stand at ${was}?`,
    message: `It hit ${impactText(verticalMm / 10, 0).toLowerCase()}. That is where it goes with the turret at ${is}${ofBefore}. Your next clicks depend on which it was.`,
    confirm: `IT STOOD AT ${is}`,
    asRecorded: `IT STOOD AT ${was}`,
  };
}

/** A load that nobody has shot so far yet may ask for more or less clicks by this share, as a usual deviation. */
const OPEN_DROP = 0.04;

/** By its other results, or by its solution and what it is known to miss by at the zero. */
function expectedCentres(document: LocalData, shot: UsedSolutionShotEvent): readonly ExpectedCentre[] {
  const { calculation } = shot.snapshot;
  const others = byOthers(document, shot);
  if (others) return others.centred;
  const zero = zeroOfLoad(document, calculation);
  const result = zero?.state === 'misses' ? zero.result : undefined;
  const isOfThis = !!result && 'shot' in result && result.shot.id === shot.id;
  const missingRad = result && !isOfThis ? radToCentre(result.missingClicks).elevation : 0;
  const askedRad = elevationInWindOf(shot);
  const levelWindRad = moreInLevelWindRad(calculation);
  // Somebody may have zeroed the scope since, and not said so yet.
  return [...new Set([0, missingRad])].map((missedRad) => ({
    rad: askedRad + missedRad,
    openRad: OPEN_DROP * Math.abs(askedRad),
    levelWindRad,
  }));
}
