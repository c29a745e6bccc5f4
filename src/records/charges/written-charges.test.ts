/*
 * Gives written notes and tool values to the functions of written-charges and checks which maximum
 * they are held to, if any. Tables pair a subject, such as a tool, a rifle or a powder, with words
 * and with a piece of the expected message, where null or an empty text means that nothing is
 * asked. Two sets of maxima serve the tests: MAXIMA has two powders, and FRIENDS has one powder
 * behind many bullets. A doubt may come from any maximum that the words are held to, a notice only
 * from the first, so several tests look at both. The last test covers the question that gathers
 * several doubts.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from './published/published-charges';
import {
  countedAbout,
  keepQuestion,
  type Subject,
  writtenDoubt,
  writtenNotice,
  writtenValueDoubt,
} from './written-charges';

/**
 * Spread into maxima, settings and loads alike, so that they tell of the same rounds unless a test
 * overrides a member.
 */
const ROUNDS = { rifleId: 'rifle-1', cartridge: '.308 Win', bullet: '175 HPBT', bulletWeightGrains: 175 };
/**
 * The members come last and win over ROUNDS. The powder's name serves as planId too, so maxima for
 * one powder share a plan unless a test gives another.
 */
const of = (powder: string, mostGrains: number, members: Partial<PublishedCharge> = {}): PublishedCharge => ({
  ...{ planId: powder, plan: 'Winter', ...ROUNDS, powder, mostGrains },
  ...members,
});
/**
 * The three limits are chosen to lie apart: 41.5 gr is the lowest, 45 gr the highest in rifle-1,
 * and 57 gr the highest of all, for another cartridge. The number in a message therefore tells
 * which rounds were picked.
 */
const MAXIMA = {
  publishedCharges: [
    of('Vihtavuori N160', 41.5),
    of('Varget', 45),
    of('Varget', 57, { rifleId: 'rifle-2', cartridge: '6.5 PRC' }),
  ],
  confirmedChanges: [],
};

/**
 * Names no rifle, load or powder. If the words name no rounds either, only the highest maximum of
 * all counts.
 */
const TOOL = { title: 'Powder measure' };
/**
 * The title belongs to the text that is searched for rounds, so this one brings a bullet's weight
 * along with its unit.
 */
const BULLET = { title: 'Varmint 55 gr' };
const RIFLE = { title: 'Tikka', rifle: { id: 'rifle-1', caliber: '.308 Win' } };
/**
 * With a load of its own, a setting is held to that load's maximum alone: 41.5 gr for N160, half a
 * grain above the load's 41 gr.
 */
const SETTING = {
  title: 'Drop',
  isSetting: true,
  load: { ...ROUNDS, powder: 'Vihtavuori N160', powderChargeGrains: 41 },
};

