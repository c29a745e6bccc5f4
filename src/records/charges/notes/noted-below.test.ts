/*
 * Checks which words in notes, names, part values and tool settings count as a noted maximum, and
 * what is then asked about a load's powder charge. Small builders put a document through
 * normalizeData with a 38 gr load first in its list, and toldOf draws the question out by two
 * routes that have to agree. Answers go back in as confirmedChanges, made by answerTo from the
 * question's own text, so a question must be obtained before it can be settled. Later tests cover
 * other bullet weights, renamed powders, another rifle and batches that are read late.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { listReadLater } from '../../../shared/read-later';
import { answerTo } from '../../called-right';
import { withNameFollowed } from '../../parts/renamed-part';
import { besideLoadDoubt, notedOfCharge } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { askedAtLoad, overruledAtLoad } from '../load-notices';
import { loadNotesDoubt } from '../words-doubts';
import { notedBelow } from './noted-below';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const RIFLE = { id: 'rifle-1', name: 'Longbow', caliber: '6.5 Creedmoor', ...TIMES };
/**
 * The load whose charge is asked about. Its 38 gr is the number the tables play against: a noted
 * 36 lies below it and raises a question, while 38.5 lies above it and does not.
 */
const LOAD = {
  id: 'load-1',
  rifleId: 'rifle-1',
  name: 'Winter',
  cartridge: '6.5 Creedmoor',
  bullet: 'Fielding Tipped Match 140',
  bulletWeightGrains: 140,
  powder: 'Kestrel S341',
  powderChargeGrains: 38,
  muzzleVelocityFps: 2700,
  ...TIMES,
};
/**
 * Same recipe as LOAD but with 35 gr, so a 36 written in its name or notes is not simply its own
 * charge.
 */
const OLD = { ...LOAD, id: 'load-2', name: 'Old recipe', powderChargeGrains: 35 };
const POWDER = { id: 'part-1', categoryCode: 'powder', name: 'Kestrel S341', ...TIMES };
/**
 * Gives 45 gr as its most, well above 38, so the plan itself adds no lower limit to the 36 gr
 * under test.
 */
const PLANNED = { ...LOAD, planId: 'plan-1', plan: 'Ladder', mostGrains: 45 };
const TOOL = { id: 'tool-1', name: 'Thrower', category: 'Powder measure', ...TIMES };
/**
 * A powder part that tells its maximum in a labelled field instead of its notes. The unit may
 * stand apart or inside the told text, as in "2.30 g".
 */
const value = (label: string, told: string, unit = '') => ({
  ...POWDER,
  values: [{ fieldKey: 'max', label, value: told, unit, origin: 'user_entered' }],
});
/**
 * Refers to "tool-1", which account puts in each document, so a setting never points at a tool
 * that is not there.
 */
const setting = (title: string, told: string, unit = '') => ({
  equipmentSettings: [{ id: 'setting-1', equipmentId: 'tool-1', title, value: told, unit, ...TIMES }],
});
/**
 * The batch belongs to "load-2", so a maximum found here comes from another load than the one
 * being asked about.
 */
const batch = (notes: string) => ({
  reloadBatches: [{ id: 'batch-1', loadId: 'load-2', lot: 'May', notes, ...TIMES }],
});

/**
 * The asked load has to stay first, because the tests read loads[0]. What is noted is spread last:
 * a "loads" or "rifles" key in it replaces the default list whole, and with "loads" the second
 * parameter no longer has any effect.
 */
const account = (noted: object, load: Partial<typeof LOAD> = {}) =>
  normalizeData({
    rifles: [RIFLE],
    loads: [{ ...LOAD, ...load }, OLD],
    reloadingEquipment: [TOOL],
    ...noted,
  });

