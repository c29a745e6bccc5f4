import { expect, test } from 'vitest';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { valueDoubt } from './value-doubts';

const template = createReloadWorksheetTemplate({
  id: 'form',
  layout: 'individual_rounds',
  builtInFieldKeys: ['cbto', 'powder_charge'],
});

/** What is asked about each of these rounds. */
function askedOf(fieldKey: string, values: readonly number[]) {
  const field = template.fields.find(({ key }) => key === fieldKey)!;
  const batch = values.reduce(
    (made, value, rowIndex) =>
      setManualReloadRoundValue(made, { pageIndex: 1, rowIndex, fieldKey }, `${value}`),
    newBatch({ template, intendedRoundCount: values.length }),
  );
  return values.map((value) => valueDoubt(field, value, batch));
}

test('rounds that were measured in inches are put right one by one', () => {
  const values = [2.205, 2.207, 2.204, 2.206];
  const meant = ['56.01', '56.06', '55.98', '56.03'];
  for (const [next, right] of meant.entries()) {
    const offered = askedOf('cbto', values).map((doubt) => doubt?.instead);
    expect(offered).toEqual(meant.map((each, i) => (i < next ? undefined : each)));
    values[next] = Number(right);
  }
});

test.each([
  [
    [40.09, 2.602, 2.6, 2.6],
    ['Were the others in grams?', '', '', ''],
  ],
  [
    [40.09, 40.16, 2.6, 2.6],
    ['Were the others in grams?', 'Were the others in grams?', '', ''],
  ],
  [
    [40.09, 40.16, 40.12, 2.6],
    ['', '', '', 'Grams?'],
  ],
])(
  'of charges in grains and grams, %j, none is compared with a middle that no round has',
  (values, asked) => {
    const questions = askedOf('powder_charge', values).map(
      (doubt) => doubt?.message.split('. ').at(-1) ?? '',
    );
    expect(questions).toEqual(asked);
  },
);
