/*
 * Covers the path from typing over a stored record to a new one: isOtherRecord decides whether to
 * ask, measuredElsewhere lists values that were only left standing, and asNewRecord builds the new
 * draft without them. The drafts differ in two ways that change the answers: `hasStayed` tells a
 * record just saved from one that was opened, and withEntries notes which fields were entered,
 * while spreading over `form` leaves `entered` as it was.
 */
import { expect, test } from 'vitest';
import { normalizeRifles } from '../repair/rifle';
import { memoryDocuments } from '../testing/memory-documents';
import { componentSaving, emptyComponentForm } from './component-form';
import { emptyEquipmentForm, emptySettingForm, equipmentSaving, settingSaving } from './equipment-form';
import { emptyLoadForm, type LoadForm } from './load-form';
import { loadSaving } from './load-saving';
import { asNewRecord, isOtherRecord, measuredElsewhere } from './next-record';
import { draftOf, draftOfRecord, seenFrom, withEntries } from './record-form';
import { emptyRifleForm } from './rifle-form';
import { rifleSaving } from './rifle-saving';
import { chooseManualClickUnit } from './rifle-scope';
import { saveDraft } from './save-record';

test('a load may be completed or renamed, but the next one doesn’t take its place unasked', () => {
  const rifles = normalizeRifles([{ id: 'r', name: 'Tikka', caliber: '308' }]);
  const documents = memoryDocuments({ rifles, activeRifleId: 'r' });
  const saved = saveDraft(draftOf({ ...emptyLoadForm(rifles[0]), name: 'Match' }), loadSaving, documents);
  // Only text that takes the place of other text counts as replaced. The bullet was empty, so
  // Karoo completes the load; once that is saved, Hunter replaces it.
  const completed = { ...saved, form: { ...saved.form, bullet: 'Karoo' } };
  expect(isOtherRecord(completed, loadSaving)).toBe(false);
  const again = saveDraft(completed, loadSaving, documents);
  expect(isOtherRecord({ ...again, form: { ...again.form, bullet: 'Hunter' } }, loadSaving)).toBe(true);

  const opened = draftOfRecord(documents.latest().loads[0]!, loadSaving);
  // The entries bypass withEntries, so only replaced text counts here. With a new name, `bc` and
  // `velocity` fill empty fields, which leaves one change, and an opened record needs more than
  // one.
  const isOther = (entries: object) =>
    isOtherRecord({ ...opened, form: { ...opened.form, ...entries } }, loadSaving);
  expect(isOther({ name: 'Match 2' })).toBe(false);
  expect(isOther({ bullet: 'Hunter' })).toBe(false);
  expect(isOther({ name: 'Match 2', bc: '0.326', velocity: '2672' })).toBe(false);
  // The charge was empty too, but withEntries marks it as entered and it is no fact that a
  // solution waits for. Name and charge make two changes, so the question comes.
  const toldMore = withEntries(opened, { ...opened.form, name: 'Match 2', charge: '41.9' });
  expect(isOtherRecord(toldMore, loadSaving)).toBe(true);
});

const load = {
  ...emptyLoadForm(undefined),
  ...{ name: 'Match', bullet: 'Karoo', powder: 'Harrier', charge: '41.5', velocity: '2650' },
};
const tikka = {
  ...emptyRifleForm(),
  ...{
    name: 'Tikka',
    make: 'Tikka',
    model: 'T3x',
    caliber: '308',
    barrel: '600',
    twist: '11',
    scope: 'Ridge',
  },
};

// The last column names the states in which the question is due. For a new name alone, a saved
// load with bullet, powder and charge filled is whole and its single change isn't asked about;
// with powder and charge empty it isn't whole, and the replaced name decides.
test.each([
  // A whole recipe under the old name is the next line of a notebook, or the load that was opened has changed: only its owner knows.
  [loadSaving, load, { powder: 'Kestrel', charge: '38', velocity: '2590' }, 'opened or saved'],
  [loadSaving, load, { powder: 'Kestrel', charge: '38' }, 'opened or saved'],
  [loadSaving, load, { bullet: 'Hunter', charge: '38' }, 'opened or saved'],
  // An opened load was worked up further.
  [loadSaving, load, { charge: '42', velocity: '2690' }, 'saved'],
  [loadSaving, load, { charge: '42' }, ''],
  [loadSaving, load, { velocity: '2690' }, ''],
  // The very same rounds got another name; of those that nobody has described, it may be all that tells them from the next.
  [loadSaving, load, { name: 'Match 2' }, ''],
  [loadSaving, { ...load, powder: '', charge: '' }, { name: 'Match 2' }, 'saved'],
  [rifleSaving, tikka, { caliber: '6.5x55', barrel: '650', twist: '8' }, 'saved'],
  [rifleSaving, tikka, { make: 'Sauer', model: '404' }, 'saved'],
  [rifleSaving, tikka, { caliber: '6.5x55', scope: 'Hawk' }, 'opened or saved'],
  [rifleSaving, tikka, { caliber: '6.5x55', zero: '200' }, ''],
])('what is replaced under the old name tells of another record: %#', (saving, form, entries, isAsked) => {
  // The id makes the draft count as stored; without one isOtherRecord would answer false at once.
  const typed = { ...draftOf<object>(form, 'x'), form: { ...form, ...entries } };
  const isOther = (hasStayed: boolean) =>
    // biome-ignore lint/suspicious/noExplicitAny: each kind has a form of its own.
    isOtherRecord({ ...typed, hasStayed }, saving as any);
  // One text gives both expectations: “saved” alone stands for [false, true], and an empty one for
  // [false, false].
  expect([isOther(false), isOther(true)]).toEqual([isAsked.includes('opened'), isAsked.includes('saved')]);
});

