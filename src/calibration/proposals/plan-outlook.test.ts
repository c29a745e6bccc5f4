/*
 * Runs plans with two or three fit distances and one blind shot through the outlook, and expects a
 * single message from each: either one doubt, or what the day would find.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createPlanOutlook } from './plan-outlook';

const weak = /^These fit distances are too short .* the hits at \d+ m by only [\d.]+ cm/;
const silent = /^The blind shot at \d+ m would prove nothing.* Make the farthest/;

// For 300 and 400 m the pattern wants three steps of 5 % on the high side alone; the one that ends
// at "proposal." allows no hint about another distance.
test.each<[fitM: number[], blindM: number, told: RegExp]>([
  [[200, 300], 400, weak],
  [[200, 400], 300, weak],
  [[300, 400], 500, /at least 15 % too high\. Otherwise it ends without a proposal\. One more/],
  [[400, 600, 800], 700, /at least 5 % wrong\. Otherwise it ends without a proposal\.$/],
  [[900, 1200, 1300], 1100, /5 % wrong/],
  [[600, 1200, 1300], 500, /5 % wrong/],
  [[300, 400], 100, silent],
  [[400, 600, 800], 300, silent],
])('a day that fits %j m and tests at %d m: %s', (fitM, blindM, told) => {
  const rows = [
    ...fitM.map((distanceM) => ({ distanceM, evidenceRole: 'calibration_fit' as const })),
    { distanceM: blindM, evidenceRole: 'blind_holdout' as const },
  ];
  const { doubts, finds } = createPlanOutlook(exampleRifle, exampleLoad, createDefaultEnvironment())(rows);
  // Empty finds are filtered out, so a doubt beside a finding would make two entries and fail.
  expect([...doubts, finds].filter(Boolean)).toEqual([expect.stringMatching(told)]);
});
