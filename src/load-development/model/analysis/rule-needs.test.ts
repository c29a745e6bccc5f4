/*
 * Checks the sentence that tells a shooter how many runs and samples a rule asks for, by giving
 * needsText ladder steps with different kinds, rules and planned shots. One table varies the shots
 * per run, the other sets a velocity rule on two kinds of step, of which one has no module for it.
 */
import { expect, test } from 'vitest';
import type { DevelopmentStepKind } from '../records/plan-types';
import { ladder } from '../testing/plan-fixture';
import { judgedBy } from '../testing/shot-step';
import { needsText } from './rule-needs';

test.each([
  [
    'velocity_ladder',
    'velocity_adjacent_window',
    2,
    '2 runs, one of them an exact repeat, and get from them together 3 velocities',
  ],
  // Two such runs would bring home two velocities.
  [
    'velocity_ladder',
    'velocity_adjacent_window',
    1,
    '3 runs, one of them an exact repeat, and get from them together 3 velocities',
  ],
  [
    'ocw',
    'ocw_centroid_window',
    3,
    '2 runs, one of them an exact repeat, and get from them together 2 group centres (X right / Y high)',
  ],
] as const)(
  'a plan says what its rule will ask for: %s, %s, %i shots each',
  (kind, strategy, shotsPlanned, needed) => {
    const step = judgedBy(ladder(['41', '42'], { kind }), { strategy });
    // Velocities are counted by the shot, so three of them take ceil(3 / 2) = 2 runs at two shots
    // each, but 3 runs at one. Group centres aren't divided by shots: two centres take two runs.
    const testPoints = step.testPoints.map((point) => ({ ...point, shotsPlanned }));
    expect(needsText({ ...step, testPoints })).toBe(`For an answer, shoot ${needed} at each point.`);
  },
);

test.each<[DevelopmentStepKind, string]>([
  ['ocw', 'ocw has no compatible configured Android candidate module.'],
  ['velocity_ladder', 'For an answer, shoot 1 run and get from it 5 velocities at each point.'],
])('the rule of a %s step that is judged by velocities', (kind, told) => {
  const rule = {
    strategy: 'velocity_adjacent_window',
    minimumVelocitySamplesPerPoint: 5,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  } as const;
  expect(needsText(judgedBy(ladder(['41', '42'], { kind }), rule))).toContain(told);
});
