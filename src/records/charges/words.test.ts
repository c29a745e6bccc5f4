/*
 * Checks how free words written beside a load are read: in the name of a box, in notes and in the
 * names of parts. One load of 41.7 gr with a maximum of 42.5 gr is built once and shared, and
 * tests that need another charge or maximum spread it into a new object or build their own. Each
 * table row gives the words and the piece of them that the question must quote, or nothing where
 * no question may come. Numbers are picked to lie just above or just below a maximum, so a changed
 * figure in the shared load can turn a row into one that proves nothing.
 */
import { expect, test } from 'vitest';
import { besideBullets, knownCharge, type Recipe } from './known-charge';
import { weightsIn } from './numbers/weights-in-words';
import type { PublishedCharge } from './published/published-charges';
import { chargeByWords, nameDoubt, notesDoubt, partDoubt, powderByWords, powderDoubt } from './words';

/**
 * The charge leaves 0.8 gr up to the maximum of 42.5 gr that is published for this load below. It
 * also lies above what is published there for the other powder and the other bullet, which the
 * tests of named parts depend on.
 */
const RECIPE: Recipe = {
  rifleId: 'rifle-1',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding Match',
  bulletWeightGrains: 140,
  powder: 'Kestrel',
  powderChargeGrains: 41.7,
};
/**
 * Members are spread last, so whatever a test gives replaces what comes from RECIPE. A call with
 * only a number is therefore a maximum for exactly the shared load, and one with a powder or a
 * bullet is a maximum for something else.
 */
const of = (mostGrains: number, members: Partial<PublishedCharge> = {}): PublishedCharge => ({
  ...{ ...RECIPE, planId: `${members.powder} ${mostGrains}`, plan: 'Winter', mostGrains },
  ...members,
});
/**
 * The first entry is the load's own maximum. The others are lower than the 41.7 gr of RECIPE: 41
 * gr for another powder and 40 gr for a heavier bullet. Naming either one in words is thus enough
 * to raise a question, without any number beside it.
 */
const PUBLISHED = [
  of(42.5),
  of(41, { powder: 'Harrier' }),
  of(40, { bullet: 'Karoo Hybrid', bulletWeightGrains: 147 }),
];
/**
 * Holds the load together with what is published. Tests that replace ofLoad in a spread copy keep
 * the same maxima, so only the distance between charge and maximum changes.
 */
const KNOWN = knownCharge(RECIPE, PUBLISHED);

// The number in a powder's name counts as part of the name once. In “Larkel 42 42” the second 42
// is left over and is read as a charge, and in “Larkel 42 gr” the unit makes it one. “Larkel 43”
// is asked about because 43 belongs to another powder of the list, not to this one.
test.each([
  ['Larkel 42', undefined],
  ['Velor Larkel42, new tin', undefined],
  ['Next: Brannor 43', undefined],
  ['Larkel 42, 42.4', '42.4'],
  ['Larkel 42 42', '42'],
  ['Larkel 42 gr', '42 gr'],
  ['Larkel 43', '43'],
])('the number of a powder that is known here is no charge: “%s”', (words, asked) => {
  // The charge and its maximum of 40.5 gr both lie below 42, so a 42 that was wrongly taken for a
  // charge would be asked about. Only the powder's name can keep the first rows silent.
  const recipe = { ...RECIPE, powder: 'Velor Larkel 42', powderChargeGrains: 39.5 };
  const published = [of(40.5, { powder: recipe.powder }), of(44, { powder: 'Brannor 43' })];
  const doubt = nameDoubt(words, knownCharge(recipe, published));
  // An undefined expectation passes through the && unchanged, so such a row demands that there is
  // no doubt at all. Otherwise the quotation marks are part of the comparison: “42” does not match
  // a message that quotes “42 gr”.
  expect(doubt?.message).toEqual(asked && expect.stringContaining(`“${asked}”`));
});

// The charge is set to the maximum itself, so that a number just above it must be asked about
// unless it belongs to the cartridge. For the 6.5x55 with 43 gr, the 45 of “45x55” is no part of
// the cartridge's name and is asked about, while the 55 is not.
test.each([
  ['.45-70 Government', 44, 'Elk 45-70', undefined],
  ['.45-70 Government', 44, 'Elk 45-70, 45 in each', '45'],
  ['6.5x55 Swedish', 43, '45x55', '45'],
  ['6.5x55 Swedish', 43, 'For the 6.5x55', undefined],
  ['.338 Lapua Magnum', 98, 'went up to 101', '101'],
  ['.338 Lapua Magnum', 98, '101,5', '101,5'],
])('rounds for a %s with at most %s gr: “%s”', (cartridge, most, words, asked) => {
  const recipe = { ...RECIPE, cartridge, powderChargeGrains: most };
  const doubt = notesDoubt(words, knownCharge(recipe, [of(most, { cartridge })]));
  expect(doubt?.message).toEqual(asked && expect.stringContaining(`“${asked}”`));
});

