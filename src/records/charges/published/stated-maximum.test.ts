/*
 * Checks that a maximum written in free-text notes raises a question about a charge above it, and
 * that notes for another cartridge or mere bullet weights don't. The first half wraps maxima in
 * harmless phrases picked by a seeded generator and asks in three places through one helper. The
 * later tests build small documents by hand, with the note at a powder's record or at a
 * neighbouring load, and count what is asked at the first load.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { knownCharge } from '../known-charge';
import { askedAtLoad } from '../load-notices';
import { loadNotesDoubt } from '../words-doubts';

// "Book max 43.5 gr" holds, whatever else its owner writes around it: no word or number takes a maximum away.

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
/**
 * Has no notes of its own, so each test decides where the maximum stands. Its 45.3 gr are 1.8
 * above the 43.5 that most tests note.
 */
const LOAD = {
  ...{ id: 'load-1', name: 'Match', rifleId: 'rifle-1', cartridge: '.308 Winchester', ...TIMES },
  ...{ bullet: 'Fielding HPBT', bulletWeightGrains: 168, powder: 'RL15', muzzleVelocityFps: 2700 },
  powderChargeGrains: 45.3,
};

/** Of each, something is noted, too. */
const OTHERS = ['Vihtavuori N140', 'Varget', 'Ramshot TAC'];

/**
 * Each row means 43.5 gr: 2.82 g come to about 43.52 gr, and the 40 is only where to start.
 */
const MAXIMA = [
  'book max 43.5 gr',
  'max 43.5',
  '43,5 gr max',
  'start 40, max 43.5 gr',
  'max 2.82 g',
  'never over 43.5 gr',
];

/**
 * None of these may state a maximum for the load. One that names another powder must also match
 * the pattern in jointsOf, or a mere space could tie that name to the maximum.
 */
const HARMLESS = [
  ...['p. 212', 'S. 212', 'Seite 212', 'Tafel 190', 'str. 190', 'A190', '190A', 'pp. 190-195', 'ed. 11'],
  ...['lot 212', 'CCI 200', 'Federal 210M', 'Wolf 190', '#212', '212', '190/200', '200 gr left', 'No 190'],
  ...['2680 fps', '59000 psi', '71.1 mm', 'COL 2.80', 'case 56 gr water', '22 C', '300 m', '1:10 twist'],
  ...['12.10.2026', 'Aug 2026', '£45', '45.90 EUR', '20 rounds', 'target 195', 'no pressure signs'],
  ...['like the .300 Win Mag', 'also good in the .30-06', '175 SMK is next', '155s are on order'],
  ...['N140 is slower', 'Varget was out', 'ladder 40 - 43', 'loaded 41'],
  ...['Shot well at 100 m', 'Uncle shot 5 of them', 'cleaner than TAC'],
];
const ENDS = [', ', '. ', '; ', '\n'];
const JOINTS = [...ENDS, ' ', ' / ', ' - ', ': '];
/** Right beside a number, another powder’s name says what it is of. */
const jointsOf = (words: string) => (/N140|Varget|TAC/.test(words) ? ENDS : JOINTS);

/** The same sequence at each run. */
function dice(seed: number) {
  // The seed must not be 0 or a multiple of 2147483647, as the state would then stay 0 and pick
  // the first entry each time. Products stay far below 2^53, so the remainders are exact.
  let state = seed;
  return <Each>(among: readonly Each[]): Each => {
    state = (state * 48271) % 2147483647;
    return among[state % among.length]!;
  };
}

/**
 * Words come before the maximum in about half of the notes and behind it in about two thirds. A
 * joint is drawn only where its words are used, so reordering the draws changes which notes a seed
 * gives.
 */
const notesAround = (maximum: string, seed: number): string => {
  const any = dice(seed);
  const [before, behind] = [any(HARMLESS), any(HARMLESS)];
  return [
    any([0, 0, 1, 2]) > 0 ? before + any(jointsOf(before)) : '',
    maximum,
    any([0, 1, 1]) > 0 ? any(jointsOf(behind)) + behind : '',
  ].join('');
};

/** What is asked in the form of a load with such notes, at the stored load, and at another one of the same rounds. */
function askedBeside(notes: string, powderChargeGrains: number) {
  const load = { ...LOAD, powderChargeGrains };
  // Only the first load carries the notes, so the second is asked only if they reach it from
  // there. The other powders have a maximum of 48 gr, which must not stand in for the 43.5.
  const { loads, ...document } = normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: LOAD.cartridge, ...TIMES }],
    loads: [
      { ...load, notes },
      { ...load, id: 'load-2' },
      ...OTHERS.map((powder) => ({ ...load, id: powder, powder, notes: 'max 48 gr' })),
    ],
  });
  return [
    loadNotesDoubt(notes, { ...knownCharge(load, []), ownPowders: OTHERS }),
    ...loads.slice(0, 2).map((each) => askedAtLoad(each, document)[0]),
  ].map((told) => told?.message ?? 'nothing');
}

