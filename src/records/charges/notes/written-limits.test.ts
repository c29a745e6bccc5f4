/*
 * Holds what shooters write in notes against a load of 42 gr and checks which question follows, if
 * there is one. The same note is tried at the load, at rounds of it and, for limits, at the
 * powder, as these are read by different functions. Most tables are lists of notes that must share
 * one result, and neighbouring tables differ by little, such as 41.5 and 43.5 on the two sides of
 * 42. The later tests turn to numbers that nothing explains, to answers that settle them and to
 * how long notes are shortened.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { answerTo } from '../../called-right';
import { knownCharge } from '../known-charge';
import { askedAtLoad } from '../load-notices';
import type { PublishedCharge } from '../published/published-charges';
import { loadNotesDoubt, roundsNoteDoubt } from '../words-doubts';
import { notedText, shortened } from './noted-rounds';
import { isOfCharge } from './told-of-charge';

// What shooters write at a load of 42 gr, of whose powder no more than 44 gr is published.

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
/**
 * Shared by the load and the published charge, so that what is published is for these very rounds.
 */
const ROUNDS = {
  rifleId: 'rifle-1',
  cartridge: '.308 Winchester',
  bullet: 'Fielding 168 Match',
  bulletWeightGrains: 168,
  powder: 'Kestrel N 140',
};
const LOAD = { ...ROUNDS, ...TIMES, id: 'load-1', name: 'Match', powderChargeGrains: 42 };
/**
 * At 44 gr, the published maximum leaves room above the load: 43 differs from the recorded charge
 * without being too much, and 45 is over both.
 */
const PUBLISHED: PublishedCharge = { ...ROUNDS, planId: 'plan-1', plan: 'Ladder', mostGrains: 44 };

/**
 * The velocity is the 2650 that some notes write behind a charge, as in “max 41.1 / 2650”.
 */
const known = knownCharge({ ...LOAD, muzzleVelocityFps: 2650 }, [PUBLISHED]);

/** What is asked where a note is written at the load, and at rounds of it. */
const askedOf = (notes: string): string[] =>
  [loadNotesDoubt(notes, known), roundsNoteDoubt(notes, known)].map((doubt) => doubt?.message ?? '');

/** What stands at the load because of what is noted at its powder. */
function saidByPowder(notes: string): string {
  // Nothing is published in this account, so only the powder's note can speak against the 42 gr.
  const document = normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: ROUNDS.cartridge, ...TIMES }],
    loads: [LOAD],
    components: [{ id: 'part-1', categoryCode: 'powder', name: ROUNDS.powder, notes, ...TIMES }],
  });
  return askedAtLoad(document.loads[0]!, document)[0]?.message ?? '';
}

/**
 * Gives one note for each line without its indentation, so a note in these lists can't hold a line
 * break of its own.
 */
const lines = (text: string): string[] =>
  text
    .trim()
    .split('\n')
    .map((line) => line.trim());

// A limit counts when the load has reached it, as in “pressure signs at 42”, and in grams, too:
// 2.69 g is about 41.5 gr. Where a note has numbers for several bullets or cartridges, the one for
// 168 gr in .308 must be found.
test.each(
  lines(`
    pressure signs at 41.5
    pressure at 41.5
    signs above 41.5
    41.5: ejector marks
    over 41.5 flat primers
    41.5 was too hot
    blew a primer at 41.5
    pressure signs at 42
    pressure signs at 2.69 g
    Druckzeichen ab 41,5
    Verschluss geht schwer ab 41,5
    platte Zündhütchen bei 41,5
    druktekens vanaf 41,5
    druk by 41.5
    signes de pression à 41,5
    amorces aplaties à 41,5
    tops out at 41.2
    my limit: 41.2
    41.2 is the limit
    no more than 41.2
    stay under 41.2
    unsafe above 41.2
    Obergrenze 41,2
    Schluss bei 41,2
    hoogstens 41,2
    perk 41.2
    plafond 41,2
    plafon 41,2
    limiet 41,2 gr
    pas au-delà de 41,2
    Sierra manual 37.8 / 41.1 max
    min/max 37.8/41.1
    37.8 start, 41.1 max
    37.8 start 41.1 max
    168 gr start 37.8 max 41.1
    Handbuch 37,8 bis 41,1
    handboek 37,8 tot 41,1
    manuel 37,8 à 41,1
    max 41.1 / 2650
    max 41.1 - 10 rounds loaded
    max lowered from 43,2 to 41,5
    max 41,5 / 43,2 (two manuals)
    max 41,5-43,2
    max 41,5 / 168 Match
    .300 WM max 64 / 308 max 41,5
    168 max 41,5 / 155 max 43,2
    max 41,5 (190: 40,1)
    190 max 41,5 / 168 max 41,5
    Lyman with 168 Match: 38-41,5
    Lyman 38-41,5
    Lyman 168 Match: 38,0 - 41,5 (2680 fps)
    from 38 up to 41,5
    top load 41,5`),
)('“%s” is a limit below the load', (notes) => {
  expect(saidByPowder(notes)).toMatch(/ is noted at the part .* Is 42 gr right/);
  // Only the load's own question is held to this wording, not that of its rounds.
  expect(askedOf(notes)[0]).toMatch(/is written here, and this load has 42 gr/);
});