// The same number may pass or not, depending on the subject. At a bare tool, 57.5 gr is compared
// with 57 gr, the most for any rounds. At Varget, “308” leaves only the maximum of 45 gr, so 45,5
// is asked about. At N570 nothing is published for that powder, so even 57.5 gr raises nothing. At
// a tin, a number without a unit needs exactly one decimal, which neither the price 45,90 nor the
// lot 46 has.
test.each<[about: Subject, words: string, told: string | null]>([
  [TOOL, 'thrown for 42 gr N160', '“42 gr” is written here, and 41.5 gr is the most that is published.'],
  [TOOL, 'N160: quarante-deux grains', '“quarante-deux grains” is written here, which may mean 42 gr'],
  [
    TOOL,
    '57.5 gr',
    '“57.5 gr” is written here, and 57 gr is the most that is published for any of the rounds that this may be about',
  ],
  [TOOL, 'checked with 50 g, 44 clicks', null],
  [RIFLE, '46 Varget, 168 HPBT: 12 mm', '“46” is written here'],
  [RIFLE, '46,0 / 175 / 71,0', '“46,0” is written here'],
  [RIFLE, 'Lauf 46,5, Abzug 46, Schaft gekürzt', null],
  [RIFLE, '45.5 gr Varget', '“45.5 gr” is written here, and 45 gr'],
  [BULLET, '55 gr, behind 41 gr N160', null],
  [SETTING, '42 gr', '“42 gr” is written here, and 41.5 gr'],
  [{ title: 'Varget', powder: 'Varget' }, '308: 45.5 gr', '“45.5 gr” is written here, and 45 gr'],
  [{ title: 'Varget', powder: 'Varget' }, '308 hinter 175: 46,0', '“46,0” is written here, and 45 gr'],
  [{ title: 'Varget', powder: 'Varget' }, '308 hirvi 45,5', '“45,5” is written here, and 45 gr'],
  [{ title: 'Varget', powder: 'Varget' }, 'hinta 45,90, lot 46', null],
  [{ title: 'N570', powder: 'N570' }, '57.5 gr', null],
])('%j: “%s”', (about, words, told) => {
  // A missing doubt becomes an empty text, so that null rows fail on any message at all.
  expect(writtenDoubt(words, about, MAXIMA)?.message ?? '').toEqual(
    told ? expect.stringContaining(told) : '',
  );
  // In these rows the doubt comes from the first maximum that the words are held to, which is the
  // only one a notice looks at. Both must therefore agree, and a row that needs one of the lower
  // maxima doesn't fit into this table.
  expect(writtenNotice([words], about, MAXIMA) !== '').toBe(told !== null);
});

// The name has to stand right with the number. “Hirvi 308: 45,5” is above 43 gr and asked about,
// while in “Hirvi 308, piippu 45,5 x 3” a comma and another word part the number from the load's
// name.
test.each([
  ['Mega 45,5', '43 gr is the most'],
  ['Hirvi 308: 45,5', '43 gr is the most'],
  ['Mega 42,5', ''],
  ['Hirvi 308, piippu 45,5 x 3', ''],
])('at a rifle, a number behind the name of its bullet or load is a charge: “%s”', (notes, told) => {
  const recipe = { ...ROUNDS, bullet: 'Mega', bulletWeightGrains: 185, powder: 'Varget' };
  // The charge of 42 gr lies below the maximum of 43 gr, so the load itself gives no reason for a
  // doubt.
  const loads = [{ ...recipe, id: 'load-1', name: 'Hirvi 308', powderChargeGrains: 42 }] as never;
  const maxima = { ...MAXIMA, publishedCharges: [of('Varget', 43, recipe)], loads };
  // The load is handed over twice, for two uses: at the subject it narrows the maxima to its
  // powder and bullet, and among the maxima it can be found by its name.
  const asked = writtenDoubt(notes, { ...RIFLE, loads }, maxima)?.message ?? '';
  // An empty told passes through the && as it is, so those rows expect exactly an empty text.
  expect(asked).toEqual(told && expect.stringContaining(told));
});

// 46 is above both maxima of rifle-1, 41.5 and 45 gr, but has neither a unit nor a powder's name
// beside it. That is enough to ask while somebody types, and not enough for a notice, which would
// stand there for good.
test.each(['Lieblingsladung 46', 'Ladung wie Zettel: 46 V', '46 behind 175'])(
  'a whole number is asked about once where words about rounds stand around it: “%s”',
  (words) => {
    expect(writtenDoubt(words, RIFLE, MAXIMA)?.message).toContain('“46” is written here');
    expect(writtenNotice([words], RIFLE, MAXIMA)).toBe('');
  },
);

test('whoever keeps what a measure throws says nothing of its load’s charge', () => {
  // The first table holds that “42 gr” raises a doubt at this setting. Here the doubt must come
  // without kept, which writtenDoubt takes out where a doubt is a fault, as the words are about
  // the tool and not about the load's charge.
  expect(writtenDoubt('42 gr', SETTING, MAXIMA)?.kept).toBeUndefined();
});