/** What is asked of the charge of "Winter", and what stands there. */
function toldOf(document: ReturnType<typeof account>) {
  const load = document.loads[0]!;
  const { notedMaxima: maxima, confirmedChanges: answers, publishedCharges } = document;
  // The recipe goes in with a charge of 0, and the real charge is handed to besideLoadDoubt
  // separately. The load's own id is passed along in ownIds.
  const known = {
    ...knownCharge({ ...load, powderChargeGrains: 0 }, publishedCharges),
    maxima,
    answers,
    ownIds: [load.id],
  };
  const asked = besideLoadDoubt(load.powderChargeGrains, known)?.message;
  // The same question must come from askedAtLoad, which works from the whole document. Each call
  // of toldOf thereby checks both routes, also where nothing is asked: no notice and no doubt both
  // give undefined.
  const [notice] = askedAtLoad(load, document);
  expect(notice?.message).toBe(asked);
  return asked;
}

/**
 * Replaces the parts with a single one, the powder that LOAD uses, bearing this text as its notes.
 */
const notes = (text: string) => ({ components: [{ ...POWDER, notes: text }] });
const IS_RIGHT = 'Is 38 gr right for Kestrel S341 behind Fielding Tipped Match 140 in 6.5 Creedmoor?';

// Each told text is a piece of the expected message, quoted as the note has it. Notes in grams
// count by their weight in grains: 2.30 g is about 35.5 gr and 2.40 g about 37 gr, both below the
// 38 gr of the load. Of a range such as "33.0 - 36.0" the upper end is the maximum.
test.each<[noted: object, told: string]>([
  [
    { components: [value('Published maximum', '36', 'gr')] },
    '“Published maximum 36 gr” is noted at the part “Kestrel S341”.',
  ],
  [{ components: [value('Published maximum', '2.30 g')] }, '“Published maximum 2.30 g”'],
  [{ components: [value('Max charge 6.5 CM, 140 FTM', '36 gr')] }, '“Max charge 6.5 CM, 140 FTM 36 gr”'],
  [notes('max 31.0 gr behind 140 TM in 6.5 Creedmoor'), '“max 31.0 gr”'],
  [notes('don’t go over 36.0 gr'), '“don’t go over 36.0 gr”'],
  [notes('never over 36'), '“never over 36”'],
  [notes('stop 36'), '“stop 36”'],
  [notes('36.0 max, 60 kpsi'), '“36.0 max”'],
  [notes('ne pas dépasser 36 gr'), '“pas dépasser 36 gr”'],
  [notes('niet meer dan 36 gr'), '“niet meer dan 36 gr”'],
  [notes('33.0 - 36.0'), '“33.0 - 36.0”'],
  [
    { loads: [LOAD, { ...OLD, notes: 'book max 36.0 gr' }] },
    '“book max 36.0 gr” is noted at the load “Old recipe”.',
  ],
  // Another bullet of that weight hardly takes more.
  [{ loads: [LOAD, { ...OLD, bullet: 'Oryx', notes: 'book max 36.0 gr' }] }, '“book max 36.0 gr”'],
  [notes('max 36 gr behind the 140 Oryx'), '“max 36 gr”'],
  // Until that load is deleted for good.
  [{ loads: [LOAD, { ...OLD, notes: 'max 36 gr', lifecycle: { state: 'trashed' } }] }, '“max 36 gr”'],
  [{ loads: [LOAD, { ...OLD, notes: 'Cheap brass. Published 33-36 gr' }] }, '“Published 33-36 gr”'],
  [{ loads: [LOAD, { ...OLD, notes: 'Harding: 33,0-36,0 gr' }] }, '“Harding: 33,0-36,0 gr”'],
  [notes('Max. 36 gr in 6.5 Creedmoor'), '“Max. 36 gr”'],
  [notes('maximum: thirty-six and a half'), '“maximum: thirty-six and a half”'],
  [notes('maks ses-en-dertig en ’n half'), '“maks ses-en-dertig en ’n half”'],
  [notes('never over thirty-six'), '“never over thirty-six”'],
  [notes('36.5 is the top here'), '“36.5 is the top”'],
  [notes('36.5 is the most it takes'), '“36.5 is the most”'],
  [notes('36.5 is tops'), '“36.5 is tops”'],
  [notes('Lyman lists 36.5 as highest'), '“36.5 as highest”'],
  // Compressed, as tables print it.
  [notes('Max 36.0C'), '“Max 36.0”'],
  [batch('Book 33.0 - 36.0'), 'is noted at the batch “May”.'],
  [
    { rifles: [{ ...RIFLE, notes: 'S341 behind the 140 FTM: max 2.40 g' }] },
    '“max 2.40 g” is noted at the rifle “Longbow”.',
  ],
  [setting('Published maximum S341, 140 FTM', '2.40', 'g'), 'is noted at the tool “Thrower”.'],
])('%j is a maximum for each load with that powder', (noted, told) => {
  // Beside the quoted note, the message must end with the question about the charge itself, not
  // with the one about another powder that a note without a powder raises.
  const message = toldOf(account(noted));
  expect(message).toContain(told);
  expect(message?.endsWith(IS_RIGHT)).toBe(true);
});

