/*
 * Checks when a rifle or load that can hardly be so is asked about before clicks are calculated,
 * and when a value that was kept nonetheless is named beside them. Each case changes a few values
 * of a sound example rifle and load, so that the doubt comes from these alone. Answers are handed
 * in as confirmed changes, the way a document keeps them.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../document/defaults';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { keptDoubts, profileQuestion } from './profile-doubts';

/**
 * A bullet of 0.994 inches, as the case below has it, is about 4.4 times as long as its diameter
 * of 0.224 inches.
 */
const long = { cartridge: '.223 Remington', bulletWeightGrains: 77, bulletDiameterInches: 0.224 };

// Both rifles name the same scope, but count its clicks differently. The active one has its click
// entered by hand, and the question has to come on that path as well.
test('a scope that another rifle counts otherwise is asked about where its clicks are dialled, too', () => {
  const scoped = { ...exampleRifle, scope: 'Tor R1', scopeAdjustmentSource: 'manual' } as const;
  const other = { ...scoped, id: 'other', name: 'Karoo 20', clickUnit: 'mil', clickValue: 0.1 } as const;
  const document = {
    ...createDefaultData(),
    rifles: [scoped, other],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
  };
  expect(profileQuestion(document)?.message).toContain('Karoo 20 has 0.1 MRAD for the same Tor R1');
});

test.each<[string, Partial<RifleProfile>, Partial<LoadProfile>, RegExp | undefined]>([
  ['a sound setup', {}, {}, undefined],
  ['a scope in MRAD', { scope: 'Delta 5-25 MRAD' }, {}, /called “MRAD”, and one click counts as ¼ MOA/],
  [
    'a click of 1 MOA',
    { clickUnit: 'moa', clickValue: 1, scopeAdjustmentSource: 'manual' },
    {},
    /“1 cm at 100 m”, which is 0\.1 MRAD/,
  ],
  ['a ring’s height', { scope: 'Delta', sightHeightMm: 15 }, {}, /the height of its rings/],
  [
    'a bullet that tumbles',
    { caliber: '.223 Remington', twistInches: 12 },
    { ...long, bulletLengthInches: 0.994 },
    /would tumble out of a barrel with a twist of 1:12/,
  ],
])('before clicks are calculated, the shooter is asked about %s', (_, rifle, load, message) => {
  const document = {
    ...createDefaultData(),
    rifles: [{ ...exampleRifle, ...rifle }],
    loads: [{ ...exampleLoad, ...load }],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
  };
  const question = profileQuestion(document);
  if (!message) expect(question).toBeNull();
  else expect(question?.message).toMatch(message);
  // Either form of the answer silences the question: the whole message as one entry, as older
  // documents have it, or one entry for each doubt.
  expect(profileQuestion({ ...document, confirmedChanges: [question?.message ?? ''] })).toBeNull();
  expect(profileQuestion({ ...document, confirmedChanges: [...(question?.answers ?? [])] })).toBeNull();
});

test.each<[Partial<LoadProfile>, Partial<LoadProfile>, string[], Partial<RifleProfile>?]>([
  [{}, {}, []],
  [
    {},
    {},
    ['These clicks count with a sight height that you kept: 2 mm is lower than any scope sits.'],
    { sightHeightMm: 2 },
  ],
  [
    { bcG7: 0.95 },
    {},
    ['These clicks count with a G7 that you kept: 0.95 is more than any rifle bullet has.'],
  ],
  [
    { muzzleVelocityFps: 790 },
    {},
    ['These clicks count with a velocity that you kept: 790 fps is slower than any rifle load.'],
  ],
  // A calibration has found another one.
  [{ bcG7: 0.95 }, { bcG7: 0.3 }, []],
])(
  'what can hardly be so is named beside the clicks that count with it: %j, calculated with %j',
  (saved, used, told, sight = {}) => {
    const load = { ...exampleLoad, ...saved };
    const rifle = { ...exampleRifle, ...sight };
    const solution = calculateBallistics(rifle, { ...load, ...used }, createDefaultEnvironment());
    expect(keptDoubts({ rifles: [rifle], loads: [load] }, solution).map(({ text }) => text)).toEqual(told);
  },
);

// The kept answer has the same fact, but another question after it. It still counts, since answers
// are matched by load and fact, so rewording a question doesn’t ask anybody twice.
test('whoever has kept the G7 of a former bullet knows that it is too much, and isn’t asked whether it is a G1', () => {
  const load = { ...exampleLoad, cartridge: '6.5 Creedmoor', bulletWeightGrains: 120, bcG7: 0.329 };
  const document = {
    ...createDefaultData(),
    rifles: [{ ...exampleRifle, caliber: load.cartridge }],
    loads: [load],
    activeRifleId: exampleRifle.id,
    activeLoadId: load.id,
  };
  const fact = '0.329 is more than a bullet of this weight and diameter can have.';
  expect(profileQuestion(document)?.message).toContain(`${fact} For a G1`);
  const kept = `${load.id}: ${fact} 0.329 was the G7 of 140 gr Karoo. Is it right for this bullet?`;
  expect(profileQuestion({ ...document, confirmedChanges: [kept] })).toBeNull();
});
