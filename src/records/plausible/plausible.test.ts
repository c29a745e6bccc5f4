/*
 * Holds the limits of the single-value checks and of those that compare values of one load, scope
 * or string of shots. Tables of slips prove that each is asked about with the right guess at its
 * unit, and tables of real loads and of the whole catalogue prove that ordinary values raise no
 * question. A limit can therefore be moved only as far as both kinds of table allow. Most doubts
 * are read by their message and by instead, the corrected number as text; for clicks there is also
 * an answer that carries its own unit.
 */
import { expect, test } from 'vitest';
import { barrels, cartridges, rifles } from '../../../local-server/catalog/firearms';
import { projectiles } from '../../../local-server/catalog/projectiles';
import type { SampleSpec } from '../../../local-server/catalog/sample-item';
import { numberOr } from '../../shared/stored-values';
import type { LoadProfile } from '../record-types';
import { doubtOf, type Measure, sightHeightDoubt } from './plausible';
import { clickDoubt, clickWithUnit, scopeUnitDoubt } from './plausible-click';
import {
  bulletDoubt,
  bulletElsewhereDoubt,
  chargeDoubt,
  diameterDoubt,
  g7Doubt,
  type LoadValues,
  velocityDoubt,
  weightDoubt,
} from './plausible-load';
import { stringDoubt } from './plausible-string';

// The offered number is the typed one converted: 835 / 0.3048 = 2739.5 fps, and 9.1 g × 15.432 =
// 140.4 gr. 594.15 gr goes the other way, since a “g” that meant grains was converted once too
// often and 38.5 is what was written. Where no conversion or shifted point leads to a plausible
// value, instead is undefined: 1 m with another 0 would be 10 m, which is asked about itself.
test.each<[Measure, number, string, string | undefined]>([
  ['muzzleVelocityFps', 835, '835 fps is slower than any rifle load. Metres per second?', '2739.5'],
  ['bulletWeightGrains', 9.1, '9.1 gr is lighter than any rifle bullet. Grams?', '140.4'],
  ['bulletDiameterInches', 7.82, '7.82 in is thicker than any rifle bullet. Millimetres?', '0.3079'],
  ['bulletDiameterInches', 308, '308 in is thicker than any rifle bullet. Is the point missing?', '0.308'],
  ['powderChargeGrains', 415, '415 gr is more than any cartridge holds. Is a point missing?', '41.5'],
  ['powderChargeGrains', 594.15, '594.15 gr is more than any cartridge holds. Does “g” mean grains?', '38.5'],
  ['barrelLengthMm', 24, '24 mm is shorter than any barrel. Inches?', '609.6'],
  ['barrelLengthMm', 61, '61 mm is shorter than any barrel. Centimetres?', '610'],
  ['sightHeightMm', 1.75, '1.75 mm is lower than any scope sits. Inches?', '44.45'],
  ['sightHeightMm', 4.5, '4.5 mm is lower than any scope sits. Centimetres?', '45'],
  ['checkBarMm', 10, '10 mm is shorter than any printer makes a 100 mm bar. Centimetres?', '100'],
  ['checkBarMm', 3.94, '3.94 mm is shorter than any printer makes a 100 mm bar. Inches?', '100.1'],
  ['checkBarMm', 985, '985 mm is longer than any printer makes a 100 mm bar. Is a point missing?', '98.5'],
  ['coalMm', 2.81, '2.81 mm is shorter than any cartridge. Inches?', '71.37'],
  ['coalMm', 7.1, '7.1 mm is shorter than any cartridge. Centimetres?', '71'],
  ['caseWeightGrains', 11.2, '11.2 gr is lighter than any case. Grams?', '172.8'],
  ['caseWeightGrains', 30.9, '30.9 gr is lighter than any case. Is it the powder charge?', undefined],
  ['roundWeightGrains', 24.5, '24.5 gr is lighter than any round. Grams?', '378.1'],
  ['windSpeedKmh', -5, '-5 km/h is less than no wind. Is the minus a slip?', '5'],
  ['neckTensionMm', 0.002, '0.002 mm is less than anybody measures. Inches?', '0.0508'],
  ['neckTensionMm', 2, '2 mm is more than any neck is squeezed. Thousandths of an inch?', '0.0508'],
  ['shoulderBumpMm', 0.5, '0.5 mm is farther than a shoulder should be pushed back. Is a 0 missing?', '0.05'],
  ['twistInches', 203, '203 in is a slower twist than any barrel has. Millimetres?', '7.992'],
  ['clickMoa', 4, '4 MOA is a coarser click than any turret has. So many clicks to one?', '0.25'],
  ['clickMil', 0.01, '0.01 MRAD is a finer click than any turret has. So many metres at 100 m?', '0.1'],
  ['clickMil', 10, '10 MRAD is a coarser click than any turret has. So many millimetres at 100 m?', '0.1'],
  ['temperatureC', 70, '70 °C is hotter than anybody shoots in. Fahrenheit?', '21.11'],
  ['pressureHpa', 29.92, '29.92 hPa is thinner air than anybody shoots in. Inches of mercury?', '1013.2'],
  ['impactCm', -114, '-114 cm is off any target. Millimetres?', '-11.4'],
  ['zeroDistanceM', 1, '1 m is nearer than most rifles are zeroed. Is it right?', undefined],
  ['zeroDistanceM', 10, '10 m is nearer than most rifles are zeroed. Is a 0 missing?', '100'],
  ['zeroDistanceM', 20, '20 m is nearer than most rifles are zeroed. Is a 0 missing?', '200'],
  ['zeroDistanceM', 1000, '1000 m is farther than most rifles are zeroed. Is there a 0 too many?', '100'],
])('%s of %d is asked about', (measure, value, message, instead) => {
  // Other members of the doubt are left out of the comparison.
  expect(doubtOf(measure, value)).toMatchObject({ message, instead });
});

