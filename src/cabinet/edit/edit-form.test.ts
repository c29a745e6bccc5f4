/*
 * These tests follow an edit from the stored record to the saved one. baselineOf turns the record
 * into texts, withEntry changes the draft and whatever depends on the changed field, editForm
 * makes the fields with their hints and warnings, and editFor reads the texts back into values. A
 * field's doubt is asked with its own value and with editedItem, the record as the whole draft
 * would leave it, so both must be made from the same entries. Much of the rest concerns powder
 * charges: when a number, a name or a note tells of more than is published, and which answers may
 * be offered then.
 */
import { describe, expect, test } from 'vitest';
import { getPersonalItem, type PersonalItemKind, personalItemKinds } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { storedBatchFromRecord } from '../../reloading/batch/batch-row';
import { setManualReloadBatchValue, setManualReloadRoundValue } from '../../reloading/batch/manual-entry';
import { newBatch } from '../../reloading/testing/batches';
import { createReloadWorksheetTemplate } from '../../reloading/worksheet/template';
import type { Stored } from '../../shared/stored-values';
import { createSeenTexts, seenIn } from '../../ui/form/chosen-units';
import { fieldsIn, judgeField } from '../../ui/form/fields';
import { own, trashed, workspace } from '../testing/workspace';
import {
  baselineOf,
  editedItem,
  editFor,
  editForm,
  editorFieldsChanged,
  otherRecordQuestion,
  untouched,
  withEntry,
  withoutLostEntries,
} from './edit-form';
import type { Draft } from './fields';
import { withEntries } from './update-item';

/**
 * Puts the entries over the baseline, as a form does, and reads everything back, so a value that
 * differs from the stored one comes from the entries. It throws when an entry can't be read.
 */
function read(kind: PersonalItemKind, entries: Draft, document: LocalData = workspace()) {
  const item = getPersonalItem(document, own(kind)) as unknown as Stored;
  return editFor(own(kind), item, { ...baselineOf(document, own(kind)), ...entries }).values;
}

/** A DOPE record whose every number is there. */
const DOPE = {
  id: 'dopeRecord',
  rifleId: 'rifle',
  loadId: 'load',
  observedAt: '2026-05-01',
  ...Object.fromEntries(
    'distanceM elevationMoa windMoa temperatureC pressureHpa humidityPct windSpeedKmh windFromClock impactVerticalCm impactHorizontalCm'
      .split(' ')
      .map((member) => [member, 7.5]),
  ),
  confirmed: true,
  notes: ' as typed ',
};

test('what is loaded into a form and not touched reads back as it was stored', () => {
  // The ids are taken out of what is expected because the values of a DOPE record's form don't
  // contain them. The blanks around the notes have to survive, since nobody touched them.
  const { id, rifleId, loadId, ...values } = DOPE;
  expect(read('dopeRecord', {}, workspace({ dopeRecords: [DOPE] }))).toEqual(values);
});

// A blank may group digits, a single comma is a decimal sign, and a fraction is worked out, so 1/8
// gives 0.125. A comma together with a point, or two commas, could be read in more than one way
// and are refused instead of guessed.
test.each<[string, number | null]>([
  ['1 234,5', 1234.5],
  [' .25 ', 0.25],
  ['-1e3', -1000],
  ['1/8', 0.125],
  ['', null],
  ['1,000.5', null],
  ['1,2,3', null],
  ['12 m', null],
  ['Infinity', null],
])('a number typed as %j reads as %j', (typed, expected) => {
  // Every number in the record is 7.5, which no case expects, so a result can't be the stored
  // value by accident. Null in the table means that reading throws, with the name of the field in
  // the message.
  const document = workspace({ dopeRecords: [DOPE] });
  if (expected !== null) expect(read('dopeRecord', { windMoa: typed }, document).windMoa).toBe(expected);
  else {
    expect(() => read('dopeRecord', { windMoa: typed }, document)).toThrow(
      'Wind correction must be a valid number.',
    );
  }
});

test('a click that is told with its unit changes that, too', () => {
  // The unit is split off the typed text and replaces the one chosen before. Otherwise 0.1 would
  // be kept as a click in MOA.
  const entered = withEntry(workspace(), own('rifle'), { clickUnit: 'moa' }, 'clickValue', '0.1 mil');
  expect(entered).toEqual({ clickUnit: 'mil', clickValue: '0.1' });
});

// The stored click is 0.125 MOA. Choosing mil empties that number, because it holds for the other
// unit only, and going back to MOA brings it back. A number that differs from the stored one was
// typed, so 0.05 stays when the unit changes.
test.each([
  ['another unit asks for its click', '0.125', ['mil'], ''],
  ['its own one is back with its unit', '0.125', ['mil', 'moa'], '0.125'],
  ['what was typed for that unit stays', '0.05', ['mil'], '0.05'],
  ['the unit that is chosen already changes nothing', '0.26', ['moa'], '0.26'],
])('%s', (_, clickValue, units, expected) => {
  const document = workspace({
    rifles: [{ id: 'rifle', name: 'Tikka', clickUnit: 'moa', clickValue: 0.125 }],
  });
  const enter = (draft: Draft, unit: string) => withEntry(document, own('rifle'), draft, 'clickUnit', unit);
  // The units are chosen one after the other, each on the draft that the choice before it left.
  expect(units.reduce(enter, { clickUnit: 'moa', clickValue }).clickValue).toBe(expected);
});

// Each row has several unreadable numbers, and the message must name one particular field,
// whatever the order of the entries. For the load, the projectile length is told before its
// diameter and both ballistic coefficients. Reading the fields in another order would change what
// is told.
test.each<[PersonalItemKind, string[], string]>([
  ['rifle', ['clickValue', 'scopeNominalClickValue'], 'Published click value'],
  ['load', ['publishedBcG7', 'bcG7', 'bulletDiameterInches', 'bulletLengthInches'], 'Projectile length'],
  ['chronographSession', ['acceptedVelocitiesFps', 'rawVelocitiesFps'], 'Raw velocity'],
])('when a %s has %j that can’t be read, the first to be told is the %s', (kind, keys, told) => {
  // Readable values for other numbers of these kinds, so that none of them is the first to fail.
  const numbers = { bulletWeightGrains: '140', barrelLengthMm: '660', twistInches: '8' };
  const entries = { ...numbers, ...Object.fromEntries(keys.map((key) => [key, 'x'])) };
  expect(() => read(kind, entries)).toThrow(`${told} must be a valid number.`);
});