// Numbers that must not limit the load: one above 38 gr, one for another powder, cartridge or
// rifle, a ladder that was tested, and a 36 that counts rounds, months, millimetres or degrees. In
// "S341 max 39, Harrier 7 36" the 36 belongs to the second powder, and 39 is no less than 38.
test.each<[noted: object, load?: Partial<typeof LOAD>]>([
  [notes('max 38.5 gr')],
  [notes('max 36 gr'), { powder: 'Harrier 7' }],
  [notes('max 36 gr in .308')],
  [{ rifles: [{ ...RIFLE, notes: 'Max 36 rounds a day, S341' }] }],
  [{ rifles: [RIFLE, { ...RIFLE, id: 'rifle-2', notes: 'Old action! S341 max 36 in this one' }] }],
  [
    {
      components: [
        { ...POWDER, notes: 'S341 max 39, Harrier 7 36' },
        { ...POWDER, id: 'part-2', name: 'Harrier 7', notes: 'max 36' },
      ],
    },
  ],
  [setting('Published maximum Harrier 7, 140 FTM', '36', 'gr')],
  [{ loads: [LOAD, { ...OLD, notes: 'Ladder 33-36 gr. Tested: 33-36 gr' }] }],
  [notes('Lot 7, opened in May 2026, 20 - 25 °C')],
  [notes('Store dry, not over 35 °C')],
  [notes('36.5 is the most accurate, and 36 gave the highest ES')],
  [notes('Use within 36 months max, stable to 35 C max')],
  [notes('Group not more than 36 mm, 36 rounds max, then clean')],
])('%j says nothing of a load with %j', (noted, load) => {
  expect(toldOf(account(noted, load))).toBeUndefined();
});

/** What is asked of the charge of "Winter" beside a note at its rifle. */
const askedAtRifle = (text: string, load: Partial<typeof LOAD> = {}, ...confirmedChanges: string[]) =>
  account({ rifles: [{ ...RIFLE, notes: text }], confirmedChanges }, load);