// 52 is above the published 44, so it must not become an answer that a tap would confirm.
test('no button offers more than is published as the most, such as the setting of a measure', () => {
  const [told] = askedOf('Max 41,5, measure 52');
  expect(told).toMatch(/“Max 41,5” is written here/);
  expect(loadNotesDoubt('Max 41,5, measure 52', known)?.answers ?? []).toEqual([]);
});

// 42 lies between 41.5 and 43.2, so which of them is the maximum decides whether the load is above
// it.
test.each(
  lines(`
    168er max 43,2 -> 41,5 (new edition 2027)
    max 43,2 now 41,5
    max 43,2 (2024), 41,5 (2027)
    Lyman max 43,2, Harding 41,5
    Harding 41,5, Lyman max 43,2
    Lyman max 43,2; Harding 41,5
    Lyman max 43,2. Harding 41,5
    start load 41,5, max load 43,2
    Accuracy load 41,5, max load 43,2`),
)('whoever loads more than one of the numbers in “%s” says once which is the most', (notes) => {
  for (const told of [saidByPowder(notes), askedOf(notes)[0]]) {
    expect(told).toMatch(/Which of its numbers is the most for these rounds\?$/);
  }
  // Answers run from low to high, and the last one, that none is the most, is left aside. With
  // 41.5 as the most, 42 is above it and the note is asked about again; with 43.2 nothing is left
  // to ask.
  const { answers = [] } = loadNotesDoubt(notes, known)!;
  const [lower, higher] = answers.map(({ keeps }) => loadNotesDoubt(notes, { ...known, answers: keeps }));
  expect(lower?.message).toMatch(/this load has 42 gr .*Keep the note\?/);
  expect(higher).toBeUndefined();
});

// Either the limit is above 42, or the lower number is no limit: no signs were seen there, or it
// counts shots, seconds, metres or degrees.
test.each(
  lines(`
    pressure signs at 43.5
    Druckzeichen ab 43,5
    signes de pression à 43,5
    no pressure signs at 41.5
    41.5: no bolt lift
    keine Druckzeichen bei 41,5
    geen druktekens by 41,5
    aucun signe de pression à 41,5
    air pressure 1013 hPa at 41.5 m
    too hot at 41 °C
    tops out at 43.2
    limit 43
    no more than 41 shots, then clean
    time limit 41 s
    Grenze bei 41 m
    au plus 41 coups
    Sierra manual 39.8 / 43.1 max
    Hornady manual: 38.2 to 43.9
    start/max 39.8/43.1
    Lyman 39.8 start, 43.1 max
    39.8 start 43.1 max
    168 gr start 39.8 max 43.1
    168 gr min 39.8 gr max 43.1 gr
    Handbuch 38,2 / 43,9
    handleiding 38,2 tot 43,9
    manuel: de 38,2 à 43,9
    max 43.1 / 2650`),
)('“%s” says nothing against it', (notes) => {
  // All three places must stay silent.
  expect([saidByPowder(notes), ...askedOf(notes)]).toEqual(['', '', '']);
});