// 41.513043969301 and the measured 41.513 are the same charge at the precision of the measurement,
// so no hint appears. 38 beside 41.5 is a real difference. With nothing measured there is nothing
// to compare.
test.each([
  [41.5, '38', 'Measured: 38 gr. To change that, press OPEN SHEET AND ROUNDS.'],
  [41.5, '41.5', undefined],
  [41.513043969301, '41.513', undefined],
  [41.513043969301, '', undefined],
])(
  'beside the charge of %d gr that a batch was begun with stands what was measured: %j',
  (powderChargeGrains, measured, hint) => {
    const template = createReloadWorksheetTemplate({
      layout: 'basic_summary',
      builtInFieldKeys: ['powder_charge'],
    });
    // The charge that the batch was begun with and the one entered in its sheet are kept apart,
    // which is what lets the form show the second beside the first.
    const begun = newBatch({ id: 'reloadBatch', template, powderChargeGrains });
    const batch = storedBatchFromRecord(setManualReloadBatchValue(begun, 'powder_charge', measured));
    const form = editForm(workspace({ reloadBatches: [batch] }), own('reloadBatch'), {});
    const field = fieldsIn(form!.lines).find(({ key }) => key === 'powderChargeGrains');
    expect(field?.hint).toBe(hint);
  },
);

// The same day is accepted, since rounds can be loaded and shot on one day. "June 2026" names no
// day that could be compared, so nothing is asked. Ten o'clock UTC is 13 June in every zone from
// UTC-10 to UTC+13.
test('whoever dates a batch after the day on which it was shot is asked about that', () => {
  const [session] = workspace().chronographSessions;
  const shot = {
    ...session!,
    fromBox: { id: 'reloadBatch', name: 'Lot 1' },
    capturedAt: '2026-06-13T10:00:00Z',
  };
  const document = workspace({ chronographSessions: [shot as never] });
  const { lines } = editForm(document, own('reloadBatch'), {})!;
  const field = fieldsIn(lines).find(({ key }) => key === 'loadedAt')!;
  // The typed date goes into the field and into the edited record alike, as a doubt may look at
  // both.
  const asked = ['2026-06-13', '2026-06-20', 'June 2026'].map(
    (typed) =>
      judgeField(field, typed, editedItem(document, own('reloadBatch'), { loadedAt: typed }), false)?.message,
  );
  expect(asked).toEqual([
    undefined,
    'Rounds from this batch were shot on 13 June, before that day. Were they loaded earlier?',
    undefined,
  ]);
});

// 78.2 is what 78.2464 gives when rounded to one decimal, so it counts as the same length, while
// 78.3 doesn't. An empty field claims no length and isn't asked about.
test('a length that the measured rounds of a batch don’t have is asked about, and stands beside theirs', () => {
  const first = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const batch = setManualReloadRoundValue(newBatch({ id: 'reloadBatch' }), first, '78.2464');
  const fieldOf = (document: LocalData) =>
    fieldsIn(editForm(document, own('reloadBatch'), {})!.lines).find(({ key }) => key === 'coalMm')!;
  const measured = workspace({ reloadBatches: [storedBatchFromRecord(batch)] });
  const field = fieldOf(measured);
  const doubts = ['78.3', '78.2', '78.2464', ''].map((typed) =>
    field.doubt?.(field.read(typed), editedItem(measured, own('reloadBatch'), { coalMm: typed })),
  );
  const message = 'Measured: 78.2464 mm. Cards and reports say that, not 78.3 mm.';
  const others = [undefined, undefined, undefined];
  expect(doubts).toEqual([{ message, instead: '78.2464', isBeside: true }, ...others]);
  // Here 78.3 is already entered for the batch as a whole while its round measured 78.2464, so the
  // difference stands as a hint before anything is typed. The batch without such a length has no
  // hint.
  const spoken = storedBatchFromRecord(setManualReloadBatchValue(batch, 'coal', '78.3'));
  expect([field, fieldOf(workspace({ reloadBatches: [spoken] }))].map(({ hint }) => hint)).toEqual([
    undefined,
    'Measured: 78.2464 mm. Cards and reports say that.',
  ]);
});

// The blank typed over 71 mm clears the length, and a number that the batch never had is null as
// well. The untouched 50 rounds stay.
test('an optional number left empty is gone from a rifle, and null in a batch', () => {
  const batch = { id: 'reloadBatch', rounds: 50, powderChargeGrains: 41.5, coalMm: 71 };
  const values = read('reloadBatch', { coalMm: ' ' }, workspace({ reloadBatches: [batch] }));
  expect(values).toMatchObject({ coalMm: null, annealCycle: null, rounds: 50 });

  // A published click unit without its value says nothing, so both are left out together.
  const published = { scopeNominalClickUnit: 'mil', scopeNominalClickValue: '' };
  const none = { scopeNominalClickUnit: undefined, scopeNominalClickValue: undefined };
  expect(read('rifle', published)).toMatchObject(none);
  const [rifle] = workspace().rifles;
  // A rifle that had such a unit already keeps one, and it is the newly chosen mil. Only the value
  // is left out.
  const withUnit = workspace({ rifles: [{ ...rifle, scopeNominalClickUnit: 'moa' }] });
  expect(read('rifle', published, withUnit)).toMatchObject({ ...none, scopeNominalClickUnit: 'mil' });
});

test('velocities are told apart by commas, blanks and lines, and a report by its lines', () => {
  // In this list a comma always separates, so "2,5" gives the two readings 2 and 5 and not 2.5. A
  // source that isn't known becomes manual, and the report loses its empty lines and the blanks
  // around each line.
  const typed = { acceptedVelocitiesFps: '2700, 2710;2705\n2,5', source: 'radar', report: ' one \r\n\n two' };
  expect(read('chronographSession', typed)).toMatchObject({
    acceptedVelocitiesFps: [2700, 2710, 2705, 2, 5],
    rejectedVelocitiesFps: [],
    source: 'manual',
    report: ['one', 'two'],
  });
});

