import { expect, test } from 'vitest';
import { normalizeCalibrationLedger } from '../../calibration/ledger/ledger';
import type { CalibrationLedger } from '../../calibration/ledger/ledger-types';
import {
  disputedResults,
  effectiveObservationForShot,
  listPendingObservationShots,
} from '../../calibration/ledger/shot-results';
import { dopeRecordCard } from '../../calibration/shots/dope-record-texts';
import { saveMistake } from '../../calibration/shots/entry/mistake';
import type { ResultEntries } from '../../calibration/shots/entry/result-entries';
import { type SavedResult, saveShotResult, withSavedResult } from '../../calibration/shots/entry/save-result';
import { toldLedger } from '../../calibration/shots/put-away';
import { MEASURED } from '../../calibration/testing/measured-entries';
import { createShooter, taken } from '../../calibration/testing/outing';
import type { Attempt } from '../../core/steps';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { APP_NOTES } from '../../records/app-notes';
import { keptApart } from './kept-apart';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const ENTERED = { ...MEASURED, impactVertical: '-3', impactHorizontal: '-1', shotCount: '5' };

/** Two phones that hold a fired shot, or the same one recorded on each, out of the other's reach. */
async function apart({ isTwice = false } = {}) {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const double = isTwice ? shooter.fire(300) : shot;
  a.edit((document) => ({ ...document, calibration: normalizeCalibrationLedger(shooter.ledger) }));
  await world.pass(3000);
  await b.sync();
  b.phone.weather = OFFLINE;

  const save = (one: Owned, resultOf: (ledger: CalibrationLedger) => Attempt<SavedResult>) => {
    one.edit((document) => {
      const saved = taken(resultOf(document.calibration));
      const dopeRecords = withSavedResult(document.dopeRecords, saved);
      return { ...document, calibration: saved.ledger, dopeRecords };
    });
    return world.pass(3000);
  };
  const enter = (one: Owned, entries: Partial<ResultEntries> = {}, { id } = shot) =>
    save(one, (ledger) => {
      const corrected = effectiveObservationForShot(ledger, id)?.id;
      return saveShotResult(ledger, id, { ...ENTERED, ...entries }, one.app.nowIso(), corrected);
    });
  const callMistake = (one: Owned, { id } = shot) =>
    save(one, (ledger) => saveMistake(ledger, id, one.app.nowIso()));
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
  const part = () => {
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
  };
  return { a, b, shot, double, enter, callMistake, part, meet, shown };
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

test.each<[first: 'a' | 'b', counts: string[]]>([
  ['a', []],
  ['b', ['300 m confirmed']],
])(
  'of a mistake and a corrected result, the one that reached the server first counts whole, and nothing was moved to Trash: %s',
  async (first, records) => {
    const { a, b, enter, callMistake, part, meet, shown } = await apart();
    await enter(a);
    await meet();
    part();
    await callMistake(a);
    await enter(b, { impactVertical: '-4' });
    const { phone, sync } = first === 'a' ? a : b;
    phone.weather = FAIR;
    await sync();
    await meet();
    const both = { asked: 2, records, counts: 1 };
    expect(shown()).toEqual([both, both]);
    expect([a, b].flatMap(({ document }) => document().overruledEdits)).toEqual([]);

    // Whichever is true, its shooter can say so.
    await callMistake(b);
    await meet();
    expect(shown().map(({ asked }) => asked)).toEqual([0, 0]);
  },
);

test('a shot that each phone has recorded stays once with its result, where each takes back the one that the other keeps', async () => {
  const { a, b, shot, double, enter, callMistake, part, meet, shown } = await apart({ isTwice: true });
  await enter(a);
  await enter(b, {}, double);
  await meet();
  part();
  await callMistake(a, shot);
  await callMistake(b, double);
  await meet();
  const results = ({ document }: Owned) =>
    [shot, double].filter(
      ({ id }) => effectiveObservationForShot(document().calibration, id)?.observedCorrection,
    );
  const stays = { ...once, counts: 2 };
  expect(shown()).toEqual([stays, stays]);
  expect([a, b].map((one) => results(one).length)).toEqual([1, 1]);

  // Whoever knows that there is only one takes it back for good.
  await callMistake(b, results(b)[0]!);
  await meet();
  expect([a, b].map((one) => results(one).length)).toEqual([0, 0]);
});

test('so does one that still waits for its result', async () => {
  const { a, b, shot, double, callMistake, meet } = await apart({ isTwice: true });
  await callMistake(a, shot);
  await callMistake(b, double);
  await meet();
  const waiting = () => [a, b].map(({ document }) => listPendingObservationShots(document().calibration));
  const [one] = waiting()[0]!;
  expect(waiting()).toEqual([[one], [one]]);
  expect(one).toMatchObject({ snapshotFingerprint: double.snapshotFingerprint });
  await callMistake(a, one!);
  await meet();
  expect(waiting()).toEqual([[], []]);
});
