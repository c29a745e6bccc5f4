import { numberOr } from '../../shared/stored-values';
import { storedText } from '../../shared/units';
import type {
  CalibrationLedger,
  CalibrationProfileValues,
  CalibrationRangeDay,
} from '../ledger/ledger-types';
import { effectiveResult } from '../ledger/shot-results';
import { listRangeDayResultRows, missingForFit } from '../range-day/results';
import { hitText } from '../shots/result-texts';
import { whereShot } from '../shots/shot-texts';

/** What was entered for each of these results, a line each: "300 m: 13 UP hit 3.5 cm high". */
export const hitLines = (
  ledger: CalibrationLedger,
  evidence: readonly { shotEventId: string; observationId: string }[],
): string =>
  evidence
    .flatMap((link) => {
      const result = effectiveResult(ledger, link);
      return result ? `${whereShot(result.shot)}: ${hitText(result)}` : [];
    })
    .join('\n');

/**
 * More shooting never mends a wrong velocity, nor a scope that tracks short: the same refusal follows day after day. Its shooter may have
 * measured it, and needn't be told to.
 */
export const velocityFirst = ({ muzzleVelocityFps }: CalibrationProfileValues): string =>
  `Check the muzzle velocity first: if ${storedText(numberOr(muzzleVelocityFps, 0), 'fps')} is wrong, no G7 fits. The same goes for a scope whose clicks move less or more than they say: a SCOPE TRACKING sheet shows it.`;

/** What makes a refused fit possible: what the running day still offers, else what the next plan should. */
export function whatWouldHelp(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
  values: CalibrationProfileValues,
): string {
  const fitRows = listRangeDayResultRows(day, ledger).filter(
    ({ row }) => row.evidenceRole === 'calibration_fit',
  );
  const missing = missingForFit(fitRows);
  if (missing) return `What would help: the result at ${missing}, which is still open.`;
  const farthestM = Math.max(...fitRows.map(({ row }) => row.distanceM));
  return `${velocityFirst(values)} If both are right, what would help: another fit distance, best beyond ${farthestM} m, a second group close to one of these distances, or a smaller spread. This plan is locked: end the day early and plan the next one so.`;
}
