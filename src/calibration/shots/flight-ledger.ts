import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { toldLedger } from './put-away';

type Shots = Pick<LocalData, 'calibration' | 'dopeRecords' | 'targetPhotoWorkspace'>;

/** What the shots tell of how a load flies. At a tracking sheet the turret is tried, and nobody means to hit the centre. */
export const flightLedger = (document: Shots): CalibrationLedger =>
  withoutTurretTests(document.targetPhotoWorkspace.printedTargets)(toldLedger(document));

const withoutTurretTests = remembered((printed: Shots['targetPhotoWorkspace']['printedTargets']) => {
  const sheets = printed.filter(({ mode }) => mode === 'scope-tracking');
  return remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const rows = ledger.rangeDays.flatMap((day) => day.rows);
    const planned = rows.filter(({ purpose }) => purpose === 'scope_tracking');
    const tests = new Set([...sheets, ...planned].map(({ targetId }) => targetId));
    const shotEvents = ledger.shotEvents.filter(({ targetId }) => !tests.has(targetId));
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  });
});
