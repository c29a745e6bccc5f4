/*
 * Holds charges against published maxima and checks which answer comes: a firm notice that a
 * maximum is exceeded, a question to compare the two, a mere remark, or silence. Two builders make
 * a load and a published charge, knownCharge draws from them what is known for that load, and the
 * doubt, notice and comparison functions turn this into text. A comparison also yields a key;
 * stored on the load as comparedWith, it silences that question until the charge, the parts or the
 * maxima change. Many rows stand closely on either side of a bound, so a shifted tolerance or a
 * looser match of names shows here.
 */
import { expect, test } from 'vitest';
import { textField } from '../../ui/form/fields';
import { answerTo } from '../called-right';
import type { LoadProfile } from '../record-types';
import {
  besideLoadDoubt,
  maximumNotice,
  notedOfCharge,
  orNobodyKnows,
  saidOfMaximum,
  uncomparedNotice,
} from './charge-doubts';
import { withSoundOffer } from './charge-slips';
import { isAboveMaximum, knownCharge, type Recipe } from './known-charge';
import { knownWhileEdited } from './known-while-edited';
import { asCompared, comparisonOf, isAtMaximum, isWrittenKnowingly, loadNotice } from './load-notices';
import { broughtByLoads, type PublishedCharge } from './published/published-charges';
import { statementOf } from './published/statement-of';

/**
 * Cartridge, bullet and powder are written otherwise than in the published charge below, yet are
 * taken for the same. Tests that use both defaults therefore depend on the matching of names, too.
 */
const load = (members: Partial<Recipe> = {}): Recipe => ({
  rifleId: 'rifle-1',
  cartridge: '6.5 CM',
  bullet: 'Fielding Match 140',
  bulletWeightGrains: 140,
  powder: 'Kestrel N 150',
  powderChargeGrains: 41.7,
  ...members,
});
/**
 * The maximum is the one value that each test must give. Whatever else matters to a test, such as
 * a second plan's id or another bullet, comes in through the members.
 */
const published = (mostGrains: number, members: Partial<PublishedCharge> = {}): PublishedCharge => ({
  planId: 'plan-1',
  plan: 'Winter ladder',
  rifleId: 'rifle-1',
  cartridge: '6.5 Creedmoor',
  bullet: 'Match 140',
  bulletWeightGrains: 140,
  powder: 'N 150',
  mostGrains,
  ...members,
});

// Both entries give 41.5 gr and the plan stands first in the list, so neither the amount nor the
// order explains why the book is named.
test('a maximum that a plan has only copied is ascribed to the book', () => {
  const ofBook = published(41.5, { planId: 'book-1', plan: '', isOfBook: true });
  const known = knownCharge(load(), [published(41.5), ofBook]);
  expect(maximumNotice(41.7, known)).toContain('that your book gives');
});

// What is known holds just the load's own charge here, so no maximum takes part. 0.8 gr more
// passes as a step of a ladder, 5.4 gr more does not, and a load of 0 gr gives nothing to compare
// with.
test.each<[number, number, string | undefined]>([
  [47.1, 41.7, '47.1 gr is 5.4 gr more powder than the 41.7 gr of this load. Is it right?'],
  [42.5, 41.7, undefined],
  [40, 41.7, undefined],
  [47.1, 0, undefined],
])('%d gr for a load of %d gr', (grains, ofLoad, message) => {
  expect(besideLoadDoubt(grains, { ofLoad })?.message).toBe(message);
});

const OTHER_RIFLE = { rifleId: 'rifle-2', cartridge: '300 BLK' };

// The plan's cartridge, bullet and rifle all differ from the load's; the powder alone links them.
// 24 gr is already far more than 9 gr and still passes, because another cartridge may well hold
// that. 56 gr is over six times as much.
test('so much of a powder as no plan comes near, in any cartridge, is asked about', () => {
  const quiet = published(9, { ...OTHER_RIFLE, bullet: 'Lead 208', bulletWeightGrains: 208 });
  const known = knownCharge(load({ powderChargeGrains: 0 }), [quiet]);
  expect(besideLoadDoubt(56, known)?.message).toMatch(/gives 9 gr .* in 300 BLK\. Compare 56 gr/);
  expect(besideLoadDoubt(24, known)).toBeUndefined();
});

// A heavier bullet is asked about even below the lighter one's 44 gr. For 180 gr the bound lies
// between 38.5 and 40 gr, for 147 gr between 42.9 and 44 gr: the greater the gap in weight, the
// lower it gets. A lighter bullet of 120 gr draws no question at the full 44 gr.
test.each<[bulletGrains: number, grains: number, told: string | undefined]>([
  [180, 44, 'Match 140'],
  [180, 40, 'Match 140'],
  [180, 38.5, undefined],
  [147, 44, 'Match 140'],
  [147, 42.9, undefined],
  [120, 44, undefined],
])('behind a bullet of %d gr, %d gr beside a 140 gr bullet’s maximum of 44 gr', (weight, grains, told) => {
  const recipe = { bullet: `Harding ${weight} Hybrid`, bulletWeightGrains: weight };
  const typed = load({ ...recipe, powderChargeGrains: grains });
  const known = knownCharge({ ...typed, powderChargeGrains: 0 }, [published(44)]);
  const message = besideLoadDoubt(grains, known)?.message;
  expect(message).toEqual(told && expect.stringContaining('A heavier bullet takes less powder.'));
  // The form asks about a charge while it is typed, and comparisonOf asks about the saved load.
  // Both must use the same words, or the owner would seem to be asked two different things.
  expect(comparisonOf(typed, [published(44)])?.message).toBe(message);
  // Storing the key is what marks the two as compared, so the same load is then silent. Rows
  // without a question have no key and keep an empty one.
  const { key: comparedWith = '' } = comparisonOf(typed, [published(44)]) ?? {};
  expect(comparisonOf({ ...typed, comparedWith }, [published(44)])).toBeUndefined();
});

const SMALLER = 'A smaller case takes less powder.';