test('what is written at a powder itself is held to no other powder’s maximum, and a maximum there belongs into the book', () => {
  // Sets powder as well as title. The title alone would only be more text to search, while powder
  // shuts out what is published for others.
  const at = (powder: string) => ({ title: powder, powder });
  const noticeAt = (powder: string) => writtenNotice(['57.5 gr'], at(powder), MAXIMA);
  // 57.5 gr is above everything in MAXIMA, yet N570 has no maximum there and stays silent. Varget
  // is held to its highest, 57 gr.
  expect([noticeAt('N570'), noticeAt('Varget')]).toEqual(['', expect.stringContaining('57 gr is the most')]);
  // Both titles have a bullet's weight of 129 in them, which must not be taken for the maximum
  // that is being entered.
  for (const title of ['Max behind 129 Fjord', 'Max, 129 gr bullet']) {
    const asked = writtenValueDoubt('57.5', { title, unit: 'gr' }, at('N570'), MAXIMA);
    // The quote has to run from the title to the value with its unit, as value and title are typed
    // into separate fields and make sense only together.
    expect(asked?.message).toMatch(/^“Max.* 57\.5 gr” .* enter it as the published maximum, too, beside/);
  }
  // These are maxima of something else. 44 has no unit here, and the word “Max” alone must not
  // make a charge of it.
  for (const title of ['Max jump', 'Max magazine length', 'Max bullet weight'])
    expect(writtenValueDoubt('44', { title }, at('Varget'), MAXIMA)).toBeUndefined();
  // 44 is above the 41.5 gr of one powder of this rifle, but nothing beside it tells of rounds.
  expect(writtenDoubt('max elevation 44', RIFLE, MAXIMA)).toBeUndefined();
  // 56 is below the 57 gr that is published for Varget, and still it is asked about, quoted
  // together with its “max”.
  expect(writtenDoubt('max 56 with the 129', at('Varget'), MAXIMA)?.message).toContain(
    '“max 56” is written here',
  );
});

/**
 * SMK and PRC are spread over the members of ROUNDS, each replacing only what it names: the bullet
 * here, the rifle and its cartridge below.
 */
const SMK = { bullet: '168 SMK', bulletWeightGrains: 168 };
const PRC = { rifleId: 'rifle-2', cartridge: '6.5 PRC' };
/**
 * All are for N140, so the powder's name alone decides nothing. In .308 Win the own maxima are
 * 42.8, 44, 46 and 46.5 gr. The friend's 47 gr is for the same rounds as 42.8 gr and must not
 * replace it, and the unsaved 48 gr gives way to what is saved. The 55 gr belongs to the larger
 * cartridge.
 */
const FRIENDS = {
  publishedCharges: [
    of('N140', 42.8, SMK),
    // A friend's book gives more for the same rounds.
    of('N140', 47, { ...SMK, planId: 'friend', loadId: 'theirs', rifleId: 'rifle-3' }),
    of('N140', 46.5, { bullet: '150 SMK', bulletWeightGrains: 150 }),
    of('N140', 46, { bullet: 'Karoo Flat', bulletWeightGrains: 110 }),
    of('N140', 55, PRC),
    of('N140', 44, { bullet: 'Karoo Solid', bulletWeightGrains: 150 }),
    of('N140', 48, { bullet: 'Karoo Light', bulletWeightGrains: 125, isUnsaved: true }),
  ],
  confirmedChanges: [],
};