// The second column is for the words as a name, the third for the same words as notes, and null
// means that nothing is asked. What is quoted may be tidied first: “42½ gr, then 43 1/2 gr” passes
// over 42.5, which is the maximum itself, and quotes “43.5 gr”. Rows with null are as important as
// the others, since they hold the words that look like a charge but measure, count or date
// something else.
test.each<[words: string, inName: string | null, inNotes: string | null]>([
  ['44 gr', '44 gr', '44 gr'],
  ['Went up to 43.5 grains', '43.5 grains', '43.5 grains'],
  ['Loaded 44,5 this time', '44,5', '44,5'],
  ['44', '44', '44'],
  ['44,5 in Lapua Hülsen', '44,5', '44,5'],
  ['2.85 g', '2.85 g', '2.85 g'],
  ['Waage zeigte 2,85', '2,85', '2,85'],
  ['2.85 ogive, best group 2.85, trimmed 2.85 in', null, null],
  ['４４ gr', '44 gr', '44 gr'],
  ['Was 44 not 41.7, scale drifted', '44', '44'],
  ['44 in the last box', '44', '44'],
  ['Threw 44s instead', '44', '44'],
  ['45s between shots, 45 s in all', null, null],
  ['Shot 44 of them, shelf 43, Seitenwind 44, tuner 43, trimmed, 52.3', null, null],
  ['Scale drifted, 1,2 gr too much', '1,2 gr', '1,2 gr'],
  ['Scale drifted, 5 gr too much', '5 gr', '5 gr'],
  ['+5', '+5', '+5'],
  ['These got four grains extra', 'four grains', 'four grains'],
  ['44grKestrel', '44gr', '44gr'],
  ['Forty-five grains in the last ten', 'Forty-five grains', 'Forty-five grains'],
  ['Noticed too late: two grains over', 'two grains', 'two grains'],
  ['Went a little over the book', 'over the book', 'over the book'],
  ['A bit hotter than the book', 'hotter than the book', 'hotter than the book'],
  ['Hotter than the manual', 'Hotter than the manual', 'Hotter than the manual'],
  ['Double charged two of them', 'Double charged', 'Double charged'],
  ['doppelte Ladung in einer', 'doppelte Ladung', 'doppelte Ladung'],
  ['dubbel gelaai', 'dubbel gelaai', 'dubbel gelaai'],
  ['charge double', 'charge double', 'charge double'],
  ['Zwei sind überladen', 'überladen', 'überladen'],
  ['one was overcharged', 'overcharged', 'overcharged'],
  ['too much powder in two', 'too much powder', 'too much powder'],
  ['zuviel Pulver', 'zuviel Pulver', 'zuviel Pulver'],
  ['te veel kruit', 'te veel kruit', 'te veel kruit'],
  ['for mye krutt', 'for mye krutt', 'for mye krutt'],
  ['trop de poudre', 'trop de poudre', 'trop de poudre'],
  ['The scale was off all evening', 'scale was off', 'scale was off'],
  ['Two of them got a second throw', 'second throw', 'second throw'],
  ['One had a second throw in the wind', 'second throw', 'second throw'],
  ['Powder from two jars', 'two jars', 'two jars'],
  ['Two drops of powder in one', 'Two drops', 'Two drops'],
  ['Topped up the last three', 'Topped up', 'Topped up'],
  ['Two of them loaded twice', 'loaded twice', 'loaded twice'],
  ['Zwei Hülsen zweimal geladen', 'zweimal geladen', 'zweimal geladen'],
  ['Brass double charged', 'double charged', 'double charged'],
  // The same words of other things than a charge.
  ['Brass loaded twice', null, null],
  ['New primers. Hülsen zweimal geladen', null, null],
  ['Cases from two tins', null, null],
  ['Wind dropped twice, second drop in temperature', null, null],
  ['Two drops of oil, topped up the tumbler, two bottles of water', null, null],
  ['Every second throw weighed, scale was not off', null, null],
  ['Fyllde på i de sista tre', 'Fyllde på', 'Fyllde på'],
  ['Vågen drog iväg', 'Vågen drog iväg', 'Vågen drog iväg'],
  ['Skaal was af', 'Skaal was af', 'Skaal was af'],
  ['Die Waage war verstellt', 'Waage war verstellt', 'Waage war verstellt'],
  ['Vågen visade fel', 'Vågen visade fel', 'Vågen visade fel'],
  ['De weegschaal was ontregeld', 'weegschaal was ontregeld', 'weegschaal was ontregeld'],
  ['New scale, two loading blocks, second firing of the cases', null, null],
  ['New cases 44 in each', '44', '44'],
  ['ES 43, SD 44, 43 ES, 44 rds, see page 44', null, null],
  ['Scale was on grams: 2.85 each', '2.85', '2.85'],
  ['42½ gr, then 43 1/2 gr', '43.5 gr', '43.5 gr'],
  ['43¼ gr', '43.25 gr', '43.25 gr'],
  ['43’5 gr', '43.5 gr', '43.5 gr'],
  ['zweiundvierzig Komma neun', 'zweiundvierzig Komma neun', 'zweiundvierzig Komma neun'],
  ['fifty-one five-shot groups', null, null],
  ['doppelt gefüllt', 'doppelt gefüllt', 'doppelt gefüllt'],
  ['forty four grains', 'forty four grains', 'forty four grains'],
  ['cuarenta y tres granos', 'cuarenta y tres granos', 'cuarenta y tres granos'],
  ['cuarenta y cuatro', 'cuarenta y cuatro', 'cuarenta y cuatro'],
  ['last ten forty-three and a half', 'forty-three and a half', 'forty-three and a half'],
  ['quarante-sept et demi', 'quarante-sept et demi', 'quarante-sept et demi'],
  ['les 10 dernières à quarante-quatre', 'quarante-quatre', 'quarante-quatre'],
  ['dreiundvierzigeinhalb in den letzten', 'dreiundvierzigeinhalb', 'dreiundvierzigeinhalb'],
  ['forty shots', null, null],
  ['“43.4” on the box', '43.4', '43.4'],
  ['Load:44', '44', '44'],
  ['Bumped the charge to 44.5', '44.5', '44.5'],
  ['10x44.5', '44.5', '44.5'],
  ['Shoulder bump 44.5, 6.5x47 Lapua', null, null],
  // Whoever has stood by the first one hears of the second.
  ['Went to 43, then 46', '46', '46'],
  ['Went to 43.5 gr, then 46', '46', '46'],
  // Whoever takes a box by its name goes by that, also where it says less.
  ['Match 40 gr', '40 gr', null],
  ['The 41.7 gr load', null, null],
  // Weights, lengths and counts of other things.
  ['140 gr bullets, trigger 900 gr', null, null],
  ['Group of 44.5 in, 600 m', null, null],
  ['trimmed to 48.6, COAL 44.5, 44.5 mm', null, null],
  ['45 rounds, 43 left, lot 44, Box:43, at 45 m and 44 F, 12:45, 43x, left: 45', null, null],
  ['Left at 45', '45', '45'],
  ['Wind 44 km/h, 45 kph in gusts, 43 hPa less, 44 clicks', null, null],
  ['44 Kestrel in all of them', '44', '44'],
  ['Sind 44 drin, auf 44 erhöht', '44', '44'],
  ['Weighed to 0.5 gr', null, null],
  ['Weighed in grains, over the bookshelf', null, null],
  ['Tin for 45,50 €, here $44.90, primers 44.-, 45 euros a pound, 45 eur/lb, 44 Rand', null, null],
  ['wind 45', null, null],
  ['Light wind, 45', '45', '45'],
  ['Cases hold 52.5 gr of water, scale checked with 50 g', null, null],
  ['Old book: max 40 gr. Went to 44 gr, no signs', '44 gr', '44 gr'],
])('“%s” beside a charge of 41.7 gr and a maximum of 42.5 gr', (words, inName, inNotes) => {
  // Null stays null here, and the missing message is turned into null below, so that both sides
  // compare equal when nothing is asked. The closing words of the pattern also make sure that the
  // quotation ends where the row says.
  const told = (charge: string | null) => charge && expect.stringContaining(`“${charge}” is written here`);
  expect(nameDoubt(words, KNOWN)?.message ?? null).toEqual(told(inName));
  expect(notesDoubt(words, KNOWN)?.message ?? null).toEqual(told(inNotes));
});

