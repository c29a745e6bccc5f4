/*
 * Checks that a ladder's charges are compared with the published maximum point by point, without
 * any question being asked.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { aboveAtPoints } from './charge-doubts';

// A charge equal to the maximum, 42.5, passes with an empty text, which keeps the later warnings
// in line with their points.
test('a draft tells at each point above the maximum whoever loads by it', () => {
  const { revision } = createReadyPlan();
  const step = ladder(['42.5', '43.1', '43.6']);
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('42.5') };
  expect(aboveAtPoints({ ...revision, safetyEnvelope, steps: [step] }, step)).toEqual([
    '',
    expect.stringContaining('43.1 gr is above 42.5 gr'),
    expect.stringContaining('43.6 gr is above 42.5 gr'),
  ]);
});
