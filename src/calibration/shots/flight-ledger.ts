import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { toldLedger } from './put-away';
import { withScopesAsKnown } from './scope-then';
import { turretTests } from './turret-tests';

type Shots = Pick<LocalData, 'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'rifles' | 'zeroings'>;

/** What the shots tell of how a load flies, by what is known of their scopes now: those that tried the turret tell nothing of that. */
export const flightLedger = (document: Shots): CalibrationLedger =>
  withScopesAsKnown(document, withoutShotsAt(turretTests(document))(toldLedger(document)));

const withoutShotsAt = remembered((tests: ReadonlySet<string>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = ledger.shotEvents.filter(({ targetId }) => !tests.has(targetId));
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  }),
);
