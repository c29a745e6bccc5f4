import { expect, test } from 'vitest';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { maximumQuestion } from './limits-question';

const { revision } = createReadyPlan();
const withMaximum = (maximum: string, powderName = 'N 150') => ({
  ...revision,
  fixedRecipe: { ...revision.fixedRecipe, powderName },
  safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(maximum) },
});

test.each([
  ['raised', withMaximum('45.2'), true],
  ['lowered', withMaximum('41.2'), false],
  ['left alone', withMaximum('42.50'), false],
  ['that of another powder', withMaximum('45.2', 'N 160'), false],
  ['that of a lot of the powder', withMaximum('45.2', 'N150, lot 7'), true],
  ['that of a powder without a name', withMaximum('45.2', ''), true],
])('a published maximum that is %s', (_, changed, isAsked) => {
  const question = maximumQuestion(revision, changed, [revision]);
  expect(question?.title ?? null).toEqual(
    isAsked ? expect.stringMatching(/^Is 45\.2 gr published for/) : null,
  );
});
