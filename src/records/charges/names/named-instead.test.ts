/*
 * Checks when words noted beside a load are read as another powder or bullet than the recorded
 * one, and what the owner is then asked. The fixtures give the load a charge within its own
 * published maximum but above that of several others, so a question comes from the words and not
 * from the charge itself. Tables of wordings that must raise a question stand beside tables of
 * similar wordings that must stay silent, so a change in how words are read has to satisfy both
 * sides. Later tests turn to maxima that were merely noted, to rounds whose powder has no maximum,
 * and to the judges of names and load notes.
 */
import { expect, test } from 'vitest';
import { type KnownCharge, knownCharge, type Recipe } from '../known-charge';
import type { PublishedCharge } from '../published/published-charges';
import { loadNotesDoubt, nameDoubt, namedDoubt, notesDoubt, roundsNoteDoubt } from '../words-doubts';
import { unknownPowderIn } from './named-instead';

/**
 * Members are spread last, so they override the defaults: of('Kestrel', 42, HEAVIER) keeps the
 * rifle and cartridge but swaps the bullet and its weight.
 */
const of = (powder: string, mostGrains: number, members: Partial<PublishedCharge> = {}): PublishedCharge => ({
  planId: `${powder} ${mostGrains}`,
  plan: 'Winter',
  rifleId: 'rifle-1',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding Match',
  bulletWeightGrains: 140,
  ...{ powder, mostGrains, ...members },
});
const HEAVIER = { bullet: 'Karoo Hybrid', bulletWeightGrains: 147 };
/**
 * The usual load holds 43 gr, and these maxima lie on both sides of it. Harrier at 41.5, Lanner N
 * 150 at 41 and the 147 gr bullets at 42 are exceeded, while Kestrel with the 140 gr bullet at 44,
 * Lanner N 160 at 45 and Fieldmark 12 at 46 are not. Moving one across 43 turns expected questions
 * into silence or the reverse.
 */
const PUBLISHED = [
  of('Kestrel', 44),
  of('Harrier', 41.5),
  of('Vanto Match', 40),
  of('Lanner N 150', 41),
  of('Lanner N 160', 45),
  of('Fieldmark 12', 46),
  of('Kestrel', 42, HEAVIER),
  of('Kestrel', 42, { bullet: 'Karoo Swartpunt', bulletWeightGrains: 147 }),
];

const knownOf = (members: Partial<Recipe> = {}, published = PUBLISHED) => {
  const load = {
    ...{ rifleId: 'rifle-1', cartridge: '6.5 Creedmoor', bullet: 'Fielding Match', bulletWeightGrains: 140 },
    ...{ powder: 'Kestrel', powderChargeGrains: 43, ...members },
  };
  return knownCharge(load, published);
};
/**
 * No doubt becomes an empty string, so the tables can compare text in both cases.
 */
const told = (words: string, members?: Partial<Recipe>) => notesDoubt(words, knownOf(members))?.message ?? '';

/** The unknown powder that is read there, and what its owner is asked. */
const askedOfUnknown = (words: string, known: KnownCharge) => [
  unknownPowderIn(words, known.of!),
  notesDoubt(words, known)?.message,
];
const sameCharge = (charge: string) => `Whatever is noted here: is it ${charge} in each round?`;