// Digits within a code such as “F32C46” must not be read as 46 gr. Letters that are a word or a
// sign of multiplication do not make a code: “20X44” is read as 20 rounds of 44, and “MAX44GR”
// still gives “44GR”.
test.each([
  ['F32C46', null],
  ['UNDATED-F32C46', null],
  ['half of them from UNDATED-TAKE44', null],
  ['20270101-ABC44G', null],
  ['lot-2A44, lot-2a44, f32c44 and 44AF31', null],
  ['Confirmed target-photo evidence target-evidence-mk1x9q2a-w1x44g.', null],
  ['20X44', '44'],
  ['40TO44', '44'],
  ['20 x44', '44'],
  ['10à44, 43to44', '44'],
  ['MAX44GR', '44GR'],
  ['LOAD44', '44'],
])('a code of letters and digits is no charge, whoever made it: “%s”', (words, asked) =>
  expect(notesDoubt(words, KNOWN)?.message ?? null).toEqual(
    asked && expect.stringContaining(`“${asked}” is written here`),
  ),
);

/**
 * With the charge at the maximum, there is no room left: even 0.5 gr more must lead to a question.
 * The rows below can therefore name the sum that they expect.
 */
const AT_MAXIMUM = { ...KNOWN, ofLoad: 42.5 };

test.each([
  ['+0,7', 43.2],
  ['+ 0.7 gr', 43.2],
  ['+2', 44.5],
  ['42.5 + 2', 44.5],
  ['0,7 mehr', 43.2],
  ['0.7 over', 43.2],
  ['1 mehr', 43.5],
  ['over by 0.7', 43.2],
  ['1/2 gr over', 43],
  ['0.7 gr more shot best', 43.2],
  ['eins drüber', 43.5],
  ['ein Grain mehr genommen', 43.5],
  ['half a grain more', 43],
  ['one and a half grains more', 44],
  ['a full grain over', 43.5],
  ['upped it by 1.5', 44],
  ['topped two up with 0.7', 43.2],
  ['fyllde på två med 0,7', 43.2],
  ['la till 0,7 i de sista två', 43.2],
  ['zwei nachgefüllt: 0,7', 43.2],
  ['halbes Grain mehr als letztes Mal', 43],
  ['un grain de plus', 43.5],
  ['dos granos de más', 44.5],
  ['Scale drifted 1.2 gr', 43.7],
  ['two gr over', 44.5],
  ['zwei Gran mehr', 44.5],
  ['0.7 gr heavier', 43.2],
  ['Scale read 0.7 gr too low', 43.2],
  ['Scale was off by 0.7 gr', 43.2],
  ['Die Waage zeigte 0,7 gr zu wenig an', 43.2],
  ['charges are 2% heavier', 43.4],
  ['scale read 2 % too low', 43.4],
  ['+2 %', 43.4],
  ['scale off by two percent, all heavier', 43.4],
  ['2 % schwerer', 43.4],
  ['Waage lag um zwei Prozent daneben', 43.4],
  ['alles 2 procent te zwaar', 43.4],
  ['två procent tyngre', 43.4],
  ['Last ten: 2 % over', 43.4],
  ['balance : 2 pour cent de trop', 43.4],
  ['Weighed again, the scale showed 0.7 gr too much', 43.2],
  ['scale was out and threw 2 % too much', 43.4],
  ['un 2 por ciento más', 43.4],
  ['’n halwe grein te veel', 43],
  ['verhoog met 0,7', 43.2],
  ['ein Zehntel Gramm mehr', 44.04],
  ['last ten a grain and a half over', 44],
  ['un grain et demi de plus pour les 10 derniers', 44],
  ['six dixièmes de trop', 43.1],
  ['twelve tenths heavy', 43.7],
  ['ajouté 1.5 pour Pierre', 44],
])('what came on top of a charge is added to it: “%s”', (notes, grains) => {
  expect(notesDoubt(notes, AT_MAXIMUM)?.message).toContain(`which may mean ${grains} gr`);
  // From 40 gr, the largest addition of these rows, 2 gr, ends at 42 gr and stays under 42.5. The
  // silence shows that the number was added to the charge and that the words alone are no reason
  // to ask.
  expect(notesDoubt(notes, { ...KNOWN, ofLoad: 40 })).toBeUndefined();
});