describe('the specifications of a component', () => {
  // One value each of a number, a yes or no and a text. The type of the stored value decides how
  // the typed text is read.
  const component = {
    id: 'component',
    name: 'Bullet',
    values: [
      { fieldKey: 'weight', label: 'Weight', value: 140, unit: 'gr', origin: 'user_entered' },
      { fieldKey: 'boat_tail', value: false, origin: 'measured' },
      { fieldKey: 'ogive', value: 'secant', unit: '', origin: 'measured' },
    ],
  };
  const document = workspace({ components: [component] });

  test('keep what kind of value they are', () => {
    // The text "142,5" becomes a number and " Ja " becomes true, while the ogive gets a unit with
    // its value left alone. A unit that is missing or empty is read as null.
    const typed = {
      'componentValue.weight': '142,5',
      'componentValue.boat_tail': ' Ja ',
      'componentUnit.ogive': 'calibers',
    };
    expect(read('component', typed, document).values).toMatchObject([
      { fieldKey: 'weight', value: 142.5, unit: 'gr' },
      { fieldKey: 'boat_tail', value: true, unit: null },
      { fieldKey: 'ogive', value: 'secant', unit: 'calibers' },
    ]);
    // The stored value has no label, so its name in the message is made from the key boat_tail.
    expect(() => read('component', { 'componentValue.boat_tail': 'maybe' }, document)).toThrow(
      'Boat tail must be Yes or No.',
    );
  });

  test('are named with what was entered in them, also where that is only a unit, once they are gone', () => {
    // The baseline is kept beside the draft because only entries that differ from it are the
    // user's own and can be lost.
    const { baseline, ...form } = untouched(baselineOf(document, own('component')));
    const draft = { ...baseline, 'componentValue.weight': '9', 'componentUnit.weight': 'g' };
    // The specifications disappear from the record while the form is open, as they may when it is
    // changed elsewhere.
    const gone = workspace({ components: [{ ...component, values: [] }] });
    const told = (entered: Draft) =>
      withoutLostEntries(gone, own('component'), { ...form, baseline, draft: entered })?.told;
    expect(told(draft)).toBe('Weight 9 and Weight in g');
    // 140 is the stored weight, so only the unit still counts as entered. With nothing changed,
    // nothing is told.
    expect(told({ ...draft, 'componentValue.weight': '140' })).toBe('Weight in g');
    expect(told(baseline)).toBeUndefined();
  });

  test('are drawn each with its unit, and where it came from', () => {
    // A form's lines are either texts, used as headings, or lists of fields that stand together.
    // The row to check is therefore found by the heading before it.
    const lines = editForm(document, own('component'), {})?.lines ?? [];
    const at = lines.indexOf('Specifications and measurements');
    expect(lines[at + 1]).toMatchObject([
      { key: 'componentValue.weight', label: 'Weight', hint: 'Origin: user entered', keyboard: 'decimal' },
      { key: 'componentUnit.weight', label: 'Unit' },
    ]);
  });
});

describe('what an equipment setting is used with', () => {
  const setting = own('equipmentSetting');
  const second = { id: 'load-2', rifleId: 'rifle-2', name: 'Other load', cartridge: '.308 Win' };
  const base = workspace();
  // The first rifle and its load lie in the trash and the second pair is in use. The setting names
  // the first pair, so the tests can tell a choice that is in use from one that is only still
  // chosen.
  const document = trashed(
    workspace({
      rifles: [...base.rifles, { id: 'rifle-2', name: 'Other rifle', caliber: '.308 Win' }],
      loads: [...base.loads, second],
    }),
    'rifle',
    'load',
  );
  const enter = (draft: Draft, key: string, value: string) => withEntry(document, setting, draft, key, value);
  const loaded = baselineOf(document, setting);

  test('a load brings its rifle; "general" lets both go', () => {
    expect(loaded).toMatchObject({ linkMode: 'load', rifleId: 'rifle', loadId: 'load' });
    // Only the load is entered; the rifle has to follow it to rifle-2. Otherwise the setting would
    // name a load together with a rifle that it isn't for.
    const other = enter(loaded, 'loadId', 'load-2');
    expect(read('equipmentSetting', other, document)).toMatchObject({ rifleId: 'rifle-2', loadId: 'load-2' });
    // Narrowing the link to the rifle keeps the one that the load brought and drops the load.
    // General then drops both.
    const rifleOnly = enter(other, 'linkMode', 'rifle');
    expect(read('equipmentSetting', rifleOnly, document)).toMatchObject({ rifleId: 'rifle-2', loadId: null });
    const general = enter(other, 'linkMode', 'general');
    expect(read('equipmentSetting', general, document)).toMatchObject({ rifleId: null, loadId: null });
  });

  test('one that names only its load, as the form for settings writes it, can be corrected', () => {
    const [stored] = document.equipmentSettings;
    // The stored setting has a load but no rifle. Correcting only its value must still save, and
    // the rifle is filled in from the load on the way.
    const made = { ...document, equipmentSettings: [{ ...stored!, rifleId: null }] };
    const form = untouched(baselineOf(made, setting));
    const edited = withEntries(made, setting, { ...form, draft: { ...form.draft, value: '23.8' } });
    expect(edited.equipmentSettings).toMatchObject([{ value: '23.8', rifleId: 'rifle', loadId: 'load' }]);
  });

  // Only the choice that fits the link mode is drawn: the load, the rifle or neither. The trashed
  // load is offered because it is chosen, while the trashed rifle is missing once rifle-2 is
  // chosen.
  test('offers what is in use, and what is chosen already', () => {
    const choices = (draft: Draft) =>
      editForm(document, setting, draft)
        ?.lines.flatMap((line) => (typeof line === 'string' ? [] : line))
        .filter(({ key }) => key === 'rifleId' || key === 'loadId')
        .map(({ options }) => options?.map(({ label, hint }) => `${label} (${hint})`));
    expect(choices(loaded)).toEqual([
      ['Match load (Match rifle · 6.5 Creedmoor)', 'Other load (Other rifle · .308 Win)'],
    ]);
    expect(choices({ linkMode: 'rifle', rifleId: 'rifle-2' })).toEqual([['Other rifle (.308 Win)']]);
    expect(choices({ linkMode: 'general' })).toEqual([]);
  });
});

// A draft is kept by the keys of its fields, so two fields with the same key would overwrite each
// other's entry. A record that is gone gives no form instead of an error.
test('every kind has a form whose fields are told apart', () => {
  const document = workspace();
  for (const kind of personalItemKinds()) {
    const controls = editForm(document, own(kind), {})!.lines.flatMap((line) =>
      typeof line === 'string' ? [] : line,
    );
    const keys = controls.map(({ key }) => key);
    expect(new Set(keys).size).toBe(keys.length);
  }
  expect(editForm(document, { kind: 'load', id: 'lost' }, {})).toBeNull();
});

// 2730.643044619422 fps is shown as 832.3 m/s. Typed again as "832,3" it must give the exact
// reading back and not a converted 832.3. Only the last one was changed, from 827.8 to 827.9, so
// it is converted: 827.9 / 0.3048 = 2716.207. In fps a reading is left out, and the two others
// stay exact.
test.each([
  ['mps', '832.3, 827.2, 827.8', '832,3; 827.2 827,9', [2730.643044619422, 2713.9107611548557, 2716.207]],
  ['fps', '2730.6, 2713.9, 2716', '2730.6, 2713.9', [2730.643044619422, 2713.9107611548557]],
])('readings are shown in %s as they were measured, and what isn’t changed stays exact', (...row) => {
  const [velocityUnit, shown, typed, kept] = row;
  const [session] = workspace().chronographSessions;
  const acceptedVelocitiesFps = [2730.643044619422, 2713.9107611548557, 2716];
  const document = workspace({
    chronographSessions: [{ ...session!, acceptedVelocitiesFps, rawVelocitiesFps: acceptedVelocitiesFps }],
  });
  const baseline = baselineOf(document, own('chronographSession'));
  const before = baseline.acceptedVelocitiesFps!;
  const fields = fieldsIn(editForm(document, own('chronographSession'), baseline)!.lines);
  const field = fields.find(({ key }) => key === 'acceptedVelocitiesFps')!;
  const seen = seenIn({ ...document.settings, velocityUnit })(field);
  const texts = createSeenTexts();
  expect(texts.shown(seen, field.key, before)).toBe(shown);
  // The text that was shown, entered unchanged, gives back the very text of the baseline.
  // Otherwise just leaving the field would count as a change.
  expect(texts.entered(seen, field.key, shown, before)).toBe(before);
  expect(field.read(texts.entered(seen, field.key, typed, before))).toEqual(kept);
});

