/*
 * Checks for which compared values the owner is asked whether the published charge holds for
 * another bullet, too. Each case builds a plan of one step and compares the title of the question,
 * or its absence, with what is expected. The first table uses custom steps, where the values or
 * the variable's name must show that bullets are meant; the second uses a primer step.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { bulletQuestion } from './bullet-question';

const { revision, profile } = createReadyPlan();

// One question covers several bullets: 153.5 gr stands for the lighter 147, while “Berger 140” is
// named because it weighs the same as the own bullet but is another. Grams are converted, so 10,1
// g is 155.9 gr and shown as 156.
test.each<[string, string[], string | undefined, customVariable?: string]>([
  [
    'bullets',
    ['Berger 140', 'Hornady 147', 'Berger 153,5'],
    'Is 41.5 gr published for a 153.5 gr bullet and “Berger 140”, too?',
  ],
  ['lighter bullets', ['130', '120'], undefined],
  [
    'a lighter one with the own one',
    ['Fielding Match 140', 'Karoo TMK 130'],
    'Is 41.5 gr published for “Karoo TMK 130”, too?',
  ],
  [
    'one of the same weight',
    ['Match 140', 'Karoo Solid 140'],
    'Is 41.5 gr published for “Karoo Solid 140”, too?',
  ],
  ['names of the own one', ['Fielding Match 140', 'Match', '140'], undefined],
  ['a heavier one of those', ['Fielding ELD-X 143'], 'Is 41.5 gr published for a 143 gr bullet, too?'],
  ['bullets without a weight', ['Match 140', 'Hunter'], 'Is 41.5 gr published for “Hunter”, too?', 'Bullet'],
  ['bullets in another language', ['Rooi doos'], 'Is 41.5 gr published for “Rooi doos”, too?', 'Koeël'],
  ['something with the own one', ['140 Match', 'Swrtpnt'], 'Is 41.5 gr published for “Swrtpnt”, too?', 'Qwx'],
  ['a tuner', ['In', 'Out'], undefined, 'Tuner'],
  ['bullets in grams', ['Lapua 10,1 g'], 'Is 41.5 gr published for a 156 gr bullet, too?'],
  ['primers', ['CCI 200', 'Fed 210M', 'Federal 215', 'Match'], undefined],
  ['primers and bullets', ['Fed 210M, Hornady 147'], 'Is 41.5 gr published for a 147 gr bullet, too?'],
  ['distances and temperatures', ['100 m', '200 m', '250 yards', '150 °F'], undefined],
  ['powders', ['N 150', 'N150'], undefined],
  ['loads called after their rifle', ['Elk 243', 'Elk 222'], undefined],
])('whoever compares %s is asked once for those that may take less', (_, values, title, customVariable) => {
  const step = ladder(values, { variable: 'custom', customVariable: customVariable ?? 'Configuration' });
  const planned = createReadyPlan([step]).revision;
  const titleOf = (...agreed: (typeof revision)[]) =>
    bulletQuestion(planned, agreed, profile.projectile)?.question.title;
  expect(titleOf(revision)).toBe(title);
  // Once the plan itself is among the agreed ones, the same bullets aren't asked about again.
  expect(titleOf(revision, planned)).toBeUndefined();
});

// A bare 200 or 210 can belong to a primer's name, so it counts as a weight here only with its
// unit, as in “200 gr”.
test.each([
  ['Funke 200', undefined],
  ['Funke 210 Magnum', undefined],
  ['Hornady 147', 'Is 41.5 gr published for a 147 gr bullet, too?'],
  ['Berger 200 gr', 'Is 41.5 gr published for a 200 gr bullet, too?'],
])(
  'a step that compares primers takes “%s” for a heavier bullet only where none is called so',
  (value, title) => {
    const planned = createReadyPlan([ladder([value], { variable: 'primer' })]).revision;
    expect(bulletQuestion(planned, [revision], profile.projectile)?.question.title).toBe(title);
  },
);