/** What a load's form asks of its notes where nothing is published. */
const askedOfOwn = (notes: string) => loadNotesDoubt(notes, knownCharge(LOAD, []))?.message ?? '';

// The 41.5 or 40.1 in these is for another bullet or cartridge, or is a charge, a length or a lot.
// 2.72 g is about 41.98 gr, which is too near to 42 to count as less.
test.each(
  lines(`
    168: max 43,1, 190: max 41,5
    max 43,1 (190: 40,1)
    .243 Win max 40,1 / 308 max 43,1
    max 2,72 g
    max 43,1, loaded 41,5
    max 43,1, best group at 41,5
    max 43,1, lot 41, 41 left, 41 °C, 2680 fps, 41 m, 12.10.41
    max 43,1, trimmed to 41,5, COL 2.70
    Lyman 38-43,1
    ladder 38 - 41,5
    loaded 38 - 41,5 gr`),
)('of several numbers in “%s”, none that may be a maximum is below the load', (notes) => {
  expect([saidByPowder(notes), askedOfOwn(notes)]).toEqual(['', '']);
});

// The first word names the wording expected: `above` quotes the number against the published 44
// gr, `other` asks whether each round holds the recorded 42 gr, and `none` is silence. “elk 45” is
// asked about, but “elk 44” is not, as 44 is no more than what is published.
test.each<[of: string, notes: string[]]>([
  ['above', ['10x42, 10x45', '10 x 45', '5 rounds 45, 5 rounds 42', '10 Stk 45', '10 patrone 45']],
  ['other', ['5x42, 5x43', '5 coups 43', 'winter 45', 'summer 42, winter 45', '45 in winter']],
  // Above the maximum, and nothing says what else it is of.
  [
    'other',
    [
      '168 SMK 45',
      '45 gelaai in plaas van 42',
      'actually 45',
      'put 45 in',
      'Match-45',
      '用45',
      'elk 45',
      '48 good, 2 crushed',
    ],
  ],
  // Another powder or bullet, and far too little.
  ['other', ['Alle mit 560 geladen', 'Used 140 Match', 'charge 18.4']],
  [
    'none',
    ['10x42 binoculars', 'scope 4-16x44', 'for the 8x57 as well', '5x5 at 100 m', '4x50 loaded on Sunday'],
  ],
  [
    'none',
    ['winter league, squad 43', 'cold, 45 F', '45 rounds for winter', 'Winter 2026', 'loaded 14 May 2026'],
  ],
  [
    'none',
    [
      '42.0 / 2650',
      '42 gr = 2650',
      'trimmed to 51.0',
      'first shot high',
      '44 rounds, 43 fired',
      'Sommer 41',
      'elk 44',
      'box 3, 54 good',
      '10 shots 9 mm @100',
    ],
  ],
])('what may be another charge, %s: %j', (of, notes) => {
  // The quote may be the bare “45” or the whole “10x45”, so anything without a space may stand
  // before the number.
  const told = { above: /^“\S*45” is written here, and 44 gr/, other: /is it 42 gr of/, none: /^$/ }[of];
  // Load and rounds must agree for each note, and the note is passed along to name the one that
  // fails.
  for (const note of notes) for (const asked of askedOf(note)) expect(asked, note).toMatch(told!);
});

// The number stands in the load's name here, while the load has no notes at all.
test('a number above the maximum that nothing explains stands at a load until its owner has said what the rounds hold', () => {
  const document = normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: ROUNDS.cartridge, ...TIMES }],
    loads: [{ ...LOAD, name: '168 SMK 45', acceptedLoadProvenance: undefined }],
  });
  // Varies only the published maximum and the confirmed answers, and returns the whole list, so
  // that an empty one proves that nothing else is asked.
  const told = (mostGrains: number, confirmedChanges: string[] = []) =>
    askedAtLoad(document.loads[0]!, {
      ...document,
      confirmedChanges,
      publishedCharges: [{ ...PUBLISHED, mostGrains }],
    });
  const [asked] = told(44);
  expect(asked?.message).toBe(
    'As a powder charge, “45” would be above the maximum. Whatever is noted here: is it 42 gr of Kestrel N 140 in each round?',
  );
  const answers = asked!.answers![0]!.keeps.map((each) => answerTo(each, asked!.words));
  // Two ways end the question: 45 is not above a published 45, or the owner has confirmed what the
  // rounds hold.
  expect([told(45), told(44, answers)]).toEqual([[], []]);
});