// The direction matters. In the roomier case 48 gr passes beside 44.1 gr, and 53 gr is asked
// about. In the smaller case 48 gr is asked about although it is below the 50 gr published for the
// roomier one. Another maker's bullet of the same weight changes nothing in that.
test.each<[own: string, other: string, mostGrains: number, bullet: string, grains: number, told?: string]>([
  ['.30-06 Springfield', '.308 Win', 44.1, 'Harding 168 Match', 48],
  [
    '.30-06 Springfield',
    '.308 Win',
    44.1,
    'Harding 168 Match',
    53,
    'A roomier case takes only a little more',
  ],
  ['.308 Win', '.30-06 Springfield', 50, 'Harding 168 Match', 42],
  ['.308 Win', '.30-06 Springfield', 50, 'Harding 168 Match', 48, SMALLER],
  ['.308 Win', '.30-06 Springfield', 50, 'Fielding HPBT', 48, SMALLER],
])(
  'in %s, beside the maximum in %s of %d gr, %s with %d gr',
  (cartridge, other, most, bullet, grains, told) => {
    // The load is of another rifle than the plan, so the rifle can't suggest that both cartridges
    // are one.
    const recipe = { bullet, bulletWeightGrains: 168, cartridge, powderChargeGrains: 0 };
    const ofOther = { bullet: 'Harding 168 Match', bulletWeightGrains: 168, cartridge: other };
    const known = knownCharge(load({ ...recipe, rifleId: 'rifle-2' }), [published(most, ofOther)]);
    expect(besideLoadDoubt(grains, known)?.message).toEqual(told && expect.stringContaining(told));
  },
);

// With 41 gr published for 140 gr, the bound for 147 gr lies between 39.9 and 41 gr. A maximum of
// its own at 43 gr lets 41 gr pass, but 42.5 gr is still asked about, although that is less than
// the 43 gr.
test.each<[cartridge: string, ofHeavier: number | undefined, grains: number, isAsked: boolean]>([
  ['6.5 Creedmoor', undefined, 41, true],
  ['6.5 Creedmoor', undefined, 39.9, false],
  ['6.5 mm', undefined, 42.5, true],
  ['.260 Remington', undefined, 42.5, true],
  // One of the two plans has a slip.
  ['6.5 Creedmoor', 43, 42.5, true],
  ['6.5 Creedmoor', 43, 41, false],
])(
  'the lighter bullet of a line holds the heavier one in %s, with %s gr published for that: %d gr',
  (cartridge, ofHeavier, grains, isAsked) => {
    const heavier = { bullet: 'Fielding 147 Match', bulletWeightGrains: 147 };
    const plans = [
      published(41, { bullet: 'Fielding 140 Match' }),
      ...(ofHeavier ? [published(ofHeavier, heavier)] : []),
    ];
    const known = knownCharge(
      load({ ...heavier, rifleId: 'rifle-2', cartridge, powderChargeGrains: 0 }),
      plans,
    );
    const told = expect.stringMatching(/gives 41 gr .* A heavier bullet takes less powder\./);
    expect(besideLoadDoubt(grains, known)?.message).toEqual(isAsked ? told : undefined);
  },
);

test('of two lighter bullets, the heavier one tells what a load’s own takes', () => {
  // 40.4 gr is below both published figures, so the weights decide. From 180 to 185 gr little is
  // taken off the 41 gr; from 150 to 185 gr so much that 40.4 gr is too near. The 44 gr of the 140
  // gr bullet raises no question in the first case.
  const known = (weight: number) =>
    knownCharge(load({ bullet: 'Harding 185 Hybrid', bulletWeightGrains: 185, powderChargeGrains: 0 }), [
      published(44),
      published(41, { bullet: `Fielding ${weight}`, bulletWeightGrains: weight }),
    ]);
  expect(besideLoadDoubt(40.4, known(180))).toBeUndefined();
  expect(besideLoadDoubt(40.4, known(150))?.message).toContain('Fielding 150');
});

// The nearest lighter bullet can't speak here as it does in the test before: its 43.9 gr is more
// than the 41 gr of a bullet that is lighter still. So the 41 gr goes on to hold, and 40 gr behind
// 156 gr is asked about.
test('a lighter bullet’s maximum holds a heavier one, though one between them was given more', () => {
  const slipped = published(43.9, { bullet: 'Fielding 147', bulletWeightGrains: 147 });
  const heavy = load({ bullet: 'Harding 156', bulletWeightGrains: 156, powderChargeGrains: 0 });
  const told = (grains: number) =>
    besideLoadDoubt(grains, knownCharge(heavy, [published(41), slipped]))?.message;
  expect(told(40)).toMatch(/gives 41 gr .* A heavier bullet takes less powder\./);
  expect(told(38.5)).toBeUndefined();
});

test.each([
  ['from the wrong line of a book', 41.5, true],
  ['as another maker gives it', 37.5, false],
])('a maximum %s lets more through than that of a bullet of the same weight: %d gr', (_, most, isAsked) => {
  const own = { bullet: 'Harding 140 Hybrid', bulletWeightGrains: 140, powderChargeGrains: 37 };
  const said = [published(35, { bullet: 'Fielding 140 Match' }), published(most, { ...own, planId: 'own' })];
  const told = expect.stringMatching(/gives 35 gr .* Compare 37 gr with/);
  expect(comparisonOf(load(own), said)?.message).toEqual(isAsked ? told : undefined);
});

// The equal name must not outweigh the weights, 120 gr and 140 gr. The plan's 45 gr is therefore
// not taken as the load's own maximum, and even 44.8 gr, which is less, gets a question.
test.each(['Brenn 120 Flat', 'Brenn Flat'])(
  'a heavier bullet has no lighter one’s maximum, though it is still called “%s” like that',
  (bullet) => {
    const ofLighter = published(45, { bullet, bulletWeightGrains: 120 });
    const known = knownCharge(load({ bullet, bulletWeightGrains: 140, powderChargeGrains: 0 }), [ofLighter]);
    expect(known.published).toBeUndefined();
    expect(besideLoadDoubt(44.8, known)?.message).toContain(
      'A heavier bullet takes less powder. Compare 44.8 gr',
    );
  },
);

// 2.7 g are 2.7 × 15.432 = 41.67 gr, close to the 41 gr that was typed, so grams are a likely
// reading. Beside 3 gr they are not: there the 2.7 may well be meant in grains.
test('a maximum that may have been typed in grams says so beside a charge above it', () => {
  const notice = (grains: number) => maximumNotice(grains, knownCharge(load(), [published(2.7)]));
  expect(notice(41)).toContain('If your source gives 2.7 grams, that is 41.67 gr: correct it in the plan.');
  expect(notice(3)).not.toContain('grams');
});

