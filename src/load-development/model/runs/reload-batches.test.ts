/*
 * Checks the boxes of a run: the codes on them, the counts confirmed for them, the joining of two
 * phones' versions and the ties to their run. The tests share one plan, one run and its first box.
 * Counts are made from that box or from a version that came of it, and which version a count
 * starts from decides whether it knew of another one.
 */
import { expect, test } from 'vitest';
import type { DevelopmentBatch, DevelopmentRun } from '../records/run-types';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import { contradictingCounts, joinedBatch } from './batch-versions';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from './reload-batches';

const ready = createReadyPlan();
const { revision } = ready;
const run = createRun(ready);
const [batch] = createDevelopmentReloadBatches({ revision, run });

/**
 * Only the title, the given members of the run and the boxes that exist already vary; the rest
 * stays that of the shared plan, so that codes can be compared.
 */
const boxesOf = (title: string, members: Partial<DevelopmentRun> = {}, existing?: DevelopmentBatch[]) =>
  createDevelopmentReloadBatches({ revision: { ...revision, title }, run: { ...run, ...members }, existing });

// A name has at most 24 characters and ends at a whole word where it can: “Conventional charge
// weight” would have 26, so “weight” goes. A single word of 40 letters is cut at 24.
test.each([
  ['Summer ladder', 'Summer ladder'],
  ['(Frühjahr)  Küche!', 'Frühjahr Küche'],
  ['***', 'RUN'],
  // No number may pass for their charge.
  ['Ladder 41.7 gr, N150', 'Ladder'],
  ['Conventional charge-weight groups', 'Conventional charge'],
  ['x'.repeat(40), 'x'.repeat(24)],
])('on the boxes of the plan %j stands %s', (title, name) => {
  const codes = boxesOf(title).map(({ batchCode }) => batchCode);
  expect(codes).toHaveLength(3);
  for (const [i, code] of codes.entries()) expect(code).toMatch(new RegExp(`^${name} [A-Z]{4}-P${i + 1}$`));
});

test('the mark of a run reads like no charge on any box', () => {
  // The ending -P1 is taken off first, as its digit is the place of the test point and not part of
  // the mark.
  const runs = Array.from({ length: 300 }, (_, i) => boxesOf('Ladder', { id: `run ${i}` })[0]!);
  expect(runs.filter(({ batchCode }) => /\d/.test(batchCode.replace(/-P1$/, '')))).toEqual([]);
});

test('no two boxes of rounds have one code, also on phones that have never met', () => {
  const ofPhone = (id: string) => boxesOf('Ladder', { id })[0]!.batchCode;
  expect(ofPhone('here')).toBe(ofPhone('here'));
  expect(ofPhone('here')).not.toBe(ofPhone('there'));
  // The run is the same, so its mark is too; only the boxes handed in as existing bring the -2.
  const again = boxesOf('Ladder', {}, boxesOf('Ladder'));
  expect(again[0]!.batchCode).toBe(boxesOf('Ladder')[0]!.batchCode.replace('-P1', '-2-P1'));
});

test('each count of loaded rounds is kept', () => {
  const loaded = confirmDevelopmentReloadBatch({
    batch: batch!,
    actualRoundsLoaded: 6,
    notes: ' One spare ',
  });
  expect(loaded).toMatchObject({ status: 'loaded', actualRoundsLoaded: 6, notes: 'One spare' });
  // A count without notes keeps those that stand there, and a count of none adds a confirmation
  // rather than removing the 6.
  const none = confirmDevelopmentReloadBatch({ batch: loaded, actualRoundsLoaded: 0 });
  expect(none).toMatchObject({
    status: 'planned',
    notes: 'One spare',
    confirmations: [{ actualRoundsLoaded: 6 }, { actualRoundsLoaded: 0 }],
  });
  expect(new Set([batch, loaded, none].map((each) => each!.fingerprint)).size).toBe(3);
  for (const actualRoundsLoaded of [-1, 2.5, 10_001]) {
    expect(() => confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded })).toThrow(
      'Actual rounds loaded must be a whole number from 0 to 10000.',
    );
  }
});