test('a rifle that was just saved may get another scope or barrel, with what is measured anew for that', () => {
  const typed = {
    ...emptyRifleForm(),
    ...{ name: 'Tikka', caliber: '308', scope: 'Ridge 10x', sight: '45', zero: '100', notes: 'old' },
  };
  const saved = saveDraft(draftOf(chooseManualClickUnit(typed, 'mil')), rifleSaving, memoryDocuments());
  const scoped = chooseManualClickUnit(
    { ...saved.form, scope: 'Hawk 4-16', sight: '50', zero: '200' },
    'moa',
  );
  // Sight height and zero are measured anew for another scope, so `remeasured` takes them out of
  // the count. What is left is a single change, which a saved record may have.
  expect(isOtherRecord(withEntries(saved, scoped), rifleSaving)).toBe(false);
  const barrelled = { ...saved.form, caliber: '6.5x55', barrel: '600', zero: '200' };
  expect(isOtherRecord(withEntries(saved, barrelled), rifleSaving)).toBe(false);
  // A replaced name is part of the identity, and with the scope changed as well nothing excuses
  // it.
  expect(isOtherRecord(withEntries(saved, { ...scoped, name: 'Sauer' }), rifleSaving)).toBe(true);
});

/**
 * The space before the unit is a no-break one, and the texts are compared exactly, so a plain
 * space would fail.
 */
const VELOCITY = 'a muzzle velocity of 2650\u00a0fps';
const NOTES = 'the notes “SD 3.4”';

test.each([
  ['another charge', { name: 'Hotter', charge: '42' }, [VELOCITY, NOTES]],
  ['another powder', { powder: 'Kestrel' }, [VELOCITY, NOTES]],
  ['a velocity that was measured again', { charge: '42', velocity: '2710' }, [NOTES]],
  ['the same velocity again', { charge: '42', velocity: '2650' }, [NOTES]],
  ['a plain copy', { name: 'Copy' }, []],
])('a new load with %s is asked about what nobody has measured for it', (_, entries, told) => {
  const rifles = normalizeRifles([{ id: 'r', name: 'Tikka', caliber: '308' }]);
  const notes = 'SD 3.4';
  const stored = { ...emptyLoadForm(rifles[0]), name: 'Match', charge: '41', velocity: '2650', notes };
  const typed = Object.entries(entries).reduce(
    (draft, [key, text]) => {
      // Each field is emptied before its text is typed. Otherwise entering 2650 over 2650 would
      // change nothing, and the velocity would pass for one that was merely left there.
      const emptied = withEntries(draft, { ...draft.form, [key]: '' });
      return withEntries(emptied, { ...emptied.form, [key]: text });
    },
    draftOf(stored, 'l'),
  );
  const measured = measuredElsewhere(typed, loadSaving, memoryDocuments().latest());
  expect(measured.map((value) => value.told)).toEqual(told);
  // A velocity that is asked about is emptied in the new draft; one that was typed, or that a
  // plain copy keeps, has to survive.
  const velocity = (told as string[]).includes(VELOCITY) ? '' : typed.form.velocity;
  expect(asNewRecord(typed, stored, loadSaving, measured).form).toMatchObject({ ...entries, velocity });
});

const scale = { ...emptyEquipmentForm(), name: 'Scale', serialNumber: '111', notes: 'old' };
const trim = { ...emptySettingForm('e'), title: 'Trim length', value: '51.00', notes: '308' };

