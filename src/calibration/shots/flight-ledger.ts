import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { toldLedger } from './put-away';
import { withoutOpenScopes } from './scope/open-scope';
import { withScopesAsKnown } from './scope/scope-then';
import { isTurretTest, turretTests } from './turret-tests';

export type Shots = Pick<
  LocalData,
  'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'rifles' | 'zeroings'
>;

/**
 * What the shots tell of how a load flies, by what is known of their scopes now: those that tried the turret tell nothing of that, nor
 * do those of which only their owner knows with which scope they were fired.
 */
export const flightLedger = (document: Shots): CalibrationLedger =>
  withScopesAsKnown(document, withoutOpenScopes(document.rifles)(firedToHit(document)));

/** The same with what their owner hasn’t told yet. */
export const firedToHit = (document: Shots): CalibrationLedger =>
  withoutTurretTests(turretTests(document))(toldLedger(document));

const withoutTurretTests = remembered((sheets: ReadonlySet<string>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = ledger.shotEvents.filter((shot) => !isTurretTest(sheets, ledger, shot));
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  }),
);
