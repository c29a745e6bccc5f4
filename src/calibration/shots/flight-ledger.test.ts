import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { createShooter } from '../testing/outing';
import { flightLedger } from './flight-ledger';

test('a shot at a tracking sheet, planned or not, tells nothing of where the load hits', () => {
  const shooter = createShooter();
  const sheets = ['QNT-00000000ZERO', 'QNT-00000000TRAC', 'QNT-00000PLANNED'];
  for (const targetId of sheets) shooter.enterResult(shooter.fire(100, targetId));
  const document = createDefaultData();
  const printedTargets = (['zero-group', 'scope-tracking', 'scope-tracking'] as const).map((mode, i) => ({
    ...{ targetId: sheets[i]!, mode, paperSize: 'a4' as const },
    ...{ templateVersion: '1', templateChecksum: '', qrPayload: '' },
  }));
  const row = { purpose: 'scope_tracking', targetId: sheets[2] };
  const told = flightLedger({
    ...document,
    calibration: { ...shooter.ledger, rangeDays: [{ rows: [row] } as unknown as CalibrationRangeDay] },
    targetPhotoWorkspace: { ...document.targetPhotoWorkspace, printedTargets: printedTargets.slice(0, 2) },
  });
  expect(told.shotEvents.map(({ targetId }) => targetId)).toEqual([sheets[0]]);
});