// A number that is a usual click in the other unit is a mistake of unit, not of value. 0.3 in MOA
// is no usual click in either, so it passes.
test.each<['moa' | 'mil', number, string | undefined]>([
  ['moa', 0.1, '0.1 MRAD'],
  ['moa', 0.05, '0.05 MRAD'],
  ['mil', 0.25, '¼ MOA'],
  ['moa', 0.25, undefined],
  ['mil', 0.1, undefined],
  ['moa', 0.3, undefined],
])('clicks in %s of %d may mean %s', (unit, value, meant) => {
  const doubt = clickDoubt(value, unit);
  // Where no meaning is given, this compares with undefined, so the row also proves that nothing
  // is asked.
  expect(doubt?.message).toEqual(meant && expect.stringMatching(`Did you mean ${meant}\\?$`));
  const other = unit === 'moa' ? 'mil' : 'moa';
  if (doubt) {
    // The answer is text that is read like typed text, so it has to come back with the other unit
    // and the very same number.
    expect(clickWithUnit(doubt.answer?.enters ?? '')).toEqual({ unit: other, value: String(value) });
  }
});

// A name counts only where it states one unit plainly. Mil-Dot names a reticle, Milano merely
// begins with the letters, and a name with both units leaves open which one the turrets have. A
// click of 0 is not entered yet.
test.each<[string, 'moa' | 'mil', number, string | undefined]>([
  ['Delta 5-25x50 MRAD', 'moa', 0.25, 'This scope is called “MRAD”, and one click counts as ¼ MOA.'],
  ['Delta 5-25 (0.1 mil)', 'moa', 0.25, 'This scope is called “mil”, and one click counts as ¼ MOA.'],
  ['Delta 5-25 MOA', 'mil', 0.1, 'This scope is called “MOA”, and one click counts as 0.1 MRAD.'],
  ['Delta 5-25 MRAD', 'mil', 0.1, undefined],
  ['Delta 4-16 Mil-Dot', 'moa', 0.25, undefined],
  ['Delta, mil reticle, MOA turrets', 'moa', 0.25, undefined],
  ['Delta Milano', 'moa', 0.25, undefined],
  ['Delta 5-25 MRAD', 'moa', 0, undefined],
])('the clicks of “%s” in %s of %d', (scope, unit, value, message) => {
  expect(scopeUnitDoubt(scope, value, unit)?.message).toEqual(message && `${message} Is that right?`);
});