// Being at the maximum has a lower edge as well: 43.8 gr still counts as at 44 gr, 43 gr does not.
// 44.1 gr is left out because it is above.
test('a charge at its maximum may stand, and is known as one', () => {
  const charges = [43, 43.8, 44, 44.1].filter((powderChargeGrains) =>
    isAtMaximum(load({ powderChargeGrains }), { publishedCharges: [published(44)], confirmedChanges: [] }),
  );
  expect(charges).toEqual([43.8, 44]);
});

const NOTHING_KNOWN =
  'No published maximum is known for Kestrel N 150 here. Look it up, name powder, bullet and its weight, and enter it: charges are held to it.';

// A charge within the maximum gets a remark on where that comes from, with a warning if the plan's
// bullet may be another one. 43 gr is over the 42.5 gr, so the remark stays empty. A plan for
// another powder counts as little as no plan at all, and without a charge nothing is said.
test.each<[grains: number, Partial<PublishedCharge> | null, said: string]>([
  [
    42,
    { bullet: 'Fielding Match 140' },
    'The plan “Winter ladder” gives 42.5 gr as the most for N 150 behind Fielding Match 140 in 6.5 Creedmoor.',
  ],
  // Any maker's.
  [
    42,
    {},
    'The plan “Winter ladder” gives 42.5 gr as the most for N 150 behind Match 140 in 6.5 Creedmoor. “Match 140” may be another bullet: look up Fielding Match 140, and enter its own maximum.',
  ],
  // The question says it.
  [43, {}, ''],
  [42, { powder: 'Harrier 9' }, NOTHING_KNOWN],
  [42, null, NOTHING_KNOWN],
  [0, null, ''],
])('beside %d gr stands what it is compared with, or that this is nothing', (grains, other, said) => {
  const known = knownCharge(load({ powderChargeGrains: grains }), other ? [published(42.5, other)] : []);
  expect(saidOfMaximum(grains, known)).toBe(said);
});

// A comparison silences the question for the one who made it, not the fact. The load has 43 gr
// behind 147 gr, more than the 42.5 gr for the lighter 140 gr bullet, and the remark adds that the
// two were compared.
test('what a charge was compared with is still told to the next who loads by it', () => {
  const charges = [published(42.5)];
  const heavier = load({ bullet: 'Match 147', bulletWeightGrains: 147, powderChargeGrains: 43 });
  const known = knownCharge(asCompared(heavier, undefined, charges), charges);
  expect(notedOfCharge(43, known).others).toEqual([
    expect.stringMatching(
      /gives 42\.5 gr as the most .* 43 gr may be too much by that, and somebody has compared the two\.$/,
    ),
  ]);
});

// The comparison was made for one powder and one bullet. Once either is exchanged, the stored key
// must not cover the new combination, though the 43 gr has stayed the same.
test.each<[string, Partial<Recipe>, isTold: boolean]>([
  ['the same', {}, false],
  ['another powder', { powder: 'Oma' }, true],
  ['a heavier bullet', { bullet: 'Match 155', bulletWeightGrains: 155 }, true],
])('what a load was compared with says nothing of rounds that have another part: %s', (_, parts, isTold) => {
  const charges = [published(42.5)];
  const heavier = load({ bullet: 'Match 147', bulletWeightGrains: 147, powderChargeGrains: 43 });
  const stored = asCompared(heavier, undefined, charges);
  const known = knownWhileEdited({ ...stored, ...parts }, stored, charges);
  expect(uncomparedNotice(43, known) !== undefined).toBe(isTold);
});

test('what was entered for any maker’s bullet only may hold for one that has its own maximum, and the other way round', () => {
  // The second plan gives 43 - 1 = 42 gr, so the more exact name has the lower maximum.
  const plans = ['Match', 'Dornfeld Match'].map((bullet, at) =>
    published(43 - at, { planId: bullet, bullet }),
  );
  const known = ['Match', 'Dornfeld Match'].map((bullet) => knownCharge(load({ bullet }), plans));
  expect(known.map((each) => each.published?.mostGrains)).toEqual([43, 42]);
  const told = 'gives 42 gr as the most for N 150 behind 140 gr Dornfeld Match. Compare 42.5 gr';
  // 42.5 gr is within the 43 gr for “Match” and above the 42 gr for “Dornfeld Match”. As the
  // shorter name may mean that very bullet, the lower figure is told. The load's own charge is set
  // to 0 to keep it out of the question.
  expect(besideLoadDoubt(42.5, { ...known[0]!, ofLoad: 0 })?.message).toContain(told);
  // Until then it holds.
  const alone = knownCharge(load({ bullet: 'Dornfeld Match' }), plans.slice(0, 1));
  expect(maximumNotice(43.5, alone)).toContain('exceeds the published maximum of 43 gr');
});

// 42 gr lies between the two, so it is allowed by the confirmed 43 gr and would not be by the 41
// gr. Whoever loads it should learn that the lower figure exists.
test('a lower maximum that gave way to a confirmed one is still told beside a charge', () => {
  const lower = published(41, { planId: 'other', plan: 'New list' });
  const higher = published(43, { overrules: [statementOf(lower)] });
  expect(saidOfMaximum(42, knownCharge(load({ bullet: 'Match 140' }), [lower, higher]))).toMatch(
    /gives 43 gr as the most .* “New list” gives only 41 gr: a higher one was confirmed since\.$/,
  );
});

test('words above the maximum that were kept at a save concern only who loads by them', () => {
  const plans = [published(42.5)];
  // A load that was not stored before has undefined in second place; later saves pass the stored
  // one, so that what was changed can be told from what stood there.
  const kept = asCompared({ ...load(), name: 'Match', notes: 'Went up to 44 gr' }, undefined, plans);
  expect(isWrittenKnowingly(kept, plans)).toBe(true);
  expect(loadNotice(kept, plans)).toMatch(/^“44 gr” is written here/);
  // The words were kept beside a maximum of 42.5 gr. When that falls to 42 gr, the consent no
  // longer covers them.
  expect(isWrittenKnowingly(kept, [published(42)])).toBe(false);
  const added = (notes: string) => ({ ...kept, notes: `${kept.notes}. ${notes}` });
  // Harmless words may be added without a new question. A further amount above the maximum can't
  // hide behind the one that was kept, and the notice then quotes the new 46 gr, not the known 44
  // gr.
  expect(isWrittenKnowingly(added('Cleaned.'), plans)).toBe(true);
  expect(isWrittenKnowingly(added('Load 46 gr in winter.'), plans)).toBe(false);
  expect(loadNotice(added('Load 46 gr in winter.'), plans)).toMatch(/^“46 gr” is written here/);
  // Nobody was asked about words that stood there before.
  const stored = { ...kept, wordsComparedWith: undefined };
  // Just the primer differs from what is stored, so this save can't count as consent to the notes.
  expect(isWrittenKnowingly(asCompared({ ...stored, primer: 'CCI' }, stored, plans), plans)).toBe(false);
});

