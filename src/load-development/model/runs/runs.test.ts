import { expect, test } from 'vitest';
import { branchDevelopmentPlan } from '../plans/plans';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import { updateDevelopmentPointResult } from './runs';

const ready = createReadyPlan();
const first = createRun(ready);
const existingRuns = [first];
const counts = { 'point-1': 5, 'point-2': 5, 'point-3': 5 };

test('plans a run of what the revision holds', () => {
  expect(first).toMatchObject({
    executionKind: 'initial',
    repeatNumber: 1,
    label: 'Charge ladder - run 1',
    sampleGroupId: first.id,
    intendedSampleCountsByTestPoint: counts,
    intendedTotalShots: 15,
  });
  expect(first.results.map((result) => result.testPointQuantity?.canonicalDecimal)).toEqual([
    '41',
    '41.5',
    '42',
  ]);
});

test('a repeat has the same test and shares the sample', () => {
  const repeat = createRun(ready, { existingRuns, repeatOfRunId: first.id });
  expect(repeat).toMatchObject({
    executionKind: 'exact_repeat',
    repeatNumber: 2,
    sampleGroupId: first.id,
    testConfigurationFingerprint: first.testConfigurationFingerprint,
    intendedSampleCountsByTestPoint: counts,
  });
  const more = createRun(ready, {
    existingRuns: [first, repeat],
    repeatOfRunId: repeat.id,
    executionKind: 'additional_sample',
    additionalSampleCountsByTestPoint: { ...counts, 'point-2': 10 },
  });
  expect(more).toMatchObject({ repeatNumber: 3, sampleGroupId: first.id, intendedTotalShots: 20 });
});

const additional = (additionalSampleCountsByTestPoint: Record<string, number>) => ({
  executionKind: 'additional_sample' as const,
  repeatOfRunId: first.id,
  additionalSampleCountsByTestPoint,
});

const SOURCE_DIFFERS = 'Repeat/additional-sample source must use the exact same frozen revision and step.';

test.each([
  [{ stepId: 'another' }, 'The selected step is not present in this plan revision.'],
  [{ safetyAcknowledgement: null, stepId: 'another' }, /^Accept responsibility notice/],
  [{ rifleConfigurationEpochId: '' }, 'Rifle configuration epoch ID is required.'],
  [{ repeatOfRunId: 'another' }, 'Repeat/additional-sample parent run was not found in this revision.'],
  [{ repeatOfRunId: first.id, rifleConfigurationEpochId: 'another barrel' }, SOURCE_DIFFERS],
  [
    { executionKind: 'exact_repeat' as const },
    'An exact repeat or additional sample must identify its source run.',
  ],
  [
    { executionKind: 'initial' as const, repeatOfRunId: first.id },
    'A run with a source run cannot be marked as an initial execution.',
  ],
  [
    additional(counts),
    'An additional-sample execution must explicitly change at least one intended test-point sample count; use exact repeat otherwise.',
  ],
  [
    additional({ 'point-1': 5, 'point-2': 6 }),
    'Intended sample count for 42 gr must be a whole number from 1 to 200.',
  ],
  [
    additional({ ...counts, 'point-9': 5 }),
    'Intended sample counts contain a test point outside this frozen step.',
  ],
])('refuses a run: %j', (entry, message) => {
  expect(() => createRun(ready, { existingRuns, ...entry })).toThrow(message);
});

test('a run of another revision or another test is no source', () => {
  const { revision } = branchDevelopmentPlan({
    plan: ready.plan,
    from: ready.revision,
    label: 'Other',
    reason: 'Try',
  });
  const repeat = { existingRuns, repeatOfRunId: first.id };
  expect(() => createRun({ ...ready, revision }, repeat)).toThrow(SOURCE_DIFFERS);
  const changed = [{ ...first, testConfigurationFingerprint: 'another' }];
  expect(() => createRun(ready, { ...repeat, existingRuns: changed })).toThrow(
    'Repeat/additional-sample source has a different frozen test configuration fingerprint.',
  );
});

test('changes one point result and stamps the run', () => {
  const at = '2026-08-21T09:00:00Z';
  const changed = updateDevelopmentPointResult(first, 'point-2', { groupSizeMm: 14 }, at);
  expect(changed.results.map((result) => result.groupSizeMm)).toEqual([null, 14, null]);
  expect(changed).toMatchObject({ updatedAt: '2026-08-21T09:00:00.000Z', createdAt: first.createdAt });
  expect(changed.results[0]).toBe(first.results[0]);
  expect(() => updateDevelopmentPointResult(first, 'point-9', {})).toThrow(
    "The result does not belong to this run's frozen test points.",
  );
});
