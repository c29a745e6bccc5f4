/*
 * Checks what a G7 field offers when the drag model is typed beside the number.
 */
import { expect, test } from 'vitest';
import { judgeField, numberField } from '../../ui/form/fields';
import { asG7 } from './named-drag';

test.each([
  ['0.410 G1', '0.209'],
  ['0,41 g1', '0.209'],
  ['.22 G7', '0.22'],
  ['G1 0.410', '0.209'],
  ['G1 BC: .41', '0.209'],
  ['0.41G1', '0.209'],
  ['0.22', undefined],
  ['G1', undefined],
])('%s in the field for a G7 offers %s', (typed, g7) => {
  const field = asG7(numberField('bc', 'G7 BC'));
  // Rows without a model or without a number must offer no reading at all.
  const offered = judgeField(field, typed, undefined, false)?.readings?.map(({ enters }) => enters);
  expect(offered).toEqual(g7 && [g7]);
});
