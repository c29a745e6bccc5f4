/*
 * Runs made-up shots through the whole analysis and reads the first candidate, to hold its wording
 * and evidence level to what chance could do with the same scatter. Each test joins a ladder with
 * a template rule, then shoots one or two runs whose values stand in the order of the charges. The
 * table's runs come from `twice`, which moves a value one way in the first run and as far the
 * other way in the second. The mean thus stays as given while the scatter is known: 2558 with 7
 * off is shot as 2551 and 2565.
 */
import { expect, test } from 'vitest';
import { TEMPLATE_RULES } from '../../templates/rules';
import type { DevelopmentStepKind } from '../records/plan-types';
import { ladder } from '../testing/plan-fixture';
import { centre, group, judgedBy, type ShotPoints, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';

const CHARGES = ['40', '40.25', '40.5', '40.75', '41', '41.25', '41.5', '41.75', '42', '42.25'];

/** Two runs of a ladder, each value so far off its mean one way or the other. */
const twice = (
  means: readonly number[],
  shoot: (mean: number) => ShotPoints[number],
  off = 4,
): ShotPoints[] =>
  [1, -1].map((run) => means.map((mean, i) => shoot(mean + run * (i % 3 === 0 ? -off : off))));

const fps = (mean: number) => velocities(mean - 5, mean + 5);
const LINE = [2558, 2581, 2579, 2592, 2617, 2636, 2638, 2667, 2672, 2696];
/**
 * Steps of 20 fps but for 2638, which stands at the fifth to seventh charges (41 to 41.5).
 */
const WITH_A_FLAT_PLACE = [2558, 2578, 2598, 2618, 2638, 2638, 2638, 2658, 2678, 2698];

/**
 * A rule for centres asks for a group size too where it limits the average one. With 12 mm
 * everywhere, only the heights differ.
 */
const shot = (heightMm: number) => ({ ...centre(0, heightMm), ...group(12) });
const LIKE_ONE_ANOTHER = [2, -1, 0, 3, 1, -2, 1, 0, -3, 2];
const RISING_BUT_THERE = [-60, -40, -20, 0, 0, 0, 20, 40, 60, 80];

// The patterns that end in `$` also show that neither a disagreement nor "It may be chance" comes
// between the finding and its count of tests.
test.each<[string, DevelopmentStepKind, keyof typeof TEMPLATE_RULES, ShotPoints[], RegExp, string]>([
  [
    'velocities on a line',
    'velocity_ladder',
    'velocity',
    twice(LINE, fps, 7),
    /It may be chance\. .* a straight line without any flat place/,
    'exploratory',
  ],
  [
    'a flat place',
    'velocity_ladder',
    'velocity',
    twice(WITH_A_FLAT_PLACE, fps),
    /safety determination\. With this scatter, .* in none of 100 tests\.$/,
    'repeated_pattern',
  ],
  [
    'centres that differ by chance',
    'ocw',
    'ocw',
    twice(LIKE_ONE_ANOTHER, shot),
    /It may be chance\. .* a straight line/,
    'exploratory',
  ],
  [
    'centres that rise but at one place',
    'ocw',
    'ocw',
    twice(RISING_BUT_THERE, shot),
    /confirmation\. With this scatter, .* in none of 100 tests\.$/,
    'repeated_pattern',
  ],
  [
    'groups of rounds that shoot alike',
    'charge_groups',
    'groups',
    twice([14, 13, 16, 12, 15, 14, 13, 17, 15, 14], group),
    /It may be chance\. .* shoot alike/,
    'exploratory',
  ],
])(
  'a pattern is called repeated only where chance seldom makes it: %s',
  (_, kind, rule, runs, said, evidenceLevel) => {
    // Kind and rule must fit: `moduleOf` gives null for a strategy that doesn't list the kind of
    // the step.
    const step = judgedBy(ladder(CHARGES, { kind }), TEMPLATE_RULES[rule]);
    const [candidate] = runDevelopmentAnalysis(shootStep(step, runs)).candidates;
    expect(candidate).toMatchObject({ evidenceLevel, finding: expect.stringMatching(said) });
  },
);

test('groups that happen to be alike in both runs are no surer than groups of so many shots are', () => {
  const step = judgedBy(ladder(CHARGES.slice(0, 5), { kind: 'charge_groups' }), TEMPLATE_RULES.groups);
  // The averages are 22, 20.5, 14.2, 14 and 16 mm, so the fourth charge leads the third by a mere
  // 0.2 mm.
  const runs = [
    [23, 19, 15.4, 12, 17],
    [21, 22, 13, 16, 15],
  ].map((sizes) => sizes.map(group));
  const { finding } = runDevelopmentAnalysis(shootStep(step, runs)).candidates[0]!;
  // Only digits match: a finding that says "none" makes `exec` return null, and the test fails
  // here.
  const [, inTests] = /does as well in (\d+) of 100 tests/.exec(finding)!;
  // By shots that scatter alike to all sides, in 56 of 100.
  expect(Math.abs(Number(inTests) - 56)).toBeLessThan(10);
});

test('one shot at each charge tells of chance, too', () => {
  const step = judgedBy(ladder(CHARGES, { kind: 'audette_ladder' }), TEMPLATE_RULES.audette);
  // The outer array holds a single run, so there is no other run to disagree with.
  const heightsOf = (heights: readonly number[]) => [heights.map((heightMm) => centre(0, heightMm))];
  const findingOf = (heights: readonly number[]) =>
    runDevelopmentAnalysis(shootStep(step, heightsOf(heights))).candidates[0]!.finding;
  expect(findingOf(LIKE_ONE_ANOTHER)).toContain('It may be chance. With this scatter, a straight line');
});

test('a flat place is repeated only where each run has it by itself', () => {
  const step = judgedBy(ladder(CHARGES.slice(0, 5), { kind: 'velocity_ladder' }), TEMPLATE_RULES.velocity);
  // Of three neighbours, the first run is flattest at charges one to three (2600 to 2602), the
  // second at two to four (2606 to 2609). Averaged, both places spread 10 fps, so whichever is
  // named, one run speaks against it.
  const runs = [
    [2600, 2601, 2602, 2618, 2640],
    [2590, 2606, 2608, 2609, 2640],
  ].map((run) => run.map(fps));
  const [candidate] = runDevelopmentAnalysis(shootStep(step, runs)).candidates;
  expect(candidate).toMatchObject({ evidenceLevel: 'exploratory' });
  expect(candidate!.finding).toContain('The runs disagree: one of them alone was best at');
});

test('a comparison says which primer is better, and what of that may be chance', () => {
  const primers = ladder(['Bench 5', 'Magnum 7'], { kind: 'component_comparison', variable: 'primer' });
  // Here `fps` is a number and hides the function above. The five velocities lie evenly about it,
  // so their mean is exactly that number.
  const shot = (sizeMm: number, fps: number) => ({
    ...group(sizeMm),
    ...velocities(fps - 5, fps, fps + 5, fps - 2, fps + 2),
  });
  const findingOf = (one: number, other: number, fps = 2588) => {
    const runs = [1, 2].map(() => [shot(one, 2575), shot(other, fps)]);
    const step = judgedBy(primers, TEMPLATE_RULES.components);
    return runDevelopmentAnalysis(shootStep(step, runs)).candidates[0]!.finding;
  };
  const alike = findingOf(18, 15);
  expect(alike).toContain('Smallest groups: “Magnum 7”, 15 mm on average, and the next 18 mm.');
  expect(Number(/as well in (\d+) of 100/.exec(alike)![1])).toBeGreaterThan(40);
  expect(alike).toContain('“Magnum 7” is 13 fps faster than “Bench 5”: that is more than chance.');
  expect(findingOf(18, 15, 2577)).toContain('2 fps faster than “Bench 5”: that may be chance.');
  // 29 mm against 8 is a gap that chance seldom makes, unlike 18 against 15.
  expect(findingOf(29, 8)).toMatch(/as well in (none|[1-4]) of 100 tests/);
});

test('a setting that stands out among bad ones is told beside the next best', () => {
  const step = judgedBy(ladder(CHARGES.slice(0, 7), { kind: 'charge_groups' }), TEMPLATE_RULES.groups);
  const findingOf = (...sizes: number[]) =>
    runDevelopmentAnalysis(shootStep(step, twice(sizes, group))).candidates[0]!.finding;
  // Reads the comparison of the best two alone, 10.4 and 11.8 mm, not the one among all seven
  // charges.
  const [, inTests] = /may be as good: .* in (\d+) of 100 tests/.exec(
    findingOf(37.9, 16.7, 23, 14, 11.8, 10.4, 18),
  )!;
  // By shots that scatter alike to all sides, in 64 of 100.
  expect(Math.abs(Number(inTests) - 64)).toBeLessThan(10);
  // The next best is now 31.8 mm, about three times 10.4. `besideNext` stays silent where chance
  // does as much in no more than 10 of 100 tests.
  expect(findingOf(37.9, 36.7, 33, 34, 31.8, 10.4, 38)).not.toContain('may be as good');
});