// These additions are large for a charge: 0.2 g are 3.09 gr and half a gram is 7.72 gr, which
// makes 50.22 from 42.5. They have a table of their own because 0.2 g on top of 40 gr would
// already be 43.09 gr, so the second check of the table above could not hold here.
test.each([
  ['2 Zehntel g zu viel', 45.59],
  ['medio gramo de más', 50.22],
  ['½ g mehr', 50.22],
  ['100 mg more', 44.04],
])('so much as a part of a gram is believed, too: “%s”', (notes, grains) =>
  expect(notesDoubt(notes, AT_MAXIMUM)?.message).toContain(`which may mean ${grains} gr`),
);

// The charge is 40 gr so that the two ways of adding give different results. “0.8 over the book”
// means 42.5 + 0.8 = 43.3 gr. Added to the charge it would be 40.8 gr, under the maximum, and
// nobody would be asked.
test.each([
  ['0.8 over the book', 43.3],
  ['half a grain over maximum', 43],
  ['max + 0,6', 43.1],
  ['2 % over max', 43.4],
])('what is over the book is added to its maximum, not to the charge: “%s”', (notes, grains) =>
  expect(notesDoubt(notes, { ...KNOWN, ofLoad: 40 })?.message).toContain(`which may mean ${grains} gr`),
);

// Several of these words give no figure, so only the phrase is checked that tells of a possible
// charge, not a number. The rows cover the wording in several languages and numbers that are
// spelled out.
test.each([
  'über Maximum geladen',
  'heißer als im Buch',
  'max + 1',
  'fünfundvierzig Grain',
  'forty-five gr in each',
  'au-dessus du max',
  'eine Spur über der Höchstladung',
  'über Buchwert',
  'Maximalladung überschritten',
  'bo die maksimum gelaai',
  'effens oor maks',
  'warmer as die boek',
  'por encima de la carga máxima',
  'över maxladdningen',
  'over the limit',
])('more powder that is told in words is asked about: “%s”', (notes) =>
  expect(notesDoubt(notes, AT_MAXIMUM)?.message).toMatch(/which may mean/),
);

test.each([
  ['a bit more powder', 41, false],
  ['a bit more powder', 41.5, true],
  ['n bietjie meer kruit', 41, false],
  ['more powder', 41, true],
  ['mycket mer krut', 41, true],
  ['a bit over the book', 41, true],
])('a little more is asked about where that may be too much: “%s” beside %s gr', (notes, ofLoad, isAsked) =>
  expect(notesDoubt(notes, { ...KNOWN, ofLoad }) !== undefined).toBe(isAsked),
);

// A scale that showed too much means that less powder went in, so these rows are the counterpart
// of “too low” above. The others hold signs and words like “+” and “more” next to units, counts or
// spreads that do not belong to an added charge.
test.each([
  'all within 0.1 gr',
  '±0.1 gr, +/- 0.1, +-0.1 gr',
  'trickled to 0.1 gr',
  '0.2 gr spread, scale drifted 0.1 gr',
  '2 gr spread in case weight',
  'lane 43, 43rd firing',
  '+0.7 mm, +2 clicks, +5 °C, +0.1 MIL, COAL +0.7',
  '3 more boxes, +2 rounds, fired 3 more',
  'SD 4 over 10 shots, a more accurate load, one more time, un grand groupe',
  '2 % lighter, 2% weniger, 1.5 gr low, velocity 2% higher, 3% larger group',
  'scale showed 2 % too much',
  'my scale was always about 2 % high',
  'Die Waage zeigte 2 % zu viel an',
  'all within 1 %, ±2 %, charge spread 2 %, humidity 5 %, 5 % RH, 3% slope, 98 % full',
])('neither a tolerance nor what measures something else is more powder: “%s”', (notes) => {
  // Checked at the maximum, where an addition of any size would be asked about. With a lower
  // charge, a misread “+0.1” could stay under the maximum and the test would pass for the wrong
  // reason.
  expect(notesDoubt(notes, AT_MAXIMUM)).toBeUndefined();
});

// The third column marks words that give a difference and not a whole charge. From 43 gr, “2.5 gr
// more” is 45.5 and 5 % is 45.15, told as 45.2, while “2.95 g” is a charge by itself, 45.53 gr.
// The last row raises a doubt without a figure, so there is no number to offer.
test.each<[words: string, grains: number | undefined, isDifference?: boolean]>([
  ['one got 2.5 gr more', 45.5, true],
  ['2,5 gr zu viel in zwei', 45.5, true],
  ['Waage zeigte 2,5 gr zu wenig', 45.5, true],
  ['scale drifted 2.5 gr', 45.5, true],
  ['3 gr over', 46, true],
  ['5 % heavier', 45.2, true],
  ['auf 2,95 gr erhöht', 45.53],
  ['2.95 g in some', 45.53],
  ['last two on 46.0 gr', 46],
  ['Double charged two, 42 gr in the others', undefined],
])('the answer offers the very number that the question names: “%s”', (words, grains, isDifference) => {
  const known = { ofLoad: 43, published: { mostGrains: 45 } };
  const doubt = notesDoubt(words, known)!;
  // The message may give the number as it was written or as a sum after “may mean”, hence the
  // alternatives. The row without a number has nothing to compare and skips this.
  if (grains) expect(doubt.message).toMatch(new RegExp(`“${grains}|may mean ${grains} gr|“46.0 gr”`));
  // The doubt found above is handed on, so that the number offered comes from the same reading as
  // the question. If both were worked out apart, an owner could confirm one number and have
  // another one recorded.
  expect(chargeByWords(words, known, doubt)).toBe(grains);
  // So much more is another charge in each of several rounds.
  const ofSeveral = chargeByWords(words, { ...known, haveSeveral: true }, doubt);
  // A whole charge such as “last two on 46.0 gr” is still offered when there are several rounds,
  // but a difference gives undefined there.
  expect(ofSeveral).toBe(isDifference ? undefined : grains);
});

