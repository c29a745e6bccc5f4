import { expect, test } from 'vitest';
import { roundCharges } from '../model/plans/round-charge';
import { createReadyPlan } from '../model/testing/plan-fixture';
import { doubtfulWords } from './kept-words';

test('all words that are saved together are asked about at once, and what the app makes of them isn’t', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const record = {
    title: 'Up to 44 gr',
    copy: 'Branch: Up to 44 gr',
    notes: 'Then 45 gr',
    publishedDataReference: 'Kestrel Handbook 2024, s. 44',
  };
  const asked = doubtfulWords(
    [{ record }],
    [],
    () => rounds,
    {},
    () => false,
  );
  expect(asked.map(({ text }) => text)).toEqual(['Up to 44 gr', 'Then 45 gr']);
});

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
    )[0]?.text;
  const id = '379cbd48-81c9-4344-a894-9d9bc57832c6';
  expect(asked(`${id} N 150`)).toBeUndefined();
  expect(asked(`${id} N 150 48 gr`)).toBe('N 150 48 gr');
});