// The rounds are told by a cartridge, by a bullet's name or weight, by the subject's own bullet or
// by the loads of a rifle. 46 gr passes for the 150 SMK with its 46.5 gr, while 43 gr is too much
// for the 168 SMK with its 42.8 gr. Where a rifle's notes name only the powder, 46.8 gr is above
// even the highest, 46.5 gr.
test.each<[about: Subject, words: string, most: string | null]>([
  [TOOL, '308 charge N140, 168 SMK 45 gr', '42.8 gr'],
  [{ title: 'N140' }, '308 with 168 SMK: 45.0 gr', '42.8 gr'],
  [RIFLE, 'House load: 45 N140 under the 168 SMK', '42.8 gr'],
  [{ title: '150 SMK', bullet: { bullet: '150 SMK', bulletWeightGrains: 150 } }, '46 gr N140', null],
  [{ title: 'SMK', bullet: { bullet: 'SMK', bulletWeightGrains: 168 } }, '43 gr N140', '42.8 gr'],
  [RIFLE, '46.8 gr N140', '46.5 gr'],
  [RIFLE, '110 Flat: 45.5 gr N140', null],
  [{ title: 'N140', powder: 'N140' }, '308 behind 110: 45.5 gr', null],
  [{ ...RIFLE, loads: [{ bullet: '150 SMK', bulletWeightGrains: 150, powder: 'N140' }] }, '46 gr N140', null],
  [TOOL, '6.5 PRC: 54 gr N140', null],
  [RIFLE, '45 gr N140, Karoo Solid', '44 gr'],
  // The higher one of a draft lets nothing through.
  [RIFLE, '47.5 gr N140', '46.5 gr'],
])('held to what counts for the rounds that the words name, %j: “%s”', (about, words, most) => {
  const told = writtenDoubt(words, about, FRIENDS)?.message ?? '';
  // The unit and the words behind it belong to the expected text, so that the maximum is matched
  // and not the written number.
  expect(told).toEqual(most ? expect.stringContaining(`${most} is the most`) : '');
});

// 43 gr is less than the highest maximum, 46.5 gr in this rifle or 55 gr for any, so it isn't
// surely too much. The others are tried from the lowest on, and 42.8 gr is the first that it
// exceeds.
test.each<[about: Subject, words: string, most: string, ofRounds: string]>([
  [RIFLE, 'Likes 43 gr N140', '42.8 gr', 'N140 behind 168 SMK in .308 Win'],
  [{ ...RIFLE, isSetting: true }, 'Throw N140 43 gr', '42.8 gr', 'N140 behind 168 SMK in .308 Win'],
  [{ title: 'N140', powder: 'N140' }, '43 gr shoots best', '42.8 gr', 'N140 behind 168 SMK in .308 Win'],
  [TOOL, 'thrown for 43 gr N140', '42.8 gr', 'N140 behind 168 SMK in .308 Win'],
])(
  'what may be about several rounds is held to the lowest maximum, and asked about once, %j: “%s”',
  (about, words, most, ofRounds) => {
    // The message must name the rounds of that maximum, as the reader can't know which of several
    // was meant.
    expect(writtenDoubt(words, about, FRIENDS)?.message).toContain(
      `${most} is the most that is published for ${ofRounds}.`,
    );
    // A notice looks only at the highest maximum, which 43 gr doesn't reach, so nothing stays at
    // the record once the question was answered.
    expect(writtenNotice([words], about, FRIENDS)).toBe('');
  },
);

// The values are grams. 2,84 g is about 43.8 gr: too much for “Hirsch schwer” with 43 gr, but
// within the 45 gr of “Hirsch”, whose name alone must not lead to the longer one. With two loads
// named, 2,7 g is about 41.7 gr, which passes for 43 gr and is held to the 37.5 gr of “Fuchs”.
test.each([
  ['Fuchs', '2,8', '37.5 gr'],
  ['Trommel Hirsch schwer', '2,84', '43 gr'],
  ['Hirsch', '2,84', null],
  ['Hirsch schwer, Fuchs', '2,7', '37.5 gr'],
  ['Fuchs', '2,4', null],
])('what is set for no load but called “%s” is held to the load of that name: %s g', (title, value, most) => {
  // One name is the beginning of another, and each load has its own powder, so that the maximum in
  // the message shows which load was found.
  const loads = [
    { ...ROUNDS, id: 'load-1', name: 'Hirsch schwer', powder: 'N165' },
    { ...ROUNDS, id: 'load-2', name: 'Hirsch', powder: 'Varget' },
    { ...ROUNDS, id: 'load-3', name: 'Fuchs', powder: 'RL17' },
  ].map((load) => ({ ...load, powderChargeGrains: 36 }));
  const publishedCharges = [...MAXIMA.publishedCharges, of('N165', 43), of('RL17', 37.5)];
  // Names are looked up among the loads that come with the maxima. The subject has none.
  const known = { ...MAXIMA, publishedCharges, loads: loads as never };
  const told = writtenValueDoubt(value, { title, unit: 'g' }, { title, isSetting: true }, known)?.message;
  expect(told ?? '').toEqual(most ? expect.stringContaining(`${most} is the most`) : '');
});

