/*
 * Types weights into a batch by hand and checks when they cast doubt on the powder in a round.
 * With a weighed case, the content is held against bullet, primer and written charge; without one,
 * the round is compared with its neighbours. powderByWeightDoubt picks its answer from
 * weightNotices, so an answer that silences the notice silences the question, too.
 */
import { expect, test } from 'vitest';
import { answerTo } from '../../records/called-right';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { powderByWeightDoubt, weightNotices } from './powder-by-weight';

/**
 * Without the finished weight among its fields, a batch has no weighed rounds and nothing would be
 * asked.
 */
const template = createReloadWorksheetTemplate({
  id: 'form',
  layout: 'individual_rounds',
  builtInFieldKeys: ['case_weight', 'finished_round_weight', 'powder_charge'],
});

const weighedRounds = (
  rounds: readonly (readonly [brass: string, round: string])[],
  powderChargeGrains: number,
) =>
  rounds.reduce((batch, [brass, round], rowIndex) => {
    const place = { pageIndex: 1, rowIndex };
    const withCase = setManualReloadRoundValue(batch, { ...place, fieldKey: 'case_weight' }, brass);
    return setManualReloadRoundValue(withCase, { ...place, fieldKey: 'finished_round_weight' }, round);
  }, newBatch({ template, powderChargeGrains }));

/**
 * 391 less a case of 170 and a bullet of 168 leaves 53; less 5.5 for the primer that is 47.5,
 * rounded to 48.
 */
const MUCH = 'leaves some 48 gr for the powder, and 41.5 gr is written down';

// In the case of four rounds, the first holds 107.2 gr beside its case. Less the bullet of 77 that
// is 30.2, and 23.7 after primer and scatter, which 24 gr still explains. The others hold about
// 103.9, so the 3.3 gr between them tell. With 199.5 the first is just 0.6 gr apart, within the
// scatter of 1.
test.each<[rounds: [string, string][], charge: number, bullet: number, told?: string]>([
  [[['170', '384']], 41.5, 168],
  [[['170', '391']], 41.5, 168, MUCH],
  [[['170', '344']], 41.5, 168, 'leaves some 1 gr for the powder'],
  // Weighed with its primer, or a heavy bullet.
  [[['175.4', '385.6']], 41.5, 168],
  [[['', '391']], 41.5, 168],
  [[['170', '391']], 41.5, 0],
  // A small primer hides three grains, and the other rounds show them.
  [
    [
      ['95', '202.2'],
      ['96', '199.8'],
      ['94.5', '198.4'],
      ['95.2', '199.1'],
    ],
    24,
    77,
    'weighs 3.3 gr more than the others',
  ],
  [
    [
      ['95', '199.5'],
      ['96', '199.8'],
      ['94.5', '198.4'],
      ['95.2', '199.1'],
    ],
    24,
    77,
  ],
])('the first of %j, with %d gr behind %d gr', (rounds, charge, bulletWeightGrains, told) => {
  const doubt = powderByWeightDoubt(
    'finished_round_weight',
    weighedRounds(rounds, charge),
    { pageIndex: 1, rowIndex: 0 },
    { bulletWeightGrains },
  );
  expect(doubt?.message ?? '').toEqual(told ? expect.stringContaining(told) : '');
});

test('a load with another bullet’s weight is asked about once, and not at each of its rounds', () => {
  const batch = weighedRounds(
    [
      ['165.2', '363.4'],
      ['165', '363.7'],
      ['164.8', '363'],
    ],
    41.5,
  );
  const asked = [0, 1, 2].filter((rowIndex) =>
    powderByWeightDoubt(
      'finished_round_weight',
      batch,
      { pageIndex: 1, rowIndex },
      { bulletWeightGrains: 140 },
    ),
  );
  // All three hold far too much for a 140 gr bullet, but their contents of 198.2, 198.7 and 198.2
  // lie within 1.4 gr of the first, so the later two are left out.
  expect(asked).toEqual([0]);
});

const WEIGHT = 'finished_round_weight';
const UNASKED = { bulletWeightGrains: 140 };
/**
 * The charge is needed although no case is weighed: rounds without one are skipped.
 */
const uncased = (rounds: readonly string[]) =>
  weighedRounds(
    rounds.map((round) => ['', round]),
    40.5,
  );
const place = { pageIndex: 1, rowIndex: 1 };

// Each is measured from the median of the others: 359 against 351 is 8 gr. That has to exceed one
// percent of the middle weight plus the spread of the others, here about 3.5 and 2. The comma in
// "356,1" is read as a decimal point.
test.each([
  [['350.0', '356,1', '350.2', '350.1', '349.9'], 'Round 2 weighs 6.1 gr more than the others,'],
  [['350', '359', '352', '351', '350.5', '351.5'], 'Round 2 weighs 8 gr more than the others,'],
  [['350', '341', '350.2', '350.1'], 'Round 2 weighs 9.1 gr less than the others,'],
])('a round that stands apart in %j is asked about until its owner knows why', (rounds, told) => {
  const batch = uncased(rounds);
  const [{ message, words, answers = [] } = { message: '', words: '' }] = weightNotices(batch, UNASKED);
  expect(message).toContain(told);
  expect(powderByWeightDoubt(WEIGHT, batch, place, UNASKED)).toMatchObject({
    kept: `KEEP ${rounds[1]}`,
    answers,
  });
  expect(powderByWeightDoubt(WEIGHT, batch, { ...place, rowIndex: 0 }, UNASKED)).toBeUndefined();
  // An answer holds for the weight as it was typed, so another weight in that cell would be asked
  // about again.
  const known = {
    ...UNASKED,
    answers: answers.flatMap(({ keeps }) => keeps.map((each) => answerTo(each, words))),
  };
  expect(weightNotices(batch, known)).toEqual([]);
  expect(powderByWeightDoubt(WEIGHT, batch, place, known)).toBeUndefined();
});

// 353.5 is 2.5 gr off, less than the 5.5 allowed. With two makers, the spread of the others alone
// exceeds the distance. Two rounds can't tell which of them is odd.
test.each([
  ['soft brass', ['350', '353.5', '352', '351', '350.5', '351.5']],
  ['brass of two makers', ['350', '356.1', '357', '350.4', '355.8']],
  ['too few', ['350', '356.1']],
])('nobody is asked about %s', (_, rounds) => {
  expect(weightNotices(uncased(rounds), UNASKED)).toEqual([]);
});

test('a round whose case was weighed tells by that how much powder it holds', () => {
  const batch = uncased(['350', '356.1', '350.2', '350.1']);
  const cased = setManualReloadRoundValue(batch, { ...place, fieldKey: 'case_weight' }, '172');
  // 356.1 less 172 and a bullet of 140 leaves 44.1 gr, which primer and 40.5 gr of powder explain;
  // the 6 gr over its neighbours no longer count.
  expect(weightNotices(cased, UNASKED)).toEqual([]);
});