// 100 yards are 91.44 m, so mistaking the distance changes a click by that factor: 0.1 × 0.9144 =
// 0.091 one way and 0.1 / 0.9144 = 0.109 the other, and ¼ MOA becomes 0.2286. 0.097 and 0.2618 lie
// between a round click and its mistaken value, and are left as measured.
test.each([
  [0.091, 'mil', 'at 100 yards is taken for one at 100 m. Is it 0.1 MRAD?', '0.1'],
  [0.109, 'mil', 'at 100 m is taken for one at 100 yards. Is it 0.1 MRAD?', '0.1'],
  [0.2286, 'moa', 'at 100 yards is taken for one at 100 m. Is it ¼ MOA?', '0.25'],
  [0.097, 'mil', undefined, undefined],
  [0.2618, 'moa', undefined, undefined],
] as const)(
  'a measured click of %d %s may be that of a target in yards',
  (value, unit, question, instead) => {
    const doubt = clickDoubt(value, unit);
    expect(doubt?.message).toEqual(question && expect.stringContaining(question));
    expect(doubt?.instead).toBe(instead);
  },
);

// At 100 m, ¼ MOA is 7.27 mm, ½ is 14.5 mm and ⅛ is 3.64 mm, so leaflets that round them look like
// odd clicks in MRAD. 10 mm is exactly 0.1 MRAD and needs no other reading.
test.each([
  ['7 mm', '¼ MOA'],
  ['0,73 cm', '¼ MOA'],
  ['15 mm', '½ MOA'],
  ['3.6 mm', '⅛ MOA'],
  ['10 mm', undefined],
  ['6 mm', undefined],
])('“1 click = %s / 100 m” may stand for %s, rounded', (printed, meant) => {
  // The text is read first, as MRAD: 7 mm at 100 m become 0.07. Its value comes back as text,
  // hence the conversion to a number.
  const { unit, value } = clickWithUnit(`1 click = ${printed} / 100 m`)!;
  expect(clickDoubt(Number(value), unit)?.answer?.label).toBe(meant && `CHANGE TO ${meant}`);
});

test('in MRAD, 1 may be the centimetre of a leaflet, or an MOA', () => {
  expect(clickDoubt(1, 'mil')).toEqual({
    message: '1 MRAD is a coarser click than any turret has. So many centimetres at 100 m? Or 1 MOA?',
    instead: '0.1',
    answer: { label: 'CHANGE TO 1 MOA', enters: '1 moa' },
  });
});

// 1 cm at 100 m is 0.1 MRAD, so number and unit have to change together. That is why there is only
// an answer and no instead, which would still be read as MOA.
test.each([
  [1, '1 MOA', '1 cm', 0.1],
  [0.5, '½ MOA', '0.5 cm', 0.05],
])('a click of %d in MOA may be centimetres at 100 m', (value, click, length, mil) => {
  expect(clickDoubt(value, 'moa')).toEqual({
    message: `Few scopes click ${click}. Does the turret say “${length} at 100 m”, which is ${mil} MRAD?`,
    answer: { label: `CHANGE TO ${mil} MRAD`, enters: `${mil} mil` },
  });
});

// Lengths are taken at 100 m, where 1 cm is 0.1 MRAD. A number that already has an angular unit is
// kept as typed, comma included, while fractions become decimals. Another distance, a bare number
// and a whole metre are refused rather than guessed at.
test.each([
  ['1 cm', 'mil', '0.1'],
  ['1cm/100m', 'mil', '0.1'],
  ['0,5 cm at 100 m', 'mil', '0.05'],
  ['7 mm', 'mil', '0.07'],
  ['0.1 mil', 'mil', '0.1'],
  ['0,25 MOA', 'moa', '0,25'],
  ['1/4 moa', 'moa', '0.25'],
  ['⅛ MOA', 'moa', '0.125'],
  ['¼ MOA per click', 'moa', '0.25'],
  ['1 click = 7 mm / 100 m', 'mil', '0.07'],
  ['0,7 cm auf 100 m', 'mil', '0.07'],
  ['1 cm at 50 m', undefined, undefined],
  ['0.1', undefined, undefined],
  ['1 m', undefined, undefined],
])('a click typed as %s is understood', (typed, unit, value) => {
  expect(clickWithUnit(typed)).toEqual(unit && { unit, value });
});

