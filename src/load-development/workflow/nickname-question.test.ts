/*
 * Checks that a nickname with a maximum above those published for other powders raises one
 * question, and that a kept answer ends it. Plans with differing maxima serve as the published
 * charges, and the answers that a question offers are fed back in as kept ones. The simple case
 * comes first, then several names and powders at once.
 */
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
  // Only the plans in `powders` count as published here, so the nickname's own maximum of 45 gr is
  // not compared with itself.
  const ask = (answers: readonly string[], plan = content, powders = others) =>
    nicknameQuestion(
      { plan: plans[0]!, snapshot: { ...snapshot, answers } },
      plan,
      publishedChargesIn({
        ...snapshot,
        revisions: powders,
        plans: powders.map(({ id }) => ({ ...plans[0]!, id })),
      }),
    );
  const asked = ask([]);
  // 45 gr is above 40, 40.5 and 41, yet the two maxima for N 140 give one button.
  expect(asked?.answers.map(({ label }) => label)).toEqual([
    'NO, IT IS KESTREL N 140',
    'NO, IT IS KESTREL N 160',
    'YES, ANOTHER POWDER',
  ]);
  for (const { keeps } of asked!.answers) expect(ask(keeps)).toBeUndefined();

  // However many names and powders there are, one answer settles them all.
  const another = {
    ...content.steps[0]!,
    variable: 'powder' as const,
    testPoints: content.steps[0]!.testPoints.slice(0, 1).map((point) => ({
      ...point,
      value: 'blue tin',
      label: 'blue tin',
      powder: {
        name: 'blue tin',
        charge: charge('44'),
        publishedStartCharge: null,
        publishedMaxCharge: charge('46'),
      },
    })),
  };
  // The second name has a maximum of its own, 46 gr, so two names are open at once.
  const both = { ...content, steps: [...content.steps, another] } as typeof content;
  const more = [...others, saying('d', 'Kestrel N 170', '42')];
  const ofAll = ask([], both, more)!;
  expect(ofAll.message).toContain('“green pot”: Kestrel N 140, Kestrel N 160 and Kestrel N 170');
  expect(ofAll.message).toContain('“blue tin”: ');
  // The first answer keeps nothing, as the owner has yet to write the name; the second must keep
  // an answer for both names, or the question would return.
  expect(ofAll.answers.map(({ keeps }) => keeps.length > 0)).toEqual([false, true]);
  expect(ask(ofAll.answers[1]!.keeps, both, more)).toBeUndefined();
});