// Here 46 lies 6.5 gr above the maximum of 39.5. So great a distance must not be taken as a sign
// that the number means something else, as long as the words speak of loading.
test.each(['Punkt 3 mit 46 geladen', 'alle 46 geladen', 'Ladung 46', 'loaded with 46'])(
  'a whole number that is said of a charge may be much too high: “%s”',
  (words) =>
    expect(notesDoubt(words, { ofLoad: 39, published: { mostGrains: 39.5 } })?.message).toContain('“46” is'),
);

// 39 + 2.85 = 41.85 gr, under the maximum of 42.5. Read as grams, the same 2.85 would be 43.98 gr
// and would be asked about, so the silence shows that “gr more” was kept as grains.
test('so little more that it is safe is no charge of as many grams', () =>
  expect(
    notesDoubt('one got 2.85 gr more', { ofLoad: 39, published: { mostGrains: 42.5 } }),
  ).toBeUndefined());

test('whoever weighs in grams leaves out the unit there, too', () => {
  // Both figures are even hundredths of a gram: 42.44 gr are 2.75 g, and 43.52 gr are 2.82 g.
  // Beside them, a bare “2,95” is 45.53 gr.
  const inGrams = { ...KNOWN, ofLoad: 42.44, published: of(43.52) };
  expect(notesDoubt('10x 2,95 / 40x 2,75', inGrams)?.message).toContain(
    '“2,95” is written here, which may mean 45.53 gr',
  );
  // 2,75 is the load's own charge in grams. Even 2.80 g would be only 43.21 gr, below the maximum.
  expect(notesDoubt('COAL 2.80, 40x 2,75', inGrams)).toBeUndefined();
  // Without a unit, 0,1 is taken in grams here: 1.54 gr on top of 42.44 gives 43.98. As grains it
  // would give 42.54 and nothing would be asked. The next line has a unit, so 1,5 stays in grains
  // and gives 43.94.
  expect(notesDoubt('+0,1', inGrams)?.message).toContain('which may mean 43.98 gr');
  expect(notesDoubt('1,5 gr mehr', inGrams)?.message).toContain('which may mean 43.94 gr');
  expect(notesDoubt('2.95 ogive', KNOWN)).toBeUndefined();
  // 2.78 g are 42.9 gr, as anybody may weigh them.
  const asRead = (grams: number) =>
    knownCharge({ ...RECIPE, powderChargeGrains: 42.9 }, [of(43.4), of(grams, { powder: 'Osprey' })]);
  // The argument becomes the maximum in grains of a second powder. 38.58 gr are 2.5 g, and then a
  // bare 2,65 in a name is taken as a charge, though its 40.9 gr are less than the load's own.
  // 38.5 gr are no such even weight in grams, and 2,65 passes. 2,95 is asked about even then,
  // since its 45.53 gr are above the maximum of 43.4.
  expect(nameDoubt('Hirsch 2,65', asRead(38.58))?.message).toContain('“2,65” is written here');
  expect(nameDoubt('Hirsch 2,65', asRead(38.5))).toBeUndefined();
  expect(nameDoubt('Hirsch 2,95', asRead(38.5))?.message).toContain('which may mean 45.53 gr');
  // 2.85 g are 43.98 gr, and no scale tells them from 44.
  for (const charge of ['2.85 g', '44 gr'])
    expect(nameDoubt(charge, { ...KNOWN, ofLoad: 43.98, published: of(43.98) })).toBeUndefined();
});

test('whoever keeps such words says which charge the rounds have, unless that is too much itself', () => {
  // The whole object is compared, so a new or missing member fails here. The label in kept states
  // the recorded charge, which can be offered because 41.7 gr is under the maximum.
  expect(notesDoubt('2.85 g', KNOWN)).toEqual({
    message:
      '“2.85 g” is written here, which may mean 43.98 gr, and 42.5 gr is the most that is published. Is it right?',
    kept: 'THE CHARGE IS 41.7 GR',
    isFault: true,
  });
  // 43 gr is above 42.5 itself. To confirm it would be to confirm too much, so no such answer is
  // offered.
  expect(notesDoubt('44 gr', { ...KNOWN, ofLoad: 43 })?.kept).toBeUndefined();
});

// The own powder is the 160, and 41 gr is published for the 150, less than the 41.7 gr that are
// loaded. A bare 150 counts as the powder only where the words speak of what was loaded, not
// beside shots, distances or a bullet. “M150” has another initial and is passed over.
test.each<[notes: string, shown: string | null]>([
  ['rest with N150', 'N150'],
  ['powder: N-150', 'N-150'],
  ['with 150, the 160 was out of stock', '150'],
  ['powder 150', '150'],
  ['krutet var 150 i dessa', '150'],
  ['krudt: 150', '150'],
  ['det blev 150', '150'],
  ['150', '150'],
  ['150 shots in all, 160 yards, shot at 150 m', null],
  ['shot at 150, zero 150 again', null],
  ['150 Sitkas shot well', null],
  ['next time Fielding 150', null],
  ['M150 on the range', null],
])('powders are called by an initial and their number, too: “%s”', (notes, shown) => {
  const recipe = { ...RECIPE, powder: 'Norrfors 160' };
  const published = [of(42.5, recipe), of(41, { powder: 'Norrfors 150' })];
  const { message } = notesDoubt(notes, knownCharge(recipe, published)) ?? {};
  // Only a message that goes on with “and with that” is matched, so a question about 150 as
  // something else than a powder would show up as null and fail the row.
  expect(message?.match(/^“(.*?)” is written here, and with that/)?.[1] ?? null).toBe(shown);
});

