import { expect, test } from 'vitest';
import type { DevelopmentBatch, DevelopmentRun } from '../records/run-types';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import { fingerprinted } from '../values/fingerprint';
import { joinedBatch } from './batch-versions';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches, roundsLeft } from './reload-batches';
import { boxesInDoubt, codeOnBox, countedAnew, isTakenFrom, takenOver } from './taken-over';

const ready = createReadyPlan();
const first = createRun(ready);
const runOf = (id: string): DevelopmentRun => ({ ...first, id });
const boxOf = (run: DevelopmentRun) => createDevelopmentReloadBatches({ revision: ready.revision, run })[0]!;

const counted = (batch: DevelopmentBatch, actualRoundsLoaded: number, minute: number) =>
  confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded, loadedAt: `2026-05-01T08:0${minute}:00.000Z` });
const loaded = counted(boxOf(first), 5, 1);

const takenFor = (run: DevelopmentRun, box = loaded, left = 5) => {
  const [filled, former] = takenOver(
    { batch: boxOf(run), actualRoundsLoaded: left, notes: '' },
    { box, left },
  );
  return { filled: filled!, former: former! };
};

/** The first run with so many shots at its first point. */
const shot = (actualShotsFired: number): DevelopmentRun => ({
  ...first,
  results: first.results.map((result, i) => (i === 0 ? { ...result, actualShotsFired } : result)),
});

const asked = (developmentBatches: DevelopmentBatch[], fired = 0) =>
  boxesInDoubt({ developmentBatches, runs: [shot(fired), runOf('later'), runOf('other')] }).map(
    ({ box, left, perhaps }) => [box.runId, left, perhaps],
  );

test.each([
  ['as many', 5, 0],
  ['two more', 7, 2],
])(
  'a phone that hasn’t heard that rounds were taken over may confirm %s in their former box',
  (_, count, left) => {
    const { filled, former } = takenFor(runOf('later'));
    const there = counted(loaded, count, 2);
    const joined = joinedBatch(former, there);
    expect(joined).toEqual(joinedBatch(there, former));
    expect(joined.actualRoundsLoaded).toBe(left);
    expect(asked([joined, filled])).toEqual([]);
    const anew = counted(joined, 6, 3);
    expect([anew, joinedBatch(anew, joined)].map(({ actualRoundsLoaded }) => actualRoundsLoaded)).toEqual([
      6, 6,
    ]);
    expect(asked([anew, filled], 1)).toEqual([]);
    // An older release takes the other phone's count for the last word.
    const { fingerprint, ...content } = { ...joined, actualRoundsLoaded: count };
    expect(joinedBatch(fingerprinted(content), joined).actualRoundsLoaded).toBe(left);
  },
);

test('shots that are noted late in the former run are asked about where its rounds are by now', () => {
  const { filled, former } = takenFor(runOf('later'));
  expect(asked([former, filled], 0)).toEqual([]);
  expect(asked([former, filled], 2)).toEqual([['later', 5, 3]]);
  const known = { developmentBatches: [former, filled], runs: [shot(2)] };
  const again = (actualRoundsLoaded: number) =>
    countedAnew({ batch: filled, actualRoundsLoaded, notes: '' }, known);
  expect(asked([former, again(3)], 2)).toEqual([]);
  // Whoever has counted them all the same hears of it only once more is noted.
  expect(asked([former, again(5)], 2)).toEqual([]);
  expect(asked([former, again(5)], 3)).toEqual([['later', 5, 4]]);
  const next = takenFor(runOf('other'), filled);
  expect(asked([former, next.former, next.filled], 2)).toEqual([['other', 5, 3]]);
});

test('rounds that two phones have taken over, each for another run, are asked about in both', () => {
  const [here, there] = [takenFor(runOf('later')), takenFor(runOf('other'))];
  const former = joinedBatch(here.former, there.former);
  const both = [former, here.filled, there.filled];
  expect(former.actualRoundsLoaded).toBe(0);
  expect(asked(both)).toEqual([
    ['later', 5, 0],
    ['other', 5, 0],
  ]);
  // Nor does it matter what is loaded for the first run since.
  expect(asked([counted(former, 4, 9), here.filled, there.filled])).toHaveLength(2);
  const known = { developmentBatches: both, runs: [first] };
  const answer = (rounds: number) =>
    countedAnew({ batch: there.filled, actualRoundsLoaded: rounds, notes: '' }, known);
  expect(asked([former, here.filled, answer(0)])).toEqual([]);
  expect(asked([former, here.filled, answer(5)])).toEqual([['later', 5, 0]]);
});

test('two phones may take the same rounds over for one run', () => {
  // One of them was fired before, and only one phone has heard of that.
  const [here, there] = [takenFor(runOf('later')), takenFor(runOf('later'), loaded, 4)];
  const former = joinedBatch(here.former, there.former);
  const filled = joinedBatch(here.filled, there.filled);
  expect(roundsLeft(former, { actualShotsFired: 1 })).toBe(0);
  expect(codeOnBox(filled, [former, filled])).toBe(loaded.batchCode);
});

test('rounds that two phones have taken over for one run out of different boxes are all there', () => {
  const second = counted(boxOf(runOf('other')), 3, 1);
  const [here, there] = [takenFor(runOf('later')), takenFor(runOf('later'), second, 3)];
  const filled = joinedBatch(here.filled, there.filled);
  expect(filled).toEqual(joinedBatch(there.filled, here.filled));
  const all = [here.former, there.former, filled];
  expect(all.map(({ actualRoundsLoaded }) => actualRoundsLoaded)).toEqual([0, 0, 8]);
  expect(codeOnBox(filled, all)).toBe(
    [loaded, second]
      .map(({ batchCode }) => batchCode)
      .sort()
      .join(' + '),
  );
  const known = { developmentBatches: all, runs: [first] };
  const again = countedAnew({ batch: filled, actualRoundsLoaded: 7, notes: '' }, known);
  expect(joinedBatch(filled, again).actualRoundsLoaded).toBe(7);
  expect(asked([here.former, there.former, again])).toEqual([]);
});

test('the code of their box stays with rounds that older releases have counted or taken over', () => {
  const { filled, former } = takenFor(runOf('later'));
  const again = counted(filled, 4, 9);
  expect(codeOnBox(again, [former, again])).toBe(loaded.batchCode);
  const anew = counted(counted(filled, 0, 8), 5, 9);
  expect(codeOnBox(anew, [former, anew])).toBe(anew.batchCode);

  const own = counted(boxOf(runOf('later')), 5, 2);
  const emptied = {
    ...loaded,
    confirmations: [...loaded.confirmations, { ...own.confirmations[0]!, actualRoundsLoaded: 0 }],
  };
  expect(codeOnBox(own, [emptied, own])).toBe(loaded.batchCode);
  expect([emptied, own].map((box) => isTakenFrom(box, [emptied, own]))).toEqual([true, false]);
});

test('each box is asked about beside those that share its rounds, and not beside those of all years', () => {
  let looks = 0;
  const watched = (box: DevelopmentBatch, id: string): DevelopmentBatch => ({
    ...box,
    id,
    get confirmations() {
      looks += 1;
      return box.confirmations;
    },
  });
  const years = Array.from({ length: 200 }, (_, i) => {
    const { filled, former } = takenFor(
      runOf('later'),
      counted({ ...boxOf(first), id: `former ${i}` }, 5, 1),
    );
    return [watched(former, former.id), watched(filled, `filled ${i}`)];
  }).flat();
  expect(asked(years)).toEqual([]);
  for (const box of years) codeOnBox(box, years);
  expect(looks / years.length).toBeLessThan(100);
});
