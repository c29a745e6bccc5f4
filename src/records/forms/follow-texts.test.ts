import { expect, test } from 'vitest';
import { type Entered, followTexts } from './follow-texts';

const FIELDS = {
  kind: 'load' as const,
  fields: { charge: 'recipe', velocity: 'recipe', g7: 'recipe' },
  enteredAsOne: {},
};

test('each entry is known with what stood beside it when it was typed, however often that changes', () => {
  type Texts = Record<'charge' | 'velocity' | 'g7', string>;
  const stored: Texts = { charge: '41', velocity: '2700', g7: '0.3' };
  let entries: Entered<Texts> = {
    untouched: stored,
    form: stored,
    overtaken: new Set(),
    typedBeside: [],
  };
  const type = (typed: Partial<Texts>) => {
    entries = { ...entries, form: { ...entries.form, ...typed } };
  };
  const changeElsewhere = (changed: Partial<Texts>) => {
    entries = followTexts(FIELDS, entries, entries.untouched, { ...entries.untouched, ...changed });
  };
  changeElsewhere({ charge: '40.8' });
  type({ velocity: '2704' });
  changeElsewhere({ charge: '40' });
  changeElsewhere({ charge: '39' });
  type({ g7: '0.31' });
  changeElsewhere({ charge: '38' });
  expect(entries.form).toEqual({ charge: '38', velocity: '2704', g7: '0.31' });
  expect(entries.typedBeside).toEqual([
    { charge: '40.8', velocity: '2704', g7: '0.3' },
    { charge: '39', velocity: '2704', g7: '0.31' },
  ]);
  expect([...entries.overtaken]).toEqual([]);
  changeElsewhere({ velocity: '2690' });
  expect([entries.form.velocity, ...entries.overtaken]).toEqual(['2704', 'velocity']);
});
