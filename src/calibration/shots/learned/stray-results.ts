import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import { elevationInWindOf } from '../../../ballistics/slope-wind';
import type { Question } from '../../../core/asking';
import type { CalibrationLedger, CalibrationRangeDay, EvidenceRole } from '../../ledger/ledger-types';
import { effectiveResult, type ShotResult } from '../../ledger/shot-results';
import { isInspected, listRangeDayResultRows } from '../../range-day/results';
import { missText } from '../result-texts';

/** Luck and the shooter's part in two groups. */
const CHANCE_MOA = 1.5;
/** A wrong velocity or coefficient misses by an angle that grows with the distance, hardly ever faster than this power. */
const FASTEST_GROWTH = 3.5;

/** How far from its calculation a result was. */
const missedMoa = ({ shot, observation }: ShotResult): number =>
  ((observation.observedCorrection?.elevation.radians ?? Number.NaN) - elevationInWindOf(shot)) /
  RADIANS_PER_MOA;

/** Whether one load can have done both. */
function canBeOneLoad(near: ShotResult, far: ShotResult): boolean {
  const growth = (far.shot.target.distanceM / near.shot.target.distanceM) ** FASTEST_GROWTH;
  const [nearMoa, farMoa] = [near, far].map(missedMoa) as [number, number];
  const [least, most] = [nearMoa, nearMoa * growth].sort((a, b) => a - b) as [number, number];
  return !(farMoa < least - CHANCE_MOA || farMoa > most + CHANCE_MOA);
}

const WHAT_FOLLOWS: Partial<Record<EvidenceRole, string>> = {
  calibration_fit: 'A Range Day fits one candidate only, and a wrong result would spoil it.',
  blind_holdout: 'The candidate is judged once, and a wrong result would decide it.',
};

/** Asked before results of this role count for good, where one of the day is so far from the next that it may be a slip. */
export function strayResultQuestion(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
  role: EvidenceRole,
): Question | null {
  const results = listRangeDayResultRows(day, ledger)
    .flatMap(({ shotEventId, observationId }) => {
      const result = shotEventId && observationId && effectiveResult(ledger, { shotEventId, observationId });
      return result && isInspected(result.observation) ? [result] : [];
    })
    .sort((a, b) => a.shot.target.distanceM - b.shot.target.distanceM);
  const isStray = results.some((far, i) => {
    const near = results[i - 1];
    return near && [near, far].some(({ shot }) => shot.evidenceRole === role) && !canBeOneLoad(near, far);
  });
  if (!isStray) return null;
  return {
    title: 'Did they hit like this?',
    message: `${results.map((result) => missText(result)).join('\n')}\n\nOne load hardly does all of that. ${WHAT_FOLLOWS[role] ?? ''} If one was mistyped, press CORRECT RESULT at its distance.`,
    confirm: 'THEY DID',
    cancel: 'LOOK AGAIN',
    isCancelFirst: true,
  };
}
