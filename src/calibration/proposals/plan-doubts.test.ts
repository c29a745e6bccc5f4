/*
 * Runs plans with two or three fit distances and one blind shot through the plan's doubts, and
 * compares the whole list of sentences, in number and order; an empty list means that the plan
 * raises none.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createPlanDoubts } from './plan-doubts';

const weak = /^These fit distances are too short .* the hits at (200|300) m by only [\d.]+ cm/;
const blindLast = /^Make the farthest/;
const silent = /^The blind shot at \d+ m would prove nothing/;

test.each<[fitM: number[], blindM: number, doubts: RegExp[]]>([
  [[300, 400], 500, []],
  [[400, 600, 800], 700, []],
  [[900, 1200, 1300], 1100, []],
  [[600, 1200, 1300], 500, []],
  [[200, 300], 100, [weak, silent]],
  [[100, 200], 300, [weak]],
  [[300, 400], 100, [silent, blindLast]],
  [[400, 600, 800], 300, [silent, blindLast]],
])('a day that fits %j m and tests at %d m: %j', (fitM, blindM, doubts) => {
  const rows = [
    ...fitM.map((distanceM) => ({ distanceM, evidenceRole: 'calibration_fit' as const })),
    { distanceM: blindM, evidenceRole: 'blind_holdout' as const },
  ];
  const told = createPlanDoubts(exampleRifle, exampleLoad, createDefaultEnvironment())(rows);
  // Advice to move the blind shot is expected only where the fit isn't weak: 200 and 300 m with a
  // blind shot at 100 m give two sentences, not three.
  expect(told).toEqual(doubts.map((doubt) => expect.stringMatching(doubt)));
});
