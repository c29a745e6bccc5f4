/*
 * Checks which shots count when the program works out where a load hits. Shots at scope-tracking
 * sheets are left out of the flight ledger, and one recorded by mistake no longer makes an outing.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { CalibrationRangeDay } from '../ledger/ledger-types';
import { createShooter } from '../testing/outing';
import { saveMistake } from './entry/mistake';
import { flightLedger } from './flight-ledger';
import { outingsSinceZero } from './zero/zeroed-since';

test('a shot at a tracking sheet, planned or not, tells nothing of where the load hits', () => {
  const shooter = createShooter();
  const sheets = ['QNT-00000000ZERO', 'QNT-00000000TRAC', 'QNT-00000PLANNED'];
  for (const targetId of sheets) shooter.enterResult(shooter.fire(100, targetId));
  const document = createDefaultData();
  const printedTargets = (['zero-group', 'scope-tracking', 'scope-tracking'] as const).map((mode, i) => ({
    ...{ targetId: sheets[i]!, mode, paperSize: 'a4' as const },
    ...{ templateVersion: '1', templateChecksum: '', qrPayload: '' },
  }));
  // The third sheet is left out of the printed targets below, so only this planned row tells that
  // it is for tracking.
  const row = { purpose: 'scope_tracking', targetId: sheets[2] };
  const told = flightLedger({
    ...document,
    calibration: { ...shooter.ledger, rangeDays: [{ rows: [row] } as unknown as CalibrationRangeDay] },
    targetPhotoWorkspace: { ...document.targetPhotoWorkspace, printedTargets: printedTargets.slice(0, 2) },
  });
  // The sheet for a zero group is printed too, yet its shot stays: the purpose decides.
  expect(told.shotEvents.map(({ targetId }) => targetId)).toEqual([sheets[0]]);
});

test('a shot that was recorded by mistake is no shot before which the scope may have been zeroed', () => {
  const shooter = createShooter();
  const shot = shooter.fire(100);
  // Reads the shooter's ledger on each call, so the second look sees the mistake that `take` has
  // stored.
  const outings = () => {
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    return outingsSinceZero(document, shot.snapshot.calculation);
  };
  expect(outings()).toMatchObject([{ shots: [{ id: shot.id }] }]);
  shooter.take(saveMistake(shooter.ledger, shot.id, shooter.now()));
  expect(outings()).toEqual([]);
});