// A rifle serves many powders, so its note cannot settle by itself which one is meant. The first
// question is therefore about the powder, and the question about the charge comes only after the
// note is said to hold for it.
test('a maximum at a rifle that names no powder is asked of each that is loaded for it, once', () => {
  const [note, question] = ['Max 36 gr in this rifle!', 'Is that for another powder than Kestrel S341?'];
  const document = askedAtRifle(note);
  expect(toldOf(document)).toBe(`“Max 36 gr” is noted at the rifle “Longbow”. ${question}`);
  // The order of the answers matters here: the first says that the note holds for this powder, the
  // second that it is for another. One answer may keep several texts, hence the inner map.
  const [holds, other] = askedAtLoad(document.loads[0]!, document)[0]!.answers!.map(({ keeps }) =>
    keeps.map((each) => answerTo(each, 'load-1')),
  );
  // Builds the document anew with the given answers, so that nothing but confirmedChanges carries
  // over from the first question.
  const told = (answers: string[], load?: Partial<typeof LOAD>) =>
    toldOf(askedAtRifle(note, load, ...answers));
  expect(told(other!)).toBeUndefined();
  // The answer is about the powder, not the amount: it still silences the question at 39 gr, and
  // under the same name with a lot behind it.
  expect(told(other!, { powderChargeGrains: 39, powder: 'Kestrel S341 lot 7' })).toBeUndefined();
  // Harrier 7 was never spoken of, so the question comes up again with its name in it.
  expect(told(other!, { powder: 'Harrier 7' })).toMatch(/another powder than Harrier 7\?$/);
  expect(told(holds!)).toMatch(/Is 38 gr right for Kestrel S341 behind /);
  // With both answers kept, the one that says the note holds decides, and the charge is asked
  // about.
  expect(told([...other!, ...holds!])).toMatch(/Is 38 gr right for /);
  // A charge of exactly 36 gr does not exceed a maximum of 36 gr, so nothing is left to ask.
  expect(told(holds!, { powderChargeGrains: 36 })).toBeUndefined();
});

// At a rifle, "max" may be about the scope, the magazine, screws, range or cartridge length, so a
// number with such a unit or subject is no charge. "2.33 g" is one, at about 36 gr, and a bare 36
// counts when nothing near it says otherwise.
test.each([
  ['Max charge 36 here', true],
  ['Never over 2.33 g!', true],
  ['Old recipe’s S341: max 36 gr', true],
  ['Harrier 7: max 36 gr', false],
  ['Max 36 gr in .308', false],
  ['Max 36 in this one', true],
  ['Scope has 36 MOA max', false],
  ['max 36 shots, then clean', false],
  ['Magazine: max 10. Barrel at most 36 °C, max 36 rounds', false],
  ['Torque max 36 in-lb, action screws 36 inch pounds max', false],
  ['Max. elevation 36 MOA, max 36 clicks left of zero', false],
  ['Max range 36 m at the farm, max COAL 2.36', false],
])('“%s” at a rifle: %s', (text, isAsked) => {
  // Makes Harrier 7 a part of this account, so "Harrier 7: max 36 gr" names a powder that is known
  // here and is not the one in the load.
  const parts = { components: [{ ...POWDER, name: 'Harrier 7' }] };
  const document = account({ rifles: [{ ...RIFLE, notes: text }], ...parts });
  expect(toldOf(document) !== undefined).toBe(isAsked);
});

// A note at a bullet is asked about like one at a rifle, as it may be for any powder. It does so
// only for loads with that bullet, in the cartridge it names.
test.each([
  ['Max 36 gr in 6.5 Creedmoor', {}, true],
  ['Max 36 gr in .308', {}, false],
  ['Max 36 gr in 6.5 Creedmoor', { bullet: 'Oryx 140' }, false],
  ['S341: max 36 gr', { powder: 'Harrier 7' }, false],
])('“%s” at a bullet, beside a load with %j: asked: %s', (text, load, isAsked) => {
  // Takes the powder part as a base, then overrides id, category and name. The name has to equal
  // the bullet of LOAD, since that ties the note to the load.
  const bullet = { ...POWDER, id: 'part-2', categoryCode: 'projectile', name: LOAD.bullet, notes: text };
  const told = toldOf(account({ components: [POWDER, bullet] }, load));
  // Where nothing is asked, told is undefined, and the fallback turns that into false for the
  // comparison.
  expect(told?.endsWith('Is that for another powder than Kestrel S341?') ?? false).toBe(isAsked);
});

test('a note at a rifle that names a powder nobody had until now is for that one', () => {
  const { notedMaxima: maxima } = askedAtRifle('Harrier 7: max 36 gr');
  // The maxima come from a document that has no part called Harrier 7, and go straight to
  // besideLoadDoubt with a recipe that uses it. The note must have kept the powder's name without
  // any part to match it with.
  const told = (powder: string) =>
    besideLoadDoubt(38, { ...knownCharge({ ...LOAD, powder }, []), ofLoad: 0, maxima })?.message;
  expect(told('Harrier 7')).toMatch(/^“max 36 gr” .* Is 38 gr right for Harrier 7 behind /);
});

