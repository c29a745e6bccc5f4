/*
 * Follows typed text from a bare number to a whole form. The first tables fix how digits, commas
 * and fractions are read, and which readings come with a note. The tests of a form then pass texts
 * through its fields, and the later ones give a field a made-up `doubt`, to see which other text
 * judging offers in its place.
 */
import { expect, test } from 'vitest';
import {
  type FormField,
  formProblems,
  formValues,
  judgeField,
  judgeTyped,
  mayBeBlank,
  numberField,
  textField,
} from './fields';
import { readingNote, readTypedNumber } from './typed-number';

// The sign covers the fraction too: "-1 ⅜" is -(1 + 0.375). A space joins digits only before
// groups of exactly three.
test.each([
  ['600', 600],
  ['0,25', 0.25],
  ['2 700', 2700],
  ['-1 234 567,5', -1234567.5],
  ['1e-7', 1e-7],
  ['1/8', 0.125],
  // A charge and a length, as a matrix has them.
  ['40/71,0', null],
  ['-1 ⅜', -1.375],
  ['12 5', null], // a lost point, not 125
  ['2 7000', null],
  ['1,000.5', null],
  ['1:8', null],
  ['41/42/43', null],
  ['44/46', null],
  ['66O', null],
  ['', null],
])('reads the typed %j as %j', (typed, value) => {
  expect(readTypedNumber(typed)).toBe(value);
});

test.each([
  ['2,700', 'Counts as 2.7. Leave the comma out of thousands.'],
  ['0,315', undefined],
  ['1/8', 'Counts as 0.125.'],
  ['2700', undefined],
])('says of %j: %j', (typed, note) => {
  expect(readingNote(typed)).toBe(note);
});

// Reading a count doesn't refuse a fraction: 2.5 comes through here, and `problem` objects to it
// afterwards.
test.each([
  ['1.000', 1000],
  ['1,000', 1000],
  ['12.500', 12500],
  ['1 000', 1000],
  ['50,', 50],
  ['2.5', 2.5],
  ['0.250', 0.25],
])('counts %j as %d', (typed, value) => {
  expect(numberField('rounds', 'Rounds', { whole: true }).read(typed)).toBe(value);
});

const LINES = [
  'The batch',
  textField('lot', 'Lot', { missing: 'Enter a lot.' }),
  [
    numberField('rounds', 'Rounds', { min: 1, whole: true }),
    mayBeBlank(numberField('coal', 'COAL (mm)', { name: 'COAL', max: 100 }), null),
  ],
] as const;

test('a form gives the values of its fields', () => {
  const { lot, rounds, coal } = formValues(LINES, {
    lot: ' A7 ',
    rounds: '50',
    coal: ' ',
    notes: 'not asked',
  });
  expect([lot, rounds, coal]).toEqual(['A7', 50, null]);
});

test('a form tells what is wrong with each field, from the top down', () => {
  // The missing lot counts as an empty text. "2,5" is read as 2.5, which passes the minimum of 1
  // and fails only as a fraction, while "7l" already fails in `read`.
  const messages = formProblems(LINES, { rounds: '2,5', coal: '7l' }).map(({ message }) => message);
  expect(messages).toEqual([
    'Enter a lot.',
    'Rounds must be a whole number.',
    'COAL must be a valid number.',
  ]);
});

test('a comma between thousands is offered to be left out, where the value is plain without it', () => {
  const doubt = (value: number) => (value < 850 ? { message: 'Too slow.', instead: '900' } : undefined);
  const velocity = { ...numberField('velocity', 'Velocity'), doubt };
  const offered = ['2,650', '2,65', '0,265'].map((typed) => judgeField(velocity, typed, {}, false)?.instead);
  expect(offered).toEqual(['2650', '900', '900']);
  const inFps = {
    ...velocity,
    suffix: 'fps',
    doubt: (value: number) => (value < 850 ? { message: '' } : undefined),
  };
  // The point is a plain decimal one, so the text may stand. 2650 is offered beside it only
  // because of the fps.
  expect(judgeField(inFps, '2.650', {}, false)).toMatchObject({ mayStand: true, instead: '2650' });
  // Here 2.65 is refused by the minimum, not doubted, and the offer must come with that message as
  // well.
  const limited = numberField('velocity', 'Velocity', { min: 300 });
  expect(judgeField(limited, '2,650', {}, false)).toMatchObject({ instead: '2650' });
});

test.each([
  ['m', '1000'],
  ['fps', '1000'],
  ['gr', undefined],
])('thousands that are asked about themselves are still what “1,000” %s offers: %s', (unit, offered) => {
  const doubt = (value: number) => (value < 15 || value > 600 ? { message: 'Is it right?' } : undefined);
  const field = { ...numberField('value', 'Value', { unit }), doubt };
  expect(judgeField(field, '1,000', {}, false)?.instead).toBe(offered);
  // A limit is stricter than a doubt: 1000 is over 900, so no unit gets it offered.
  const limited = { ...numberField('value', 'Value', { unit, max: 900 }), doubt };
  expect(judgeField(limited, '1,000', {}, false)?.instead).toBeUndefined();
});

test('nothing is offered in place of a slip that would be asked about, too', () => {
  const doubt = (grains: number) =>
    grains < 3 || grains > 41.5 ? { message: 'Grams?', instead: `${grains * 15}` } : undefined;
  const charge = { ...numberField('charge', 'Charge'), doubt };
  // 2.9 × 15 is 43.5, over 41.5 and so doubtful itself; 2.5 × 15 is 37.5, which passes.
  const offered = ['2.9', '2.5'].map((typed) => judgeField(charge, typed, {}, false)?.instead);
  expect(offered).toEqual([undefined, '37.5']);
});

test('notes that were written on are asked about only where they say something new', () => {
  // Asks about the last number in the text, so the message changes only when that number does.
  const doubt = (text: string) => {
    const [, greatest] = /(\d+)\D*$/.exec(text) ?? [];
    return greatest ? { message: `“${greatest}”?` } : undefined;
  };
  const judge = (field: FormField, typed: string) =>
    judgeTyped(field, typed, 'Went to 44', { subject: {} })?.message;
  const notes = { ...textField('notes', 'Notes', { multiline: true }), doubt };
  expect([judge(notes, 'Went to 44. Cleaned'), judge(notes, 'Went to 44, then 46')]).toEqual([
    undefined,
    '“46”?',
  ]);
  // On a single line the known text isn't compared, so the same 44 is asked about again.
  expect(judge({ ...notes, multiline: false }, 'Match 44')).toBe('“44”?');
});
