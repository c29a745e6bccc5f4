import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { cycles } from '../model/testing/shot-step';
import { chronographSummary, otherThanLoaded, pointSummary } from './points';

const plan = createReadyPlan([ladder(['41'])]);
const run = createRun(plan);
const id = run.results[0]!.id;
const results = [
  { ...run.results[0]!, actualShotsFired: 5, summaryAverageVelocityFps: 2700, summaryEsFps: 25 },
];
const saved = { ...run, results };
const typed = (member: string, text: string) => ({ [`point.${id}.${member}`]: { text, over: '' } });

test.each([
  [run, {}, ''],
  [saved, {}, 'N 5 · AVG 2700 · SD - · ES 25'],
  [saved, typed('summarySdFps', '9.5'), 'N 5 · AVG 2700 · SD 9.5 · ES 25'],
  [run, typed('summaryAverageVelocityFps', '2700'), 'N - · AVG 2700 · SD - · ES -'],
])('tells what a chronograph summed up, saved or only typed', (stored, entries, told) => {
  const content = { run: stored, draft: { entries, velocities: {}, cycles: {} } };
  expect(chronographSummary(content, id, 1, { velocityUnit: 'fps' })).toBe(told);
});

test('a round that failed to feed stays in sight where its test point is closed', () => {
  const { functionObservations } = cycles(4, 1);
  const result = { ...run.results[0]!, functionObservations };
  expect(pointSummary(result, '', '', new Set(), createDefaultSettings())).toBe('4 of 5 cycles passed');
});

test('a group that was typed in inches is listed in inches', () => {
  const settings = createDefaultSettings();
  const listed = (units = settings) => pointSummary(run.results[0]!, '', '18.54', new Set(), units);
  expect([listed(), listed({ ...settings, distanceUnit: 'yd' })]).toEqual(['18.54 mm', '0.73\u00a0in']);
});

test.each([
  [
    'measured by a chronograph',
    { velocitySourceReference: 'file' },
    0,
    '2 shots for a box of 3 rounds. If the',
  ],
  ['measured and then counted', { velocitySourceReference: 'file' }, 2, ''],
  ['typed so far', {}, 0, ''],
])('fewer shots than rounds are told where they were %s', (_, source, countedShots, told) => {
  const shots = [2700, 2710].map((fps, i) => ({ ...typedShot(i + 1, fps), ...source }));
  const result = { ...run.results[0]!, shots, actualShotsFired: 2, countedShots };
  const [box] = createDevelopmentReloadBatches({ revision: plan.revision, run });
  const loaded = confirmDevelopmentReloadBatch({ batch: box!, actualRoundsLoaded: 3 });
  const text = otherThanLoaded(2, result, run.id, [loaded]);
  expect(text.startsWith(told) && (told !== '' || text === '')).toBe(true);
});
