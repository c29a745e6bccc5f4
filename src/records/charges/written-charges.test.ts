import { expect, test } from 'vitest';
import type { NotedMaximum } from './notes/left-by-notes';
import type { PublishedCharge } from './published/published-charges';
import type { Subject } from './written-charges';
import { keepQuestion, writtenDoubt, writtenNotice, writtenValueDoubt } from './written-charges';

const of = (powder: string, mostGrains: number, members: Partial<PublishedCharge> = {}): PublishedCharge => ({
  planId: powder,
  plan: 'Winter',
  rifleId: 'rifle-1',
  cartridge: '.308 Win',
  bullet: '175 HPBT',
  bulletWeightGrains: 175,
  ...{ powder, mostGrains, ...members },
});
const PUBLISHED = [
  of('Kestrel N7', 41.5),
  of('Harrier 9', 45),
  of('Norvik VRP', 40),
  of('Kestrel N7', 47, {
    rifleId: 'rifle-2',
    cartridge: '6.5 PRC',
    bullet: 'Hybrid',
    bulletWeightGrains: 140,
  }),
];

const heldTo = (publishedCharges: PublishedCharge[], notedMaxima: NotedMaximum[] = []) => ({
  ...{ publishedCharges, notedMaxima, confirmedChanges: [] },
});

const TOOL = { title: 'Powder measure' };
const TOOL_NOTES = { ...TOOL, isNotes: true };
const BULLET = { title: 'Fielding 175 HPBT', isBullet: true };
const LIGHT = { title: 'Varmint 55 gr', isBullet: true };
const POWDER = { title: 'Kestrel N9', isPowder: true };
const SETTING = { title: 'Drop', isSetting: true };
const RIFLE = { title: 'Tikka', rifle: { id: 'rifle-1', caliber: '.308 Win' } };

test.each<[about: Subject, words: string, told: string | null]>([
  [{ ...SETTING, title: 'N7 drop' }, '44.9 gr', '“44.9 gr” is written here, and 41.5 gr'],
  [{ ...SETTING, title: 'Harrier drop' }, '44.9 gr', null],
  // Its number may be missing, as in a load's notes.
  [{ ...SETTING, title: 'Harrier' }, '45.5 gr', '“45.5 gr” is written here, and 45 gr'],
  [{ ...SETTING, title: 'Ladning VRP' }, '42,5 gr', '“42,5 gr” is written here, and 40 gr'],
  [TOOL, 'thrown for 45.5 gr Harrier', '“45.5 gr” is written here, and 45 gr'],
  [BULLET, '45.5 gr Harrier', '“45.5 gr” is written here, and 45 gr'],
  // These grams are no .308, .284 or .300.
  [{ ...SETTING, isOfPowder: true }, '3,08 g', '“3,08 g” is written here, which may mean 47.5 gr, and 47 gr'],
  [
    { ...SETTING, title: 'N7 drop' },
    '2.84 g',
    '“2.84 g” is written here, which may mean 43.8 gr, and 41.5 gr',
  ],
  [TOOL_NOTES, '3,00 g N7 for .308', '“3,00 g” is written here, which may mean 46.3 gr, and 41.5 gr'],
  [{ ...SETTING, title: 'Published maximum RS50, 168 HPBT', isOfPowder: true }, '2.40 g', null],
  // Each bullet has its own maximum.
  [TOOL, 'N7 46 gr, 140 Hybrid', null],
  [TOOL, 'N7 43,5 gr voor .308', '“43,5 gr” is written here, and 41.5 gr'],
  [TOOL, 'geladen met 43,5 gr N7', '“43,5 gr” is written here, and 41.5 gr'],
  [TOOL, 'RCBX 43,6 gr N7', '“43,6 gr” is written here, and 41.5 gr'],
  [TOOL, 'RCBX 43,6 gr N70', null],
  [TOOL, 'N7: check weight 20 g, trigger 900 gr, 41 gr', null],
  // A maximum is no charge, and neither another powder's nor another cartridge's says anything of it.
  [POWDER, 'Charge 44 gr', null],
  [POWDER, 'Kestrel N7 with 44 gr', '“44 gr” is written here, and 41.5 gr'],
  [POWDER, 'max 41, Harrier 46', null],
  [{ ...POWDER, title: 'Kestrel N7' }, 'Charge 44 gr', '“44 gr” is written here, and 41.5 gr'],
  [{ ...POWDER, title: 'Kestrel N7' }, 'Max. 44 gr', null],
  [{ ...POWDER, title: 'Kestrel N7' }, '.270 Win 52 gr', null],
  // Each cartridge has its own maximum, and its own number.
  [TOOL_NOTES, 'N7: PRC 46, 308 41', null],
  [TOOL_NOTES, '46 PRC, 41 308, all N7', null],
  [TOOL_NOTES, 'N7: 308 46, PRC 41', '“46” is written here, and 41.5 gr'],
  [TOOL_NOTES, 'Harrier 9: 308 46, PRC 41', '“46” is written here, and 45 gr'],
  // Each powder has its own maximum.
  [RIFLE, '43,6 gr N7 is wedstrijdlading', '“43,6 gr” is written here, and 41.5 gr'],
  [RIFLE, '44 gr Harrier 9, 41 gr N7', null],
  [RIFLE, 'N7 41 gr or Harrier 9 44 gr', null],
  [RIFLE, '43.6 gr N7 and 44 gr Harrier 9', '“43.6 gr” is written here, and 41.5 gr'],
  [RIFLE, 'Harrier 9 40 gr. N7 41 gr is too weak, use 44', '“44” is written here, and 41.5 gr'],
  // Most weights at a bullet are its own.
  [BULLET, '43,7 gr Kestrel N7 erachter', '“43,7 gr” is written here, and 41.5 gr'],
  [BULLET, 'Fielding 175 HPBT bij 48,7 gr Kestrel N7', '“48,7 gr” is written here, and 41.5 gr'],
  [BULLET, 'Fielding 175 HPBT, 41 gr N7', null],
  [{ ...BULLET, title: 'Karoo 140 Hybrid' }, '46 gr N7', null],
  [{ ...LIGHT, title: 'HPBT bij 43,6 gr N7' }, 'HPBT bij 43,6 gr N7', '“43,6 gr” is'],
  [{ ...LIGHT, title: 'HPBT bij 45,6 gr Harrier' }, 'HPBT bij 45,6 gr Harrier', '“45,6 gr” is'],
  [LIGHT, 'Varmint 55 gr', null],
  [{ ...LIGHT, title: 'Varmint for N7' }, '55 gr', null],
  [LIGHT, 'Varmint 55 gr bij 38 gr N7', null],
  [LIGHT, '38 gr N7 behind its 55 gr', null],
  [LIGHT, 'Varmint 55 gr bij 43,6 gr N7', '“43,6 gr” is'],
])('%j: “%s”', (about, words, told) => {
  expect(writtenDoubt(words, about, heldTo(PUBLISHED))?.message ?? '').toEqual(
    told ? expect.stringContaining(told) : '',
  );
  expect(writtenNotice([about.title, words], about, heldTo(PUBLISHED)) !== '').toBe(told !== null);
});