test('whoever stands by a charge beside one noted maximum is still asked beside the next, unless it says the same', () => {
  // Makes one part for each text, as "S341 lot 0", "S341 lot 1" and so on, so that several maxima
  // for the same powder stand side by side.
  const noted = (...texts: string[]) => ({
    components: texts.map((text, i) => ({ ...POWDER, id: `part-${i}`, name: `S341 lot ${i}`, notes: text })),
  });
  // The answer is given where "max 36 gr" stands alone, so it cannot have covered any second note.
  const answer = answerTo(toldOf(account(noted('max 36 gr')))!, 'load-1');
  const told = (...texts: string[]) => toldOf(account({ ...noted(...texts), confirmedChanges: [answer] }));
  expect(told('max 36 gr', 'max 37 gr')).toContain('“max 37 gr” is noted at');
  // "book max 36.0" is worded differently but gives the same 36 gr, so the one answer covers both.
  expect(told('max 36 gr', 'book max 36.0')).toBeUndefined();
});

/** What is asked of the charge of "Winter", 38 gr, because another load or its batch is called so. */
const askedByName = (name: string, powderChargeGrains: number) => [
  toldOf(account({ loads: [LOAD, { ...OLD, name, powderChargeGrains }] })),
  toldOf(
    account({
      loads: [LOAD, { ...OLD, powderChargeGrains }],
      reloadBatches: [{ id: 'batch-1', loadId: OLD.id, lot: name, ...TIMES }],
    }),
  ),
];

// Labels that only look like a maximum. Without a second value the other load is charged with 36
// gr, so "Max 36" merely repeats its own charge. The rows with 35 rule that reason out: there the
// words themselves must fail, because Max is a person, "Manual" only begins like a word for a
// maximum, or a range or bullet name stands between.
test.each<[name: string, grains?: number]>([
  ['Max ELD-M 36'],
  ['Max ELD-M 36', 35],
  ['Max 36'],
  ['Max’s load 36.0 gr'],
  ['36 Max'],
  ['Max 2.33 g'],
  ['Mad Max, 36 gr'],
  ['Max 140 gr, 36'],
  ['Max 6.5 CM 36', 35],
  ['Max 600 m 36', 35],
  ['Max range 36', 35],
  ['Max & Anna 36', 35],
  ['Max Präzision 36,0', 35],
  ['MAXIMUS 36', 35],
  ['Maxwell 36 gr', 35],
  ['Min/max test 36', 35],
  ['Manual 36'],
  ['Manual 36', 35],
  ['Manuel 36', 35],
  ['Hornady book 36 gr', 35],
  ['Buchladung 36', 35],
  ['Bookmark 36', 35],
  ['Limit 36'],
  ['Top 36'],
  ['Match 140, 36 gr', 35],
  ['S341 36.0 / 2650', 35],
])('a load or batch called “%s” tells no maximum', (name, grains = 36) => {
  // Both places are checked, the load's name first and the batch's lot second.
  expect(askedByName(name, grains)).toEqual([undefined, undefined]);
});

// With the other load at 35 gr, a 36 in the name is not its own charge and counts as a maximum.
// The last two rows hold even at 36 gr, since "book max" and "flat primers" say more than a label
// would.
test.each<[name: string, told?: string, grains?: number]>([
  ['max 36'],
  ['Max. 36 gr'],
  ['S341 max 36', 'max 36'],
  ['140 FTM: max load 36 gr', 'max load 36 gr'],
  ['36 gr max'],
  ['FTM 36.0 gr (max)', '36.0 gr (max'],
  ['Höchstladung 36 gr'],
  ['never over 36'],
  ['book max 36 gr'],
  // Loaded to the very maximum.
  ['book max 36 gr', 'book max 36 gr', 36],
  ['flat primers at 36 gr', 'flat primers at 36 gr', 36],
])('a load or batch called “%s” tells one', (name, told = name, grains = 35) => {
  // The ending is left open, since the same words are noted once at a load and once at a batch.
  for (const asked of askedByName(name, grains)) expect(asked).toContain(`“${told}” is noted at the `);
});

