import { expect, test } from 'vitest';
import { roundCharges } from '../model/plans/round-charge';
import { createReadyPlan } from '../model/testing/plan-fixture';
import { doubtfulWords } from './kept-words';

test('digits of an id beside a powder are no charge, and those beside it are', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const asked = (text: string) =>
    doubtfulWords(
      [{ record: { overrules: [text] } }],
      [],
      () => rounds,
      {},
      () => false,
    )?.text;
  const id = '379cbd48-81c9-4344-a894-9d9bc57832c6';
  expect(asked(`${id} N 150`)).toBeUndefined();
  expect(asked(`${id} N 150 48 gr`)).toBe('N 150 48 gr');
});