// The second column is the name as the note spells it, slips and lower case included, and the
// third is the maximum that it leads to. “147s” fits two published bullets, which works because
// both have 42 gr: a name with several meanings counts when the charge is too much for each of
// them.
test.each([
  ['Kestrel was out, used Harrier', 'Harrier', 41.5],
  ['Kestrel was out so I used harrier', 'harrier', 41.5],
  ['Harrier', 'Harrier', 41.5],
  ['Harrier lot 7', 'Harrier', 41.5],
  ['Harier instead', 'Harier', 41.5],
  ['Out of Kestrel, Harrier instead', 'Harrier', 41.5],
  ['Switched from Kestrel to Harrier', 'Harrier', 41.5],
  ['Not Kestrel but Harrier', 'Harrier', 41.5],
  ['No Kestrel left so Harrier', 'Harrier', 41.5],
  ['Kein Kestrel mehr Harrier genommen', 'Harrier', 41.5],
  ['Kestrel op, dan Harrier gebruikt', 'Harrier', 41.5],
  ['Kestrel was op, toe Harrier gebruik', 'Harrier', 41.5],
  ['43 gr Kestrel was out, used Harrier', 'Harrier', 41.5],
  ['Filled with N150', 'N150', 41],
  ['Shot the 147s instead', '147s', 42],
  ['Karoo Hybrid in these', 'Karoo Hybrid', 42],
  ['Karoo Hybird in these', 'Karoo Hybird', 42],
  ['147 gr match load', '147 gr', 42],
  ['Swrtpunt in these', 'Swrtpunt', 42],
  ['Wsartpunt in these', 'Wsartpunt', 42],
  ['Dwartpunt in these', 'Dwartpunt', 42],
  ['Hrarier instead', 'Hrarier', 41.5],
])('“%s” on a load of 43 gr Kestrel is held to what is published for that', (words, shown, most) => {
  expect(told(words)).toContain(
    `“${shown}” is written here, and with that no more than ${most} gr is published`,
  );
});

// Silence has different reasons here. Some notes compare, or name the powder that was replaced;
// others give the other powder its own charge, as in “Harrier, 41 gr”. Fieldmark 12 is really
// named, but 43 gr is below its 46. “Lanner” may mean N 150 or N 160, and 43 gr exceeds 41 but not
// 45, so it isn't too much for both.
test.each([
  'Faster than Harrier',
  'Same lot as the Harrier test',
  'Compare with Harrier',
  'Kestrel instead of Harrier',
  'Instead of Lanner N 150',
  'Used Harrier, 41 gr',
  'Kestrel 43 gr, Harrier 41 gr',
  'On the plate carrier',
  'Winter match, long range',
  'Kestral lot 4',
  'Out of Kestrel, used Lanner',
  'Used Fieldmark 12',
  'Match 140 gr, 147 rounds, 147 m',
  'Lighter than the 147s',
])('“%s” says nothing of another powder or bullet in these rounds', (words) => {
  expect(told(words)).toBe('');
});

test.each([
  ['used 150 Hybrid', '150'],
  ['146s instead', '146s'],
  ['140s were out, seated Karoo 155s', '155s'],
  ['Fielding 150 gr', '150 gr'],
])('“%s” names a heavier bullet, of which nothing is published here', (words, shown) => {
  // With a single line for the 140 gr bullet, no maximum exists for the heavier one, so the
  // question has to fall back on the 44 gr of the own bullet.
  const published = [of('Kestrel', 44)];
  const toldOf = (powderChargeGrains: number) =>
    notesDoubt(words, knownOf({ powderChargeGrains }, published))?.message;
  // 44 gr is exactly the own maximum and would pass with the recorded bullet; the heavier one in
  // the words makes it doubtful.
  expect(toldOf(44)).toMatch(
    new RegExp(`^“${shown}” is written here\\. The plan “Winter” gives 44 gr .* A heavier bullet takes less`),
  );
  // Well below the own maximum the same words raise nothing, so a heavier bullet alone is no
  // reason to ask.
  expect(toldOf(40)).toBeUndefined();
});

test('“Fielding 150 Match” names a heavier bullet of the same line by its number alone, with less published for that', () => {
  // Here the 150 gr bullet has a line of its own, so its 40 gr decides: 42 gr is asked about
  // although the 140 gr bullet allows 44, and 40 gr passes because reaching a maximum doesn't
  // exceed it.
  const published = [of('Kestrel', 44), of('Kestrel', 40, { bulletWeightGrains: 150 })];
  const toldOf = (powderChargeGrains: number) =>
    notesDoubt('Fielding 150 Match', knownOf({ powderChargeGrains }, published))?.message;
  expect(toldOf(42)).toMatch(/^“150” is written here\. The plan “Winter” gives 40 gr /);
  expect(toldOf(40)).toBeUndefined();
});