// 2713.9 isn't among the accepted readings, but it is how a raw one is shown, so the exact raw
// value is taken. The order is that of the typed text.
test('a round that counts again is typed as it is shown, and stays the one that was measured', () => {
  const [session] = workspace().chronographSessions;
  const measured = { rawVelocitiesFps: [2713.9107611548557, 2716], acceptedVelocitiesFps: [2716] };
  const document = workspace({ chronographSessions: [{ ...session!, ...measured }] });
  expect(read('chronographSession', { acceptedVelocitiesFps: '2716, 2713.9' }, document)).toMatchObject({
    acceptedVelocitiesFps: [2716, 2713.9107611548557],
  });
});

// Three rounds were fired, and a correction must not add a fourth. With 2690, 2701 and 2711
// accepted, 2701 takes the place of 2700. With only 2690 and 2711 accepted, 2700 stays among the
// raw ones as a round left out. In the last case 2690 is rejected, so 2712 can only be the
// corrected 2711.
test.each([
  ['corrects a velocity', '2690, 2701, 2711', '', [2690, 2701, 2711]],
  ['adds a round', '2690, 2700, 2711, 2705', '', [2690, 2700, 2711, 2705]],
  ['leaves one out', '2690, 2711', '', [2690, 2700, 2711]],
  ['leaves one out and corrects another', '2700, 2712', '2690', [2690, 2700, 2712]],
])('whoever %s of a set that was typed has fired no other rounds', (_, accepted, rejected, raw) => {
  const [session] = workspace().chronographSessions;
  const velocities = { rawVelocitiesFps: [2690, 2700, 2711], acceptedVelocitiesFps: [2690, 2700, 2711] };
  const typed = { acceptedVelocitiesFps: accepted, rejectedVelocitiesFps: rejected };
  // Only readings that were typed can be corrected this way. The other source keeps its raw
  // readings, whatever is entered.
  for (const [source, kept] of [
    ['manual', raw],
    ['garmin', velocities.rawVelocitiesFps],
  ] as const) {
    const document = workspace({ chronographSessions: [{ ...session!, ...velocities, source }] });
    expect(read('chronographSession', typed, document).rawVelocitiesFps).toEqual(kept);
  }
});

test('a session’s report is shown by the rounds that count, and isn’t changed by that', () => {
  const [session] = workspace().chronographSessions;
  // The stored report speaks of 2650 fps, while the one round that counts gives 2716. The figures
  // of its first line are told anew for showing, with a dash for both spreads, since one round has
  // none.
  const report = ['V0 mean 2650 fps, sample SD 6.4 fps, ES 12 fps.', 'Windy'];
  const figures = { meanFps: 2716, standardDeviationFps: 0, extremeSpreadFps: 0 };
  const edited = { ...session!, ...figures, acceptedVelocitiesFps: [2716], report };
  const document = workspace({ chronographSessions: [edited] });
  const shown = 'V0 mean 2716 fps, sample SD -, ES -.\nWindy';
  expect(baselineOf(document, own('chronographSession')).report).toBe(shown);
  // An untouched report is saved with its stored words, not with the figures that the form showed.
  // Once it is edited, the shown text counts, new figures included.
  expect(read('chronographSession', {}, document).report).toEqual(report);
  const typed = { report: `${shown} day` };
  expect(read('chronographSession', typed, document).report).toEqual(typed.report.split('\n'));
});

// The sign turns into a direction and the angle into clicks: -1.5 MOA at a quarter each is 6 down.
// In mil, 0.29 is about 0.997 MOA, which rounds to 4 clicks right, so the unit is converted before
// the clicks are counted.
test('a value is typed in the chosen unit', () => {
  const { settings } = workspace();
  const fieldIn = (kind: 'dopeRecord', key: string) =>
    fieldsIn(editForm(workspace(), own(kind), {})!.lines).find((field) => field.key === key);
  expect(fieldIn('dopeRecord', 'distanceM')?.unit).toBe('m');
  expect(fieldIn('dopeRecord', 'humidityPct')?.label).toBe('Humidity (%)');
  // What is dialled, by the default click of ¼ MOA.
  expect(fieldIn('dopeRecord', 'elevationMoa')?.note?.('-1,5')).toBe('Clicks of ¼ MOA: 6 DOWN');
  const wind = seenIn({ ...settings, angularUnit: 'mil' })(fieldIn('dopeRecord', 'windMoa')!).field;
  expect([wind.label, wind.note?.('0,29')]).toEqual(['Wind (MIL)', 'Clicks of ¼ MOA: 4 RIGHT']);
});

// A coefficient of 0 counts as not given, so its field may stay empty. The name is there and must
// not be removed.
test('only what a record says already is marked as required', () => {
  const [load] = workspace().loads;
  const document = workspace({ loads: [{ ...load!, publishedBcG7: 0 }] });
  const fields = fieldsIn(editForm(document, own('load'), {})!.lines);
  const isRequired = (key: string) => fields.find((field) => field.key === key)?.required;
  expect([isRequired('name'), isRequired('publishedBcG7')]).toEqual([true, false]);
});

// A new name alone may be a correction, and so may new notes. A new name together with another
// bullet weight looks like a different load, which would overwrite this one.
test.each<[Draft, boolean]>([
  [{ name: 'Match 2' }, false],
  [{ notes: 'Windy' }, false],
  [{ name: 'Sub 200', bulletWeightGrains: '200' }, true],
])('a load of which %j was entered may have been meant as another one: %s', (entered, isAsked) => {
  const baseline = baselineOf(workspace(), own('load'));
  const question = otherRecordQuestion(workspace(), own('load'), baseline, { ...baseline, ...entered });
  expect(question !== null).toBe(isAsked);
});