// The noted figures are lower than the charge of 41.7 gr, so the note, if true, makes the recorded
// load too strong. The question quotes the whole phrase with its word for a maximum, not the bare
// number, as in “max in 6.5 CM is 40”.
test('a maximum that is only noted holds no charge, and its owner hears where it belongs', () => {
  const told = (words: string) => notesDoubt(words, KNOWN)?.message ?? '';
  expect(told('Book max 40 gr')).toMatch(
    /^“max 40 gr” is written here\. .* enter it as the published maximum/,
  );
  expect(told('40 gr max')).toContain('“40 gr max” is written here');
  expect(told('new edition, p. 212: max 40.5')).toContain('“max 40.5” is written here');
  expect(told('the new book says 40 at most')).toContain('“40 at most” is written here');
  expect(told('book: 37 - 40 gr')).toContain('“book: 37 - 40 gr” is written here');
  for (const words of ['Höchstladung 40 gr', 'Maximalladung laut Buch A 40 gr', 'Hoogste lading: 40 gr'])
    expect(told(words)).toContain(`“${words}” is written here`);
  expect(told('new book says 40.5')).toContain('“book says 40.5” is written here');
  expect(told('max in 6.5 CM is 40')).toContain('“max in 6.5 CM is 40”');
  expect(told('6.5 CM 140 gr max 40')).toContain('“max 40” is written here');
  expect(told('maximum 40.0 behind 140 gr')).toContain('“maximum 40.0” is written here');
  expect(told('ne pas dépasser 40 gr avec la 140')).toContain('“dépasser 40 gr” is written here');
  expect(told('le nouveau livre donne 40.5 gr au maximum')).toContain('“40.5 gr au maximum” is written here');
  // No question comes for a page number, the load's own charge, counts of rounds, a jump, a figure
  // as low as 20 or the maximum of 42.5 that is already known.
  expect(told('book, p. 41, is in the car, book load of 41.7')).toBe('');
  expect(told('höchstwahrscheinlich 40 gr, max 40 rounds, jump max 40, max 20, max 42.5')).toBe('');
  expect(told('max 42.5 gr')).toBe('');
  // With nothing published, the owner may let the note stand as it is.
  expect(notesDoubt('max 40 gr', knownCharge(RECIPE, []))?.kept).toBe('KEEP THE NOTE');
});

// The charge of 41.7 gr is above the 41 gr for the other powder and the 40 gr for the other
// bullet. At 40.9 gr the same words about the powder raise no question, because that is within its
// maximum too.
test('another powder or bullet that is named there is held to its own maximum', () => {
  const told = (words: string) => notesDoubt(words, KNOWN)?.message ?? '';
  expect(told('Kestrel was out, used Harrier')).toMatch(
    /^“Harrier” is .* no more than 41 gr .* Is it Kestrel after all\?$/,
  );
  expect(told('Karoo Hybrid in these')).toContain('no more than 40 gr is published');
  expect(notesDoubt('used Harrier', { ...KNOWN, ofLoad: 40.9 })).toBeUndefined();
  expect(notesDoubt('used Harrier', KNOWN)?.kept).toBe('YES, IT IS KESTREL');
});

// The charge of 40.8 gr is under its own maximum of 41.5 but above the 40 gr of both other
// powders. “Fielding” also begins the name of the load's bullet, so that name alone does not tell
// of a powder. In “Borel max 40” the noted maximum is what gets quoted.
test.each([
  ['last ten Borel', 'Borel'],
  ['Rest Borel', 'Borel'],
  ['shot well. 10 with Borel', 'Borel'],
  ['Letzte zehn mit Borel, kalt', 'Borel'],
  // Of these, makers have others.
  ['last ten Fielding', undefined],
  ['last ten Borel brass', undefined],
  ['Borel primers, last ten for Jan', undefined],
  ['Borel max 40', 'max 40'],
  ['last ten Ardent', undefined],
])('a maker’s name alone tells of its powder where it says what some rounds have: “%s”', (words, shown) => {
  const known = knownCharge({ ...RECIPE, powder: 'Ardent 4350', powderChargeGrains: 40.8 }, [
    of(41.5, { powder: 'Ardent 4350' }),
    of(40, { powder: 'Borel 4350' }),
    of(40, { powder: 'Fielding 12' }),
  ]);
  expect(notesDoubt(words, known)?.message.match(/“(.*?)” is written here/)?.[1]).toBe(shown);
});

// The second column is for when the 147 gr bullet is among what is published, the third for when
// only the own one is. The full name with a higher weight is asked about in both cases. A bare
// “147s” needs the published bullet, since otherwise nothing says that the number is a bullet. The
// 130 gr bullet is lighter than the own 140 and is passed over.
test.each<[words: string, inBook: string | null, unheardOf: string | null]>([
  ['Last 20 with Corvane 147 HPBT', 'Corvane 147 HPBT', 'Corvane 147 HPBT'],
  ['Last 20: Corvane 147', 'Corvane 147', 'Corvane 147'],
  ['two with Corvane 147 gr HPBT', 'Corvane 147 gr HPBT', 'Corvane 147 gr HPBT'],
  ['147 HPBT in the last 20', '147 HPBT', null],
  ['last 20 with the 147s', '147s', null],
  ['con bala de 147, la pidió Aitor', 'bala de 147', null],
  ['con las de 147', 'con las de 147', null],
  ['147, not 140', '147, not 140', null],
  ['147 en vez de 140', '147 en vez de 140', null],
  ['147 not 150 hits', null, null],
  ['switched to 147', 'switched to 147', null],
  ['switched to 147 m', null, null],
  ['loaded with 147 bullets', 'with 147 bullets', null],
  // They take more.
  ['Last 20 with Corvane 130 HPBT', null, null],
  ['Corvane 140 HPBT, 147 rounds left, shot at 147 m', null, null],
  ['150 Corvane left', null, null],
])('a bullet of the own line is known by its weight: “%s”', (words, inBook, unheardOf) => {
  const recipe = { ...RECIPE, bullet: 'Corvane 140 HPBT', powderChargeGrains: 42.4 };
  const own = of(42.5, { bullet: recipe.bullet });
  const heavier = of(40, { bullet: 'Corvane 147 HPBT', bulletWeightGrains: 147 });
  const told = (...published: PublishedCharge[]) =>
    notesDoubt(words, knownCharge(recipe, published))?.message.match(/“(.*?)” is written here/)?.[1] ?? null;
  // Both lists are compared at once, so a failure shows which of the two cases went wrong. The
  // charge of 42.4 gr is under the own 42.5 but above the 40 gr of the heavier bullet.
  expect([told(own, heavier), told(own)]).toEqual([inBook, unheardOf]);
});