test('its maker’s name is no other powder', () => {
  // 45 gr lies under the 46 of the own powder and over the 40 of the other, so taking the shared
  // maker's name for that other powder would show up as a question.
  const published = [of('Hodgdon Varget', 40), of('H4350', 46)];
  const known = knownOf({ powder: 'H4350', powderChargeGrains: 45 }, published);
  expect(notesDoubt('Hodgdon annual 2026', known)).toBeUndefined();
  expect(notesDoubt('used Varget', known)).toBeDefined();
});

test('a primer’s number is no heavier bullet', () => {
  // The charge equals the maximum, where a heavier bullet is asked about. Reading 210 as a bullet
  // weight would therefore break the first expectation, while 175 between the words of a bullet's
  // name must still count.
  const published = [{ ...of('Kestrel', 44), bulletWeightGrains: 168 }];
  const known = knownOf({ bulletWeightGrains: 168, powderChargeGrains: 44 }, published);
  expect(notesDoubt('CCI out, Federal 210 Zünder', known)).toBeUndefined();
  expect(notesDoubt('CCI out, Fielding 175 Match', known)).toBeDefined();
});

/**
 * The load of 44.9 gr stays under the 46 of Norvik 600 but exceeds the other three, at 40.5, 41
 * and 42. Any of their numbers that is taken for a powder thus leads to a question, and silence
 * shows that it was read as something else.
 */
const NUMBERED = [
  of('Norvik 560', 40.5),
  of('Norvik 600', 46),
  of('Lanner N 150', 41),
  of('Fieldmark 2520', 42),
];
const KNOWN_OF_600 = knownOf({ powder: 'Norvik 600', powderChargeGrains: 44.9 }, NUMBERED);
const toldOf600 = (words: string) => notesDoubt(words, KNOWN_OF_600)?.message ?? '';

test.each([
  'from the 560 tub',
  'Loaded out of the 560 tub',
  '560 powder',
  '560 Norvik',
  'powder: 560',
  'Powder 560',
  'all with 560',
  'ALL WITH 560',
  'All 560',
  '560',
  'used 560 instead',
  'With 560, 50 rounds, lot 7',
  'Alle mit 560 geladen',
  'Uit die 560 blik',
  '560-Pulver',
  'Switched to 560',
  'Used 2520',
  'Norvik 560 rounds',
  'Tin of 560',
  'from the 150 tub',
  'all with 150',
])('“%s” names a powder by its number', (words) => {
  // The lookahead keeps the article out of the quoted name: “from the 560 tub” has to show “560”,
  // not “the 560”.
  expect(toldOf600(words)).toMatch(/^“(?!the).*no more than 4[012](\.5)? gr is published/);
});

// The same numbers now stand for distances, lots, round counts, speeds, places or dates, or for a
// powder that was left or compared with. 600 is the own powder, and 140 is the weight of the own
// bullet.
test.each([
  'Best at 560 m',
  'Shot at 560',
  '300, 560 and 800 m',
  '560-800 yards',
  '560 yd zero',
  'Lot 560',
  'Lot: 560, dry day',
  '560 rounds through this barrel',
  'Round count 560',
  '560 fired since new',
  '2520 fps, SD 7',
  'Average 2520',
  'Velocity: 2520',
  'Bisley 560, calm',
  'Shot on farm Dwarsrivier 560',
  'Barrel 560 mm',
  'Box no. 560',
  '12 Dec 2520',
  'In 150 m steps',
  'Switched from 560',
  'Faster than 560',
  'Out of 560',
  'From the 600 tub',
  'At 300, 560 and 800 m, then 100, 150, 200 m',
  'Loaded 150 for the match, fired 150 so far',
  'With 150 left',
  'Used 140 Match',
])('“%s” names no powder by its number', (words) => {
  expect(toldOf600(words)).toBe('');
});

test.each([
  ['600 was empty, all loaded with Norvik 545', 'Norvik 545'],
  ['600 empty, all with Norvik 545', 'Norvik 545'],
  ['used Norvik 540 instead', 'Norvik 540'],
  ['Norvik 545 instead', 'Norvik 545'],
  ['All Norvik 545', 'Norvik 545'],
  ['600 empty: all with 545', '545'],
  ['From the 545 tub', '545'],
  ['Powder: 545', '545'],
  ['Mit Norvik 545 geladen', 'Norvik 545'],
])('“%s” says that a powder was loaded of which nothing is published here', (words, shown) => {
  // Without a published maximum to quote, the question asks whether the recorded charge and powder
  // are in each round. The name is checked separately, since the message doesn't contain it.
  expect(askedOfUnknown(words, KNOWN_OF_600)).toEqual([shown, sameCharge('44.9 gr of Norvik 600')]);
});