test.each<[about: Subject, words: string, told: string[]]>([
  [{ ...SETTING, title: 'dose 308' }, '44.2 gr', ['Norvik VRP (40 gr', 'Kestrel N7 (41.5 gr']],
  [{ ...SETTING, title: 'Tikka' }, '40.8 gr', ['Norvik VRP (40 gr']],
  [{ ...SETTING, title: 'dose 308' }, '39.8 gr', []],
  [{ ...SETTING, title: 'PRC' }, '44.2 gr', []],
  [{ ...SETTING, title: 'die 308' }, '44.2', []],
  [{ ...SETTING, title: 'Drop 308', isOfPowder: true }, '40.8', ['Norvik VRP (40 gr']],
  [{ ...SETTING, title: 'Micrometer', isOfPowder: true }, '40.8', []],
  [{ ...TOOL_NOTES, isOfPowder: true }, '308 -> 44,2', ['Norvik VRP (40 gr', 'Kestrel N7 (41.5 gr']],
  [{ ...BULLET, isNotes: true }, '308: 44,2 gr', ['Norvik VRP (40 gr', 'Kestrel N7 (41.5 gr']],
  [{ ...BULLET, isNotes: true }, '175 gr, 43 mm', []],
  [{ ...RIFLE, isNotes: true }, 'dose 44,2', ['Norvik VRP (40 gr', 'Kestrel N7 (41.5 gr']],
  [{ ...RIFLE, isNotes: true }, 'Round count 42, barrel 24.5 in, every 43', []],
])('%j: “%s” names no powder, and is too much for some of its owner’s', (about, words, told) => {
  const { message = '' } = writtenDoubt(words, about, heldTo(PUBLISHED)) ?? {};
  expect(
    message.match(/[\w ]+ \([\d.]+ gr/g)?.map((each) => each.replace(/^.*? (?:for|and) /, '')) ?? [],
  ).toEqual(told);
  // For the others, it is right.
  expect(writtenNotice([about.title, words], about, heldTo(PUBLISHED))).toBe('');
});

test('a plan that names no powder may mean any but a bullet’s own weight', () => {
  const published = [of('', 40), ...PUBLISHED];
  const told = (about: Subject, words: string) =>
    writtenDoubt(words, about, heldTo(published))?.message ?? '';
  expect(told(TOOL, 'thrown for 41 gr')).toContain('40 gr is the most');
  expect(told(RIFLE, 'Harrier 9 39 gr. N7 39.5 gr is too weak, use 42')).toContain(
    '“42” is written here, and 40 gr',
  );
  expect(told(LIGHT, 'Varmint 45 gr')).toBe('');
  // Nor does it let a measure throw more than any powder takes.
  const most = Math.max(...PUBLISHED.map(({ mostGrains }) => mostGrains));
  const measure = { title: 'Charge', isSetting: true };
  expect(
    writtenDoubt(`${most + 1} gr`, measure, heldTo([of('', most + 5), ...PUBLISHED]))?.message,
  ).toContain(`${most} gr is the most`);
});

test.each([
  ['Powder measure', '58 clicks = 44', '“44” is written here, and 41.5 gr'],
  ['Medidor', 'quarenta e quatro grãos', '“quarenta e quatro grãos” is written here, and 41.5 gr'],
  ['Medidor', 'neljäkymmentäneljä', 'is it 41 gr of Kestrel N7 in each round?'],
  ['Seating depth', 'half a turn', null],
  ['Seating stem', 'long and narrow', null],
  ['Medidor', '58', null],
  ['Check weight 5 g', '5 g', null],
  ['Peso de aferição: 5 g', '5 g', null],
])('“%s” of a load of 41 gr, set to “%s”', (title, value, told) => {
  const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = PUBLISHED[0]!;
  const load = { rifleId, cartridge, bullet, bulletWeightGrains, powder, powderChargeGrains: 41 };
  const about = { title, load, isSetting: true, isWithoutPowder: title.startsWith('Seating') };
  const asked =
    writtenValueDoubt(value, { title }, about, heldTo(PUBLISHED)) ??
    writtenDoubt(title, about, heldTo(PUBLISHED));
  expect(asked?.message ?? null).toEqual(told && expect.stringContaining(told));
});

test('a tool that is set for a load is held to what was noted as the most for its powder', () => {
  const rounds = {
    powder: 'N 140',
    cartridge: '.308 Winchester',
    bullet: 'Match 168',
    bulletWeightGrains: 168,
  };
  const load = { rifleId: 'rifle-1', ...rounds, powderChargeGrains: 0 };
  const noted = {
    ...rounds,
    list: 'loads',
    recordId: 'load-2',
    place: 'the load “Winter”',
    words: 'max 43.5 gr',
  };
  const doubtOf = (charge: string) =>
    writtenDoubt(charge, { title: 'Charge', load, isSetting: true }, heldTo([], [noted]))?.message;
  expect(doubtOf('44.1 gr')).toMatch(
    /^“44\.1 gr” is written here, and “max 43\.5 gr” is noted at the load “Winter”\. Is it right\?$/,
  );
  expect(doubtOf('43 gr')).toBeUndefined();
});

test.each<[about: Subject, words: string, isTold: boolean]>([
  [RIFLE, 'Loves 43 gr N7', true],
  [RIFLE, 'Loves 41.5 gr N7', false],
  [TOOL, 'N7 43 gr for .308', true],
  [TOOL, 'N7 43 gr for .223', false],
  [BULLET, 'Best with 43 gr N7', true],
  // Whichever powder is thrown, nothing more is known for any.
  [{ ...SETTING, isOfPowder: true }, '43 gr', true],
  [{ ...SETTING, isOfPowder: true }, '42 gr', false],
  // Another powder's maximum, and what is for a lighter bullet, say nothing of these.
  [RIFLE, '43 gr Harrier', false],
  [{ ...RIFLE, id: 'part-1' }, 'max 42.1 gr N7, 43 gr was hot', false],
])('%j: “%s” beside what was only noted as the most', (about, words, isTold) => {
  const noted = {
    ...{ list: 'components', recordId: 'part-1', place: 'the part “Kestrel N7”', words: 'max 42.1 gr' },
    ...{ powder: 'Kestrel N7', cartridge: '', bullet: '', bulletWeightGrains: 0 },
  };
  const rifles = [{ id: 'rifle-1', name: 'Tikka', caliber: '.308 Win' }];
  const maxima = heldTo([], [noted]);
  const told = '“43 gr” is written here, and “max 42.1 gr” is noted at the part “Kestrel N7”. ';
  const subject = { rifles, ...about };
  expect(writtenDoubt(words, subject, maxima)?.message ?? '').toBe(isTold ? `${told}Is it right?` : '');
  expect(writtenNotice([words], subject, maxima)).toBe(isTold ? `${told}Do not load or fire by that.` : '');
});

test('whoever keeps words says what the rounds hold where the doubt is about that, and reads each doubt once', () => {
  const doubt = 'With Varget, no more than 37.6 gr is published. Is it H4350 after all?';
  const [one, other] = ['Varget ladder', 'Varget 1'].map((text) => ({
    text,
    doubt,
    kept: 'YES, IT IS H4350',
  }));
  const both = keepQuestion(one!, other!);
  expect([both.confirm, both.message]).toEqual(['YES, IT IS H4350', `“Varget ladder”\n“Varget 1”\n${doubt}`]);
  expect(keepQuestion(one!, { text: '45 gr', doubt: 'Is it right?' }).confirm).toBe('YES, KEEP THEM');
});