test.each([
  ['equipmentSetting', { title: 'Shoulder bump', value: '0.002' }, { title: 'Ram stop', value: '12' }],
  ['reloadBatch', { lot: 'A1', rounds: '50' }, { lot: 'B2', rounds: '100' }],
] as const)('the next %s that is typed over one doesn’t take its place unasked', (kind, before, now) => {
  const asked = (draft: Draft) => otherRecordQuestion(workspace(), own(kind), before, draft)?.title;
  // The first member of each pair is what the record is called. Changing that alone is a renaming
  // and isn't asked about, while changing it together with the value is. The question names the
  // record as it was before.
  const [[key, name] = ['', '']] = Object.entries(now);
  expect([asked(now), asked({ ...before, [key]: name })]).toEqual([
    `Change “${Object.values(before)[0]}”?`,
    undefined,
  ]);
});

// The rifle is now chambered for 6.5 Creedmoor, while the load is for .308 Winchester. Both new
// loads are asked about, but only one that keeps the old cartridge is said to be of no use in this
// rifle.
test('a load that is typed over one for the former barrel is said to be for that', () => {
  const rifles = [{ id: 'rifle', name: 'Tikka', caliber: '6.5 Creedmoor' }];
  const loads = [{ id: 'load', rifleId: 'rifle', name: 'Old', cartridge: '.308 Winchester' }];
  const document = workspace({ rifles, loads });
  const baseline = baselineOf(document, own('load'));
  const asked = (cartridge: string) =>
    otherRecordQuestion(document, own('load'), baseline, {
      ...baseline,
      name: 'New',
      bullet: 'F',
      cartridge,
    });
  expect(asked('.308 Winchester')?.message).toContain('can’t use a load for .308 Winchester');
  expect(asked('6.5 Creedmoor')?.message).not.toContain('can’t');
});

// An empty text and a missing one are the same to the comparison. Otherwise the texts are compared
// and not the numbers, so 1.5 and 1,5 count as a change.
test.each<[Draft, Draft, boolean]>([
  [{ notes: '' }, {}, false],
  [{ value: '1.5' }, { value: '1,5' }, true],
  [{}, { value: '1' }, true],
])('from %j to %j: changed is %s', (baseline, draft, changed) => {
  expect(editorFieldsChanged(baseline, draft)).toBe(changed);
});

