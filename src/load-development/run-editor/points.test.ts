import { expect, test } from 'vitest';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { chronographSummary } from './points';

const run = createRun(createReadyPlan([ladder(['41'])]));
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