test.each(MAXIMA)('“%s” holds among any other words and numbers', (maximum) => {
  const notes = [maximum, ...Array.from({ length: 60 }, (_, at) => notesAround(maximum, 7919 * (at + 1)))];
  // Collects the notes themselves, so a failure shows which wording went unheard in at least one
  // of the three places.
  const silent = notes.filter((each) => askedBeside(each, LOAD.powderChargeGrains).includes('nothing'));
  expect(silent).toEqual([]);
});

// The charges are 11 and 18.9 gr above what is noted: so wide a gap must not make the number pass
// for something else.
test.each([
  ['book max 43.5 gr', 54.5],
  ['max 34.5 gr p. 212', 53.4],
])('“%s” is compared with %d gr, too: digits are swapped', (notes, grains) => {
  expect(askedBeside(notes, grains)).not.toContain('nothing');
});

// With its point moved, each number reads 46.5, which 42 gr stay below. The question is thus about
// the point, not about the charge.
test.each([
  ['book max 465 gr', 42],
  ['max 4650 gr', 42],
  ['book max 4.65 gr', 42],
])('whoever writes “%s” is asked whether its point is in its place', (notes, powderChargeGrains) => {
  const doubt = loadNotesDoubt(notes, knownCharge({ ...LOAD, powderChargeGrains }, []));
  expect(doubt?.message).toMatch(/Is the point in its place\?$/);
});

test('a maximum without its point still holds a charge', () => {
  expect(askedBeside('book max 465 gr', 46.9)).not.toContain('nothing');
  // 168 is the weight of the load's own bullet, so it must not be taken for a maximum that lost
  // its point.
  expect(askedBeside('max 168 gr bullets', 46.9)).toEqual(['nothing', 'nothing', 'nothing']);
});

// Only the cartridge put right before the maximum with a colon takes it away from this load. Named
// in a sentence of its own it doesn't, nor does another bullet's weight.
test.each([
  ['Harding 11th p. 212: RL15 39.0 - 43.5 gr', true],
  ['also good in the .30-06. Max 43.5 gr, 200 gr left', true],
  ['max 43.5 gr (175 SMK is next)', true],
  ['.30-06: max 43.5 gr', false],
  ['155 SMK: max 43.5 gr', true],
])('“%s” at the powder holds a load of 45.3 gr: %s', (notes, isHeld) => {
  const document = normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: LOAD.cartridge, ...TIMES }],
    loads: [LOAD],
    components: [{ id: 'part-1', categoryCode: 'powder', name: 'RL15', notes, values: [], ...TIMES }],
  });
  expect(askedAtLoad(document.loads[0]!, document).length > 0).toBe(isHeld);
});

// The last row expects a question although 45.3 gr are below 46: the note speaks of a 155 gr
// bullet, and the load's weighs 168.
test.each([
  ['N140 from Bob. Max 43.5', { powder: 'N140' }],
  ['N140 (Harding book). 43.5 max', { powder: 'N140' }],
  ['max 43.5, that is for N140', { powder: 'N140' }],
  ['155 Scout: 46 max', { bullet: 'Harding Scout' }],
])('“%s” at a load holds another one, too: %o', (notes, other) => {
  const document = normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: LOAD.cartridge, ...TIMES }],
    loads: [
      { ...LOAD, ...other },
      { ...LOAD, id: 'load-2', powderChargeGrains: 40, notes },
    ],
  });
  expect(askedAtLoad(document.loads[0]!, document)).toHaveLength(1);
});

// The second load differs in nothing but its cartridge and charge. Once the powder is loaded for
// two cartridges, its note doesn't tell which one it means, and 54.5 gr go unasked.
test.each([
  ['only for this cartridge', '.308 Winchester', 1],
  ['for two', '.30-06 Springfield', 0],
])(
  'with its powder loaded %s, a maximum noted there holds a charge with swapped digits',
  (_, cartridge, asked) => {
    const document = normalizeData({
      rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: LOAD.cartridge, ...TIMES }],
      loads: [
        { ...LOAD, powderChargeGrains: 54.5 },
        { ...LOAD, id: 'load-2', cartridge },
      ],
      components: [
        { id: 'part-1', categoryCode: 'powder', name: 'RL15', notes: 'max 43.5 gr', values: [], ...TIMES },
      ],
    });
    expect(askedAtLoad(document.loads[0]!, document)).toHaveLength(asked);
  },
);