const EXCEEDS = /^44 gr exceeds the published maximum of 42\.5 gr that the plan “Winter ladder” gives/;
/**
 * The cartridge is named in some of these questions and not in others, so the pattern allows both.
 */
const COMPARE =
  /^The plan “Winter ladder” gives 42\.5 gr as the most for N 150 behind Match 140( in 6\.5 Creedmoor)?\./;

// Three outcomes are told apart. What is surely the same gets the firm words and a notice; what
// may be the same gets a question and no notice; what is surely another gets neither. A doubtful
// name thus leads to a question, not to silence, unless another part already rules the plan out.
test.each<[string, Partial<Recipe>, RegExp | null, isNotice: boolean]>([
  ['the same powder and bullet', { powder: 'N150' }, EXCEEDS, true],
  ['the bullet’s weight written otherwise', { bullet: 'Fielding Match 140gr' }, EXCEEDS, true],
  ['the same cartridge in another rifle', { rifleId: 'imported' }, EXCEEDS, true],
  ['no powder named', { powder: '' }, COMPARE, false],
  ['a powder with the same number', { powder: 'KV 15O' }, COMPARE, false],
  ['another bullet of the same weight', { bullet: 'HPBT' }, COMPARE, false],
  ['a heavier bullet', { bullet: 'Hunter 147', bulletWeightGrains: 147 }, COMPARE, false],
  ['a lighter bullet', { bullet: 'Match 120', bulletWeightGrains: 120 }, null, false],
  ['a bullet that is lighter by a grain', { bulletWeightGrains: 139, bullet: 'Lead' }, COMPARE, false],
  ['a powder that nobody knows', { powder: 'Osprey' }, COMPARE, false],
  ['what is surely another powder', { powder: 'N 160' }, null, false],
  ['what is called by a letter and a number, as many label their tins', { powder: 'T2' }, COMPARE, false],
  [
    'its cartridge under a name that the app can’t tell',
    { rifleId: 'rifle-2', cartridge: '6.5 CRDM' },
    COMPARE,
    false,
  ],
  [
    'its cartridge without one of its letters',
    { rifleId: 'rifle-2', cartridge: '6.5 Credmoor' },
    EXCEEDS,
    true,
  ],
  [
    'cartridge and powder under names that the app can’t tell',
    { rifleId: 'rifle-2', cartridge: '6.5 CRDM', powder: 'Osprey' },
    COMPARE,
    false,
  ],
  [
    'another powder in a cartridge that is surely another',
    { rifleId: 'rifle-2', cartridge: '6.5 PRC', powder: 'Osprey' },
    null,
    false,
  ],
  [
    'another cartridge and bullet',
    { rifleId: 'rifle-2', cartridge: '.308 Win', bullet: 'HPBT' },
    null,
    false,
  ],
])(
  'a load typed by hand with %s is held to what a plan says is published',
  (_, members, message, isNotice) => {
    const typed = load({ ...members, powderChargeGrains: 0 });
    // Of two maxima for the same recipe the lower one, 42.5 gr, must be named. The 50 gr is for a
    // different powder and must neither raise that bound nor appear in a question.
    const known = knownCharge(typed, [published(43), published(42.5), published(50, { powder: 'N 120' })]);
    const told = besideLoadDoubt(44, known)?.message;
    if (message) expect(told).toMatch(message);
    else expect(told).toBeUndefined();
    expect(maximumNotice(44, known) !== '').toBe(isNotice);
    // A charge equal to the maximum does not exceed it.
    expect(maximumNotice(42.5, known)).toBe('');
  },
);

// 40.5 gr is above the 39.9 gr for 147 gr, so silence means that the bullet counts as truly
// lighter. A typed 117 gr is one digit off 147 gr and gets a question, unless the bullet's name
// says 117 as well. If the name says 147, a typed 140 gr is doubted.
test.each<[string, string, number, told: RegExp | null, ofHeavier?: string]>([
  ['a lighter bullet of the same make', 'Fielding Match', 140, null],
  ['the same bullet, weighed', 'Fielding Match', 146.8, /^40\.5 gr exceeds/],
  [
    'a name that tells another weight than was typed',
    'Fielding Match 147',
    140,
    /39\.9 gr as the most .* 147/,
  ],
  ['a weight with a wrong digit', 'Fielding Match', 117, /39\.9 gr as the most .* 147 gr Fielding Match/],
  [
    'a wrong digit beside a name that tells the weight',
    'Fielding Match',
    117,
    /39\.9 gr as/,
    'Fielding 147 Match',
  ],
  ['a lighter bullet whose name says so', 'Fielding 117 Match', 117, null, 'Fielding 147 Match'],
])(
  '%s is held to what is published for its own weight',
  (_, bullet, bulletWeightGrains, told, heavier = bullet) => {
    const ofHeavier = published(39.9, { bullet: heavier, bulletWeightGrains: 147 });
    const known = knownCharge(load({ bullet, bulletWeightGrains }), [ofHeavier]);
    const message = besideLoadDoubt(40.5, { ...known, ofLoad: 0 })?.message ?? null;
    expect(message).toEqual(told && expect.stringMatching(told));
  },
);

// “6.5 CRDM” can't be told from 6.5 Creedmoor for certain, so it is asked about, while “6.5 PRC”
// is known as another cartridge and stays silent without any answer.
test('a load whose cartridge may be a plan’s under another name tells of a maximum that is lowered, until it was compared', () => {
  const told = (cartridge: string, comparedWith?: string) =>
    comparisonOf({ ...load({ rifleId: 'rifle-2', cartridge }), comparedWith }, [published(41.2)]);
  const { key, message } = told('6.5 CRDM')!;
  expect(message).toMatch(/gives 41\.2 gr .* in 6\.5 Creedmoor\. Compare 41\.7 gr with .* own cartridge/);
  expect([told('6.5 CRDM', key), told('6.5 PRC')]).toEqual([undefined, undefined]);
});