// The middle of the first string is 2703.5, and 1270 is more than 10 % away from it. In a string
// of two, both are far from their middle, and with half or more far off nobody can tell which one
// slipped. The two loads of a kind have their middle at 2505, with every shot within 10 %. A saved
// shot counts towards the middle but is never asked about itself, so the good shots after 1270
// pass.
test.each<[what: string, typed: number[], recorded: number[], message: RegExp | null]>([
  [
    'a misread shot among others',
    [2705, 2711, 1270, 2702],
    [],
    /^1270 fps: far from the others, which are near 2704 /,
  ],
  ['one beside two that are saved', [2070], [2705, 2711], /^2070 fps/],
  ['two of two', [2705, 1270], [], null],
  ['two loads of a kind', [2705, 2700, 2300, 2310], [], null],
  ['a good shot after a bad one that is saved', [2705, 2711], [1270], null],
  ['a ladder of charges', [2480, 2540, 2600, 2660, 2720, 2780], [], null],
  ['black powder', [1210, 1290, 1180, 1260], [], null],
  ['metres per second', [827, 829], [], /Metres per second\?$/],
])('of a string of shots, %s', (_, typed, recorded, message) => {
  // A missing doubt is turned into null, which is what the quiet rows expect.
  expect(stringDoubt(typed, recorded)?.message ?? null).toEqual(message && expect.stringMatching(message));
});

// 15 mm is asked about only where a scope is named, since the height by itself is within the
// limits. 0 is a height not yet measured, even with a scope.
test.each([
  [15, 'Delta 5-25', '15 mm is lower than any scope sits above the bore. Is it the height of its rings?'],
  [15, '', undefined],
  [36, 'Delta 5-25', undefined],
  [0, 'Delta 5-25', undefined],
])('a sight height of %d mm with the scope “%s”', (heightMm, scope, message) => {
  expect(sightHeightDoubt(heightMm, scope)?.message).toBe(message);
});

// Other checks rely on this: bulletLengthDoubt and twistDoubt pass their number to doubtOf before
// they look whether it is 0.
test('a value that is still to be measured is no slip', () => {
  expect([0, null, undefined, ''].map((value) => doubtOf('sightHeightMm', value))).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});

/** Cartridge, bullet diameter and weight, velocity, charge, G7 coefficient, barrel length and twist. */
type Row = [string, number, number, number, number, number, number, number];

// The rows reach far to both ends on purpose: velocities from 950 to 4225 fps, charges from 0.9 to
// 232 gr, barrels from 230 to 1067 mm, and twists from 1:3 to 1:66. Spellings vary too, with and
// without the leading point, with a decimal comma or with a space before mm. A limit drawn too
// tightly shows up as a failing row.
test.each<Row>([
  ['.17 Mach 2', 0.172, 15.5, 2050, 2.2, 0.05, 500, 9],
  ['17 HMR', 0.172, 17, 2550, 5.5, 0.06, 560, 9],
  ['.17 Remington', 0.172, 25, 4040, 24.5, 0.1, 610, 9],
  ['.204 Ruger', 0.204, 32, 4225, 29, 0.11, 660, 12],
  ['.22 LR subsonic', 0.223, 40, 1040, 1, 0.07, 410, 16],
  ['22 Long Rifle', 0.224, 60, 950, 0.9, 0.08, 560, 16],
  ['.22 Hornet', 0.224, 45, 1050, 3, 0.08, 600, 14],
  ['.22-250 Remington', 0.224, 55, 3680, 38, 0.12, 660, 12],
  ['5.56x45 NATO', 0.224, 77, 2750, 23.5, 0.19, 370, 7],
  ['6 mm Creedmoor', 0.243, 112, 3000, 41, 0.3, 660, 7.5],
  ['25-06 Remington', 0.257, 115, 3050, 52, 0.24, 610, 10],
  ['6.5x55 Swedish', 0.264, 140, 2650, 44, 0.31, 740, 7.9],
  ['6,5 Creedmoor', 0.264, 153, 2680, 41.5, 0.36, 660, 8],
  ['.270 Winchester', 0.277, 130, 3060, 60, 0.22, 610, 10],
  ['7 mm Remington Magnum', 0.284, 183, 2900, 66, 0.37, 660, 8.5],
  ['28 Nosler', 0.284, 195, 3000, 78, 0.39, 660, 8],
  ['.300 Blackout', 0.308, 220, 1010, 9.5, 0.31, 230, 5],
  ['7.5x55 Swiss', 0.308, 174, 2600, 45, 0.25, 650, 10.6],
  ['30-06 Springfield', 0.308, 178, 2750, 57, 0.28, 610, 10],
  ['.308 Winchester', 0.308, 175, 1050, 10, 0.24, 410, 10],
  ['7.62x39', 0.311, 123, 2350, 27, 0.14, 415, 9.45],
  ['.303 British', 0.311, 174, 2450, 40, 0.24, 640, 10],
  ['8x57 IS', 0.323, 196, 2550, 49, 0.28, 600, 9.5],
  ['8.6 Blackout', 0.338, 342, 1000, 18, 0.42, 300, 3],
  ['.338 Lapua Magnum', 0.338, 300, 2750, 92, 0.42, 690, 9.3],
  ['.35 Whelen', 0.358, 250, 2500, 58, 0.22, 610, 14],
  ['9.3x62', 0.366, 286, 2360, 58, 0.23, 600, 14],
  ['.375 CheyTac', 0.375, 350, 3050, 140, 0.47, 760, 10],
  ['.404 Jeffery', 0.423, 400, 2300, 78, 0.21, 610, 16],
  ['.44 Magnum', 0.429, 240, 1700, 24, 0.08, 510, 20],
  ['.444 Marlin', 0.429, 265, 2350, 47, 0.1, 560, 20],
  ['45-70 Government', 0.458, 405, 1330, 70, 0.14, 660, 20],
  ['.50 BMG', 0.51, 750, 2750, 232, 0.52, 740, 15],
  ['.50 muzzle loader', 0.49, 177, 1900, 90, 0.04, 1067, 66],
  ['.500 Nitro Express', 0.51, 570, 2150, 90, 0.16, 610, 15],
])('%s passes without a question', (cartridge, diameter, weight, velocity, charge, bc, barrel, twist) => {
  const load: LoadValues = {
    cartridge,
    diameterInches: diameter,
    weightGrains: weight,
    velocityFps: velocity,
    chargeGrains: charge,
  };
  // Some checks run twice, the second time with a diameter of 0, so that the calibre has to be
  // found from the cartridge's name. The bullet's name is built from the row, as in “.172 15.5
  // gr”, and has to agree with both the cartridge and the weight.
  const doubts = [
    velocityDoubt(velocity, load),
    chargeDoubt(charge, load),
    g7Doubt(bc, load),
    g7Doubt(bc, { ...load, diameterInches: 0 }),
    diameterDoubt(diameter, load),
    bulletDoubt(`${String(diameter).slice(1)} ${weight} gr`, { ...load, diameterInches: 0 }),
    weightDoubt(weight, load),
    weightDoubt(weight, { ...load, diameterInches: 0 }),
    doubtOf('barrelLengthMm', barrel),
    doubtOf('twistInches', twist),
  ];
  // Comparing the list itself, not its length, shows in a failure which question was asked.
  expect(doubts.filter(Boolean)).toEqual([]);
});

