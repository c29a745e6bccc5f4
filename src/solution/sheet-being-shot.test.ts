import { expect, test } from 'vitest';
import { shot } from '../calibration/testing/ledger-fixture';
import type { LocalData } from '../document/local-data';
import { nowIso } from '../shared/times';
import { createPrintableTarget } from '../targets/calibration/printable-target';
import { likelySheet, sheetsFor } from './sheet-being-shot';

const sheet = (letter: string) =>
  createPrintableTarget({ targetId: `QNT-${letter.repeat(12)}`, mode: 'zero-group', paperSize: 'a4' });
const done = sheet('A');
const planned = sheet('B');
const free = sheet('C');
const at300 = sheet('D');
const at600 = sheet('E');
const longAgo = sheet('F');
const ofOther = sheet('H');

const document = {
  calibration: {
    rangeDays: [
      {
        events: [],
        loadId: 'l1',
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
  targetPhotoWorkspace: { printedTargets: [ofOther, longAgo, done, planned, free, at300, at600] },
} as unknown as LocalData;

test('a shot may go at the sheets that hang where it goes, that are carried on, or that nobody has shot at', () => {
  expect(sheetsFor(document, 600)).toEqual([
    { sheet: at600, distanceM: 600, wasShot: true },
    { sheet: at300, distanceM: 300, wasShot: true },
    { sheet: free, distanceM: undefined, wasShot: false },
    { sheet: planned, distanceM: 500, wasShot: false, plannedLoadId: 'l1' },
    { sheet: ofOther, distanceM: 450, wasShot: false, plannedLoadId: 'l2' },
  ]);
});

test.each([
  ['one that nobody has shot at', 600, free, free],
  ['one that hangs there', 600, at600, at600],
  ['one that hangs elsewhere', 600, at300, at600],
  ['one that is planned for another distance', 400, planned, null],
  ['one that is planned for this load', 500, planned, planned],
  ['one that is planned for another load', 450, ofOther, null],
  ['one whose planned shot was fired', 400, done, null],
  ['one that wasn’t printed', 400, sheet('G'), sheet('G')],
])('with %s in use, the likely sheet at %i m', (_, distanceM, inUse, likely) => {
  expect(likelySheet(document, { distanceM, loadId: 'l1' }, inUse)).toEqual(likely);
});