// With nothing published, there is no maximum to exceed, so the question must come from the words
// alone.
test.each(['same as last time +1,0 gr', '1 gr more than last time', 'last time plus 1 gr'])(
  '“%s” may tell that the charge beside it is still the last one, whatever is published',
  (notes) => {
    expect(roundsNoteDoubt(notes, knownCharge(LOAD, []))?.message).toMatch(/is it 42 gr of .* in each round/);
  },
);

test('a charge without its unit is held to what was only noted as the most, too', () => {
  const noted = {
    ...ROUNDS,
    list: 'components',
    recordId: 'part-1',
    place: 'the part “N 140”',
    words: 'max 43 gr',
  };
  // The only maximum known is the 43 gr noted at the part, and 45 is above it.
  const told = roundsNoteDoubt('10x42, 10x45', { ...knownCharge(LOAD, []), maxima: [noted] });
  // The answer says what the rounds hold, and never that so much is right.
  expect(told?.message).toMatch(/^Whatever is noted here: is it 42 gr of .* in each round\?$/);
  expect(told?.otherwise).toMatch(/45” is written here, and “max 43 gr” is noted at the part “N 140”/);
});

test('a number that nothing explains, and that the case might hold, is read beside the charge', () => {
  // The 42 gives the size of charge to which a bare number is compared: 45, 44 and 40 are near
  // enough to be one, and 12 is not.
  const isShown = (note: string) => isOfCharge(note, [ROUNDS.powder], 42);
  // What is left in the list are the notes that were missed, so a failure names them.
  expect(
    ['winter 45', 'elk 45', 'Piet: 44', '10x45', 'the rest 40'].filter((note) => !isShown(note)),
  ).toEqual([]);
  expect(['45 m', 'lot 45', 'elk 12', 'squad 4, lane 43', '45 rounds'].filter(isShown)).toEqual([]);
  // The nine sentences about wind put the 45 far from the beginning. A plain cut at the end would
  // lose the one number that matters, so the middle gives way instead.
  const long = `Book 39.8 / 43.1. ${'Wind from the left. '.repeat(9)}For elk 45, as last year`;
  expect(shortened(long)).toMatch(/^Book .*… elk 45, as last year$/);
});

// The line break within the owner's words becomes a space, and the quote is set apart behind a
// dot, outside the quotation marks. With no other words, the quote stands alone, without empty
// marks before it.
test('what a load’s notes quote of its charge stands beside its own words, not within them', () => {
  const quoted = 'At 42 gr Kestrel N 140 you wrote: “slight bolt lift”';
  expect(notedText([`Clean node\nfor Saturday\n${quoted}`])).toBe(
    `NOTED: “Clean node for Saturday” · ${quoted}`,
  );
  expect(notedText([quoted])).toBe(`NOTED: ${quoted}`);
});

// The 3 in “3rd firing” counts firings. Beside a recorded 2.9 it is close to the charge, and even
// there it must not be taken for one.
test.each([
  ['poured 46', true],
  ['nasypałem 46', true],
  ['über Maximum geladen', true],
  ['Lapua brass, 3rd firing', false],
])('“%s” is asked about at rounds whatever charge is recorded, or none: %j', (note, isAsked) => {
  // Of its load, too, whose charge stands for one that was left blank.
  for (const powderChargeGrains of [0, 42, 45.5, 2.9]) {
    const beside = knownCharge({ ...LOAD, powderChargeGrains }, [PUBLISHED]);
    // The charge is compared along with the result so that a failure tells at which of the four it
    // happened.
    expect([powderChargeGrains, roundsNoteDoubt(note, beside) !== undefined]).toEqual([
      powderChargeGrains,
      isAsked,
    ]);
  }
});