test.each([
  'Slower than Norvik 545',
  'Norvik 545 next time',
  'Used 140 Fielding',
  'With 140 at 600 m',
  'Used Norvik 600 lot 545',
  'Used lot 545',
  'With 150 rounds from 2031',
  'Used CCI 450 and Norvik 600',
  'Used the 600, 44.9 gr',
  'Empty range, 545 m',
  'With 20 mph wind at Bisley 545',
])('“%s” says of no other powder that it was loaded', (words) => {
  expect(toldOf600(words)).toBe('');
});

// The name comes back without the words around it: “Harrow Zephyr powder, 50 rounds” gives “Harrow
// Zephyr”, whereas the number in “Zephyr 17” belongs to the name.
test.each([
  ['Shop had no Kestrel, loaded with Zephyr', 'Zephyr'],
  ['shop had no kestrel, loaded with zephyr', 'zephyr'],
  ['shop had no Kestrel, used Zephyr', 'Zephyr'],
  ['Shop had no Kestrel, used Zephyr 17', 'Zephyr 17'],
  ['Kestrel sold out, took Zephyr', 'Zephyr'],
  ['No Kestrel left so Zephyr', 'Zephyr'],
  ['Out of Kestrel, Zephyr instead', 'Zephyr'],
  ['Zephyr instead of Kestrel', 'Zephyr'],
  ['Not Kestrel but Zephyr', 'Zephyr'],
  ['Tin empty, used Zephyr', 'Zephyr'],
  ['Kestrel was gone. Used Zephyr.', 'Zephyr'],
  ['Loaded with Zephyr', 'Zephyr'],
  ['Loaded all with ZR4831', 'ZR4831'],
  ['Loaded with Harrow Zephyr powder, 50 rounds', 'Harrow Zephyr'],
  ['Filled with Lanner N 133', 'Lanner N 133'],
  ['From the Zephyr tin', 'Zephyr'],
  ['Kein Kestrel mehr, mit Zephyr geladen', 'Zephyr'],
  ['Kestrel op, met Zephyr gelaai', 'Zephyr'],
])('“%s” on a load of Kestrel names a powder of which no maximum is known', (words, shown) => {
  expect(askedOfUnknown(words, knownOf())).toEqual([shown, sameCharge('43 gr of Kestrel')]);
});

// After “loaded with”, “used” or “took” there may also stand a person, a day, a tool, a bullet or
// the own powder, and none of these may pass for an unknown powder.
test.each([
  'Kestrel empty, took the other tin',
  'Kestrel empty, took the other one',
  'Kestrel finished, opened lot 7',
  'Out of Kestrel by Sunday',
  'Loaded with care',
  'Loaded with Anna’s press',
  'Loaded with new primers',
  'Loaded with Fielding bullets',
  'Loaded with Fielding Match',
  'Loaded on Sunday',
  'Loaded Sunday',
  'Used Harrow bipod',
  'Loaded with Kestrel, lot 4',
  'Loaded long, with Fielding Match',
  'Loaded for the Bisley match',
  'Good load, shot at Bisley with Anna',
  'Powder: Kestrel',
  'Kestrel was out in May. Good in wind. Shot with Anna',
  'No wind, used bipod',
  'Anna’s load is 43',
])('“%s” names no other powder', (words) => {
  expect(told(words)).toBe('');
});

test('a number that looks like too much hides no other powder: whoever keeps the words is told of both', () => {
  // 45 gr exceeds Kestrel's 44, which is a doubt of its own; the pattern also fixes the order,
  // with the charge told before the powder.
  expect(told('45 gr kept back, used Harrier')).toMatch(/“45 gr” is written here.+“Harrier” is written here/);
});

