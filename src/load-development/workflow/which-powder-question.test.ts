/*
 * Checks when a plan’s powder name is asked about, beside which powders, and what settles it. Each
 * test builds plans that publish maxima, asks about a content that enters a higher one, and reads
 * the message and the answers; feeding an answer’s keeps back through the snapshot must end the
 * asking.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan } from '../model/testing/plan-fixture';
import { publishedChargesIn } from './published-by-plans';
import { whichPowderQuestion } from './which-powder-question';

test('a nickname is asked about once beside two powders, however many plans give a maximum for each', () => {
  const { plan, profile, revision } = createReadyPlan();
  // Gives each content its own plan id, as charges published by the asking plan itself are passed
  // over.
  const saying = (id: string, powderName: string, most: string) => ({
    ...revision,
    id,
    planId: id,
    title: id,
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName },
    safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(most) },
  });
  // Three plans but two powders, all below the 45 gr entered for the nickname: the second maximum
  // for Kestrel N 140 must not add a button.
  const others = [
    saying('a', 'Kestrel N 140', '40'),
    saying('b', 'Kestrel N 140', '40.5'),
    saying('c', 'Kestrel N 160', '41'),
  ];
  const plans = [plan, ...others.map(({ id }) => ({ ...plan, id }))];
  const snapshot = { plans, profiles: [profile], revisions: [revision, ...others] };
  const content = saying('own', '“green pot”', '45');
  const ask = (answers: readonly string[], plan = content, powders = others) =>
    whichPowderQuestion(
      { plan: plans[0]!, snapshot: { ...snapshot, answers } },
      plan,
      publishedChargesIn({
        ...snapshot,
        revisions: powders,
        plans: powders.map(({ id }) => ({ ...plans[0]!, id })),
      }),
    );
  const asked = ask([]);
  expect(asked?.answers.map(({ label }) => label)).toEqual([
    'NO, IT IS KESTREL N 140',
    'NO, IT IS KESTREL N 160',
    'YES, ANOTHER POWDER',
  ]);
  // What each answer keeps must suffice by itself, also the one that says it is another powder.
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
  // The second nickname is entered at 46 gr, so both names are above what is published for the
  // others.
  const both = { ...content, steps: [...content.steps, another] } as typeof content;
  // A third powder would no longer fit beside the answer for another one, as two names at most are
  // offered in buttons; the names are listed in the message instead.
  const more = [...others, saying('d', 'Kestrel N 170', '42')];
  const ofAll = ask([], both, more)!;
  expect(ofAll.message).toContain('“green pot”: Kestrel N 140, Kestrel N 160 and Kestrel N 170');
  expect(ofAll.message).toContain('“blue tin”: ');
  // The first answer leads back to write the names and so keeps nothing; the second keeps the
  // answers for both nicknames together.
  expect(ofAll.answers.map(({ keeps }) => keeps.length > 0)).toEqual([false, true]);
  expect(ask(ofAll.answers[1]!.keeps, both, more)).toBeUndefined();
});

test.each([
  ['H435O', 'H4350'],
  ['H4530', 'H4350'],
  ['H4360', 'H4350'],
  ['Varget 39', 'Varget'],
])('“%s” is asked about beside %s alone, in another plan and in its own', (name, alike) => {
  const { plan, profile, revision } = createReadyPlan();
  const [step] = revision.steps as [(typeof revision.steps)[0]];
  // With no maximum for the plan as a whole, the limits come from the powders compared at its
  // points, one point for each entry.
  const comparing = (id: string, maxima: Record<string, string>) => ({
    ...{ ...revision, id, planId: id, title: id },
    fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName: '' },
    safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: null },
    steps: [
      {
        ...step,
        variable: 'powder' as const,
        testPoints: Object.entries(maxima).map(([powder, most]) => ({
          ...{ ...step.testPoints[0]!, id: powder, value: powder, label: powder },
          powder: {
            name: powder,
            charge: null,
            publishedStartCharge: null,
            publishedMaxCharge: charge(most),
          },
        })),
      },
    ],
  });
  // 44 gr is above all three maxima, so it is the likeness of the names, and not the numbers, that
  // leaves one powder in the question.
  const known = comparing('Known', { H4350: '40.1', Varget: '37.5', N140: '36' });
  const snapshot = { plans: [plan, { ...plan, id: 'Known' }], profiles: [profile], revisions: [known] };
  const ask = (maxima: Record<string, string>) =>
    whichPowderQuestion({ plan, snapshot }, comparing('Own', maxima), publishedChargesIn(snapshot));
  const inOther = ask({ [name]: '44' });
  expect(inOther?.message).toMatch(new RegExp(`Is “${name}” another powder than “${alike}”\\?$`));
  // The other name stands in another plan, so either answer can be kept.
  expect(inOther?.answers.map(({ keeps }) => keeps.length > 0)).toEqual([true, true]);
  // In one plan, a powder gets one name, and with it one maximum.
  const inOwn = ask({ [name]: '44', [alike]: '36' });
  expect(inOwn?.message).toMatch(new RegExp(`Is “${name}” another powder than “${alike}”\\?$`));
  // Both names stand in this plan now, each with its own maximum. Saying that they are one powder
  // would leave it with two, so that answer keeps nothing and leads back to the name.
  expect(inOwn?.answers.map(({ keeps }) => keeps.length > 0)).toEqual([false, true]);
  // 36 gr is above none of the known maxima, the lowest being 36 itself, so the doubtful name does
  // no harm.
  expect(ask({ [name]: '36' })).toBeUndefined();
});

test('a plan’s powder that has its own line in the book isn’t taken for another one there', () => {
  const { plan, profile, revision } = createReadyPlan();
  const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'Tarrok 15' };
  const snapshot = { plans: [plan], profiles: [profile], revisions: [revision] };
  const [said] = publishedChargesIn(snapshot);
  // A new plan id keeps the line from being passed over as the asking plan’s own; isOfBook marks
  // it as one of the book.
  const line = (powder: string, mostGrains: number) => ({
    ...{ ...said!, planId: powder, isOfBook: true },
    ...{ powder, mostGrains },
  });
  const ask = (...book: ReturnType<typeof line>[]) =>
    whichPowderQuestion({ plan, snapshot }, { ...revision, fixedRecipe }, book);
  expect(ask(line('Larkel 9', 30))?.message).toMatch(/Is “Tarrok 15” another powder than “Larkel 9”\?$/);
  // Larkel 9 is still lower at 30 gr, but the line for Tarrok 15 itself shows that the book knows
  // them as two powders.
  expect(ask(line('Larkel 9', 30), line('Tarrok 15', 45))).toBeUndefined();
});
