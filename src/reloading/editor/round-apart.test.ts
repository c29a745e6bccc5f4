import { expect, test } from 'vitest';
import { answerTo } from '../../records/called-right';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { roundApartDoubt, roundApartNotices } from './round-apart';

const fieldKey = 'finished_round_weight';
const template = createReloadWorksheetTemplate({
  layout: 'individual_rounds',
  builtInFieldKeys: ['case_weight', fieldKey],
});
const weighedRounds = (rounds: readonly string[]) =>
  rounds.reduce(
    (batch, round, rowIndex) => setManualReloadRoundValue(batch, { pageIndex: 1, rowIndex, fieldKey }, round),
    newBatch({ template, powderChargeGrains: 40.5 }),
  );
const place = { pageIndex: 1, rowIndex: 1 };

test.each([
  [['350.0', '356,1', '350.2', '350.1', '349.9'], 'Round 2 weighs 6.1 gr more than the others.'],
  [['350', '359', '352', '351', '350.5', '351.5'], 'Round 2 weighs 8 gr more than the others.'],
  [['350', '341', '350.2', '350.1'], 'Round 2 weighs 9.1 gr less than the others.'],
])('a round that stands apart in %j is asked about until its owner knows why', (rounds, told) => {
  const batch = weighedRounds(rounds);
  const [{ message, words, answers = [] } = { message: '', words: '' }] = roundApartNotices(batch, {});
  expect(message).toContain(told);
  expect(roundApartDoubt(fieldKey, batch, place, {})).toMatchObject({ kept: `KEEP ${rounds[1]}`, answers });
  expect(roundApartDoubt(fieldKey, batch, { ...place, rowIndex: 0 }, {})).toBeUndefined();
  const known = { answers: answers.flatMap(({ keeps }) => keeps.map((each) => answerTo(each, words))) };
  expect(roundApartNotices(batch, known)).toEqual([]);
  expect(roundApartDoubt(fieldKey, batch, place, known)).toBeUndefined();
});

test.each([
  ['soft brass', ['350', '353.5', '352', '351', '350.5', '351.5']],
  ['brass of two makers', ['350', '356.1', '357', '350.4', '355.8']],
  ['too few', ['350', '356.1']],
])('nobody is asked about %s', (_, rounds) => {
  expect(roundApartNotices(weighedRounds(rounds), {})).toEqual([]);
});

test('a round whose case was weighed tells by that how much powder it holds', () => {
  const batch = weighedRounds(['350', '356.1', '350.2', '350.1']);
  const cased = setManualReloadRoundValue(batch, { ...place, fieldKey: 'case_weight' }, '172');
  expect(roundApartNotices(cased, {})).toEqual([]);
});
