import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { isTrackingSheet } from '../../targets/calibration/tracking-sheet';
import type { CalibrationLedger } from '../ledger/ledger-types';

type Sheets = Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>;

/** The tracking sheets, printed or planned: whoever shoots at one tries the turret, and doesn't mean to hit the centre. */
export const turretTests = ({ calibration, targetPhotoWorkspace }: Sheets): ReadonlySet<string> =>
  testsAmong(targetPhotoWorkspace.printedTargets)(calibration.rangeDays);

const testsAmong = remembered((printed: Sheets['targetPhotoWorkspace']['printedTargets']) => {
  const sheets = printed.filter(isTrackingSheet);
  return remembered((rangeDays: CalibrationLedger['rangeDays']): ReadonlySet<string> => {
    const planned = rangeDays.flatMap(({ rows }) =>
      rows.filter(({ purpose }) => purpose === 'scope_tracking'),
    );
    return new Set([...sheets, ...planned].map(({ targetId }) => targetId));
  });
});
