import { expect, test } from 'vitest';
import type { DevelopmentBatch } from '../records/run-types';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from './reload-batches';

const ready = createReadyPlan();
const { revision } = ready;
const run = createRun(ready);
const [batch] = createDevelopmentReloadBatches({ revision, run });

test.each([
  ['Charge ladder - run 1', 'Charge-ladder-run-1-P1'],
  ['(Ladder)', 'Ladder-P1'],
  ['***', 'RUN-P1'],
  [`${'x'.repeat(35)} yz`, `${'x'.repeat(35)}--P1`],
])('a run called %j has a first batch %s', (label, code) => {
  const batches = createDevelopmentReloadBatches({ revision, run: { ...run, label } });
  expect(batches).toHaveLength(3);
  expect(batches[0]!.batchCode).toBe(code);
});

test('no two boxes of rounds have one code', () => {
  const codes = Array.from({ length: 3 }).reduce<DevelopmentBatch[]>(
    (existing) => [...existing, ...createDevelopmentReloadBatches({ revision, run, existing })],
    [],
  );
  expect(new Set(codes.map(({ batchCode }) => batchCode)).size).toBe(9);
  expect(codes.at(-1)!.batchCode).toBe('Charge-ladder-run-1-3-P3');
  const labelled = (label: string, existing?: DevelopmentBatch[]) =>
    createDevelopmentReloadBatches({ revision, run: { ...run, label }, existing });
  expect(labelled('Charge', labelled('Charge primers'))[0]!.batchCode).toBe('Charge-P1');
});

test('each count of loaded rounds is kept', () => {
  const loaded = confirmDevelopmentReloadBatch({
    batch: batch!,
    actualRoundsLoaded: 6,
    notes: ' One spare ',
  });
  expect(loaded).toMatchObject({ status: 'loaded', actualRoundsLoaded: 6, notes: 'One spare' });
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

test('batches stay with their run', () => {
  const [allocation] = createDevelopmentRunBatchAllocations({ run, batches: [batch!] });
  expect(allocation).toMatchObject({ batchId: batch!.id, runId: run.id, plannedRoundCount: 5 });
  expect(() => createDevelopmentRunBatchAllocations({ run: createRun(ready), batches: [batch!] })).toThrow(
    'Development batch allocation crossed its run scope.',
  );
  const { revision: another } = createReadyPlan();
  expect(() => createDevelopmentReloadBatches({ revision: another, run })).toThrow(
    'Development reload batches cannot cross a frozen revision scope.',
  );
});