// The other powders allow 39 and 37 gr, both under the charge of 41.7. An initial with the number
// counts, with or without a hyphen, and so does the name alone. The own powder's short form, a box
// number, degrees and a speed must stay silent.
test.each([
  ['con V21, se acabó la otra', 'V21'],
  ['cargadas con V-21', 'V-21'],
  ['con la Vega', 'Vega'],
  ['T38 en vez de T40', 'T38'],
  ['T40 as always, box V2', undefined],
  ['a 21 grados, v 21 km/h', undefined],
])('a powder is known by what its owner writes for short: “%s”', (words, shown) => {
  const recipe = { ...RECIPE, powder: 'Torrente 40' };
  const known = knownCharge(recipe, [
    of(42.5, { powder: recipe.powder }),
    of(39, { powder: 'Vega 21' }),
    of(37, { powder: 'Torrente 38' }),
  ]);
  expect(notesDoubt(words, known)?.message.match(/“(.*?)” is written here/)?.[1]).toBe(shown);
});

test('a heavier bullet that is at hand is known by its name, though no book has it', () => {
  const recipe = { ...RECIPE, powderChargeGrains: 42.4 };
  const bullets = [
    { bullet: 'Sillon ELX', bulletWeightGrains: 147 },
    { bullet: 'Brenn Short', bulletWeightGrains: 120 },
    { bullet: 'Veldhorn', bulletWeightGrains: 250 },
  ];
  // The bullets are added to what is known without any maximum of their own. The 147 gr one is
  // asked about because it is heavier than the recipe's 140 gr, while the 120 gr one is lighter
  // and raises nothing.
  const known = besideBullets(knownCharge(recipe, [of(42.5)]), bullets);
  expect(notesDoubt('last 20 with Sillon ELX', known)?.message).toMatch(
    /^“Sillon ELX” .* A heavier bullet takes less powder/,
  );
  expect(notesDoubt('last 20 with Brenn Short, Veldhorn sold', known)).toBeUndefined();
});

// The second column is what the question quotes, the third the powder that can be taken from the
// words. They may differ: “wrong jar: Thistle 9” is asked about because of the jar, yet the powder
// is still found. Where words only say that the powder was wrong, there is a question but no name
// to offer.
test.each([
  ['wrong jar: Thistle 9', 'wrong jar', 'Thistle 9'],
  ['Used Thistle 9 instead', 'Thistle 9', 'Thistle 9'],
  ['Kestrel empty, 20 of them with Thistle 9', 'Thistle 9', 'Thistle 9'],
  ['it was Thistle 9, not Kestrel', 'Thistle 9', 'Thistle 9'],
  ['the bottle had been refilled with Thistle 9', 'Thistle 9', 'Thistle 9'],
  ['falsches Pulver erwischt', 'falsches Pulver', undefined],
  ['pólvora errada', 'pólvora errada', undefined],
  ['feil boks', 'feil boks', undefined],
  ['Feil i boksen', null, undefined],
  // Of Harrier, a maximum is known, and 40.5 gr is less.
  ['used Harrier instead', null, undefined],
  ['used CCI 450 instead, Lapua brass instead of Norma', null, undefined],
  ['COAL 71 instead of 70, wrong lane, Group 2 really good', null, undefined],
  ['Really 40 gr, Went 300 m instead', null, undefined],
])(
  'a powder that nobody here knows is asked about where words say that it took the place of the own one: “%s”',
  (words, shown, powder) => {
    // Lowered to 40.5 gr so that the other powder, with its 41 gr, raises no question by its
    // maximum. What is asked in this table then comes only from the words about a swap.
    const known = { ...KNOWN, ofLoad: 40.5 };
    const doubt = notesDoubt(words, known);
    expect(doubt?.message ?? null).toEqual(
      shown && expect.stringMatching(`^“${shown}” is written here, and `),
    );
    expect(powderByWords(words, known)).toBe(powder);
    // With onlyWithUnit set, none of these words raises a question, as none gives a weight above
    // the maximum.
    expect(notesDoubt(words, { ...known, onlyWithUnit: true })).toBeUndefined();
  },
);

// Nothing is published for this powder, and the words still speak of a wrong jar. What ends the
// question is that the powder they name is the one in the record.
test('once the record names the other powder, its words are true', () => {
  const corrected = knownCharge({ ...RECIPE, powder: 'Thistle 9' }, PUBLISHED);
  expect(notesDoubt('wrong jar: Thistle 9 instead of Kestrel', corrected)).toBeUndefined();
});

test.each([
  ['SMKs in these, the others were out', 'SMKs'],
  ['loaded with SMK', 'SMK'],
  ['with the Sitkas, Fieldings ran out', 'sitkas'],
  ['Sitka bullets in these', 'sitka bullets'],
  ['SRP brass, Sitka cases, SEAT deeper, SD 8', undefined],
  ['Fieldings, FM, Fielding bullets', undefined],
])('another bullet by its everyday short form: “%s”', (words, shown) => {
  const known = knownCharge(RECIPE, [
    of(42.5),
    of(40, { bullet: 'Sitka MatchKing', bulletWeightGrains: 142 }),
    of(40, { bullet: 'Sitka Pro-Hunter', bulletWeightGrains: 142 }),
  ]);
  // Lower case on both sides, so that a row need not depend on how the message writes the name.
  // The slice takes what stands between the opening quotation mark, which is the first character,
  // and the closing one.
  const told = notesDoubt(words, known)?.message.toLowerCase();
  expect(told?.slice(1, told.indexOf('”'))).toBe(shown?.toLowerCase());
});