test('where the other one’s maximum isn’t exceeded, or no charge is known, nobody is asked', () => {
  // Three separate reasons for silence: 41.5 gr just reaches Harrier's maximum, a charge of 0
  // can't be compared, and 43 gr is under both Kestrel's 44 and Lanner N 160's 45.
  expect(told('Used Harrier', { powderChargeGrains: 41.5 })).toBe('');
  expect(told('Used Harrier', { powderChargeGrains: 0 })).toBe('');
  expect(told('Kestrel N 160', { powder: 'Lanner N 160' })).toBe('');
});

test.each([
  ['wrong tin, this is S321', true],
  ['verkeerde blik gevat, dis S321', true],
  ['dis S321, nie S341 nie', true],
  ['helfte S341 helfte S321', true],
  ['laaste 10 uit S335 blik', true],
  ['half of it Zephyr', true],
  ['S341 lot 321, 30 rounds', false],
  ['Shot at 300 m, v0 2700 fps', false],
  ['Box A 12, for Saturday', false],
])('“%s” at rounds with S341, of which no maximum is known: asked what they hold: %s', (words, isAsked) => {
  const recipe = {
    rifleId: 'rifle-1',
    cartridge: '.223 Remington',
    bullet: 'Fielding 55',
    bulletWeightGrains: 55,
    powder: 'S341',
    powderChargeGrains: 26.5,
  };
  // No line is published, so these questions can't come from an exceeded maximum. What matters is
  // whether the words put another powder into the rounds, as “lot 321” does not.
  const known = { ...knownCharge(recipe, []), ownPowders: ['S341', 'Zephyr'] };
  expect(roundsNoteDoubt(words, known)?.kept).toBe(isAsked ? 'YES, 26.5 GR OF S341' : undefined);
});

test('a powder of which a maximum was only noted is held to that', () => {
  const rounds = { cartridge: '.308 Winchester', bullet: 'Match 168', bulletWeightGrains: 168 };
  const load = { ...rounds, rifleId: 'rifle-1', powder: 'Kestrel N 150', powderChargeGrains: 44 };
  const noted = {
    ...{ list: 'components', recordId: 'part-1', place: 'the part “Harrier 9”', words: 'max 41.5 gr' },
    ...{ powder: 'Harrier 9', cartridge: '', bullet: '', bulletWeightGrains: 0 },
  };
  const known = { ...knownCharge(load, []), maxima: [noted] };
  expect(namedDoubt('Kestrel was out, used Harrier 9', known)?.message).toBe(
    '“Harrier 9” is written here, and “max 41.5 gr” is noted at the part “Harrier 9”: do not load or fire 44 gr. Is it Kestrel N 150 after all?',
  );
  // What was really loaded goes before the recipe: 41 gr is under the noted 41.5, although the
  // recipe still says 44.
  expect(namedDoubt('Kestrel was out, used Harrier 9', { ...known, loaded: 41 })).toBeUndefined();
});

test.each([
  ['TAC 140', 'Ramshot TAC', false],
  ['N140', 'Ramshot TAC', true],
  ['Hodgdon: start 40.0, book max 44.5 gr', 'H4831SC', false],
  ['used Hodgdon, 44.5 gr', 'Ramshot TAC', true],
])('“%s” at 38.2 gr of %s is held to another powder’s maximum: %j', (words, powder, isHeld) => {
  const rounds = {
    rifleId: 'r',
    cartridge: '6.5 Creedmoor',
    bullet: 'Fielding Match',
    bulletWeightGrains: 140,
  };
  // Both powders share 37.5 gr and the own one has no line, so that figure in a message shows that
  // the charge of 38.2 gr was held to another powder.
  const published = ['Vihtavuori N140', 'Hodgdon H4350'].map((other) => ({
    ...{ ...rounds, powder: other, planId: other, plan: 'Ladder', mostGrains: 37.5 },
  }));
  const known = knownCharge({ ...rounds, powder, powderChargeGrains: 38.2 }, published);
  // Either judge may raise it, since the same words could stand in the powder's name or in the
  // load's notes.
  expect(
    [nameDoubt, loadNotesDoubt].some((judge) => /37\.5 gr/.test(judge(words, known)?.message ?? '')),
  ).toBe(isHeld);
});