// The catalogue gives lengths and diameters in millimetres, which are divided by 25.4 for the
// checks in inches. Each bullet is judged with its own diameter in place of the 6.5 mm one, as the
// cartridge here is only a filler. An entry added to the catalogue is covered without a change to
// this test.
test('what the catalogue publishes passes without a question', () => {
  // A fact that isn't a number becomes 0, while one that is absent stays undefined; doubtOf asks
  // about neither.
  const factsOf = ({ facts = [] }: SampleSpec) =>
    Object.fromEntries(facts.map(([key, value]) => [key, numberOr(value, 0)]));
  const doubts = [
    ...projectiles.map(factsOf).flatMap((facts) => {
      const weightGrains = facts.weight_gr!;
      const diameterInches = facts.diameter_mm! / 25.4;
      return [
        weightDoubt(weightGrains, { ...CREEDMOOR, diameterInches }),
        doubtOf('bulletLengthInches', facts.length_mm! / 25.4),
        g7Doubt(facts.bc_g7 ?? 0, { ...CREEDMOOR, weightGrains, diameterInches }),
      ];
    }),
    ...cartridges.map((cartridge) =>
      diameterDoubt(factsOf(cartridge).bullet_diameter_in!, { ...CREEDMOOR, cartridge: cartridge.model }),
    ),
    ...[...rifles, ...barrels]
      .map(factsOf)
      .flatMap((facts) => [
        doubtOf('barrelLengthMm', facts.barrel_length_mm ?? facts.length_mm),
        doubtOf('twistInches', facts.twist_rate_in),
      ]),
  ];
  // With an empty catalogue, the next check would pass without having tested anything.
  expect(doubts.length).toBeGreaterThan(100);
  expect(doubts.filter(Boolean)).toEqual([]);
});