// 43 gr is above the 42.5 of the powder written beside it, and 42 gr is not. The same 42 gr
// without a name has no maximum to be held to and is asked about.
test('beside a load without a powder, a charge is held to that of the powder that is written with it', () => {
  const told = (notes: string) =>
    notesDoubt(notes, knownCharge({ ...RECIPE, powder: '', powderChargeGrains: 0 }, PUBLISHED))?.message;
  expect(told('refilled with 43 gr Kestrel')).toContain('42.5 gr is the most');
  expect(told('refilled with 42 gr Kestrel')).toBeUndefined();
  expect(told('refilled with 42 gr')).toBeDefined();
});

test('what is published for another bullet is told as that, and no figure that stands in no book', () => {
  // Only the powder's name is changed, so its 41 gr stay published for the 140 gr bullet, while
  // the recipe below has one of 147 gr.
  const all = PUBLISHED.map((said) => (said.powder === 'Harrier' ? { ...said, powder: 'Varget' } : said));
  const known = knownCharge({ ...RECIPE, bulletWeightGrains: 147, powderChargeGrains: 41 }, all);
  // The charge equals the 41 gr of the plan and is asked about all the same, because that figure
  // was given for a lighter bullet. The full text is compared, so that the plan, the powder and
  // the bullet weight are all told as they were published.
  expect(notesDoubt('Kestrel was out, used Varget', known)?.message).toBe(
    '“Varget” is written here. The plan “Winter” gives 41 gr as the most for Varget behind 140 gr Fielding Match. A heavier bullet takes less powder. Do not load or fire 41 gr. Is it Kestrel after all?',
  );
  const varget = { ...RECIPE, bulletWeightGrains: 147, powder: 'Varget', powderChargeGrains: 39 };
  // Here the other powder is the recorded one. 40.5 gr is under the plan's 41 gr, but the plan is
  // for the lighter bullet, so being below it settles nothing.
  expect(notesDoubt('40.5 gr in some', knownCharge(varget, all))?.message).toMatch(
    /^“40.5 gr” is written here\. The plan “Winter” gives 41 gr .* takes less powder\. Is it right\?$/,
  );
});

// With a maximum of 26.5 gr, days from 27 to 31 look like charges a little too high.
test('a day is no charge, also where so little powder is loaded', () => {
  const published = { mostGrains: 26.5 };
  const asked = (notes: string) => notesDoubt(notes, { ofLoad: 26, published }) !== undefined;
  // The filter keeps the words that were asked about, so a failure lists exactly those that were
  // misread.
  expect(['Shot on 28 Nov', '28. Dezember', 'Nov 28, cold', 'Temps in the low 30s'].filter(asked)).toEqual(
    [],
  );
  // “28.” before a word that is no month is a charge again, and so is “28 may”, where the small
  // letter makes it a verb and not the month.
  for (const charge of ['Went to 28. Rounds stick', '28 may be too much', 'Ten 30s'])
    expect(asked(charge)).toBe(true);
});

// The maximum is 24.5 gr, so 25.12, 25.2 and 25.1 would all be too much. The closing dot marks the
// first as a date and the C marks the second as a temperature. “25.1” has neither and is asked
// about, although it might be a day as well.
test('neither a date nor a temperature is a charge of a small case', () => {
  const small = { ...KNOWN, ofLoad: 24, published: of(24.5) };
  expect(notesDoubt('Loaded on 25.12. with Jonas, 25.2 C outside', small)).toBeUndefined();
  expect(notesDoubt('Loaded 25.1 with Jonas', small)?.message).toContain('“25.1” is written here');
});

// Neither function is given a load, so there is no maximum to compare with and the shape of the
// text alone decides. The names that pass show which numbers belong to a powder: its own number, a
// lot, or a calibre.
test('a charge that was typed as the name of a part is asked about', () => {
  expect(partDoubt('43 gr N150')?.message).toContain('“43 gr” reads like');
  expect(partDoubt('CCI 450, N 150 lot 7')).toBeUndefined();
  for (const name of ['H4350 43.0', 'N 150 44', '43,5', '45 Varget', '45 Kestrel', '45', 'Varget 45'])
    expect(powderDoubt(name)).toBeDefined();
  for (const name of ['H4350', 'N 150', 'Kestrel 203-B', 'Kestrel D073.6', 'N150 lot 24', '50 BMG', 'RL 15'])
    expect(powderDoubt(name)).toBeUndefined();
});

// These words are read without a load too. In “ELD Match 41 H 4350” the 4350 goes with the powder
// and 41 is left as the charge. Lots, tins, degrees, counts of rounds, dates and bullet weights
// must leave nothing.
test.each([
  ['SMK 45,2 Varget', '45,2'],
  ['ELD Match 41 H 4350', '41'],
  ['Seated deeper, IMR 4064 43.5', '43.5'],
  ['2.92 N140', '2.92'],
  ['24 rounds, Varget lot 87, RL15 tin 24, Lot 45 Varget', undefined],
  ['Varget 24 °C, N140 45 rounds, 12.12.2026 Varget', undefined],
  ['168 HPBT, Reloder 15, Norma 203-B, 45 in Lapua cases', undefined],
])('beside a powder that is sold, a number needs no unit to be a charge: “%s”', (words, charge) => {
  // The first weight that is found must be the one shown, and the next line checks that partDoubt
  // asks exactly when there is one. The two readings are meant to agree for every row.
  expect(weightsIn(words)[0]?.shown).toBe(charge);
  expect(partDoubt(words) !== undefined).toBe(charge !== undefined);
});
