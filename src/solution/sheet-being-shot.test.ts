/*
 * Checks which printed sheets a shot may go at, how they are told apart, and which one is taken as
 * likely. A shared document holds prints in different states: shot, planned, printed for a load or
 * a distance, or plain. Some tests read it as it stands, others change it or build a small one of
 * their own. Later entries of printedTargets count as printed later and come out first, so the
 * order of these arrays is part of what is tested. Results are compared with bare sheets, because
 * the target is built anew from each print.
 */
import { expect, test } from 'vitest';
import { observation, shot } from '../calibration/testing/ledger-fixture';
import type { LocalData } from '../document/local-data';
import { nowIso } from '../shared/times';
import { createPrintableTarget } from '../targets/calibration/printable-target';
import { likelySheet, offeredSheets, sheetNote, sheetsFor } from './sheet-being-shot';

const sheet = (letter: string) =>
  createPrintableTarget({ targetId: `QNT-${letter.repeat(12)}`, mode: 'zero-group', paperSize: 'a4' });
const done = sheet('A');
const planned = sheet('B');
const free = sheet('C');
/**
 * Shot today at 300 m, so it may have been carried along and is offered at 600 m, yet it is never
 * the likely sheet there.
 */
const at300 = sheet('D');
const at600 = sheet('E');
const longAgo = sheet('F');
const ofOther = sheet('H');
/**
 * Names a load but no distance, so only the load can rule it out.
 */
const printedForOther = { ...sheet('I'), printedForLoadId: 'l2' };
/**
 * The fixture's own load id, so that prints, plan rows and fired shots agree on the load; 'l2' is
 * the other one.
 */
const { id: loadId } = shot('', 100).snapshot.load;
const printedFor = (letter: string, printedForM: number) => ({
  ...sheet(letter),
  printedForM,
  printedForLoadId: loadId,
});

/**
 * Rifles and loads are left out, hence the cast. Four shot sheets are fewer than the twelve that
 * may be offered, so none drops out by count.
 */
const document = {
  calibration: {
    rangeDays: [
      {
        events: [],
        loadId: loadId,
        rows: [
          { targetId: done.targetId, distanceM: 600 },
          { targetId: planned.targetId, distanceM: 500 },
        ],
      },
      { events: [], loadId: 'l2', rows: [{ targetId: ofOther.targetId, distanceM: 450 }] },
    ],
    dopeObservations: [],
    calibrationWorkflowEvents: [],
    shotEvents: [
      shot('0', 300, { targetId: longAgo.targetId }),
      shot('1', 600, { targetId: done.targetId }),
      shot('2', 300, { targetId: at300.targetId, usedAt: nowIso() }),
      shot('3', 600, { targetId: at600.targetId }),
    ],
  },
  targetPhotoWorkspace: {
    printedTargets: [
      printedFor('J', 200),
      printedFor('K', 250),
      printedForOther,
      ofOther,
      longAgo,
      done,
      planned,
      free,
      at300,
      at600,
    ],
  },
} as unknown as LocalData;

test('a shot may go at the sheets that hang where it goes, that are carried on, or that nobody has shot at', () => {
  // Two prints are missing: done was both planned and shot, and longAgo was shot at 300 m and not
  // today. The rest come in reverse order of printing.
  expect(sheetsFor(document, 600)).toEqual([
    { sheet: at600, distanceM: 600, wasShot: true, forLoadId: loadId },
    { sheet: at300, distanceM: 300, wasShot: true, forLoadId: loadId },
    { sheet: free, distanceM: undefined, wasShot: false },
    { sheet: planned, distanceM: 500, wasShot: false, forLoadId: loadId },
    { sheet: ofOther, distanceM: 450, wasShot: false, forLoadId: 'l2' },
    { sheet: sheet('I'), distanceM: undefined, wasShot: false, forLoadId: 'l2' },
    { sheet: sheet('K'), distanceM: undefined, wasShot: false, forLoadId: loadId, printedForM: 250 },
    { sheet: sheet('J'), distanceM: undefined, wasShot: false, forLoadId: loadId, printedForM: 200 },
  ]);
});

test('sheets that were printed for one distance are told apart by rifle and load, and by their holes', () => {
  const rifles = [{ id: 'r2', name: 'Old Karl' }];
  const loads = [{ id: 'l2', rifleId: 'r2', name: 'OK1' }];
  const named = { ...document, rifles, loads } as LocalData;
  const notes = sheetsFor(named, 600).map((hung) => sheetNote(named, loadId, hung));
  // These follow the order of sheetsFor: at600, at300, free, planned, then ofOther, I, K and J.
  // The free sheet names no load and counts as one of the load in use, so its note is empty.
  expect(notes).toEqual([
    ...['has holes', 'has holes', '', ''],
    ...['for Old Karl · OK1', 'for Old Karl · OK1', '', ''],
  ]);
});

