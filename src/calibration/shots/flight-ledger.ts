import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { toldLedger } from './put-away';
import { withScopesAsKnown } from './scope-then';
import { isTurretTest, turretTests } from './turret-tests';

type Shots = Pick<LocalData, 'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'rifles' | 'zeroings'>;

/** What the shots tell of how a load flies, by what is known of their scopes now: those that tried the turret tell nothing of that. */
export const flightLedger = (document: Shots): CalibrationLedger =>
  withScopesAsKnown(document, withoutTurretTests(turretTests(document))(toldLedger(document)));

const withoutTurretTests = remembered((sheets: ReadonlySet<string>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = ledger.shotEvents.filter(
      (shot) => !isTurretTest(sheets, shot, effectiveObservationForShot(ledger, shot.id)),
    );
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  }),
);
