/*
 * Checks when a published maximum is questioned before a plan is saved, and when the limits are
 * questioned for a heavier bullet. Most cases change a saved revision, pass it to maximumQuestions
 * with other plans, and compare the titles or messages that come back. The last table builds a
 * ladder of bullets, primers or powders and gives it to bulletQuestion.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { bulletQuestion } from './bullet-question';
import { maximumQuestions } from './limits-question';

/**
 * This revision gives 42.5 gr for Kestrel N 150, and the changed maxima below are measured against
 * it.
 */
const { revision, profile } = createReadyPlan();
const withMaximum = (maximum: string, powderName = 'N 150') => ({
  ...revision,
  fixedRecipe: { ...revision.fixedRecipe, powderName },
  safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge(maximum) },
});

/**
 * The saved revision goes in first and the changed content second. Unless a case says otherwise,
 * nothing is found elsewhere and the maximum counts as newly entered.
 */
const asked = (
  content: typeof revision,
  plans: (typeof revision)[][],
  elsewhere: Parameters<typeof maximumQuestions>[3] = () => undefined,
  hasEnteredMaximum = true,
) => maximumQuestions(revision, content, plans, elsewhere, hasEnteredMaximum).map(({ question }) => question);

// 45.2 gr is above the saved 42.5 gr and is asked about, while 42.50 is the same amount written
// otherwise. A lot number, an empty name or a misread label does not make it another powder, but N
// 160 is one and has a maximum of its own.
test.each([
  ['raised', withMaximum('45.2'), true],
  ['lowered', withMaximum('41.2'), false],
  ['left alone', withMaximum('42.50'), false],
  ['that of another powder', withMaximum('45.2', 'N 160'), false],
  ['that of a lot of the powder', withMaximum('45.2', 'N150, lot 7'), true],
  ['that of a powder without a name', withMaximum('45.2', ''), true],
  ['that of a powder whose label was misread', withMaximum('45.2', 'N I5O'), true],
])('a published maximum that is %s', (_, changed, isAsked) => {
  const [question] = asked(changed, [[revision]]);
  expect(question?.title ?? null).toEqual(
    isAsked ? expect.stringMatching(/^Is 45\.2 gr published for/) : null,
  );
});

test('each maximum has a question of its own, with what is published for that very powder', () => {
  const maxima = (...published: [name: string, maximum: string][]) => {
    const { testPoints, ...step } = ladder(
      published.map(([name]) => name),
      { variable: 'powder' },
    );
    // The ladder is built from the names alone, so each point gets its powder and maximum here,
    // matched by index to the list it came from.
    const withPowders = testPoints.map((point, i) => {
      const [name, maximum] = published[i]!;
      const limits = { publishedStartCharge: null, publishedMaxCharge: charge(maximum) };
      return { ...point, powder: { name, charge: null, ...limits } };
    });
    return { ...revision, steps: [{ ...step, testPoints: withPowders }] };
  };
  // No other plan is given, so the two points are compared with each other: a lot of N 160 is
  // still N 160, and only the higher 44 gr is asked about.
  const lots = maxima(['N 160', '40.2'], ['N 160 lot 7', '44']);
  expect(asked(lots, []).map(({ title }) => title)).toEqual(['Is 44 gr published for N 160 lot 7?']);
  // The known plan lists the powders in the other order and writes N 135 with a space, so a match
  // has to come from the name and not from the position.
  const known = maxima(['N 135', '40.2'], ['N 140', '41.6']);
  const questions = asked(maxima(['N 140', '46.1'], ['N135', '42.0']), [[known]]);
  expect(questions.map(({ title, message }) => [title, /gives (.*) as/.exec(message)?.[1]])).toEqual([
    ['Is 46.1 gr published for N 140?', '41.6 gr'],
    ['Is 42.0 gr published for N135?', '40.2 gr'],
  ]);
});

test.each([
  ['that stays', '42.5', []],
  ['that is raised', '43', [[revision]]],
  ['beside another plan that gives more', '43', [[{ ...withMaximum('42.8'), title: 'Summer' }]]],
])('a maximum %s is compared with the least that another plan gives', (_, maximum, plans) => {
  // 2.67 g is about 41.2 gr, which is less than 42.5, 42.8 and 43 gr. It is therefore the least in
  // each case, and the message keeps it in grams.
  const lower = { title: 'Winter', powder: revision.fixedRecipe, maximum: charge('2.67', 'g')! };
  const questions = asked(withMaximum(maximum), plans, () => lower);
  expect(questions.map(({ title, message }) => [title, message])).toEqual([
    [`Is ${maximum} gr published for Kestrel N 150?`, expect.stringContaining('“Winter” gives 2.67 g')],
  ]);
  // Whoever only gives the plan another title compares no numbers.
  const isKept = maximum === '42.5';
  expect(asked(withMaximum(maximum), plans, () => lower, false)).toHaveLength(isKept ? 0 : 1);
});

// Weights are read out of the names: "153,5" counts as 153.5, and 10,1 g is about 156 gr. Where a
// name has no weight, the question quotes the name instead.
test.each<[string, string[], string | undefined, customVariable?: string]>([
  [
    'bullets',
    ['Berger 140', 'Hornady 147', 'Berger 153,5'],
    'Is 41.5 gr published for a 153.5 gr bullet, too?',
  ],
  ['lighter bullets', ['130', '120'], undefined],
  ['bullets without a weight', ['Match 140', 'Hunter'], 'Is 41.5 gr published for “Hunter”, too?', 'Bullet'],
  ['bullets in grams', ['Lapua 10,1 g'], 'Is 41.5 gr published for a 156 gr bullet, too?'],
  ['primers', ['CCI 450', 'Match'], undefined],
  ['powders', ['N 150', 'N150'], undefined],
])('whoever compares %s is asked once for the heaviest one', (_, values, title, customVariable) => {
  const step = ladder(values, { variable: 'custom', customVariable: customVariable ?? 'Configuration' });
  const planned = createReadyPlan([step]).revision;
  const titleOf = (...agreed: (typeof revision)[]) =>
    bulletQuestion(planned, agreed, profile.projectile)?.question.title;
  // Once the planned revision is itself among the agreed ones, the same bullets raise no further
  // question.
  expect(titleOf(revision)).toBe(title);
  expect(titleOf(revision, planned)).toBeUndefined();
});