test('each sheet of a pile is offered once, those first that nobody has shot at', () => {
  const pile = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map(sheet);
  const shotAgain = pile[7]!;
  // Shot i was fired 100 − i seconds ago, the first 100 and the last 80 seconds, so that times
  // rise with the index.
  const usedAt = (i: number) => new Date(Date.now() - 1000 * (100 - i)).toISOString();
  const document = {
    calibration: {
      rangeDays: [],
      dopeObservations: [],
      shotEvents: [...pile.slice(6), shotAgain].map(({ targetId }, i) =>
        shot(`${i}`, 100, { targetId, usedAt: usedAt(i) }),
      ),
    },
    // Printed once more, a sheet lies on top.
    targetPhotoWorkspace: { printedTargets: [...pile, { ...pile[3] }] },
  } as unknown as LocalData;
  const offered = offeredSheets(sheetsFor(document, 100)).map((hung) => hung.sheet);
  // The reprint puts index 3 on top, and its older entry must not appear a second time.
  expect(offered.slice(0, 6)).toEqual([3, 5, 4, 2, 1, 0].map((i) => pile[i]));
  // The limit counts sheets by their last shot. Of the twenty that were shot, twelve stay: index
  // 7, shot last of all, and 15 to 25. Index 6 and 8 to 14 drop out although they were shot at 100
  // m too. Those that stay keep the order of printing, which puts index 7 at the end.
  expect(offered.slice(6)).toEqual([...pile.slice(-11).reverse(), shotAgain]);
  // Unshot sheets come before the one in use, but none of them says a distance, so none replaces
  // it.
  expect(likelySheet(document, { distanceM: 100, loadId }, shotAgain)).toEqual(shotAgain);
});

// When the sheet in use doesn't fit, only one that was shot or that says its distance can step in:
// at600 at 600 m, J at 200 m. At 400 m just the free sheet passes the filter, and being neither,
// it is left aside and the result is null.
test.each([
  ['one that nobody has shot at', 600, free, free],
  ['one that hangs there', 600, at600, at600],
  ['one that hangs elsewhere', 600, at300, at600],
  ['one that is planned for another distance', 400, planned, null],
  ['one that is planned for this load', 500, planned, planned],
  ['one that is planned for another load', 450, ofOther, null],
  ['one that was printed for another load', 400, sheet('I'), null],
  ['one that was printed for another load', 200, sheet('I'), sheet('J')],
  ['one that was printed for another distance', 200, sheet('K'), sheet('J')],
  ['the only one that was printed for a load, at another distance', 400, sheet('K'), null],
  ['one whose planned shot was fired', 400, done, null],
  ['one that wasn’t printed', 400, sheet('G'), null],
  ['one that wasn’t printed', 200, sheet('G'), sheet('J')],
])('with %s in use, the likely sheet at %i m', (_, distanceM, inUse, likely) => {
  expect(likelySheet(document, { distanceM, loadId }, inUse)).toEqual(likely);
});

test('a paper that was printed for this distance since goes before the one that was shot', () => {
  const withPrint = (...printed: object[]) => ({
    ...document,
    targetPhotoWorkspace: { printedTargets: printed } as never,
  });
  const solution = { distanceM: 600, loadId };
  const fresh = printedFor('L', 600);
  // Printed last, the fresh paper comes ahead of the shot one, and only sheets ahead of it are
  // searched for a newer one.
  expect(likelySheet(withPrint(at600, fresh), solution, at600)).toEqual(sheet('L'));
  expect(likelySheet(withPrint(fresh, at600), solution, at600)).toEqual(at600);
});

test('a sheet that was measured on an earlier day hangs nowhere any more', () => {
  const likelyAfter = (usedAt: string) => {
    const fired = shot('0', 600, { targetId: at600.targetId, usedAt });
    const measured = observation('o', fired, { rawEvidence: { method: 'dead_centre' } as never });
    const calibration = { ...document.calibration, shotEvents: [fired], dopeObservations: [measured] };
    const workspace = { printedTargets: [at600] } as never;
    return likelySheet({ calibration, targetPhotoWorkspace: workspace }, { distanceM: 600, loadId }, at600);
  };
  expect(likelyAfter(nowIso())).toEqual(at600);
  // sheetsFor still lists this sheet, as it was shot at 600 m. It is ruled out by being measured
  // while its last shot is not of today, and no other print is left.
  expect(likelyAfter('2026-05-01T08:00:00.000Z')).toBeNull();
});

test('a sheet to try the turret with is only shot at by whoever names it: a group at the zero would pass for such a try', () => {
  const tracking = createPrintableTarget({ mode: 'scope-tracking', paperSize: 'a4' });
  const [zero, printed] = [printedFor('L', 100), { ...tracking, printedForM: 100 }];
  const solution = { distanceM: 100, loadId };
  const usedAt = nowIso();
  // Once without a shot and once with one fired today: holes must not make the tracking sheet
  // likely either.
  for (const shotEvents of [[], [shot('0', 100, { targetId: tracking.targetId, usedAt })]]) {
    const likelyOf = (...printedTargets: object[]) =>
      likelySheet(
        {
          calibration: { ...document.calibration, rangeDays: [], shotEvents },
          targetPhotoWorkspace: { printedTargets } as never,
        },
        solution,
        tracking,
      );
    expect(likelyOf(zero, printed)).toEqual(sheet('L'));
    expect(likelyOf(printed)).toBeNull();
    // With nothing printed, the sheet in use would be returned as it is, were it not for tracking.
    expect(likelyOf()).toBeNull();
  }
});

test('the sheet of one load isn’t taken for that of the next, which hangs on another frame', () => {
  const solution = { distanceM: 600, loadId: 'l2' };
  expect(likelySheet(document, solution, at600)).toBeNull();
});
