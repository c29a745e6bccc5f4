import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { aboveInStep } from './charge-doubts';

test.each([
  [['41', '42'], ''],
  [['41', '43.1', '43.6'], 'The charges of points 2 and 3 are above 42.5 gr, the most that is published'],
  [['41', '43.1'], '43.1 gr is above 42.5 gr'],
])('a draft with the charges %j tells whoever loads by it', (charges, told) => {
  const { revision } = createReadyPlan();
  const step = ladder(charges);
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('42.5') };
  const above = aboveInStep({ ...revision, safetyEnvelope, steps: [step] }, step.id);
  expect(above).toEqual(told && expect.stringContaining(told));
});
