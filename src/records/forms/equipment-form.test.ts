/*
 * Tests how tools and their settings are saved, what a setting can be linked to, and when its
 * value raises a question. Saving goes through drafts into documents in memory, whose latest state
 * is then compared. The tests of values build a form, let judgedBeside gather what the document
 * has on it, and judge the value field alone. The last two tables also put the same setting
 * through recordNotice, so that the question in the form and the notice on the record have to
 * agree.
 */
import { expect, test } from 'vitest';
import { judgeField } from '../../ui/form/fields';
import type { LoadProfile, RifleProfile } from '../record-types';
import { recordNotice } from '../record-words';
import { memoryDocuments } from '../testing/memory-documents';
import {
  EQUIPMENT_FIELDS,
  emptyEquipmentForm,
  emptySettingForm,
  equipmentSaving,
  SETTING_FIELDS,
  settingLinkChoices,
  settingSaving,
} from './equipment-form';
import { draftOf } from './record-form';
import { saveDraft } from './save-record';

/**
 * The id has a colon of its own, so a link like 'rifle:r:1' comes out right only if it is split at
 * its first colon.
 */
const rifles = [{ id: 'r:1', name: 'Tikka', caliber: '6.5 CM' }] as RifleProfile[];
const loads = [{ id: 'l1', rifleId: 'r:1', name: '140 match' }] as LoadProfile[];

test('tools are kept in the order they were registered, settings with the newest first', () => {
  const documents = memoryDocuments({ rifles, loads });
  const [press] = ['Press', 'Scale'].map((name) =>
    saveDraft(draftOf({ ...emptyEquipmentForm(), name }), equipmentSaving, documents),
  );
  const settings = ['general', 'rifle:r:1', 'load:l1'].map((appliesTo, index) => ({
    ...emptySettingForm(press?.recordId, appliesTo),
    title: `Setting ${index}`,
    value: '2.5 turns',
  }));
  const [first] = settings.map((form) => saveDraft(draftOf(form), settingSaving, documents));
  // Saving a setting again must change it where it stands: 'Setting 0' gets the value 3 and still
  // comes last.
  if (first) saveDraft({ ...first, form: { ...first.form, value: '3' } }, settingSaving, documents);

  const { reloadingEquipment, equipmentSettings } = documents.latest();
  expect(reloadingEquipment.map(({ name }) => name)).toEqual(['Press', 'Scale']);
  // A general setting has neither id. One for a load has just the loadId; its rifleId stays null
  // although l1 belongs to r:1.
  expect(
    equipmentSettings.map(({ title, value, rifleId, loadId }) => [title, value, rifleId, loadId]),
  ).toEqual([
    ['Setting 2', '2.5 turns', null, 'l1'],
    ['Setting 1', '2.5 turns', 'r:1', null],
    ['Setting 0', '3', null, null],
  ]);
});

// The stored scale has the number 111 and no make. Only another number tells the two apart; a make
// entered beside an empty one contradicts nothing.
test.each([
  ['nothing else', {}, true],
  ['its make', { makeModel: 'Kestrel 3' }, true],
  ['another number', { serialNumber: '222' }, false],
])('a second tool of one name, of which %s is entered, is asked about: %j', (_, told, isAsked) => {
  const reloadingEquipment = [{ id: 'e1', name: 'Scale', makeModel: '', serialNumber: '111' }] as never;
  // Written in lower case against the stored 'Scale', as case must not hide a second tool.
  const form = { ...emptyEquipmentForm(), name: 'scale', ...told };
  const seen = equipmentSaving.judgedBeside?.(
    { form, recordId: '' },
    memoryDocuments({ reloadingEquipment }).latest(),
  );
  const name = EQUIPMENT_FIELDS.find(({ key }) => key === 'name')!;
  expect(/a second one/.test(judgeField(name, form.name, seen, false)?.message ?? '')).toBe(isAsked);
});

test('a setting needs a tool that is still in use', () => {
  const reloadingEquipment = [{ id: 'e1', name: 'Press', archivedAt: '2026-01-01' }] as never;
  const document = memoryDocuments({ reloadingEquipment }).latest();
  // Title and value are filled in, so that the tool put away is what is left to refuse.
  const form = { ...emptySettingForm('e1'), title: 'Die', value: '1' };
  expect(settingSaving.refusal(form, document)?.title).toBe('Incomplete setting');
});

