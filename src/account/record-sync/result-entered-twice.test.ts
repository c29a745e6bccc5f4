import { expect, test } from 'vitest';
import { normalizeCalibrationLedger } from '../../calibration/ledger/ledger';
import { disputedResults, effectiveObservationForShot } from '../../calibration/ledger/shot-results';
import { dopeRecordCard } from '../../calibration/shots/dope-record-texts';
import type { ResultEntries } from '../../calibration/shots/entry/result-entries';
import { saveShotResult, withSavedResult } from '../../calibration/shots/entry/save-result';
import { toldLedger } from '../../calibration/shots/put-away';
import { MEASURED } from '../../calibration/testing/measured-entries';
import { createShooter, taken } from '../../calibration/testing/outing';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { APP_NOTES } from '../../records/app-notes';
import { keptApart } from './kept-apart';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const ENTERED = { ...MEASURED, impactVertical: '-3', impactHorizontal: '-1', shotCount: '5' };

/** Two phones that hold a fired shot, each out of the other's reach. */
async function apart() {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  const shooter = createShooter();
  const shot = shooter.fire(300);
  a.edit((document) => ({ ...document, calibration: normalizeCalibrationLedger(shooter.ledger) }));
  await world.pass(3000);
  await b.sync();
  b.phone.weather = OFFLINE;

  const enter = (one: Owned, entries: Partial<ResultEntries> = {}) => {
    one.edit((document) => {
      const corrected = effectiveObservationForShot(document.calibration, shot.id)?.id;
      const saved = taken(
        saveShotResult(
          document.calibration,
          shot.id,
          { ...ENTERED, ...entries },
          one.app.nowIso(),
          corrected,
        ),
      );
      const dopeRecords = withSavedResult(document.dopeRecords, saved);
      return { ...document, calibration: saved.ledger, dopeRecords };
    });
    return world.pass(3000);
  };
  async function meet() {
    for (const { phone } of [a, b]) phone.weather = FAIR;
    await world.pass(MINUTE);
    for (const one of [a, b, a]) await one.sync();
  }
  /** What each phone shows of it. */
  const shown = () =>
    [a, b].map(({ document }) => {
      const now = document();
      const visible = now.dopeRecords.filter(isPersonalItemVisible);
      return {
        asked: disputedResults(now.calibration).length + keptApart(now).length,
        records: visible.map((record) => dopeRecordCard(record, now, shooter.rifle).title),
        counts: toldLedger(now).shotEvents.length,
      };
    });
  return { a, b, enter, meet, shown };
}

const once = { asked: 0, records: ['300 m confirmed'], counts: 1 };

test.each<[string, Partial<ResultEntries>]>([
  ['alike', {}],
  ['from one photo', { notes: `${APP_NOTES.photo} target-evidence-2.` }],
  ['in another unit', { impactVertical: '-30', impactHorizontal: '-10', impactUnit: 'mm' }],
])('a result that two phones entered %s is one, and nobody is asked', async (_, entries) => {
  const { a, b, enter, meet, shown } = await apart();
  await enter(a);
  await enter(b, entries);
  await meet();
  expect(shown()).toEqual([once, once]);
});

test('once its shooter has said which of two results is right, no record says that they differ', async () => {
  const { a, b, enter, meet, shown } = await apart();
  await enter(a);
  await enter(b, { impactVertical: '-4' });
  await meet();
  const disputed = { asked: 2, records: expect.arrayContaining(['300 m doesn’t count: two phones differ']) };
  expect(shown()).toEqual([expect.objectContaining(disputed), expect.objectContaining(disputed)]);
  await enter(b, { impactVertical: '-4' });
  await meet();
  expect(shown()).toEqual([once, once]);
});

test('what one phone has corrected out of reach is still asked for, also where its first result was the same', async () => {
  const { a, b, enter, meet, shown } = await apart();
  await enter(a);
  await enter(b);
  await enter(b, { impactVertical: '+3' });
  await meet();
  expect(shown().map(({ asked }) => asked)).toEqual([2, 2]);
});