// 40.9 gr is below both 41.2 and 41.5 gr, but may be too much behind 156 gr. The words must fit
// that case, so the second plan is said to stand beside the charge, not below it.
test('less than the number of a lighter bullet’s maximum is never called more than that', () => {
  const heavy = load({ bullet: 'Hunter 156', bulletWeightGrains: 156, powderChargeGrains: 40.9 });
  const plans = [published(41.2), published(41.5, { plan: 'Matrix' })];
  expect(comparisonOf(heavy, plans)?.message).toContain(
    '40.9 gr may be too much beside the 41.5 gr of the plan',
  );
});

// One question gathers what 44 gr is too much for: 42.5 gr is named first, then 43 gr and the 40
// gr of the heavier bullet. The 44.5 gr is left out because the charge is within it. Hence one key
// can cover them all.
test('a charge that stands beside the lowest maximum of other rounds stands beside the higher ones, but for its own', () => {
  const typed = load({ bullet: 'HPBT', powderChargeGrains: 44 });
  const plans = [
    published(42.5),
    published(43, { plan: 'Matrix' }),
    published(40, { plan: 'Heavy', bullet: 'Hunter 156', bulletWeightGrains: 156 }),
    published(44.5, { plan: 'Above' }),
  ];
  const asked = comparisonOf(typed, plans)!;
  expect(asked.message).toMatch(/gives 42\.5 gr .* Compare 44 gr with /);
  expect(asked.message).toContain(
    '44 gr may be too much beside the 43 gr of the plan “Matrix” for Match 140 and the 40 gr of the plan “Heavy” for Hunter 156, too.',
  );
  const compared = { ...typed, comparedWith: asked.key };
  expect(comparisonOf(compared, plans)).toBeUndefined();
  // The first question is about a powder of similar name and does not mention the 40 gr for N 150.
  // Its key therefore must not silence that one, which comes next.
  const ofOtherPowder = [published(41, { powder: 'KV 15O', bullet: 'HPBT' }), plans[2]!];
  const { key, message } = comparisonOf(typed, ofOtherPowder)!;
  expect(message).toMatch(/gives 41 gr as the most for KV 15O/);
  expect(comparisonOf({ ...typed, comparedWith: key }, ofOtherPowder)?.message).toMatch(
    /gives 40 gr .* N 150/,
  );
  // Both are asked about in spite of the stored key: the first because its bullet may be the
  // load's own, though 43.5 gr is higher than what was compared, the second because 42 gr is
  // lower.
  const others = {
    'perhaps its own bullet': published(43.5, { bullet: 'Fielding HP' }),
    'less than was compared': published(42, { plan: 'Newer' }),
  };
  for (const [what, said] of Object.entries(others)) {
    expect(comparisonOf(compared, [...plans, said])?.message, what).toMatch(`gives ${said.mostGrains} gr`);
  }
  // A maximum for the very same bullet is no matter of comparison. It is exceeded, whatever key is
  // stored.
  expect(loadNotice(compared, [...plans, published(43.5, { bullet: 'HPBT' })])).toMatch(/^44 gr exceeds/);
});

// The nine plans give 41 to 41.8 gr. The question names the lowest, then two more, and counts the
// other six, so its length does not grow with the number of plans.
test('what is said of a heavier bullet is true, and short beside many plans', () => {
  const plans = Array.from({ length: 9 }, (_, i) =>
    published(41 + i / 10, { planId: `${i}`, plan: `Plan ${i}` }),
  );
  const heavier = load({ bullet: 'Torvik Heavy', bulletWeightGrains: 156, powderChargeGrains: 40 });
  expect(comparisonOf(heavier, plans)?.message).toContain(
    'takes less powder. 40 gr may be too much beside the 41.1 gr of the plan “Plan 1” for Match 140, the 41.2 gr of the plan “Plan 2” for Match 140 and 6 others, too. Compare 40 gr',
  );
});

// The maxima are asked about one after the other, the lower first. The second key must cover the
// first question too, because a load holds a single one; otherwise the two would take turns
// forever.
test('a charge that was compared with one maximum of what may be its cartridge is still compared with the next', () => {
  const plans = [published(41.2), published(41.5, { id: 'later', planId: 'plan-2', plan: 'Second' })];
  const typed = load({ rifleId: 'rifle-2', cartridge: '6.5 CRDM' });
  const first = comparisonOf(typed, plans)!;
  const second = comparisonOf({ ...typed, comparedWith: first.key }, plans)!;
  expect([first, second].map(({ message }) => message.match(/gives (.*) as the most/)?.[1])).toEqual([
    '41.2 gr',
    '41.5 gr',
  ]);
  expect(comparisonOf({ ...typed, comparedWith: second.key }, plans)).toBeUndefined();
  // Of more powder, nothing was said.
  const more = { ...typed, powderChargeGrains: 41.9, comparedWith: second.key };
  // Both answers were given for 41.7 gr. At 41.9 gr the questions start again with the lowest
  // maximum.
  expect(comparisonOf(more, plans)?.message).toContain('gives 41.2 gr');
});

// Powder and cartridge both differ from the plan's. A cartridge that is known as another one ends
// the matter even at 84 gr beside 71 gr, while “.300 WM Tikka” may be the plan's cartridge with a
// rifle's name added.
test.each([
  ['.300 Norma Magnum', null],
  ['.300 PRC', null],
  ['.300 WM Tikka', 'gives 71 gr as the most for Harrier'],
])('another powder in %s beside .300 Winchester Magnum', (cartridge, told) => {
  const magnum = published(71, { powder: 'Harrier', cartridge: '.300 Winchester Magnum' });
  const typed = load({ rifleId: 'rifle-2', cartridge, powder: 'Falcon', powderChargeGrains: 0 });
  expect(besideLoadDoubt(84, knownCharge(typed, [magnum]))?.message ?? null).toEqual(
    told && expect.stringContaining(told),
  );
});

