/*
 * Checks which of a shot's velocity, its impact and its group still count after a series of
 * choices to exclude or include. Choices are made through the real constructor with a set clock
 * and random source, reduced to the ones in effect, and then asked about each metric. The outcome
 * must not depend on the order in which the choices are listed.
 */
import { expect, test } from 'vitest';
import type { DevelopmentDisposition, DispositionTarget } from '../records/evidence-types';
import { createReadyPlan, createRun } from '../testing/plan-fixture';
import {
  createDevelopmentDisposition,
  developmentObservationIncluded,
  effectiveDevelopmentDispositions,
} from './dispositions';

const run = createRun(createReadyPlan());
/**
 * All shot targets share one id, so choices of different scope meet on the same shot. The ids here
 * must match those that counted asks about.
 */
const IDS = {
  run: run.id,
  point_group: 'point',
  shot_all: 'shot',
  shot_velocity: 'shot',
  shot_impact: 'shot',
};

type Choice = [decision: DevelopmentDisposition['decision'], targetType: DispositionTarget];

const choose = ([decision, targetType]: Choice, now: number, byte = 0) =>
  createDevelopmentDisposition({
    run,
    targetType,
    targetId: IDS[targetType],
    decision,
    reason: 'wrong_batch',
    timing: 'called_at_shot',
    now,
    // Dividing by 256 keeps the value below 1, as with Math.random: byte 255 gives about 0.996 and
    // byte 0 gives 0. The byte thus steers the random part of the id, which decides between
    // choices of equal time.
    randomSource: () => byte / 256,
  });

function counted(dispositions: DevelopmentDisposition[]): string {
  const effective = effectiveDevelopmentDispositions(dispositions);
  const observation = { effective, runId: run.id, pointResultId: 'point' };
  const answers = {
    velocity: developmentObservationIncluded({ ...observation, shotId: 'shot', metric: 'velocity' }),
    impact: developmentObservationIncluded({ ...observation, shotId: 'shot', metric: 'impact' }),
    group: developmentObservationIncluded({ ...observation, metric: 'group' }),
  };
  // Names come out in the order of the keys above, so the expected texts must list velocity,
  // impact and group in that order.
  return Object.keys(answers)
    .filter((metric) => answers[metric as keyof typeof answers])
    .join(' ');
}

test.each<[string, Choice[]]>([
  ['velocity impact group', []],
  ['impact group', [['exclude', 'shot_velocity']]],
  [
    'velocity impact group',
    [
      ['exclude', 'shot_velocity'],
      ['include', 'shot_velocity'],
    ],
  ],
  ['velocity group', [['exclude', 'shot_impact']]],
  [
    'group',
    [
      ['exclude', 'shot_all'],
      ['include', 'shot_velocity'],
    ],
  ],
  ['', [['exclude', 'point_group']]],
  [
    '',
    [
      ['exclude', 'run'],
      ['include', 'shot_all'],
    ],
  ],
])('counts %j after %j', (metrics, choices) => {
  // The position serves as the time, so later choices in a row are newer. An include lifts an
  // earlier exclude of the same target only: after shot_all is excluded, including shot_velocity
  // brings nothing back.
  const inTime = choices.map((choice, position) => choose(choice, position));
  expect(counted(inTime)).toBe(metrics);
  // The list now runs from newest to oldest while the times stay the same, so a result that
  // followed list order would fail here.
  expect(counted(inTime.reverse())).toBe(metrics);
});

test('of two choices in one millisecond the greater id counts, in whatever order a phone heard of them', () => {
  const excluded = choose(['exclude', 'shot_velocity'], 1000, 255);
  // Both choices carry time 1000. The exclusion has the greater id, so velocity stays out in
  // either order.
  const included = choose(['include', 'shot_velocity'], 1000, 0);
  expect(counted([excluded, included])).toBe('impact group');
  expect(counted([included, excluded])).toBe('impact group');
});

test('a called flyer was called at the shot', () => {
  const choice = { run, targetType: 'shot_all', targetId: 'shot', decision: 'include' } as const;
  const called = { ...choice, reason: 'called_shooter_error', timing: 'after_review' } as const;
  expect(() => createDevelopmentDisposition(called)).toThrow(
    'A called-shooter-error exclusion must have been called at the shot.',
  );
  // Reason and timing still clash here, yet the message is about the blank target, so the target
  // is checked first.
  expect(() => createDevelopmentDisposition({ ...called, targetId: ' ' })).toThrow(
    'A disposition target is required.',
  );
});