test.each([
  ['the later stands', 10, 3, 3],
  ['the later stands, also when it is the greater one', 3, 10, 10],
  ['none forgets no rounds that the other one has counted', 10, 0, 10],
])('of two phones’ counts of one box %s, until somebody counts again', (_, first, second, standing) => {
  const confirmed = (of: DevelopmentBatch, actualRoundsLoaded: number, minute: number) =>
    confirmDevelopmentReloadBatch({
      batch: of,
      actualRoundsLoaded,
      loadedAt: `2026-05-01T08:0${minute}:00.000Z`,
    });
  // Both count from the same unconfirmed box, so neither version contains the other's count. The
  // later loadedAt then decides, except where just one of them has counted any rounds: 10 stands
  // against a later 0.
  const [here, there] = [confirmed(batch!, first, 1), confirmed(batch!, second, 2)];
  const joined = joinedBatch(here, there);
  expect(joined).toMatchObject({
    actualRoundsLoaded: standing,
    confirmations: [{ actualRoundsLoaded: first }, { actualRoundsLoaded: second }],
  });
  expect(joinedBatch(there, here)).toEqual(joined);
  expect(contradictingCounts(joined)).toEqual([first, second].sort((a, b) => a - b));
  // Made from the joined version, this count knows of both, which leaves it as the only latest
  // one.
  const again = confirmed(joined, 4, 3);
  expect(contradictingCounts(again)).toEqual([]);
  // Two counts that never met contradict each other only by their numbers: 6 and 6 agree.
  expect(contradictingCounts(joinedBatch(confirmed(here, 6, 4), confirmed(there, 6, 5)))).toEqual([]);
  // An older version that comes back has no confirmation that the new one lacks, so nothing
  // changes.
  for (const earlier of [joined, here, there]) expect(joinedBatch(again, earlier)).toEqual(again);
});

test('what two phones have noted at one box without having met stands there together, until somebody who reads both writes anew', () => {
  const noted = (of: DevelopmentBatch, notes: string, minute: number, powderLot?: string) =>
    confirmDevelopmentReloadBatch({
      ...{ batch: of, actualRoundsLoaded: 3, notes, powderLot },
      loadedAt: `2026-05-01T08:0${minute}:00.000Z`,
    });
  const before = noted(batch!, 'Blue box', 1);
  const here = noted(before, 'Blue box\nOne has a double charge, do not fire', 2, 'Lot 7');
  const there = noted(before, 'On the left shelf', 3);
  // “Blue box” stood in the note that both knew, and one phone has taken it out, so it goes. The
  // lines that each has added stay, in the order of their loadedAt, and the lot comes from the
  // only one that names it.
  const joined = joinedBatch(here, there);
  expect(joined).toMatchObject({
    notes: 'One has a double charge, do not fire\nOn the left shelf',
    powderLot: 'Lot 7',
  });
  expect(joinedBatch(there, here)).toEqual(joined);
  for (const heardAgain of [here, there]) expect(joinedBatch(heardAgain, joined)).toEqual(joined);
  // Three phones may meet in any order, and the lines must come out in the same one.
  const third = noted(before, 'Shoot these last', 5);
  expect(joinedBatch(joinedBatch(third, here), there).notes).toBe(joinedBatch(joined, third).notes);
  // Whoever writes this has the joined notes at hand, so the new text replaces them instead of
  // being added.
  const settled = noted(joined, 'Double charge taken apart', 4);
  expect(joinedBatch(joined, settled)).toEqual(settled);
});

test('batches stay with their run', () => {
  const [allocation] = createDevelopmentRunBatchAllocations({ run, batches: [batch!] });
  expect(allocation).toMatchObject({ batchId: batch!.id, runId: run.id, plannedRoundCount: 5 });
  // The second run is of the same plan and revision; its own id alone keeps the box out.
  expect(() => createDevelopmentRunBatchAllocations({ run: createRun(ready), batches: [batch!] })).toThrow(
    'Development batch allocation crossed its run scope.',
  );
  const { revision: another } = createReadyPlan();
  expect(() => createDevelopmentReloadBatches({ revision: another, run })).toThrow(
    'Development reload batches cannot cross a frozen revision scope.',
  );
});