// The load's powder is spelt exactly as in the plan with 47 gr, and nearly as in the one with 43
// gr. Between the two, at 46 gr, the exact match must not hide the lower figure; above 47 gr the
// firm notice takes over. That the own maximum is not saved yet changes none of this.
test('a maximum under one name holds a charge, and silences no lower one of what may be the same powder', () => {
  const typed = load({ powder: 'Kestral N7', powderChargeGrains: 0 });
  const said = [published(43, { powder: 'Kestrel N7' }), published(47, { powder: 'Kestral N7' })];
  const told = (isUnsaved: boolean, grains: number) =>
    besideLoadDoubt(grains, knownCharge(typed, [said[0]!, { ...said[1]!, isUnsaved }]))?.message;
  for (const isUnsaved of [false, true]) {
    expect(told(isUnsaved, 42)).toBeUndefined();
    expect(told(isUnsaved, 46)).toContain('gives 43 gr as the most for Kestrel N7');
    expect(told(isUnsaved, 47.5)).toContain('exceeds the published maximum of 47 gr');
  }
});

// The load's 41.7 gr is within its own 42.5 gr, so the question can come from the 40 gr alone. 104
// gr is 140 gr with two digits swapped, and “MTC” may be short for “Match”.
test.each([
  ['the cartridge', { rifleId: 'rifle-2', cartridge: '6.5 mm' }],
  ['the bullet', { bullet: 'Match', bulletWeightGrains: 104 }],
  ['the bullet in short', { bullet: 'MTC' }],
])(
  'a lower maximum that may be for %s under a slip or another name is told beside the load’s own',
  (_, said) => {
    const plans = [published(42.5), published(40, { planId: 'other', ...said })];
    expect(comparisonOf(load({ bullet: 'Match' }), plans)?.message).toContain('gives 40 gr as the most');
    expect(comparisonOf(load({ bullet: 'Match', powderChargeGrains: 39.9 }), plans)).toBeUndefined();
  },
);

// Nothing but the equal weight suggests that both names mean one bullet. That is too little for a
// question, so comparisonOf stays silent and a remark is left beside the charge. It goes away at
// 40 gr, or when weight, powder or cartridge differ.
test('less for another bullet of that weight is only told, because one of the names may be a nickname', () => {
  const told = (members: Partial<PublishedCharge>, grains = 41.7) => {
    const plans = [published(42.5), published(40, { planId: 'other', bullet: 'the blue box', ...members })];
    const own = load({ powder: 'N 150' });
    expect(comparisonOf(own, plans)).toBeUndefined();
    return notedOfCharge(grains, knownCharge(own, plans)).others;
  };
  expect(told({})).toEqual([
    'The plan “Winter ladder” gives 40 gr as the most for N 150 behind 140 gr the blue box. If both names mean one bullet, load no more than that.',
  ]);
  expect(told({}, 40)).toEqual([]);
  for (const other of [
    { bulletWeightGrains: 130 },
    { powder: 'N 160' },
    { cartridge: '.308 Win', rifleId: 'b' },
  ])
    expect(told(other)).toEqual([]);
});

test('one answer for another cartridge’s maximum serves a whole ladder, and no slip', () => {
  const ofSmaller = published(44, { rifleId: 'rifle-2', cartridge: '.308 Win' });
  const typed = load({ cartridge: '.30-06 Springfield', powderChargeGrains: 0 });
  const known = knownCharge(typed, [ofSmaller]);
  const asked = besideLoadDoubt(53, known)!;
  expect(asked).toMatchObject({
    message: expect.stringContaining('A roomier case'),
    isAskedElsewhere: true,
  });
  // The answer was given at 53 gr, and the steps around it are to pass without a new question.
  const answers = [answerTo(asked.message, '53')];
  const told = (grains: number, plans = [ofSmaller], recipe = typed) =>
    besideLoadDoubt(grains, { ...knownCharge(recipe, plans), answers })?.message;
  expect([52.5, 53.5, 56].map((grains) => told(grains))).toEqual([undefined, undefined, undefined]);
  const again = expect.stringContaining('A roomier case');
  // The answer ends where its ground does: 65 gr is too far from the 53 gr, a maximum lowered to
  // 43 gr is a new one, and another cartridge was not what the owner was asked about.
  expect([
    told(65),
    told(53, [{ ...ofSmaller, mostGrains: 43 }]),
    told(53, [ofSmaller], { ...typed, cartridge: '.30-06 Ackley Improved' }),
  ]).toEqual([again, again, expect.stringContaining('Compare 53 gr')]);
});

// The accepted load carries 41 gr from plan-1. If that plan is at hand, its present 42.5 gr
// replaces the copy, and 41.7 gr passes; if not, the copy is what holds the charge.
test('what an accepted load brought along counts for others as well, where its plan isn’t known', () => {
  const origin = { planId: 'plan-1', publishedMaxGrains: 41, recipe: { powder: { label: 'N 150' } } };
  const accepted = { ...load(), id: 'accepted', acceptedLoadProvenance: origin } as LoadProfile;
  const told = (...plans: PublishedCharge[]) =>
    maximumNotice(41.7, knownCharge(load(), [...plans, ...broughtByLoads([accepted], plans)]));
  expect(told()).toContain('exceeds the published maximum of 41 gr that a load’s development plan gives');
  expect(told(published(42.5))).toBe('');
});

// The load came from another rifle, so its cartridge name is matched through the answers stored at
// the owner's rifle. The same 41.7 gr exceeds 41.2 gr or draws no notice, depending on that one
// answer.
test('a maximum that came with a friend’s load holds under the names that its owner here gives to the cartridge', () => {
  const friends = { ...load({ rifleId: 'theirs' }), id: 'theirs', publishedCharge: published(41.2) };
  const told = (isSame: boolean) => {
    const names: [string, string] = ['6.5 CRDM', '6.5 Creedmoor'];
    const rifles = [{ id: 'rifle-2', cartridgeAnswers: [{ names, isSame }] }];
    const own = load({ rifleId: 'rifle-2', cartridge: '6.5 CRDM' });
    return maximumNotice(41.7, knownCharge(own, broughtByLoads([friends], [], rifles)));
  };
  expect(told(true)).toContain('exceeds the published maximum of 41.2 gr');
  expect(told(false)).toBe('');
});