// The number in the name, 36, matches the former recipe and not the present 36.5 gr. Without a
// look at formerRecipes, "Max 36" could be taken for a limit on the 38 gr load.
test('a load that was made with more since still bears its former charge as a label', () => {
  const formerRecipes = [{ ...OLD, powderChargeGrains: 36, until: '2026-05-02T00:00:00.000Z' }];
  const load = { ...OLD, name: 'Max 36', powderChargeGrains: 36.5, formerRecipes };
  expect(toldOf(account({ loads: [LOAD, load] }))).toBeUndefined();
});

// A maximum for 140 gr carries over to other weights, but unevenly. At 147 gr even 35.5 gr is
// asked about, though it is below 36. At 130 gr a charge of 37 passes, and 39 is too much.
test.each([
  [147, 35.5, 'A heavier bullet takes less powder.'],
  [130, 37, undefined],
  [130, 39, 'A lighter bullet takes only a little more powder.'],
])('behind %d gr of the same line, %d gr beside a maximum of 36 gr for 140 gr', (grains, charge, because) => {
  const load = { bullet: 'Fielding Tipped Match', bulletWeightGrains: grains, powderChargeGrains: charge };
  const message = toldOf(account(notes('max 36 gr behind 140 Tipped Match'), load));
  // The row without a reason gives undefined here, which demands that there is no message at all.
  expect(message).toEqual(because && expect.stringContaining(because));
});

// Each row brings the powder part itself, because account adds none and there would be nothing to
// rename.
test.each([
  ['its part', notes('max 36 gr')],
  ['a tool', { components: [POWDER], ...setting('Published maximum S341', '36', 'gr') }],
  [
    'the load itself',
    { components: [POWDER], publishedCharges: [PLANNED], loads: [{ ...LOAD, notes: 'S341: max 36 gr' }] },
  ],
])('a maximum at %s holds under each name of a renamed powder', (_, noted) => {
  const before = account(noted);
  const [part] = before.components.filter(({ id }) => id === POWDER.id);
  const components = before.components.map((each) => (each === part ? { ...part, name: 'Harrier 7' } : each));
  // The renamed document goes in together with the part as it was before, which is where the old
  // name comes from. The result is normalized again before anything is asked of it.
  const after = normalizeData(withNameFollowed({ ...before, components }, part));
  const [load] = after.loads;
  expect(load?.powder).toBe('Harrier 7');
  // Plans, and loads that were made with a namesake, go on to call it what it was.
  const former = { ...load!, powder: 'Kestrel S341' };
  // Exactly one notice is expected under either name: none would mean that the maximum was lost
  // with the renaming, two that it was counted under both names.
  for (const each of [load!, former]) {
    expect(askedAtLoad(each, after).map(({ message }) => message)).toEqual([
      expect.stringContaining('36 gr'),
    ]);
  }
  // The notes are emptied because in the last row the load itself bears the maximum. What remains
  // is a load with an unrelated powder, which must not be asked about.
  expect(askedAtLoad({ ...former, powder: 'Oryx 22', partNames: [], notes: '' }, after)).toEqual([]);
});