// Another serial number is enough by itself. A setting needs more: value and notes both replaced
// make two changes, whereas clearing the notes replaces nothing.
test.each([
  [equipmentSaving, scale, { serialNumber: '222' }, true],
  [equipmentSaving, scale, { notes: 'new', makeModel: 'Beam' }, false],
  [settingSaving, trim, { value: '48.70', notes: '6.5 Creedmoor' }, true],
  [settingSaving, trim, { value: '50.90', recordedAt: '2026-05-02', notes: '' }, false],
  [componentSaving, { ...emptyComponentForm(), name: 'N140', model: 'Lot A' }, { model: 'Lot B' }, true],
])(
  'the next record of the same name, typed over a saved one, is asked about, and a correction isn’t',
  (saving, form, entries, isOther) => {
    const typed = { ...draftOf<object>(form, 'x'), form: { ...form, ...entries }, hasStayed: true };
    // biome-ignore lint/suspicious/noExplicitAny: each kind has a form of its own.
    expect(isOtherRecord(typed, saving as any)).toBe(isOther);
  },
);

test('another tool doesn’t get the serial number of the one that it was typed over', () => {
  // No values are passed to be left out, so it is `ofAnother` that drops the serial number 111. It
  // does so only while the number is the stored one: 222 stays.
  const madeOf = (entries: object) =>
    asNewRecord(
      withEntries(draftOf(scale, 'e'), { ...scale, name: 'Press', ...entries }),
      emptyEquipmentForm(),
      equipmentSaving,
    ).form.serialNumber;
  expect([madeOf({}), madeOf({ serialNumber: '222' })]).toEqual(['', '222']);
});

// Only what is filled and was left untouched gets asked about. In the third row the new notes were
// typed, so just the make and model remain; in the last one the notes were cleared, so nothing
// does.
test.each([
  [equipmentSaving, scale, { name: 'Press' }, ['the notes “old”']],
  [equipmentSaving, { ...scale, makeModel: 'B 4' }, { serialNumber: '222' }, []],
  [
    equipmentSaving,
    { ...scale, makeModel: 'B 4' },
    { name: 'Press', notes: 'new' },
    ['the make and model “B 4”'],
  ],
  [settingSaving, { ...trim, unit: 'mm' }, { title: 'Neck bushing' }, ['“51.00 mm”', 'the notes “308”']],
  [settingSaving, trim, { appliesTo: 'load:l', value: '48.70' }, ['the notes “308”']],
  [settingSaving, trim, { value: '48.70', notes: '' }, []],
])('what only stands there of the last tool or setting is asked about: %#', (saving, form, entries, told) => {
  const typed = withEntries(draftOf<object>(form, 'x'), { ...form, ...entries });
  // biome-ignore lint/suspicious/noExplicitAny: each kind has a form of its own.
  const asked = measuredElsewhere(typed, saving as any, memoryDocuments().latest());
  expect(asked.map((value) => value.told)).toEqual(told);
});

// Specification and value are asked about as one, so typing 0.26 settles both although “G7 BC”
// stays. New notes alone don't make another part, and nothing is asked.
test.each([
  [{ name: 'Karoo 130' }, ['the part number 30147', '“G7 BC 0.351”']],
  [{ name: 'Karoo 130', partNumber: '30130', value: '0.26' }, []],
  [{ notes: 'For matches' }, []],
])('of a part that is made out of another one with %j, what nobody typed is asked about', (entries, told) => {
  const values = { specification: 'G7 BC', value: '0.351' };
  const part = { ...emptyComponentForm(), name: 'Karoo 147', partNumber: '30147', ...values };
  const typed = withEntries(draftOf(part, 'c'), { ...part, ...entries });
  const asked = measuredElsewhere(typed, componentSaving, memoryDocuments().latest());
  expect(asked.map((value) => value.told)).toEqual(told);
});

test('a velocity that isn’t true of the next load takes its temperature with it', () => {
  const stored: LoadForm = { ...load, unshown: { muzzleVelocityTemperatureC: 15 } };
  const typed = { ...draftOf(stored, 'l'), form: { ...stored, name: 'Hotter', charge: '42' } };
  const without = measuredElsewhere(typed, loadSaving, memoryDocuments().latest());
  // The temperature has no field of its own. asNewRecord empties the velocity first and then hands
  // the form to `ofAnother`, which has to see the empty velocity to drop the 15 degrees with it.
  const { form } = asNewRecord(typed, emptyLoadForm(undefined), loadSaving, without);
  expect([form.velocity, form.unshown.muzzleVelocityTemperatureC]).toEqual(['', undefined]);
});

test('what is made out of another rifle’s load stays with that rifle, also when its save fails', () => {
  const rifles = normalizeRifles([{ id: 'howa' }, { id: 'tikka' }]);
  const { latest } = memoryDocuments({ rifles, activeRifleId: 'tikka' });
  // The load belongs to one rifle and was opened while another was active. The new draft keeps
  // both `rifleId` and `openedBeside`, and seenFrom must go by the load's own rifle, not by the
  // active one of the document.
  const opened = { ...draftOf({ ...load, rifleId: 'howa' }, 'l'), openedBeside: 'tikka' };
  const next = asNewRecord(opened, emptyLoadForm(undefined), loadSaving);
  expect(seenFrom(next, loadSaving, latest()).activeRifleId).toBe('howa');
});