test('a setting can be for everything, a rifle or a load', () => {
  // No rifle and no former record has the id r9, hence “Unknown rifle” in the label.
  const orphan = { id: 'l2', rifleId: 'r9', name: 'Orphan' } as LoadProfile;
  // A rifle that is put away is missing from the choices, and so is the load that belongs to it.
  const put = { ...rifles[0]!, id: 'r3', name: 'Sako', archivedAt: '2026-01-01' };
  const ofPutAway = { ...orphan, id: 'l3', rifleId: 'r3', name: 'Put away' };
  // Its rifle is gone, but a former record 'rifle:r4' still has the name, which the label shows
  // with “(deleted)”.
  const ofDeleted = { ...orphan, id: 'l4', rifleId: 'r4', name: 'Left' };
  const { latest } = memoryDocuments({
    rifles: [...rifles, put],
    loads: [...loads, orphan, ofPutAway, ofDeleted],
    formerRecords: [{ id: 'rifle:r4', name: 'Bergara · .308 Win', editedAt: '', updatedAt: '' }],
  });
  expect(settingLinkChoices(latest()).map(({ label }) => label)).toEqual([
    'General',
    'Rifle - Tikka',
    'Load - 140 match / Tikka',
    'Load - Orphan / Unknown rifle',
    'Load - Left / Bergara · .308 Win (deleted)',
  ]);
});

const ofOther = { planId: 'q', plan: 'Summer', rifleId: 'r:2', cartridge: '.308 Win', bullet: 'HPBT 168' };
const published = { planId: 'p', plan: 'Winter', rifleId: 'r:1', cartridge: '6.5 CM', bullet: 'HPBT' };
/**
 * One bullet with two powders, at most 42 and 47 gr, shows whether the powder in a title is
 * heeded. The 46 gr belong to another cartridge.
 */
const publishedCharges = [
  { ...published, bulletWeightGrains: 140, powder: 'N 140', mostGrains: 42 },
  { ...published, bulletWeightGrains: 140, powder: 'N 160', mostGrains: 47 },
  { ...ofOther, bulletWeightGrains: 168, powder: 'N 140', mostGrains: 46 },
];

// Naming N140 sets the limit at 42 gr, so 44,5 is asked about and 42 itself isn't. Without a
// powder the highest limit that may apply counts, 47 gr. Naming .308 Win leads to its 46 gr, which
// 44,5 doesn't reach. Of “46 or 48 gr” only the 48 is above 47, and millimetres are no charge.
test.each([
  [
    'rifle:r:1',
    'Pulver N140',
    '44,5 gr',
    '“44,5 gr” is written here, and 42 gr is the most that is published. Is it right?',
  ],
  ['rifle:r:1', 'Pulver N160', '44,5 gr', undefined],
  [
    'rifle:r:1',
    'Pulver',
    '48 gr',
    '“48 gr” is written here, and 47 gr is the most that is published for any of the rounds that this may be about. Is it right?',
  ],
  ['rifle:r:1', 'Pulver N140', '42 gr', undefined],
  ['general', 'Pulver N140 .308 Win', '44,5 gr', undefined],
  ['general', 'Pulver N140', '44,5 mm', undefined],
  [
    'general',
    'Pulver',
    '46 or 48 gr',
    '“48 gr” is written here, and 47 gr is the most that is published for any of the rounds that this may be about. Is it right?',
  ],
])(
  'a setting for %s named “%s” of %s is held to what is published for that',
  (appliesTo, title, value, message) => {
    const documents = memoryDocuments({ rifles, publishedCharges });
    const form = { ...emptySettingForm('press', appliesTo), title, value };
    const subject = settingSaving.judgedBeside?.({ form, recordId: '' }, documents.latest());
    const field = SETTING_FIELDS.find(({ key }) => key === 'value')!;
    expect(judgeField(field, value, subject, false)?.message).toBe(message);
  },
);

// Without a unit, the title “Powder drop” is enough for 44.5 to be read as grains. Clicks are no
// weight, and a general setting has no load to be compared with.
test.each<[appliesTo: string, value: string, unit: string, message?: string, title?: string]>([
  ['load:l1', '44.5', 'gr', '“44.5 gr” is written here, and this load has 41 gr. Is it right?'],
  ['load:l1', '41', 'gr', undefined],
  ['load:l1', '44.5', '', '“44.5 gr” is written here, and this load has 41 gr. Is it right?'],
  ['load:l1', '44.5', 'clicks', undefined],
  ['general', '44.5', 'gr', undefined],
])(
  'a setting for %s of %s %s is held against the load’s charge',
  (appliesTo, value, unit, message, title = 'Powder drop') => {
    const documents = memoryDocuments({ rifles, loads: [{ ...loads[0]!, powderChargeGrains: 41 }] });
    const form = { ...emptySettingForm('press', appliesTo), title, value, unit };
    const subject = settingSaving.judgedBeside?.({ form, recordId: '' }, documents.latest());
    const field = SETTING_FIELDS.find(({ key }) => key === 'value')!;
    expect(judgeField(field, value, subject, false)?.message).toBe(message);
  },
);