// An answer given at 38 gr covers 37.5 gr as well, but not 38.5 gr. A newly noted 35 lies below
// the 36 that was answered, so that is asked about, too.
test('whoever stands by a charge is asked again only of more, or beside a lower maximum', () => {
  const told = notes('max 36 gr');
  const question = toldOf(account(told))!;
  const answered = { ...told, confirmedChanges: [answerTo(question, 'load-1')] };
  expect(toldOf(account(answered))).toBeUndefined();
  expect(toldOf(account(answered, { powderChargeGrains: 37.5 }))).toBeUndefined();
  expect(toldOf(account(answered, { powderChargeGrains: 38.5 }))).toContain('Is 38.5 gr right');
  expect(toldOf(account({ ...answered, ...batch('book max 35') }))).toContain('“book max 35”');
});

// The note names only "4831", which fits powders of several makers. An answer for H4831 also
// covers "Hodgdon H4831 lot 7", but neither IMR 4831 nor the bare number, which leaves the maker
// open.
test('whoever stands by a charge of one powder has said nothing of another maker’s with the same number', () => {
  const told = { rifles: [{ ...RIFLE, notes: '4831: max 36 gr' }] };
  const asked = (powder: string, ...answers: string[]) =>
    toldOf(account({ ...told, confirmedChanges: answers }, { powder }));
  const answer = answerTo(asked('H4831')!, 'load-1');
  expect(answer).toContain('Is 38 gr right for H4831 behind ');
  const again = ['H4831', 'Hodgdon H4831 lot 7', 'IMR 4831', '4831'].map((powder) => asked(powder, answer));
  // Pulls the powder's name out of each question; undefined stands for a question that was not
  // asked again.
  expect(again.map((message) => message?.match(/right for (.*) behind/)?.[1])).toEqual([
    undefined,
    undefined,
    'IMR 4831',
    '4831',
  ]);
});

test('what stands in a load’s own notes is asked of each powder, too', () => {
  const noted = (powder: string, ...confirmedChanges: string[]) =>
    account({ loads: [{ ...LOAD, powder, notes: 'book max 36 gr' }], confirmedChanges }, {});
  // Takes the messages of all notices, so that the length tells whether anything is still asked.
  const told = (document: ReturnType<typeof account>) =>
    askedAtLoad(document.loads[0]!, document).map(({ message }) => message);
  const [asked = ''] = told(noted('H4350'));
  expect(told(noted('H4350', answerTo(asked, 'load-1')))).toEqual([]);
  // Accurate 4350 shares its number with H4350 and still gets a question of its own.
  expect(told(noted('Accurate 4350', answerTo(asked, 'load-1')))).toHaveLength(1);
});

test('whoever keeps a note with a lower maximum has said nothing of the charge', () => {
  const words = 'boek: maks 36,0 gr';
  const noted = (...confirmedChanges: string[]) =>
    account({ loads: [{ ...LOAD, notes: words }], confirmedChanges }, {});
  const { loads } = noted();
  // The form asks about the words of the note, before the account asks about the charge. Keeping
  // the note there must not count as approval of 38 gr.
  const inForm = loadNotesDoubt(words, knownCharge(loads[0], []))!;
  // The form's answer is stored under the words and under the load's id, and the charge must be
  // asked about under both. The differing button texts below show that these are two questions.
  const kept = noted(answerTo(inForm.message, words), answerTo(inForm.message, 'load-1'));
  const [asked] = askedAtLoad(kept.loads[0]!, kept);
  expect([inForm.kept, asked?.kept]).toEqual(['KEEP THE NOTE', '38 GR IS RIGHT, NOT 36 GR']);
  // For a note in the load's own notes, the answer is kept with those words instead of the load's
  // id. After it nothing more is asked, but overruledAtLoad goes on to tell of it.
  const settled = noted(answerTo(asked!.message, words));
  expect(askedAtLoad(settled.loads[0]!, settled)).toEqual([]);
  expect(overruledAtLoad(settled.loads[0]!, settled)).toEqual([
    '38 gr was called right, though “maks 36,0 gr” is noted.',
  ]);
});