// The stored load is the measure for the edited one. The question comes when the charge stays at
// 41.7 gr while a part changes, and not when it was lowered to 38 gr. A lighter bullet or a mere
// note behind the same name needs none, but “Long” may mean another bullet.
test('a charge that was worked up with another powder isn’t taken over without a word', () => {
  const told = (members: Partial<Recipe>, grains: number, ...plans: PublishedCharge[]) =>
    besideLoadDoubt(grains, knownWhileEdited(load(members), load(), plans))?.message;
  expect(told({}, 41.7)).toBeUndefined();
  expect(told({ powder: 'N 135' }, 41.7)).toBe(
    '41.7 gr was the charge of Kestrel N 150. Is it right for this powder?',
  );
  expect(told({ powder: 'N 135' }, 38)).toBeUndefined();
  expect(told({ bulletWeightGrains: 156, bullet: 'Oryx' }, 41.7)).toMatch(
    /^41\.7 gr was the charge of 140 gr .*\. Is it right for this bullet\?$/,
  );
  expect(told({ bullet: 'Oryx Solid' }, 41.7)).toMatch(/Is it right for this bullet\?$/);
  expect(told({ bullet: `${load().bullet} Long` }, 41.7)).toMatch(/Is it right for this bullet\?$/);
  expect(told({ bullet: `${load().bullet}, new box` }, 41.7)).toBeUndefined();
  expect(told({ bulletWeightGrains: 123, bullet: 'Light' }, 41.7)).toBeUndefined();
  expect(told({ cartridge: '.260 Remington' }, 41.7)).toBe(
    `41.7 gr was the charge of ${load().cartridge}. Is it right for this cartridge?`,
  );
  // A maximum for the new powder says more than the old charge does, so its notice goes first.
  expect(told({ powder: 'N 135' }, 41.7, published(39, { powder: 'N 135' }))).toContain('exceeds');
});

// Taken as the load's own powder, the nameless plan would allow 44 gr by its 46 gr and hide the
// 42.5 gr.
test('a plan that names no powder hides no lower maximum of another one', () => {
  const plans = [published(42.5), published(46, { planId: 'nameless', powder: '' })];
  const known = knownCharge(load({ powder: 'Fieldmark', powderChargeGrains: 0 }), plans);
  expect(besideLoadDoubt(44, known)?.message).toMatch(/gives 42\.5 gr as the most/);
});

// 432 gr reads as 43.2 gr without its point. The doubt may question that maximum, but 43 gr is
// plausible as typed, so withSoundOffer must return the doubt unchanged.
test('beside a maximum that lost its point, a true charge is offered as no other one', () => {
  const doubt = besideLoadDoubt(43, knownCharge(load({ powderChargeGrains: 0 }), [published(432)]))!;
  expect(doubt.message).toContain('the published maximum of 432 gr');
  const known = { ...knownCharge(load(), [published(432)]), ofLoad: 0 };
  expect(withSoundOffer(doubt, 43, known)).toEqual(doubt);
});

// 158 gr may be 168 gr with one wrong key, so the maximum still leads to a question. 155 gr is
// believed as a lighter bullet. 10.9 is read as grams, about 168.2 gr, and makes the bullet the
// plan's own.
test.each([
  ['a weight one key off', 158, 48, 'takes only a little more'],
  ['a truly lighter bullet', 155, 47, undefined],
  ['its weight in grams', 10.9, 46, 'exceeds the published maximum of 45 gr'],
])('a maximum for 168 gr holds a charge behind a bullet with %s', (_, bulletWeightGrains, grains, told) => {
  const ofHeavy = published(45, { bullet: 'Harding Match', bulletWeightGrains: 168 });
  const typed = load({ bullet: 'Harding Match', bulletWeightGrains, powderChargeGrains: 0 });
  const message = besideLoadDoubt(grains, knownCharge(typed, [ofHeavy]))?.message;
  expect(message).toEqual(told && expect.stringContaining(told));
});

const SLIPPED = { rifleId: 'rifle-2', cartridge: '6.5 CRDM' };

// Each row bends the load away from the 42 gr published for 143 gr. Swapped digits, as in 134 for
// 143 or N 510 for N 150, and a cartridge name that can't be told still lead to it, even together.
// What is known to differ, such as 130 gr in the same cartridge, ends the question.
test.each<[string, Partial<Recipe>, grains: number, told: string | undefined]>([
  ['swapped digits', { bulletWeightGrains: 134 }, 42.5, '134 gr may be a slip for 143 gr'],
  ['swapped digits, within the maximum', { bulletWeightGrains: 134 }, 42, undefined],
  ['a truly lighter bullet', { bulletWeightGrains: 130 }, 43, undefined],
  ['another maker’s lighter bullet', { bullet: 'Karoo Solid', bulletWeightGrains: 134 }, 43, undefined],
  ['the cartridge’s everyday name', { ...SLIPPED, cartridge: 'Creed 6,5' }, 42.5, 'exceeds the published'],
  ['two slips', { ...SLIPPED, bulletWeightGrains: 134 }, 42.5, 'in 6.5 Creedmoor'],
  ['two slips and a powder’s', { ...SLIPPED, bulletWeightGrains: 134, powder: 'N 510' }, 42.5, 'for N 150'],
  ['an unknown cartridge and another bullet', { ...SLIPPED, bullet: 'Karoo Solid' }, 42.5, 'for N 150'],
  ['an unknown cartridge and a lighter bullet', { ...SLIPPED, bulletWeightGrains: 130 }, 46, 'only a little'],
  [
    'another cartridge and bullet',
    { ...SLIPPED, cartridge: '6.5 PRC', bullet: 'Karoo Solid' },
    50,
    undefined,
  ],
  ['another calibre', { ...SLIPPED, cartridge: '.308 Win', bulletWeightGrains: 168 }, 45, undefined],
])('%s: what is published for 143 gr holds as far as it may be the same', (_, slip, grains, told) => {
  const own = { bullet: 'Fielding Match', bulletWeightGrains: 143 };
  const typed = load({ ...own, ...slip, powderChargeGrains: grains });
  const known = [published(42, own)];
  const message = besideLoadDoubt(grains, { ...knownCharge(typed, known), ofLoad: 0 })?.message;
  expect(message).toEqual(told && expect.stringContaining(told));
  // Once its owner has compared the two, nobody asks again.
  const { key: comparedWith } = comparisonOf(typed, known) ?? {};
  if (comparedWith) expect(comparisonOf({ ...typed, comparedWith }, known)).toBeUndefined();
});