// The same misfit is tried in two ways: as a diameter typed in its own field, and as a size that
// only the bullet's name tells.
test.each([
  ['.308 Winchester', 0.3236, '8 mm 180 gr'],
  ['308 Win', 0.284, '7mm 168 ELD'],
  ['30-06 Springfield', 0.311, '.311 174 gr'],
  ['.270 Winchester', 0.284, '7 mm 150 gr'],
  ['7 mm Remington Magnum', 0.277, '.277 150 gr'],
  ['6.5 Creedmoor', 0.257, '25 cal 115 gr'],
  ['8x57 IS', 0.308, '30 cal. 168 gr'],
])('a %s is asked whether it takes a bullet of %d in, or one called "%s"', (cartridge, diameter, bullet) => {
  const load = { ...CREEDMOOR, cartridge };
  expect(diameterDoubt(diameter, load)?.message).toContain('does not fit');
  // The diameter is taken away, so that the question can only come from the name.
  expect(bulletDoubt(bullet, { ...load, diameterInches: 0 })?.message).toContain('does not fit');
});

// These numbers look like sizes that don't fit, but must not be taken for them. .243 stands after
// G7 and is a coefficient, 7.62 mm is a common name for a .308 bullet, and .310 is close enough to
// the 0.311 of a 7.62x39. For an unknown or empty cartridge there is nothing to compare with.
test.each([
  ['.308 Winchester', 'Lapua Scenar 155'],
  ['.308 Winchester', 'SMK 175 gr, G7 .243'],
  ['.308 Winchester', '7.62 mm M80'],
  ['7.62x39', '.310 123 gr'],
  ['My own wildcat', '8 mm 180 gr'],
  ['', '8 mm 180 gr'],
])('nobody is asked where a size isn’t known: %s, %s', (cartridge, bullet) => {
  expect(bulletDoubt(bullet, { cartridge, diameterInches: 0 })).toBeUndefined();
});

// The question needs another load with this bullet, and no sign that it fits here. A load in
// 6.5x55 or 260 Remington shares the calibre and vouches for it, an unknown wildcat tells nothing,
// and a diameter of 0.264 settles it. With a weight of 0, the name decides: 69 contradicts the
// stored 175 gr, and a name without a number doesn't.
test.each<[string, told: boolean, Partial<LoadValues>, ...string[]]>([
  ['Fielding 175 HPBT', true, {}, '.308 Win', '30-06'],
  ['175 HPBT', true, { weightGrains: 0 }, '.308 Win'],
  ['Fielding 175 HPBT', false, {}, '.308 Win', '6.5x55'],
  ['Fielding 175 HPBT', false, {}, '260 Remington'],
  ['Fielding 175 HPBT', false, {}, 'My own wildcat'],
  ['Fielding 175 HPBT', false, { diameterInches: 0.264 }, '.308 Win'],
  ['Fielding 140 HPBT', false, { weightGrains: 140 }, '.308 Win'],
  ['Fielding HPBT 69', false, { weightGrains: 0 }, '.308 Win'],
  ['Fielding HPBT 175', true, { weightGrains: 0 }, '.308 Win'],
  ['Fielding HPBT', true, { weightGrains: 0 }, '.308 Win'],
  ['', false, {}, '.308 Win'],
])('“%s” in a 6.5 Creedmoor is asked about: %s', (bullet, isAsked, values, ...cartridges) => {
  const others = cartridges.map((cartridge, i) => ({
    ...{ id: `l${i}`, name: 'Final', cartridge, bullet: 'Fielding 175 HPBT', bulletWeightGrains: 175 },
  }));
  // The load that is being edited has the bullet in 6.5 Creedmoor already. It is passed by its id
  // so that it is left out; otherwise it would vouch for its own slip.
  const itself = { ...others[0], id: 'own', cartridge: '6.5 Creedmoor' };
  const load = { ...CREEDMOOR, weightGrains: 175, diameterInches: 0, ...values };
  const doubt = bulletElsewhereDoubt(bullet, load, [itself, ...others] as LoadProfile[], 'own');
  expect(doubt?.message).toBe(
    isAsked
      ? '“Final” has this bullet in .308 Win, and a 6.5 Creedmoor takes another diameter. Is it for another rifle?'
      : undefined,
  );
});

// 55 gr are often written as 3.6 g, which come back as 55.56 gr. That rounding has to pass, while
// 56 gr, less than half a grain more, is already another weight.
test.each([
  [55.56, false], // 3.6 g
  [56, true],
])('a “55gr SP” whose weight is entered as %d gr', (weightGrains, isAsked) => {
  const load = { ...CREEDMOOR, cartridge: '.223 Remington', diameterInches: 0.224, weightGrains };
  expect(bulletDoubt('55gr SP', load) !== undefined).toBe(isAsked);
});

