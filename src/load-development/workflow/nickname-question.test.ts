import { expect, test } from 'vitest';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { nicknameQuestion } from './nickname-question';
import { publishedChargesIn } from './published-by-plans';

test('a nickname is asked about once beside two powders, however many plans give a maximum for each', () => {
  const { plan, profile, revision } = createReadyPlan();
  const saying = (id: string, powderName: string, most: string) => ({
    ...revision,
    id,
    planId: id,
    title: id,
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName },
    safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(most) },
  });
  const others = [
    saying('a', 'Kestrel N 140', '40'),
    saying('b', 'Kestrel N 140', '40.5'),
    saying('c', 'Kestrel N 160', '41'),
  ];
  const plans = [plan, ...others.map(({ id }) => ({ ...plan, id }))];
  const snapshot = { plans, profiles: [profile], revisions: [revision, ...others] };
  const content = saying('own', '“green pot”', '45');
  const ask = (answers: readonly string[]) =>
    nicknameQuestion(
      { plan, snapshot: { ...snapshot, answers } },
      content,
      publishedChargesIn({ ...snapshot, revisions: others, plans: plans.slice(1) }),
    );
  const asked = ask([]);
  expect(asked?.answers.map(({ label }) => label)).toEqual([
    'NO, IT IS KESTREL N 140',
    'NO, IT IS KESTREL N 160',
    'YES, ANOTHER POWDER',
  ]);
  for (const { keeps } of asked!.answers) expect(ask(keeps)).toBeUndefined();
});
