import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import type { LocalData } from '../../document/local-data';
import { lastChanges } from '../../records/mounted-since';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { shotsOfOpenScope, withoutOpenScopes } from './open-scope';
import { toldLedger } from './put-away';
import { withScopesAsKnown } from './scope-then';
import { isTurretTest, turretTests } from './turret-tests';

type Shots = Pick<LocalData, 'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'rifles' | 'zeroings'>;

/**
 * What the shots tell of how a load flies, by what is known of their scopes now: those that tried the turret tell nothing of that, nor
 * do those of which only their owner knows with which scope they were fired.
 */
export const flightLedger = (document: Shots): CalibrationLedger =>
  withScopesAsKnown(document, withoutOpenScopes(document.rifles)(firedToHit(document)));

const firedToHit = (document: Shots): CalibrationLedger =>
  withoutTurretTests(turretTests(document))(toldLedger(document));

/** How many shots of this rifle and load wait for their owner's word on the scope that they were fired with. */
export function countOfOpenScope(
  document: Shots,
  { rifleId, loadId }: Pick<BallisticSolution, 'rifleId' | 'loadId'>,
): number {
  const open = shotsOfOpenScope(document.rifles)(firedToHit(document));
  const rifle = open.size > 0 && document.rifles.find(({ id }) => id === rifleId);
  const asked = rifle && lastChanges(rifle).find(({ parts }) => parts.includes('scope'));
  if (!asked) return 0;
  return [...open].filter(
    ({ usedAt, snapshot }) =>
      usedAt > asked.before && snapshot.rifle.id === rifleId && snapshot.load.id === loadId,
  ).length;
}

const withoutTurretTests = remembered((sheets: ReadonlySet<string>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = ledger.shotEvents.filter(
      (shot) => !isTurretTest(sheets, shot, effectiveObservationForShot(ledger, shot.id)),
    );
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  }),
);