// The second plan has the load's rifle and cartridge name exactly, but its powder and bullet are
// others. It must not count as all that is known there, or the 42 gr for the same powder would go
// untold.
test('what may be the load’s cartridge isn’t passed over for what is known of another powder in its own', () => {
  const plans = [
    published(42),
    published(50, {
      ...SLIPPED,
      planId: 'plan-2',
      powder: 'Harrier',
      bullet: 'Karoo',
      bulletWeightGrains: 130,
    }),
  ];
  const typed = load({ ...SLIPPED, powderChargeGrains: 0 });
  expect(besideLoadDoubt(44, knownCharge(typed, plans))?.message).toContain(
    'gives 42 gr as the most for N 150',
  );
});

// The 43 gr was confirmed against the 42 gr, but for a bullet of 134 gr. For 143 gr the overruled
// statement remains the maximum, so confirming a figure may not remove the other one altogether.
test('a maximum that was compared with that of a bullet of nearly the same weight leaves that one in force', () => {
  const heavy = published(42, { bulletWeightGrains: 143, bullet: 'Fielding Match' });
  const light = { ...heavy, bulletWeightGrains: 134, planId: 'plan-2', mostGrains: 43 };
  const known = [heavy, { ...light, overrules: [statementOf(heavy)] }];
  const most = [143, 134].map(
    (bulletWeightGrains) =>
      knownCharge(load({ bullet: 'Fielding Match', bulletWeightGrains }), known).published?.mostGrains,
  );
  expect(most).toEqual([42, 43]);
});

test.each([
  ['Nordstern Match X', [41.5, 40]],
  ['Nordstern Match II', [41.5, 40]],
  ['Nordstern Match Pro', [41.5, 40]],
])('what was confirmed for one bullet takes nothing from “%s”', (name, expected) => {
  const other = published(40, { bullet: name });
  const own = { ...other, bullet: 'Nordstern Match', planId: 'plan-2', mostGrains: 41.5 };
  const known = [other, { ...own, overrules: [statementOf(other)] }];
  const counting = [own, other].map(
    ({ bullet }) => knownCharge(load({ bullet }), known).published?.mostGrains,
  );
  expect(counting).toEqual(expected);
  // Without the confirmation, the names alone decide. “X” and “II” mark another bullet, so nothing
  // similar is reported. “Pro” may just be a longer name for the same one, so its 40 gr is kept
  // beside the 41.5 gr.
  const { published: most, similar } = knownCharge(load({ bullet: own.bullet }), [other, own]);
  // Maybe the same, by a longer name: the lower one speaks against a charge until its owner says otherwise.
  expect([most?.mostGrains, similar?.mostGrains]).toEqual([41.5, name.endsWith('Pro') ? 40 : undefined]);
});

// “6.5 PCR” is 6.5 PRC with two letters swapped, so both plans may apply. Choosing the lowest
// figure would give 53 gr for N 160, although N 165 has its own 56 gr.
test('in what may be the cartridge under another name, a powder is held to its own maximum, not to a lower one of another', () => {
  const own = published(56, { cartridge: '6.5 PRC', rifleId: 'rifle-2', powder: 'N 165' });
  const plans = [own, { ...own, planId: 'plan-2', powder: 'N 160', mostGrains: 53 }];
  const { similar } = knownCharge(load({ cartridge: '6.5 PCR', powder: 'N 165' }), plans);
  expect([similar?.powder, similar?.mostGrains]).toEqual(['N 165', 56]);
});

test.each([
  [40.06, 40, true],
  [41.52, 41.5, true],
  [40, 40, false],
  // 2.85 g, which another scale shows as 44 gr.
  [44, 43.98, false],
  [44.14, 43.98, true],
  // 2.66 g for 41 gr: scales for grams show no less.
  [41.05, 41, false],
])('%d gr above a maximum of %d gr: %s', (grains, most, isAbove) => {
  expect(isAboveMaximum(grains, most)).toBe(isAbove);
});

// A colour and a word for smokeless powder may be all that the tin says, so giving up is offered
// as an answer. “Larkel 9” looks like a product's name and gets just the other two.
test.each([
  ['Rauchlos grün', ['NO, IT IS N 150', 'NOBODY KNOWS', 'YES, ANOTHER POWDER']],
  ['Larkel 9', ['NO, IT IS N 150', 'YES, ANOTHER POWDER']],
])('whoever has a tin that is only called “%s” may not know what is in it', (powder, labels) => {
  const field = textField('powder', 'Powder');
  const ask = (name: string) => {
    const known = { ...knownCharge(load({ powder: name }), [published(41)]), ofLoad: 0 };
    return orNobodyKnows(besideLoadDoubt(41.7, known), 41.7, known, field);
  };
  const { answers = [] } = ask(powder)!;
  expect(answers.map(({ label }) => label)).toEqual(labels);
  const unknown = answers.find(({ label }) => label === 'NOBODY KNOWS')?.into?.[0]?.text;
  // The text that this answer puts into the field must itself count as no name. Otherwise giving
  // up would end the questions about the charge.
  if (unknown) expect(ask(unknown)?.message).toMatch(/No powder is named for 41\.7 gr/);
});

test('a charge whose powder has no name is asked about, and told at its rounds, until that is named', () => {
  const nameless = load({ powder: '', powderChargeGrains: 44 });
  const plans = [published(42.5)];
  const saved = asCompared({ ...nameless, name: 'Match' }, undefined, plans);
  // The load has been through a save, and its own charge is taken out, so what still asks is the
  // unnamed powder beside the 42.5 gr.
  const known = { ...knownCharge(saved, plans), ofLoad: 0 };
  const asked = besideLoadDoubt(44, known)!;
  expect(asked.message).toMatch(/ 42\.5 gr .* No powder is named for 44 gr\. Which one is it\?$/);
  // Even an answer on record does not quiet the notice at the rounds. It comes without answers to
  // choose from, since naming the powder is what ends it. At 42 gr, within the maximum, there is
  // no notice.
  const answers = [answerTo(asked.message, 'Match')];
  expect(uncomparedNotice(44, { ...known, answers })).toEqual({
    words: '',
    message: asked.message,
    answers: [],
  });
  expect(uncomparedNotice(42, known)).toBeUndefined();
});