// A number in the name may repeat the weight in grains or in grams, as 9.1 g are 140.4 gr. One
// that agrees doesn't excuse a second one: after “140 gr, H4350”, the 44 is still asked about, as
// it looks like a charge.
test.each([
  ['Fielding 140', undefined],
  ['Fielding 140 gr', undefined],
  ['Fielding 9,1 g', undefined],
  ['Fielding 147 gr', /^“147 gr” is written here, and this bullet weighs 140 gr/],
  ['Fielding 41,5 gr N 150', /^“41,5 gr”/],
  ['Fielding 140 gr / 9,1 g', undefined],
  ['Fielding 140 gr, H4350 44', /^“44”/],
])('a bullet of 140 gr that is called "%s"', (bullet, doubt) => {
  const message = bulletDoubt(bullet, CREEDMOOR)?.message;
  if (doubt) expect(message).toMatch(doubt);
  else expect(message).toBeUndefined();
});

/**
 * A load that is consistent in itself, so that a test can change one value and know what caused
 * the question. Tests above it may use it because their functions run only after the whole module
 * has been evaluated; a table given to test.each is read at once and could not.
 */
const CREEDMOOR: LoadValues = {
  cartridge: '6.5 Creedmoor',
  weightGrains: 140,
  diameterInches: 0.264,
  velocityFps: 2700,
  chargeGrains: 41.5,
};

// However the rimfire cartridge is written, 1070 fps is normal for it, though so slow a velocity
// would look like another unit elsewhere. 326 is that velocity in metres per second, as 326 /
// 0.3048 = 1069.6. A spelling that isn't recognized fails here.
test.each([
  '.22',
  '.22 cal',
  '22lr',
  '.22 L.R.',
  '.22lfB',
  'Kal. .22 lfB',
  '.22 Long Rifle',
  '.22 LR subsonic',
  '5,6x15R',
  '.22 Mag',
])('a %s may be slower than sound, and no other unit is asked for', (cartridge) => {
  // A charge of 0 stands for factory ammunition, so the velocity can be judged only by the
  // cartridge.
  const factory = { ...CREEDMOOR, cartridge, weightGrains: 40, diameterInches: 0, chargeGrains: 0 };
  expect(velocityDoubt(1070, factory)).toBeUndefined();
  expect(velocityDoubt(326, factory)?.instead).toBe('1069.6');
  expect(velocityDoubt(3510, factory)?.message).toMatch(/^3510 fps is faster than any /);
});

