import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import { printedLink } from '../../../targets/photos/printed-targets';
import type { TargetLink } from '../../../targets/photos/target-link';
import { findShot } from '../../ledger/ledger-lookup';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { lastShotAtSheet } from '../../ledger/standing-shots';

/**
 * Whether a shot that waits for its result may have gone at the printed sheet on its photo. Where another one of the pile was noted,
 * nobody else shot at it, and its paper says the same.
 */
export function mayHaveGoneAt(
  document: Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>,
  shotEventId: string,
  sheet: TargetLink,
): boolean {
  const { calibration } = document;
  const shot = findShot(calibration, shotEventId);
  if (!shot || shot.rangeDayRowId || effectiveObservationForShot(calibration, shot.id)) return false;
  const shown = printedLink(document, sheet.targetId);
  const isPlanned = calibration.rangeDays.some(({ rows }) =>
    rows.some(({ targetId }) => targetId === sheet.targetId),
  );
  if (!shown || isPlanned) return false;
  const noted = printedLink(document, shot.targetId);
  if (!noted) return true;
  const { printedForM: saysM } = shown;
  const isForDistance =
    saysM === undefined || saysM === noted.printedForM || isNearlyAt(shot.target.distanceM, saysM);
  return !lastShotAtSheet(calibration, sheet.targetId) && isForDistance;
}