test('a maximum is overruled by a button with both numbers, and that stays in sight', () => {
  const open = account(notes('new book: max 36 gr'));
  const [asked] = askedAtLoad(open.loads[0]!, open);
  expect(asked?.kept).toBe('38 GR IS RIGHT, NOT 36 GR');
  const settled = { ...open, confirmedChanges: [answerTo(asked!.message, 'load-1')] };
  // The same document is read before and after the answer: the line about an overruled maximum may
  // appear only once somebody has stood by the charge.
  const told = [open, settled].map((document) => overruledAtLoad(document.loads[0]!, document));
  expect(told).toEqual([
    [],
    [expect.stringMatching(/^38 gr was called right, though “.*max 36 gr” is noted at /)],
  ]);
});

test('the account keeps an answer for all places only where nothing else was asked with it', () => {
  const { notedMaxima: maxima, loads } = account(notes('max 36 gr'));
  // The amount in ofLoad decides whether anything else is asked. At 38 it equals the charge, so
  // the note is the sole doubt and the answer may hold elsewhere. At 35 the message also says that
  // 38 gr is 3 gr more, and the flag stays unset.
  const asked = (ofLoad: number) =>
    besideLoadDoubt(38, { ...knownCharge(loads[0], []), ofLoad, maxima, ownIds: ['load-1'] });
  expect([asked(38), asked(35)].map((doubt) => doubt?.isAskedElsewhere)).toEqual([true, undefined]);
  expect(asked(38)?.kept).toBe('38 GR IS RIGHT, NOT 36 GR');
  expect(asked(35)?.message).toMatch(/^38 gr is 3 gr more .* “max 36 gr” is noted at/);
});

// The recipe is for "rifle-1" and the note stands at "rifle-2", so it may inform but not warn. One
// line is told only if powder and cartridge both fit and the charge is above 44 gr; 44 itself is
// not.
test.each([
  [44.5, '.308 Win', 'max 44 gr N 150 in this one', 1],
  [44, '.308 Win', 'max 44 gr N 150 in this one', 0],
  [44.5, '6.5 Creedmoor', 'max 44 gr N 150 in this one', 0],
  // Without its powder, it says nothing of this one.
  [44.5, '.308 Win', 'max 44 gr in this one', 0],
])('%d gr beside another rifle in %s with “%s” is told, and no warning', (grains, caliber, notes, lines) => {
  const { notedMaxima: maxima } = normalizeData({
    components: [{ id: 'part-1', categoryCode: 'powder', name: 'Kestrel N 150', values: [], ...TIMES }],
    rifles: [{ id: 'rifle-2', name: 'Longbow', caliber, notes, ...TIMES }],
  });
  const recipe = {
    ...{
      rifleId: 'rifle-1',
      cartridge: '.308 Winchester',
      powder: 'Kestrel N 150',
      powderChargeGrains: grains,
    },
    ...{ bullet: 'Fielding Match', bulletWeightGrains: 168 },
  };
  const known = { ...knownCharge(recipe, []), maxima };
  // Holds for each row, also the one that tells a line: notedBelow raises no doubt from another
  // rifle's note.
  expect(notedBelow(grains, known)).toBeUndefined();
  expect(notedOfCharge(grains, known)).toHaveLength(lines);
});

test('a maximum noted at a batch still holds once the batches of years are read', () => {
  const stored = account(batch('Book max 36 gr'));
  const { reloadBatches } = stored;
  // Stands in for batches that are not loaded yet: the length is known at once, the entries come
  // from read.
  const unread = listReadLater([{ length: 1, read: () => reloadBatches }]);
  const opened = normalizeData({ ...stored, reloadBatches: unread });
  // Spreading the list goes through its entries, so the batches have been read by the time the
  // document is normalized again.
  expect([...opened.reloadBatches]).toHaveLength(1);
  // Another part of the document changes, which puts it through normalizeData once more. The
  // maximum must come out exactly once, neither dropped nor doubled.
  const after = normalizeData({ ...opened, chatMessages: ['Cold barrel'] });
  expect(after.notedMaxima).toMatchObject([{ list: 'reloadBatches', words: 'Book max 36 gr' }]);
});