// The last column is the charge as it is read, or null if nothing is asked. A title about the
// charge makes a bare 46 grains, in several languages; a dial needs the unit for that. The unit
// may also stand in the title or the value, and a bare 2850 is taken as milligrams. A scale check
// or a bullet's weight is no charge, even in grains.
test.each([
  ['Kruit', '46', '', '46 gr'],
  ['Pulverladung Sommer', '46', '', '46 gr'],
  ['Dose de poudre', '46', '', '46 gr'],
  ['Charge for 6.5 CM, powder lot 7, 2700 fps', '46', '', '46 gr'],
  ['Charge to check, 140 gr bullet', '46', 'gr', '46 gr'],
  ['Powder measure dial', '46', 'gr', '46 gr'],
  ['Gramm', '3.2', '', '3.2 Gramm'],
  ['Charge (mg)', '2850', '', '2850 mg'],
  ['Powder drop', '2850', '', '2850 mg'],
  ['Powder drop', '2850 mg', '', '2850 mg'],
  ['Powder measure dial', '46', '', null],
  ['Powder trickler speed', '46', '', null],
  ['Seating depth for load 3', '2.85', '', null],
  ['Powder scale check', '46', 'gr', null],
  ['Bullet weight', '55', 'gr', null],
  ['Bullet weight', '175', 'gr', null],
])('the value of “%s” %s %s is read as %s', (title, value, unit, told) => {
  // For this bullet and N 140, 42 gr is the most that is published. 46 gr, 3.2 g (about 49 gr) and
  // 2850 mg (about 44 gr) are all above it, so each brings a question once it is read as a charge.
  const load = {
    ...loads[0]!,
    cartridge: '6.5 CM',
    bullet: 'HPBT',
    bulletWeightGrains: 140,
    powder: 'N 140',
  };
  const documents = memoryDocuments({ rifles, loads: [load], publishedCharges });
  const form = { ...emptySettingForm('press', 'load:l1'), title, value, unit };
  const subject = settingSaving.judgedBeside?.({ form, recordId: '' }, documents.latest());
  const field = SETTING_FIELDS.find(({ key }) => key === 'value')!;
  const message = judgeField(field, value, subject, false)?.message ?? null;
  // If told is null, so is the expected value, and there must be no message at all.
  expect(message).toEqual(told && expect.stringContaining(`“${told}” is written here`));
  const notice = recordNotice('equipmentSetting', { title, value, unit, loadId: 'l1' }, documents.latest());
  expect(notice).toEqual(told ? expect.stringContaining(`“${told}” is written here`) : '');
});

// No unit is given in any row, so tool, title and number decide together. A target or program of a
// scale or powder measure is a charge at 47 but not at 3; a speed isn't one, nor is anything set
// on a die or a press.
test.each([
  ['Powder measure', 'Target weight', '47', true],
  ['Scale', 'Program 1', '47,0', true],
  ['Powder measure', 'Trickler target', '47', true],
  ['Powder measure', 'Program', '3', false],
  ['Powder measure', 'Trickler speed', '47', false],
  ['Die', 'Position', '47', false],
  ['Press', 'Preset', '47', false],
])('a %s that is set for a load, “%s” %s: whether that is a charge', (category, title, value, isCharge) => {
  // 47 is above the load's 44.5 gr, so whether a question appears shows whether the value was read
  // as a charge.
  const document = memoryDocuments({
    ...{ rifles, loads: [{ ...loads[0]!, powderChargeGrains: 44.5 }] },
    reloadingEquipment: [{ id: 'tool', name: 'Tool', category }] as never,
  }).latest();
  const form = { ...emptySettingForm('tool', 'load:l1'), title, value };
  const subject = settingSaving.judgedBeside?.({ form, recordId: '' }, document);
  const field = SETTING_FIELDS.find(({ key }) => key === 'value')!;
  expect(judgeField(field, value, subject, false) !== undefined).toBe(isCharge);
  const setting = { title, value, unit: '', equipmentId: 'tool', loadId: 'l1' };
  expect(recordNotice('equipmentSetting', setting, document) !== '').toBe(isCharge);
});