// The warning stands with an empty draft, from what is stored alone: 41.7 and 41.8 gr against
// 41.2. The batch doesn't name a powder, so its load must tell which published charge applies to
// it.
test('a load and its batch say as long as they stand that they hold more than is published by now', () => {
  const published = {
    planId: 'plan-1',
    plan: 'Winter',
    rifleId: 'rifle',
    cartridge: '',
    bullet: '',
    powder: 'N 150',
  };
  const document = workspace({
    loads: [{ id: 'load', rifleId: 'rifle', powder: 'N 150', powderChargeGrains: 41.7 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', powderChargeGrains: 41.8 }],
    publishedCharges: [{ ...published, bulletWeightGrains: 140, mostGrains: 41.2 }],
  });
  const warningOf = (kind: PersonalItemKind) => editForm(document, own(kind), {})?.warning;
  expect(warningOf('load')).toMatch(/^41\.7 gr exceeds the published maximum of 41\.2 gr/);
  expect(warningOf('reloadBatch')).toMatch(/^41\.8 gr exceeds/);
  expect(warningOf('rifle')).toBe('');
});

// The published maximum and the load's own notes stand together at the charge, because a warning
// such as flat primers matters most to whoever is about to raise it.
test('whoever changes a load’s charge reads what it is compared with, and what was noted of these rounds', () => {
  const notes = 'flat primers at 41.2, go down';
  const document = workspace({
    loads: [{ id: 'load', ...OF_HARRIER, powderChargeGrains: 40.4, notes }],
    publishedCharges: [HARRIER_MOST],
  });
  const { lines } = editForm(document, own('load'), baselineOf(document, own('load')))!;
  const { hint } = fieldsIn(lines).find(({ key }) => key === 'powderChargeGrains')!;
  expect(hint).toMatch(
    /^The plan “Winter” gives 44 gr as the most for .*\nNOTED: “flat primers at 41\.2, go down”$/,
  );
});

// 432 gr is no charge, and 43.2 lies below the published 44, so it is offered. The stored 45 gr
// exceeds that maximum; the offer is made even though accepting it ends the warning about these
// rounds.
test('a charge without its point is offered with it, also where that takes a warning from its rounds', () => {
  const document = workspace({
    loads: [{ id: 'load', ...OF_HARRIER, powderChargeGrains: 43 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', powderChargeGrains: 45 }],
    publishedCharges: [HARRIER_MOST],
  });
  const typed = { powderChargeGrains: '432' };
  const lines = fieldsIn(editForm(document, own('reloadBatch'), typed)!.lines);
  const field = lines.find(({ key }) => key === 'powderChargeGrains')!;
  const beside = editedItem(document, own('reloadBatch'), typed);
  expect(judgeField(field, '432', beside, false)?.instead).toBe('43.2');
});

// The setting's value is a text with a decimal comma, so it has to be read as a number before it
// is compared. 43,5 equals the load's 43.5, while 42 differs and brings the warning.
test('a tool that is set for a load says when that has another charge by now', () => {
  const warningOf = (powderChargeGrains: number) => {
    const document = workspace({
      loads: [{ id: 'load', rifleId: 'rifle', powder: 'N 150', powderChargeGrains, bulletWeightGrains: 140 }],
      equipmentSettings: [
        {
          id: 'equipmentSetting',
          equipmentId: 'equipment',
          title: 'Charge behind 140 gr',
          value: '43,5',
          unit: 'gr',
          loadId: 'load',
        },
      ],
    });
    return editForm(document, own('equipmentSetting'), {})?.warning;
  };
  expect(warningOf(43.5)).toBe('');
  expect(warningOf(42)).toMatch(/^“43,5 gr” is written here, and its load has 42 gr by now/);
});

/**
 * Used by tests further up, which works because their bodies run only after the whole module has
 * been evaluated. A table given to test.each is read at once and couldn't use it above this line.
 */
const OF_HARRIER = {
  rifleId: 'rifle',
  cartridge: '.308 Winchester',
  bullet: 'Match',
  bulletWeightGrains: 175,
  powder: 'Harrier',
};
const HARRIER_MOST = { planId: 'p', plan: 'Winter', ...OF_HARRIER, mostGrains: 44 };

// 2.8 may be grams: 2.8 × 15.4324 = 43.21 gr, below the published 44, so it is offered as the
// correction. 2.95 g would be 45.53 gr and 4.53 with its point moved 45.3 gr, both above 44, so
// the owner has to state them as an answer. In the last row the maximum is for a 168 gr bullet and
// not for this load's 175, so 44.75 gr is offered plainly.
test.each<[PersonalItemKind, typed: string, mostFor: object, told: object]>([
  ...(['reloadBatch', 'load'] as const).flatMap((kind): [PersonalItemKind, string, object, object][] => [
    [kind, '2.8', {}, { instead: '43.21' }],
    [kind, '2.95', {}, { answer: { label: 'IT IS 45.53 GR', enters: '45.53' } }],
    [kind, '4.53', {}, { answer: { label: 'IT IS 45.3 GR', enters: '45.3' } }],
  ]),
  ['load', '2.9', { bulletWeightGrains: 168 }, { instead: '44.75' }],
])(
  'a %s takes %s for no charge in grains, whatever speaks against what is meant',
  (kind, typed, most, told) => {
    const charged = { ...OF_HARRIER, muzzleVelocityFps: 2600, powderChargeGrains: 43 };
    const document = workspace({
      loads: [{ id: 'load', ...charged }],
      reloadBatches: [{ id: 'reloadBatch', loadId: 'load', ...charged }],
      publishedCharges: [{ ...HARRIER_MOST, ...most }],
    });
    const stored = baselineOf(document, own(kind));
    const field = fieldsIn(editForm(document, own(kind), stored)!.lines).find(
      ({ key }) => key === 'powderChargeGrains',
    )!;
    const beside = editedItem(document, own(kind), { ...stored, powderChargeGrains: typed });
    // The unit is asked for in each of these cases; only the way in which the likely charge is put
    // forward differs.
    expect(judgeField(field, typed, beside, false)).toMatchObject({ needsUnit: 'grains', ...told });
  },
);

// The tested length comes from the recipe that the load was accepted with, 71 mm. 0.8 mm more is
// let pass, while 3 mm more is asked about.
test('a batch is asked about when its rounds are longer than those that its load was tested with', () => {
  const coal = { enteredText: '71', canonicalDecimal: '71', unit: 'mm' };
  const load = { id: 'load', acceptedLoadProvenance: { recipe: { coal } } };
  const batch = { id: 'reloadBatch', loadId: 'load', coalMm: 71 };
  const document = workspace({ loads: [load], reloadBatches: [batch] });
  const doubtOf = (typed: string) => {
    const field = fieldsIn(editForm(document, own('reloadBatch'), {})!.lines).find(
      ({ key }) => key === 'coalMm',
    )!;
    return field.doubt?.(field.read(typed), editedItem(document, own('reloadBatch'), { coalMm: typed }))
      ?.message;
  };
  expect(doubtOf('71.8')).toBeUndefined();
  expect(doubtOf('74')).toMatch(/^74 mm is 3 mm longer than those that its load was tested with, 71 mm/);
});

// The numbers say 41 gr everywhere, and only the words tell of 41.4. A warning must therefore come
// from reading the text, decimal comma included.
test.each<[PersonalItemKind, object]>([
  ['load', { name: 'Match · 41,4 gr' }],
  ['load', { notes: 'Best: 41,4 gr' }],
  ['reloadBatch', { lot: 'S1 41,4 gr' }],
  ['reloadBatch', { notes: 'alle 41,4 gr N150' }],
  ['equipmentSetting', { value: '41,4 gr', loadId: null }],
])('a %s with %j says so once less is published than its words tell of', (kind, words) => {
  const load = { id: 'load', rifleId: 'rifle', powder: 'N 150', powderChargeGrains: 41 };
  const batch = { id: 'reloadBatch', loadId: 'load', powderChargeGrains: 41 };
  const setting = {
    id: 'equipmentSetting',
    equipmentId: 'equipment',
    title: 'Measure',
    value: '41 gr',
    rifleId: 'rifle',
    loadId: 'load',
  };
  // Each record has its kind as its id, so the words go into the one record under test and the
  // others stay as they are.
  const written = (item: object & { id: string }) => (item.id === kind ? { ...item, ...words } : item);
  const warningWith = (mostGrains: number) => {
    const published = {
      planId: 'p',
      plan: 'Winter',
      rifleId: 'rifle',
      cartridge: '',
      bullet: '',
      powder: 'N 150',
    };
    const document = workspace({
      loads: [written(load)],
      reloadBatches: [written(batch)],
      equipmentSettings: [written(setting)],
      publishedCharges: [{ ...published, bulletWeightGrains: 140, mostGrains }],
    });
    return editForm(document, own(kind), {})?.warning;
  };
  // A charge equal to the published maximum doesn't exceed it. At 41.2 the stored 41 gr would
  // still pass, so it is the quoted text that is warned about.
  expect(warningWith(41.4)).toBe('');
  expect(warningWith(41.2)).toMatch(/^“41,4 gr” is written here, and 41\.2 gr is the most/);
});

// Clearing the 44 gr would leave a batch that seems to hold 41 gr throughout, although some rounds
// were recorded above the maximum of 42. Saying "not known" keeps the doubt on record and is
// accepted without a question.
test('of some rounds that were recorded with too much, nobody may know any more what they hold', () => {
  const recipe = { rifleId: 'rifle', cartridge: '', bullet: '', bulletWeightGrains: 140, powder: 'N 150' };
  const rounds = { loadId: 'load', powder: 'N 150', powderChargeGrains: 41, grainsOfSome: 44 };
  const document = workspace({
    loads: [{ id: 'load', ...recipe, powderChargeGrains: 41 }],
    reloadBatches: [{ id: 'reloadBatch', ...rounds }],
    publishedCharges: [{ planId: 'p', plan: 'Winter', ...recipe, mostGrains: 42 }],
  });
  const stored = baselineOf(document, own('reloadBatch'));
  const fields = fieldsIn(editForm(document, own('reloadBatch'), stored)!.lines);
  const asked = (grainsOfSome: string) => {
    const field = fields.find(({ key }) => key === 'grainsOfSome')!;
    const item = editedItem(document, own('reloadBatch'), { ...stored, grainsOfSome });
    return field.doubt!(field.read!(grainsOfSome), item)?.message;
  };
  expect(asked('')).toContain('recorded with 44 gr');
  expect(asked('not known')).toBeUndefined();
});

// Going from 20 to 40 rounds adds 20 whose charge nobody has stated. Fewer rounds raise no such
// question, and neither does a batch for which the charge of some rounds is entered already.
test('more rounds than were loaded came from elsewhere, and their owner is asked what those hold', () => {
  const document = workspace({
    loads: [{ id: 'load', powderChargeGrains: 43 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', rounds: 20, powderChargeGrains: 43 }],
  });
  const stored = baselineOf(document, own('reloadBatch'));
  const field = fieldsIn(editForm(document, own('reloadBatch'), stored)!.lines).find(
    ({ key }) => key === 'rounds',
  )!;
  const asked = (rounds: string, grainsOfSome = '') =>
    field.doubt!(
      field.read(rounds),
      editedItem(document, own('reloadBatch'), { ...stored, rounds, grainsOfSome }),
    );
  expect(asked('40')).toMatchObject({
    message: 'This batch had 20 rounds with 43 gr. What do the 20 added ones hold?',
    kept: 'ALL HOLD 43 GR',
    answers: [{ label: 'SOME HOLD ANOTHER CHARGE' }, { label: 'NOBODY KNOWS WHAT THEY HOLD' }],
  });
  expect([asked('18'), asked('40', '45')]).toEqual([undefined, undefined]);
});

// 42.6 gr in the notes exceeds the published 42, while the batch says 41. The number may be the
// charge of the whole batch or of some rounds, or nobody knows, and each answer writes into the
// field that fits.
test('what a batch’s notes say of its rounds can be their charge', () => {
  const recipe = { rifleId: 'rifle', cartridge: '', bullet: '', bulletWeightGrains: 140, powder: 'N 150' };
  const document = workspace({
    loads: [{ id: 'load', ...recipe, powderChargeGrains: 41 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', powder: 'N 150', powderChargeGrains: 41 }],
    publishedCharges: [{ planId: 'p', plan: 'Winter', ...recipe, mostGrains: 42 }],
  });
  const stored = baselineOf(document, own('reloadBatch'));
  const notes = 'the scale said 42.6 gr';
  const field = fieldsIn(editForm(document, own('reloadBatch'), stored)!.lines).find(
    ({ key }) => key === 'notes',
  );
  const askedWith = (powderChargeGrains: string) =>
    field!.doubt!(notes, editedItem(document, own('reloadBatch'), { ...stored, powderChargeGrains, notes }))!;
  const answers = [
    ['powderChargeGrains', '42.6'],
    ['grainsOfSome', '42.6'],
    ['grainsOfSome', 'not known'],
  ].map(([key, text]) => ({ into: [{ field: { key }, text }] }));
  expect(askedWith('41')).toMatchObject({ kept: 'THE CHARGE IS 41 GR', answers });
  // The words may be about other rounds than these, which have too much themselves.
  expect(askedWith('42.3')).toMatchObject({ kept: 'KEEP AS TYPED', answers });
});

// The name was typed but the weight is still that of the old bullet. The one answer enters both,
// since a name with the wrong weight would be compared with the wrong published charge.
test('another bullet that a batch’s words name is entered with its weight', () => {
  const recipe = {
    rifleId: 'rifle',
    cartridge: '',
    bullet: 'Vela SP',
    bulletWeightGrains: 150,
    powder: 'K 40',
  };
  const heavier = { ...recipe, bullet: 'Norrby 168 HPBT', bulletWeightGrains: 168 };
  const document = workspace({
    loads: [{ id: 'load', ...recipe, powderChargeGrains: 46 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', ...recipe, powderChargeGrains: 46 }],
    publishedCharges: [
      { planId: 'p', plan: 'Winter', ...recipe, mostGrains: 46.5 },
      { planId: 'q', plan: 'Summer', ...heavier, mostGrains: 43.5 },
    ],
  });
  const typed = { ...baselineOf(document, own('reloadBatch')), bullet: heavier.bullet };
  const fields = fieldsIn(editForm(document, own('reloadBatch'), typed)!.lines);
  const doubtAt = (key: string, draft: Draft) => {
    const field = fields.find((each) => each.key === key)!;
    return field.doubt?.(field.read!(draft[key] ?? ''), editedItem(document, own('reloadBatch'), draft));
  };
  const [answer] = doubtAt('bullet', typed)!.answers!;
  expect(answer).toMatchObject({
    label: expect.stringMatching(/^IT IS .*NORRBY 168 HPBT$/),
    into: [
      { field: { key: 'bullet' }, text: 'Norrby 168 HPBT' },
      { field: { key: 'bulletWeightGrains' }, text: '168' },
    ],
  });
  // With the weight corrected, the name raises no doubt any more. The charge does instead: 46 gr
  // was below the 46.5 for the old bullet but is above the 43.5 for the heavier one.
  const meant = { ...typed, bulletWeightGrains: '168' };
  expect(doubtAt('bullet', meant)).toBeUndefined();
  expect(doubtAt('powderChargeGrains', meant)?.message).toContain(
    '46 gr exceeds the published maximum of 43.5',
  );
});

test('the greatest charge that any round of a batch holds counts beside its notes, and its sheet’s copy follows the batch', () => {
  const recipe = { rifleId: 'rifle', cartridge: '', bullet: '', bulletWeightGrains: 140, powder: 'N 150' };
  const template = (layout: 'basic_summary' | 'individual_rounds') =>
    createReloadWorksheetTemplate({ layout, builtInFieldKeys: ['powder_charge'] });
  // One sheet has a row for each round and the other a single value for the batch. A value in a
  // row is a measurement of that round, while the single one is only a copy of the batch's charge.
  const weighed = { ...newBatch({ template: template('individual_rounds') }), intendedRoundCount: 20 };
  const copied = newBatch({ template: template('basic_summary') });
  // Gives two texts for the notes field: what the rounds count as, and the doubt about the words
  // "one got 0.5 more".
  const noted = (batch: typeof copied, typed: Draft) => {
    const row = storedBatchFromRecord({
      ...batch,
      id: 'reloadBatch',
      loadId: 'load',
      powderChargeGrains: 42,
    });
    const document = workspace({
      loads: [{ id: 'load', ...recipe, powderChargeGrains: 42 }],
      reloadBatches: [{ ...row, powder: 'N 150' }],
      publishedCharges: [{ planId: 'p', plan: 'Winter', ...recipe, mostGrains: 46.2 }],
    });
    const notes = 'one got 0.5 more';
    const draft = { ...baselineOf(document, own('reloadBatch')), ...typed, notes };
    const field = fieldsIn(editForm(document, own('reloadBatch'), draft)!.lines).find(
      ({ key }) => key === 'notes',
    )!;
    const item = editedItem(document, own('reloadBatch'), draft);
    return [field.counted?.(item)?.message, field.doubt?.(notes, item)?.message];
  };
  const place = { pageIndex: 1, rowIndex: 0, fieldKey: 'powder_charge' };
  // One round holds 46 gr though the batch says 42. Half a grain more than that gives 46.5, above
  // the published 46.2, whereas 42.5 would have passed unnoticed.
  const withHot = setManualReloadRoundValue(weighed, place, '46');
  expect(noted(withHot, {})).toEqual([
    expect.stringContaining('up to 46 gr N 150 behind'),
    expect.stringContaining('which may mean 46.5 gr'),
  ]);
  // The 44 gr entered for some rounds is less than the weighed 46, so the greater one still
  // counts.
  expect(noted(withHot, { grainsOfSome: '44' })[0]).toContain('up to 46 gr N 150 behind');
  // The sheet still says 42, but the batch is changed to 41, and that counts. 41.5 gr stays below
  // the maximum, so the words raise no doubt.
  const ofSheet = setManualReloadBatchValue(copied, 'powder_charge', '42');
  expect(noted(ofSheet, { powderChargeGrains: '41' })).toEqual([
    expect.stringContaining('count as 41 gr N 150 behind'),
    undefined,
  ]);
});

test('wherever words may be about known rounds, the most that is published for those stands beside them', () => {
  const recipe = {
    cartridge: '6.5 Creedmoor',
    bullet: 'ELD Match',
    bulletWeightGrains: 140,
    powder: 'N 150',
  };
  const load = { id: 'load', rifleId: 'rifle', name: 'Match', ...recipe, powderChargeGrains: 41 };
  const document = workspace({
    loads: [load],
    publishedCharges: [{ planId: 'p', plan: 'Winter', rifleId: 'rifle', ...recipe, mostGrains: 42 }],
  });
  // Collects the fields whose standing text names the published maximum while the form is
  // unchanged. These are the places where someone may write about rounds, so the maximum is in
  // view before a charge is written there.
  const toldAt = (kind: PersonalItemKind) => {
    const draft = baselineOf(document, own(kind));
    const item = editedItem(document, own(kind), draft);
    return fieldsIn(editForm(document, own(kind), draft)!.lines)
      .filter(({ counted }) => counted?.(item)?.message.includes('42 gr is the most'))
      .map(({ key }) => key);
  };
  expect(Object.fromEntries(personalItemKinds().map((kind) => [kind, toldAt(kind)]))).toEqual({
    load: ['name', 'notes'],
    reloadBatch: ['lot', 'notes'],
    dopeRecord: ['notes'],
    chronographSession: ['fileName'],
    // A press is set to no charge.
    equipmentSetting: ['notes'],
    rifle: ['notes'],
    ...{ component: [], equipment: [], reloadPhotoDraft: [] },
  });
});

// 41.7 gr in the name is within the published 42, so it is offered as the charge. 42.7 is asked
// about as well, but without an answer to press, because that would enter too much with one tap.
test('what a load is called can be its charge, and nobody is offered one that is too much', () => {
  const recipe = { rifleId: 'rifle', cartridge: '', bullet: '', bulletWeightGrains: 140, powder: 'N 150' };
  const document = workspace({
    loads: [{ id: 'load', ...recipe, powderChargeGrains: 41 }],
    publishedCharges: [{ planId: 'p', plan: 'Winter', ...recipe, mostGrains: 42 }],
  });
  const stored = baselineOf(document, own('load'));
  const fields = fieldsIn(editForm(document, own('load'), stored)!.lines);
  const asked = (name: string) =>
    fields.find(({ key }) => key === 'name')!.doubt!(
      name,
      editedItem(document, own('load'), { ...stored, name }),
    )!;
  expect(asked('Match 41.7 gr')).toMatchObject({
    kept: 'THE CHARGE IS 41 GR',
    answers: [
      { label: 'THE CHARGE IS 41.7 GR', into: [{ field: { key: 'powderChargeGrains' }, text: '41.7' }] },
    ],
  });
  expect(asked('Match 42.7 gr').answers).toBeUndefined();
});

// Goes through the fields by what they are and not by a list of names, so a text field that is
// added to a form later is tested, too, and fails here if it has no doubt about charges.
test.each(personalItemKinds().filter((kind) => kind !== 'reloadPhotoDraft'))(
  'whatever text of a %s tells of more powder than is published is asked about',
  (kind) => {
    const words = 'N 150 with 45.5 gr today';
    const charged = { powder: 'N 150', powderChargeGrains: 41 };
    const recipe = { rifleId: 'rifle', cartridge: '6.5 Creedmoor', bullet: 'Match', bulletWeightGrains: 140 };
    const published = { planId: 'p', plan: 'Winter', ...recipe, powder: 'N 150', mostGrains: 42 };
    const document = workspace({
      loads: [{ id: 'load', ...recipe, ...charged }],
      reloadBatches: [{ id: 'reloadBatch', loadId: 'load', ...charged }],
      dopeRecords: [DOPE],
      publishedCharges: [published],
    });
    const stored = baselineOf(document, own(kind));
    // Choices, fields with a keyboard of their own, dates and lists of velocities don't take free
    // words and are passed over. Of the rest, reading some words shows whether texts come out. A
    // report gives a list of lines, hence the flattening.
    const unasked = fieldsIn(editForm(document, own(kind), stored)!.lines).filter((field) => {
      if (field.options || field.keyboard || /date|velocities/i.test(field.label)) return false;
      const isText = [field.read('some words')].flat().every((value) => typeof value === 'string');
      return (
        isText &&
        !field.doubt?.(field.read(words), editedItem(document, own(kind), { ...stored, [field.key]: words }))
      );
    });
    expect(unasked.map(({ key }) => key)).toEqual([]);
  },
);

// A click value belongs to the scope that it was read from. A new scope with the old 0.1 is asked
// about, and a click entered along with it answers that. "Ridge 10x42" only completes the stored
// name, so it counts as the same scope.
test('a scope that is changed in the cabinet has its own click, or its owner says so', () => {
  const rifles = [{ id: 'rifle', name: 'Tikka', scope: 'Ridge 10x', clickUnit: 'mil', clickValue: 0.1 }];
  const document = workspace({ rifles });
  const doubtOf = (typed: Draft) => {
    const field = fieldsIn(editForm(document, own('rifle'), {})!.lines).find(({ key }) => key === 'scope')!;
    const draft = { ...baselineOf(document, own('rifle')), ...typed };
    return field.doubt?.(field.read(typed.scope!), editedItem(document, own('rifle'), draft))?.message;
  };
  expect(doubtOf({ scope: 'Hawk 4-16' })).toMatch(/^0\.1 MRAD was the click of Ridge 10x/);
  expect(doubtOf({ scope: 'Hawk 4-16', clickValue: '0.05' })).toBeUndefined();
  expect(doubtOf({ scope: 'Ridge 10x42' })).toBeUndefined();
});

// The record keeps centimetres, and beside yards the form shows inches: -7.62 / 2.54 = -3.
test('an impact is shown in inches beside yards, and asked about where it is off any target', () => {
  const document = workspace({ dopeRecords: [{ ...DOPE, impactVerticalCm: -7.62 }] });
  const draft = baselineOf(document, own('dopeRecord'));
  const { lines } = editForm(document, own('dopeRecord'), draft)!;
  const field = fieldsIn(lines).find(({ key }) => key === 'impactVerticalCm')!;
  const seen = seenIn({ ...document.settings, distanceUnit: 'yd' })(field);
  expect([seen.field.label, createSeenTexts().shown(seen, field.key, draft.impactVerticalCm!)]).toEqual([
    'Vertical (in)',
    '-3',
  ]);
  // The field itself is still in centimetres here, without the change of unit for showing. "Low"
  // makes the number negative, and 400 cm is off any target, so a tenth of it is offered with the
  // sign kept.
  expect(field.doubt?.(field.read('400 low'), {})?.instead).toBe('-40');
});
