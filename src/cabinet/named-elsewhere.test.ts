import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { namedElsewhere } from './named-elsewhere';
import { own, workspace } from './testing/workspace';

test('whoever puts away what plans, shots or calibrations name reads of them', () => {
  const shooter = createShooter();
  shooter.calibrate();
  const { rifle, load, ledger } = shooter;
  const fitted = ledger.dopeObservations[0]!;
  shooter.fire(600);
  const unused = shooter.enterResult(shooter.fire(300)).dopeRecord!.id;
  const publishedCharges = [{ rifleId: 'rifle' }];
  const printedTargets = [{ printedForLoadId: load.id }];
  const document = {
    ...workspace(),
    calibration: shooter.ledger,
    ...{ publishedCharges, targetPhotoWorkspace: { printedTargets } },
  } as unknown as LocalData;
  const named = (ref: PersonalItemRef) => namedElsewhere(document, ref).map(({ what }) => what);
  expect(named({ kind: 'rifle', id: rifle.id })).toEqual(['Range Days', 'shots without a result']);
  expect(named({ kind: 'load', id: load.id })).toEqual([
    'Range Days',
    'shots without a result',
    'printed targets',
  ]);
  expect(named(own('rifle'))).toEqual(['plans in LOAD DEVELOPMENT']);
  expect(named({ kind: 'dopeRecord', id: `dope-${fitted.id}` })).toEqual(['a calibration rests on it']);
  expect(named({ kind: 'dopeRecord', id: unused })).toEqual([]);
});