// Nothing is published at all here, so no number can be above a maximum: what the title says is
// the only reason to ask.
test('a specification that is called a maximum tells where one belongs', () => {
  const told = (title: string) =>
    writtenValueDoubt('43.5', { title, unit: 'gr' }, { title: 'N150' }, { ...MAXIMA, publishedCharges: [] })
      ?.message;
  // The cartridge and the bullet's weight in some of these titles must not hide the word for a
  // maximum, in whichever of the three languages it stands.
  for (const title of [
    'Published maximum 308, 168 gr',
    'Max charge 308 / 168 SMK',
    'Höchstladung 140 gr',
    'Maximale Ladung',
    'Hoogste lading',
  ])
    expect(told(title)).toContain('enter it as the published maximum');
  // The same 43.5 gr raises nothing under a title that speaks only of a charge.
  expect(told('Charge 308/168')).toBeUndefined();
  // Nothing else that is published is for this powder.
  expect(
    writtenValueDoubt('60', { title: 'Max 308', unit: 'gr' }, { title: 'N150', powder: 'N150' }, MAXIMA)
      ?.message,
  ).toContain('enter it as the published maximum');
});

test('a tool’s value is read with its unit, and with what it is called', () => {
  const told = (value: string, seen: object) => writtenValueDoubt(value, seen, SETTING, MAXIMA)?.message;
  // With an empty unit, the title “Charge” is enough to read the value as grains.
  expect(told('44', { title: 'Charge', unit: '' })).toContain('“44 gr” is written here');
  // 2.85 g is converted before it is compared: 43.98 gr is above the 41.5 gr for this load.
  expect(told('2.85', { title: 'Drop', unit: 'g' })).toContain('which may mean 43.98 gr');
  // A length stays a length, though 44 would be too much as grains.
  expect(told('44', { title: 'Seating depth', unit: 'mm' })).toBeUndefined();
  // Gives a bare mark with no unit. What it means has to follow from the title and from what the
  // tool should throw.
  const drum = (mark: string, thrownGrains: number, title = 'Drum') =>
    writtenValueDoubt(mark, { title, unit: '' }, { ...SETTING, thrownGrains }, MAXIMA)?.message;
  // 40.12 gr is 2.6 g, so 2,95 is near it as grams and is told as 45.53 gr.
  expect(drum('2,95', 40.12)).toContain('“2,95 g” is written here, which may mean 45.53 gr');
  // 440 is read as 44.0 beside a load of 41 gr, so the quote has the charge and not the mark.
  expect(drum('440', 41)).toContain('“44 gr” is written here');
  // Each of these changes one thing and loses that reading: 40 gr is 2.592 g, no even tenth of a
  // gram, and a “Dial” is no “Drum”.
  expect([drum('2,95', 40), drum('2,95', 40.12, 'Dial'), drum('440', 41, 'Dial')]).toEqual(
    Array(3).fill(undefined),
  );
});

