import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { createSeenTexts, seenBeside, seenIn, seenProblem } from './chosen-units';
import { judgeField, numberField } from './fields';
import { withSides } from './sides';

const IN_YARDS = { ...createDefaultSettings(), distanceUnit: 'yd' as const };
const COAL = numberField('coal', 'COAL', { suffix: 'mm' });

test.each([
  ['71.12', '2.8 in'],
  ['660', '26 in'],
  ['0,05', '0.002 in'],
  ['2.8 in', 'Counts as 71.12 mm.'],
  ['', undefined],
  ['long', undefined],
])('who shoots at yards reads a length of %j mm as %j', (typed, told) => {
  for (const see of [seenIn, seenBeside]) {
    expect(see(IN_YARDS)(COAL).field.note?.(typed)).toBe(told);
  }
  if (!typed.includes('in'))
    expect(seenIn(createDefaultSettings())(COAL).field.note?.(typed)).toBeUndefined();
});

test.each([
  ['in', '1.413', '35.89 mm'],
  ['in', '0,264', '6.71 mm'],
  ['in', '1.200', '30.48 mm'],
  ['thou', '20', '0.51 mm'],
  ['in', '35.9 mm', 'Counts as 1.4134 in.'],
])('who shoots at metres reads a length in %s of %j as %j', (suffix, typed, told) => {
  const { note } = seenIn(createDefaultSettings())(numberField('length', 'Length', { suffix })).field;
  expect(note?.(typed)).toBe(told);
});

test('a length that people write in ways of its own is told as it counts', () => {
  const number = numberField('twist', 'Twist', { suffix: 'in' });
  const twist = { ...number, takesUnits: true, note: () => undefined, read: () => 10 };
  expect(seenBeside(createDefaultSettings())(twist).field.note?.('1/10')).toBe('254 mm');
});

test('an empty length says that it takes the other unit, too', () => {
  expect(seenIn(IN_YARDS)(COAL).field.placeholder).toBe('mm or in');
  expect(seenIn(createDefaultSettings())(COAL).field.placeholder).toBeUndefined();
});

test('what is copied from paper keeps the unit that stands there', () => {
  const zero = numberField('zero', 'Zero', { suffix: 'm', unit: 'm' });
  expect([seenIn, seenBeside].map((see) => see(IN_YARDS)(zero).field.suffix)).toEqual(['yd', 'm']);
});

test('a miss that is typed in inches is kept in centimetres, with its side', () => {
  const fields = [
    numberField('miss', 'Miss', { suffix: 'cm', isOnTarget: true }),
    numberField('miss', 'Miss (mm)', { isOnTarget: true }),
  ];
  const kept = fields.map((field) => {
    const [seen, texts] = [seenIn(IN_YARDS)(withSides(field, ['HIGH', 'LOW'])), createSeenTexts()];
    const stored = ['+3', '-1.42', '1 1/2 in low', '5 cm high'].map((typed) =>
      texts.entered(seen, 'miss', typed),
    );
    // As somebody sees it who opens the form anew.
    return [
      seen.field.suffix ?? seen.field.label,
      ...stored,
      ...stored.map((text) => createSeenTexts().shown(seen, 'miss', text)),
    ];
  });
  expect(kept).toEqual([
    ['in', '+7.62', '-3.607', '-3.81', '+5', '+3', '-1.42', '-1.5', '+1.97'],
    ['Miss (in)', '+76.2', '-36.068', '-38.1', '+50', '+3', '-1.42', '-1.5', '+1.97'],
  ]);
});

test('a doubt tells a neighbour’s value in the chosen unit, too', () => {
  const units = { ...createDefaultSettings(), velocityUnit: 'mps' as const };
  const charge = numberField('charge', 'Charge', { suffix: 'gr' });
  const doubt = { key: 'charge', mayStand: true, message: '5.2 gr is too little for 2673.9 fps. Grams?' };
  const told = seenProblem(seenIn(units)(charge), doubt, '5.2', units, () => true);
  expect(told.message.replaceAll('\u00a0', ' ')).toBe(
    '5.2 gr is too little for 815 m/s (2673.9 fps). Grams?',
  );
});

test('a doubt at an angle tells the size beside it in inches to whoever shoots at yards', () => {
  const angle = numberField('size', 'Group size (MOA)', { isOnTarget: true });
  const doubt = { key: 'size', mayStand: true, message: '25.4 mm at 100 m is 0.87 MOA. Is it 9 MOA?' };
  const told = seenProblem(seenIn(IN_YARDS)(angle), doubt, '9', IN_YARDS, () => true);
  expect(told.message.replaceAll('\u00a0', ' ')).toBe('1 in at 109.4 yd (100 m) is 0.87 MOA. Is it 9 MOA?');
});

test.each([
  ['2553 fps was right with 43.7 gr. Is it with 42.3 gr?', undefined, 'Is it with 42.3 gr?'],
  ['2553 fps is too slow beside 43.7 gr. Metres per second?', '8376', 'Is it right?'],
])('“%s” ends whole in metres per second', (message, instead, end) => {
  const units = { ...createDefaultSettings(), velocityUnit: 'mps' as const };
  const velocity = numberField('velocity', 'Velocity', { unit: 'fps' });
  const doubt = { key: 'velocity', mayStand: true, message, instead };
  const told = seenProblem(seenIn(units)(velocity), doubt, '778.2', units, () => false);
  expect(told.message).toMatch(new RegExp(`${end.replace(/[.?]/g, '\\$&')}$`));
});

test.each([
  ['typed', '0,805', undefined],
  ['typed', '1,010', '1010'],
  ['typed', '2,650', '807.7'],
  ['typed before in fps', '2,650', '807.7'],
])('thousands that were %s as “%s” are offered in metres per second as %s', (when, text, offered) => {
  const units = { ...createDefaultSettings(), velocityUnit: 'mps' as const };
  const velocity = {
    ...numberField('velocity', 'Velocity', { unit: 'fps' }),
    doubt: (fps: number) => (fps < 900 || fps > 4500 ? { message: `${fps} fps?` } : undefined),
  };
  const [seen, texts] = [seenIn(units)(velocity), createSeenTexts()];
  const stored = when === 'typed' ? texts.entered(seen, 'velocity', text) : text;
  const judge = (each: string) => judgeField(velocity, each, {}, false);
  const shown = texts.shown(seen, 'velocity', stored);
  const told = seenProblem(seen, judge(stored)!, shown, units, (other) => !judge(other));
  expect(told.instead).toBe(offered);
});

test('a thousand yards are offered for “1,000”, though they are asked about then', () => {
  const zero = {
    ...numberField('zero', 'Zero', { unit: 'm', min: 0 }),
    doubt: (metres: number) => (metres < 15 || metres > 600 ? { message: `${metres} m?` } : undefined),
  };
  const [seen, texts] = [seenIn(IN_YARDS)(zero), createSeenTexts()];
  const judge = (each: string) => judgeField(zero, each, {}, false);
  const problem = judge(texts.entered(seen, 'zero', '1,000'))!;
  const mayStand = (other: string) => judge(other)?.mayStand ?? true;
  const told = seenProblem(seen, problem, '1,000', IN_YARDS, (other) => !judge(other), mayStand);
  expect(told).toMatchObject({ instead: '1000', message: expect.stringContaining('Leave the comma out') });
  expect(told.mayStand).toBeUndefined();
});