test('values that can’t belong together are asked about, though each could stand alone', () => {
  expect(diameterDoubt(0.308, CREEDMOOR)?.message).toBe(
    'A bullet of 0.308 in does not fit a 6.5 Creedmoor. Is it for another rifle?',
  );
  expect(diameterDoubt(0.264, { ...CREEDMOOR, cartridge: '.308 Winchester' })).toBeDefined();
  expect(weightDoubt(168, { ...CREEDMOOR, cartridge: '.223 Remington', diameterInches: 0 })?.message).toBe(
    '168 gr is heavier than any bullet for a .223 Remington. Is it right?',
  );
  // 16.2 g are 250 gr, which is plausible for the diameter of 0.338 in that is given here,
  // whatever the cartridge says.
  expect(weightDoubt(16.2, { ...CREEDMOOR, diameterInches: 0.338 })?.instead).toBe('250');
  // The unit is asked for only if the converted value makes sense: 920 m/s are 3018 fps, while the
  // 1372 of the next case would be about 4501 fps, and so it gets no number.
  expect(velocityDoubt(920, CREEDMOOR)).toEqual({
    message: '920 fps is very slow for 41.5 gr of powder. Metres per second?',
    instead: '3018.4',
  });
  expect(velocityDoubt(1372, CREEDMOOR)?.message).toBe(
    '1372 fps is very slow for 41.5 gr of powder. Is it right?',
  );
  // Without a charge there is no powder to compare with, and the message speaks of the calibre
  // instead.
  const factory = { ...CREEDMOOR, chargeGrains: 0 };
  expect(velocityDoubt(1372, factory)?.message).toBe('1372 fps is very slow for this calibre. Is it right?');
  expect(velocityDoubt(890, factory)?.instead).toBe('2919.9');
  expect(chargeDoubt(2.7, CREEDMOOR)).toEqual({
    message: '2.7 gr of powder is too little for 2700 fps. Grams?',
    // 41.667: as a maximum, 41.67 would be too much.
    instead: '41.67',
  });
  // Each would vouch for the other: 2.8 g at 930 m/s.
  const metric = { ...CREEDMOOR, velocityFps: 930, chargeGrains: 2.8 };
  // Both values are in metric units, and each would look right beside the other. They have to be
  // recognized one by one: 930 / 0.3048 = 3051.2 fps, and 2.8 × 15.432 = 43.21 gr.
  expect(velocityDoubt(930, metric)?.instead).toBe('3051.2');
  expect(chargeDoubt(2.8, metric)?.instead).toBe('43.21');
  const subsonic = { ...CREEDMOOR, velocityFps: 1050, chargeGrains: 9.5 };
  // A small charge and a low velocity explain each other, so neither may be asked about.
  expect([velocityDoubt(1050, subsonic), chargeDoubt(9.5, subsonic)]).toEqual([undefined, undefined]);
  const blackPowder = { ...CREEDMOOR, cartridge: '.451 Gibbs', weightGrains: 536, diameterInches: 0.451 };
  // 5.2 g are 80.25 gr, a lot for the case with another powder but fitting for black powder at
  // 1312 fps.
  expect(chargeDoubt(5.2, { ...blackPowder, velocityFps: 1312 })?.instead).toBe('80.25');
  // No black powder is that fast, and no case holds so much of another one.
  expect(chargeDoubt(12, { ...blackPowder, velocityFps: 1800 })?.instead).toBeUndefined();
  expect(chargeDoubt(60, { ...CREEDMOOR, cartridge: '308 Win' })?.message).toBe(
    '60 gr of powder is more than a 308 Win holds: its case is full with about 58 gr of water. Is it right?',
  );
  // The capacity of a wildcat's case isn't known, so the same 60 gr raise no question.
  expect(chargeDoubt(60, { ...CREEDMOOR, cartridge: '7mm wildcat' })).toBeUndefined();
  // 4.1 g are 63 gr.
  expect(chargeDoubt(4.1, { ...CREEDMOOR, cartridge: '308 Win' })).toEqual({
    message: '4.1 gr of powder is too little for 2700 fps. Is it right?',
  });
  expect(g7Doubt(0.62, CREEDMOOR)?.message).toContain('Is it a G1 value?');
  const softPoint = { ...CREEDMOOR, cartridge: '.308 Win', diameterInches: 0, weightGrains: 150 };
  expect(g7Doubt(0.294, softPoint)?.message).toContain('Is it a G1 value?');
  expect(g7Doubt(0.157, softPoint)).toBeUndefined();
  // A coefficient ten times too small is taken for a misplaced point, as 0.218 would be plausible
  // for this bullet.
  expect(g7Doubt(0.0218, softPoint)?.instead).toBe('0.218');
});

// These are the counterpart of the passing G7 values above and hold the limit from the other side.
// A .308 bullet of 175 gr passes there with 0.24 and is asked about here with 0.496; for a .22 LR
// of 40 gr it is 0.07 against 0.12, which leaves little room between them.
test.each([
  ['.223 Remington', 77, 0.372],
  ['6 mm Creedmoor', 108, 0.536],
  ['6,5 Creedmoor', 140, 0.62],
  ['.270 Winchester', 140, 0.496],
  ['7 mm Remington Magnum', 168, 0.617],
  ['.308 Winchester', 175, 0.496],
  ['30-06 Springfield', 165, 0.447],
  ['.300 Winchester Magnum', 190, 0.533],
  ['.338 Lapua Magnum', 250, 0.587],
  ['9.3x62', 286, 0.4],
  ['9.3x74 R', 232, 0.28],
  ['.444 Marlin', 265, 0.225],
  // Round noses.
  ['.308 Winchester', 185, 0.31],
  ['.22 LR', 40, 0.12],
])(
  'the G1 value of a %s bullet of %d gr is no G7 value, also without its diameter',
  (cartridge, weightGrains, g1) => {
    // With a diameter of 0, only the cartridge's name can tell the calibre that the coefficient is
    // judged by.
    const doubt = g7Doubt(g1, { ...CREEDMOOR, cartridge, weightGrains, diameterInches: 0 });
    expect(doubt?.message).toContain('Is it a G1 value?');
  },
);