test('beneath notes on a rifle or a powder stands what its rounds may have, in whatever language a charge is written there', () => {
  const told = (notes: string, about: Subject) => {
    // The maxima are found from the subject alone, before anything is typed. The notes only
    // decide, through isAbout, whether the line is shown.
    const counted = countedAbout(about, MAXIMA, { multiline: true });
    return counted?.isAbout(notes) ? counted.message : '';
  };
  expect(told('panos 46,5', RIFLE)).toContain('for the rounds of this rifle is 41.5 gr to 45 gr');
  // A load narrows the range of 41.5 to 45 gr to the one maximum for its powder and bullet.
  const loads = [{ powder: 'Varget', bullet: '175 HPBT', bulletWeightGrains: 175 }];
  expect(told('panos 46,5', { ...RIFLE, loads })).toContain('45 gr is the most that is published');
  // Without a number in the notes there is nothing to set a maximum beside.
  expect(told('Schaft gekürzt', RIFLE)).toBe('');
  expect(told('308: 51,5', { title: 'N160', powder: 'N160' })).toContain(
    '41.5 gr is the most that is published for rounds with this powder',
  );
});

// Step numbers such as the 7 are passed over, and 41.0 is within the maximum of 41.5 gr, so only
// the numbers above that are quoted.
test.each([
  ['wirft 43,5', '43,5'],
  ['Strich 7 wirft 44', '44'],
  ['dial 7 throws 41.0, checked every fifth', undefined],
])('notes on a measure that is set for a load need no unit: “%s”', (notes, asked) => {
  // Setting thrownGrains makes this a tool for powder, which lifts the need for a unit that notes
  // on other settings have.
  const doubt = writtenDoubt(notes, { ...SETTING, thrownGrains: 41 }, MAXIMA);
  expect(doubt?.message).toEqual(asked && expect.stringContaining(`“${asked}” is written here`));
});

// 0 and undefined differ: 0 is a tool for powder for which no load says what to throw, undefined
// is any other tool. A check for a truthy value would mix them up.
test('a tool for powder that is set for a rifle needs no word for what it throws', () => {
  const asked = (notes: string, thrownGrains?: number) =>
    writtenDoubt(notes, { ...RIFLE, isSetting: true, thrownGrains }, MAXIMA)?.message ?? '';
  expect(asked('heittää 46,5', 0)).toContain('“46,5” is written here, and 45 gr is the most');
  // The same 46,5 is left alone at another tool, and words without a number are left alone even at
  // one for powder.
  expect([asked('heittää 46,5'), asked('a bit more than it shows', 0)]).toEqual(['', '']);
});

test('a tool that was set for a load says so once that has another charge', () => {
  // 41 gr is what the load has, so the setting still fits.
  expect(writtenNotice(['41 gr'], SETTING, MAXIMA)).toBe('');
  // 40 gr is below the maximum of 41.5 gr and so passes the first check. It is told only because
  // it differs from the load's 41 gr.
  expect(writtenNotice(['40 gr'], SETTING, MAXIMA)).toMatch(
    /^“40 gr” is written here, and its load has 41 gr by now/,
  );
});

test('whoever keeps words says what the rounds hold where the doubt is about that, and reads each doubt once', () => {
  const doubt = 'With Varget, no more than 37.6 gr is published. Is it H4350 after all?';
  // Both have the same doubt and the same answer, so the doubt must be told once, beneath both
  // texts.
  const [one, other] = ['Varget ladder', 'Varget 1'].map((text) => ({
    text,
    doubt,
    kept: 'YES, IT IS H4350',
  }));
  const both = keepQuestion(one!, other!);
  expect([both.confirm, both.message]).toEqual(['YES, IT IS H4350', `“Varget ladder”\n“Varget 1”\n${doubt}`]);
  // The second words bring no answer of their own. As one button speaks for all, the special
  // answer gives way to the general one.
  expect(keepQuestion(one!, { text: '45 gr', doubt: 'Is it right?' }).confirm).toBe('YES, KEEP THEM');
});
