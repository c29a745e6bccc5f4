/*
 * Checks how edits reach a stored record: which values are refused, what of the record stays, and
 * what changes or is asked when a part, a velocity or a click is replaced. Edits take two paths
 * here. Complete values go straight to updatePersonalItem, while typed text starts from
 * baselineOf, becomes a draft of strings and goes through withEntries. The second path needs the
 * baseline of the document as it was opened, because withEntries may be given a later document and
 * compares the draft with that baseline to know what was typed. The documents are made by
 * workspace, and TIME and LATER stand for the moments before and after an edit.
 */
import { describe, expect, test } from 'vitest';
import { createShooter } from '../../calibration/testing/outing';
import { COLLECTION_OF_KIND, getPersonalItem, type PersonalItemKind } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { catalogReferenceFromDetail } from '../../records/catalog/references';
import { loads } from '../../records/document-parts';
import { overruledText } from '../../records/join/replaced-values';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { catalogReply } from '../../records/testing/catalog-replies';
import { temperatureOfVelocity } from '../../records/velocity/velocity-time';
import { fieldsIn, judgeKnownField } from '../../ui/form/fields';
import { LATER, own, TIME, trashed, workspace } from '../testing/workspace';
import { baselineOf, editedItem, editForm, untouched, withEntry } from './edit-form';
import type { Draft } from './fields';
import { updatePersonalItem, withEntries } from './update-item';

/** Values that pass every rule of their kind. */
const SOUND: Partial<Record<PersonalItemKind, Record<string, unknown>>> = {
  rifle: {
    name: 'Match rifle',
    caliber: '6.5 Creedmoor',
    barrelLengthMm: 660,
    twistInches: 8,
    sightHeightMm: 50,
    zeroDistanceM: 100,
    clickUnit: 'mil',
    clickValue: 0.1,
  },
  load: {
    name: 'Match load',
    cartridge: '6.5 Creedmoor',
    bullet: 'ELD-M',
    powder: 'H4350',
    primer: 'CCI 450',
    brass: 'Lapua',
    bulletWeightGrains: 140,
    bcG7: 0.3,
    publishedBcG7: 0.31,
    muzzleVelocityFps: 2700,
    powderChargeGrains: 41.5,
  },
  component: { categoryCode: 'powder', name: 'H4350', values: [] },
  equipment: { category: 'Press', name: 'Press' },
  equipmentSetting: {
    title: 'Die position',
    value: '3.5',
    recordedAt: '2026-05-01',
    rifleId: 'rifle',
    loadId: 'load',
  },
  reloadBatch: { loadedAt: '2026-05-01', rounds: 50, powderChargeGrains: 41.5, annealCycle: null },
  dopeRecord: {
    observedAt: '2026-05-01T10:00',
    distanceM: 600,
    elevationMoa: 12.5,
    windMoa: -1,
    temperatureC: -5,
    pressureHpa: 900,
    humidityPct: 0,
    windSpeedKmh: 0,
    windFromClock: 12,
    impactVerticalCm: -3,
    impactHorizontalCm: 0,
  },
  chronographSession: {
    fileName: 'May.csv',
    capturedAt: '2026-05-01',
    rawVelocitiesFps: [2690, 2700, 2710],
    acceptedVelocitiesFps: [2690, 2700, 2710],
    rejectedVelocitiesFps: [],
    estimatedBcG7: null,
  },
};

/**
 * The changes are spread last, so a case names just the members it is about and the rest stays
 * sound. The result is the whole document, stamped with LATER so that updatedAt can be compared.
 */
const edited = (kind: PersonalItemKind, changes: object = {}, document: LocalData = workspace()) =>
  updatePersonalItem(document, own(kind), { kind, values: { ...SOUND[kind], ...changes } }, LATER);

// A row with two faults pins which one is told. An empty load name comes before a weight of -1,
// and a confirmed click of 0 before a published click of 0. In the chronograph row the blank file
// name is no fault, so the date is told. Keys of specifications differ by case: 'OAL' and 'oal'
// may stand together, and the second 'oal' is the duplicate.
test.each<[PersonalItemKind, object, string]>([
  ['rifle', { name: ' ' }, 'Rifle name is required.'],
  ['rifle', { caliber: '' }, 'Caliber or chambering is required.'],
  ['rifle', { barrelLengthMm: 0.5 }, 'Barrel length must be at least 1.'],
  ['rifle', { twistInches: Number.NaN }, 'Twist rate must be a valid number.'],
  ['rifle', { sightHeightMm: 201 }, 'Sight height must be no more than 200.'],
  ['rifle', { zeroDistanceM: 0 }, 'Zero distance must be at least 1.'],
  ['rifle', { clickValue: 10.5 }, 'Confirmed click value must be no more than 10.'],
  ['rifle', { scopeNominalClickValue: 0 }, 'Published click value must be at least 0.000001.'],
  ['rifle', { scopeNominalClickValue: 0, clickValue: 0 }, 'Confirmed click value must be at least 0.000001.'],
  ['load', { name: '', bulletWeightGrains: -1 }, 'Load name is required.'],
  ['load', { publishedBcG7: 0, bcG7: 0 }, 'Confirmed G7 BC must be at least 0.000001.'],
  ['load', { publishedBcG7: 2.1 }, 'Published G7 BC must be no more than 2.'],
  ['load', { muzzleVelocityFps: 299 }, 'Muzzle velocity must be at least 300.'],
  ['load', { bulletLengthInches: 0 }, 'Projectile length must be at least 0.000001.'],
  ['component', { categoryCode: '' }, 'Component category is required.'],
  ['component', { values: [{ fieldKey: ' ' }] }, 'Component value field is required.'],
  [
    'component',
    { values: [{ fieldKey: 'OAL' }, { fieldKey: 'oal' }, { fieldKey: 'oal' }] },
    "Component value 'oal' appears more than once.",
  ],
  [
    'component',
    { values: [{ fieldKey: 'oal', label: 'Length', value: Infinity }] },
    'Length must be a valid number.',
  ],
  ['equipment', { category: '' }, 'Equipment category is required.'],
  ['equipmentSetting', { value: '' }, 'Setting value is required.'],
  ['equipmentSetting', { recordedAt: '' }, 'Recorded date is required.'],
  ['equipmentSetting', { recordedAt: '2026-02-30' }, 'Recorded date must be a valid date or date-time.'],
  ['equipmentSetting', { loadId: 'lost' }, 'The selected load no longer exists.'],
  ['equipmentSetting', { rifleId: null }, 'The selected load must be linked to its own rifle.'],
  ['equipmentSetting', { rifleId: 'lost', loadId: null }, 'The selected rifle no longer exists.'],
  ['reloadBatch', { loadedAt: 'yesterday' }, 'Loaded date must be a valid date or date-time.'],
  ['reloadBatch', { rounds: 2.5 }, 'Rounds must be a whole number.'],
  ['reloadBatch', { annealCycle: -1 }, 'Anneal cycle must be at least 0.'],
  ['dopeRecord', { humidityPct: 101 }, 'Humidity must be no more than 100.'],
  ['dopeRecord', { windFromClock: 13 }, 'Wind clock must be no more than 12.'],
  [
    'chronographSession',
    { fileName: ' ', capturedAt: 'soon' },
    'Captured date must be a valid date or date-time.',
  ],
  ['chronographSession', { acceptedVelocitiesFps: [] }, 'Keep at least one accepted velocity.'],
  ['chronographSession', { rejectedVelocitiesFps: [2700, 0] }, 'Velocity must be at least 1.'],
  ['chronographSession', { estimatedBcG7: 0 }, 'Estimated G7 BC must be at least 0.000001.'],
])('%s: %j is refused', (kind, changes, message) => {
  // A plain string would accept any error that contains the text. This matcher wants the whole
  // message and the name of the error class too.
  expect(() => edited(kind, changes)).toThrow(
    expect.objectContaining({ name: 'PersonalItemEditError', message }),
  );
});

// The second column lists the fields whose absence stops a save; whatever else the form has may be
// empty.
test.each<[PersonalItemKind, string[]]>([
  ['rifle', ['name', 'caliber']],
  ['load', ['name', 'cartridge']],
  ['reloadBatch', ['loadedAt']],
])('a %s is saved without all that its own form can do without, and not without %j', (kind, needed) => {
  // The sound values are put on the stored records themselves, so the baseline has texts that can
  // be emptied.
  const base = workspace();
  const collection = COLLECTION_OF_KIND[kind];
  const document = workspace({ [collection]: base[collection].map((item) => ({ ...item, ...SOUND[kind] })) });
  const baseline = baselineOf(document, own(kind));
  // Empties the given fields as a user would, by typing nothing in them, and saves. The result is
  // normalized too, so a default that is filled in at that step would show up in the test as well.
  const emptied = (...keys: string[]) => {
    const draft = { ...baseline, ...Object.fromEntries(keys.map((key) => [key, ''])) };
    const entries = { ...untouched(baseline), draft };
    return normalizePersonalItemData(withEntries(document, own(kind), entries));
  };
  // These are emptied all at once, which also shows that no two of them need each other.
  const others = Object.keys(baseline).filter((key) => !needed.includes(key));
  // Reads the saved record back through its own form, so that a number left out and one that was
  // filled in can be told apart as text.
  const after = baselineOf(emptied(...others), own(kind));
  // Nothing is made up for what was measured, such as a usual velocity.
  const numbers = others.filter((key) => Number(baseline[key]) > 0);
  // Without this the next expectation could pass on an empty list, when no field held a positive
  // number to begin with.
  expect(numbers.length).toBeGreaterThan(1);
  expect(numbers.filter((key) => after[key] !== '')).toEqual([]);
  // Here each needed field is emptied alone, so the refusal can only come from that one.
  for (const key of needed) expect(() => emptied(key)).toThrow(/is required\.$/);
});

// The links are members that an edit cannot move. A setting keeps its equipment, for example,
// while its rifle and load are left out of the list because its form can change those.
test.each<[PersonalItemKind, string[]]>([
  ['rifle', []],
  ['load', ['rifleId']],
  ['component', []],
  ['equipment', []],
  ['equipmentSetting', ['equipmentId']],
  ['reloadBatch', ['loadId']],
  ['dopeRecord', ['rifleId', 'loadId']],
  ['chronographSession', ['loadId']],
])('an edited %s stays itself, with its lifecycle and %j', (kind, links) => {
  // The record is in the trash, so the test also shows that editing does not bring it back.
  const document = trashed(workspace(), kind);
  const kept = ['id', 'createdAt', ...links];
  // Tries to overwrite each kept member with 'other'. For kinds with links, this would point the
  // record at something that does not belong to it.
  const after = edited(kind, Object.fromEntries(kept.map((member) => [member, 'other'])), document);
  // Both lookups use the same target, so a changed id would already leave the second one without a
  // record.
  const [before, item] = [document, after].map((data) => getPersonalItem(data, own(kind)));
  for (const member of kept) expect(item).toHaveProperty(member, before![member as 'id']);
  expect(item).toMatchObject({ lifecycle: before!.lifecycle, updatedAt: LATER });
  // The document is marked along with the record: it gets the same time and is due to be
  // synchronized.
  expect(after).toMatchObject({ updatedAt: LATER, pendingSync: true });
});

// The minimum is 1 for both lengths. The stored 0 passes because the edit leaves it as it was,
// while a zero distance of 0 is new and is held to the rule.
test('a 0 that an older record holds may stay, but not come back', () => {
  const [rifle] = workspace().rifles;
  const document = workspace({ rifles: [{ ...rifle, barrelLengthMm: 0 }] });
  expect(edited('rifle', { barrelLengthMm: 0 }, document).rifles[0]?.barrelLengthMm).toBe(0);
  expect(() => edited('rifle', { zeroDistanceM: 0 }, document)).toThrow('Zero distance must be at least 1.');
});

describe('the click that the shooter confirmed', () => {
  const fact = (fieldKey: string, value: unknown) => ({ fieldKey, value });
  const scope = {
    researchKey: 'scope-1',
    categoryCode: 'scope',
    publishedFacts: [fact('scope.click_value', 0.25), fact('scope.adjustment_unit', 'moa')],
  };
  const [rifle] = workspace().rifles;
  // The click in force comes from the catalog here: 0.25 moa, as the two published facts say.
  const document = workspace({
    rifles: [{ ...rifle, scopeAdjustmentSource: 'catalog', catalogReferences: { scope } }],
  });
  // The click is looked at after normalizing, since that step could otherwise put the published
  // one back over what was saved.
  const saved = (changes: object) => normalizePersonalItemData(edited('rifle', changes, document)).rifles[0];

  test('counts from now on, also over a published one', () => {
    // 0.05 mil differs from the published 0.25 moa, so the source turns to manual.
    expect(saved({ clickUnit: 'mil', clickValue: 0.05 })).toMatchObject({
      clickUnit: 'mil',
      clickValue: 0.05,
      scopeAdjustmentSource: 'manual',
    });
  });

  test('leaves the published one in force when it was not touched', () => {
    // Saving the form sends the click along even if nobody touched it. The same unit and value
    // therefore must not count as a confirmation, or the rifle would lose its link to the
    // published click.
    expect(saved({ clickUnit: 'moa', clickValue: 0.25 })).toMatchObject({
      clickValue: 0.25,
      scopeAdjustmentSource: 'catalog',
    });
  });
});

describe('another part than the published one', () => {
  // Goes through a catalog reply, so the reference has the shape that a real choice from the
  // catalog gives it.
  const part = (category: string, name: string, facts: Record<string, unknown>) =>
    catalogReferenceFromDetail(catalogReply(category, name, facts));
  const scope = part('scope', 'Vantel 5-25', { 'scope.click_value': 0.25, 'scope.adjustment_unit': 'moa' });
  // The turret has no facts of its own. It is there to show that it leaves together with the scope
  // it came with.
  const turret = part('turret', 'Tall turret', {});
  const projectile = part('projectile', 'Karoo 140', { 'projectile.bc_g7': 0.3 });
  const [rifle] = workspace().rifles;
  const [load] = workspace().loads;
  const components = [
    { id: 'glass', name: 'Vantel 5-25', categoryCode: 'scope' },
    { id: 'karoo', name: 'Karoo 140', categoryCode: 'projectile' },
  ];
  // The rifle and the load each name a published part in three ways: by the text of the field, by
  // a catalog reference and by an attached component. A change of name has to keep the three in
  // step. The manualClickValue of 0 means that no click of the owner's is left to fall back on
  // when the scope goes.
  const document = workspace({
    components,
    rifles: [
      {
        ...rifle,
        scope: 'Vantel 5-25',
        scopeAdjustmentSource: 'catalog',
        manualClickValue: 0,
        scopeNominalClickUnit: 'moa',
        scopeNominalClickValue: 0.25,
        catalogReferences: { scope, turret },
        componentAttachments: [{ componentId: 'glass', role: 'scope', attachedAt: TIME }],
      },
    ],
    loads: [
      {
        ...load,
        ...SOUND.load,
        bullet: 'Karoo 140',
        publishedG7FactKey: 'projectile.bc_g7',
        catalogReferences: { projectile },
        componentAttachments: [{ componentId: 'karoo', role: 'projectile', attachedAt: TIME }],
      },
    ],
  });
  /** What becomes of the record, and what there is to say, after these entries in their order. */
  const typed = (kind: 'rifle' | 'load', entered: Draft | Draft[], known = document) => {
    // The baseline is taken before the first entry and stays the measure for what was typed,
    // however many entries follow.
    const baseline = baselineOf(known, own(kind));
    // The entries are applied one after another, because naming a part also changes other fields
    // and a later entry must meet those changes. A list of drafts is accepted so that the same
    // field can be typed twice, which one object could not express.
    const draft = [entered]
      .flat()
      .flatMap(Object.entries<string>)
      .reduce((current, [key, text]) => withEntry(known, own(kind), current, key, text), baseline);
    const after = withEntries(known, own(kind), { ...untouched(baseline), draft });
    // Judging needs the record as the draft would make it and as it was, since a question about a
    // value depends on whether its part changed.
    const [subject, before] = [draft, baseline].map((texts) => editedItem(known, own(kind), texts));
    const fields = fieldsIn(editForm(known, own(kind), draft)!.lines);
    // Collects what the user would read: the judgement of each field and its note. Notes of fields
    // with a numeric keyboard are left out, so the tests see just those about names. Fields with
    // nothing to say give an empty list, so an empty text means that nothing was asked.
    const said = fields.flatMap((field) => [
      judgeKnownField(field, draft[field.key]!, subject, before)?.message ?? [],
      (field.keyboard ? undefined : field.note?.(draft[field.key]!)) ?? [],
    ]);
    const item = getPersonalItem(after, own(kind)) as RifleProfile | LoadProfile;
    // Follows the attachment of the saved record to its component. With nothing attached in that
    // role the result is undefined.
    const partIn = (role: string) => {
      const attached = item.componentAttachments.find((attachment) => attachment.role === role);
      return after.components.find(({ id }) => id === attached?.componentId)?.name;
    };
    return { item, partIn, said: said.flat().join(' ') };
  };

  test('a scope takes nothing of the former one along, neither its click', () => {
    const { item, partIn, said } = typed('rifle', { scope: 'Old Meridian' });
    // The references are empty altogether, so the turret went too. The click falls to 0 instead of
    // staying at the 0.25 of the former scope.
    expect(item).toMatchObject({
      scopeAdjustmentSource: 'manual',
      clickValue: 0,
      catalogReferences: {},
      scopeNominalClickValue: undefined,
    });
    // No component had this name before, so saving must have added one and attached it in place of
    // the published scope.
    expect(partIn('scope')).toBe('Old Meridian');
    expect(said).toMatch('Enter what one click of this scope is.');
    // The same 0.25 as before, but typed after the new name. It then belongs to the new scope and
    // must be kept, although the text equals that of the baseline.
    const same = { clickValue: '0.25', scopeNominalClickValue: '0.25' };
    expect(typed('rifle', { scope: 'Old Meridian', ...same }).item).toMatchObject({
      clickValue: 0.25,
      scopeNominalClickValue: 0.25,
    });
    // A space at the end does not make it another scope.
    expect(typed('rifle', { scope: 'Vantel 5-25 ' }).item).toMatchObject({
      scopeAdjustmentSource: 'catalog',
    });
  });

  test('a bullet is the part that load development begins from, and has nothing of what was published of the former', () => {
    // The weight is typed before the name, and naming the bullet must not wipe it. The velocity
    // stays too, as it belongs to the load, while both ballistic coefficients go back to 0.
    const sandveld = typed('load', { bulletWeightGrains: '147', bullet: 'Sandveld 147' });
    expect(sandveld.item).toMatchObject({
      catalogReferences: {},
      publishedG7FactKey: undefined,
      bulletWeightGrains: 147,
      bulletLengthInches: undefined,
      bcG7: 0,
      publishedBcG7: 0,
      muzzleVelocityFps: 2700,
    });
    expect(sandveld.partIn('projectile')).toBe('Sandveld 147');
    expect(sandveld.said).toMatch('Projectile identity changed manually.');
    // Typing passes through 'Karoo', which is another bullet, before the full name stands again.
    // Everything published must then be back. The time and the attachments are left out of the
    // comparison because saving may renew them.
    const { updatedAt: _, componentAttachments: __, ...stored } = document.loads[0]!;
    expect(typed('load', [{ bullet: 'Karoo' }, { bullet: 'Karoo 140' }]).item).toMatchObject(stored);
    // Its owner's bullet has what was entered for it, before the published one came.
    const own = { bullet: 'Own 139', bulletWeightGrains: 139, bcG7: 0.29 };
    // What the published bullet replaced is kept under replaced, with by naming the part that took
    // over. Typing the former name brings back its 139 gr and 0.29. In this test own is that
    // bullet and hides the imported function, which typed still uses.
    const replaced = { projectile: { by: projectile.researchKey, own, chosen: {} } };
    const known = workspace({ loads: [{ ...document.loads[0], replaced }] });
    expect(typed('load', { bullet: 'Own 139' }, known).item).toMatchObject({ ...own, catalogReferences: {} });
    // A G7 typed over the published one cuts just the tie to the published fact; the bullet itself
    // is still the one from the catalog.
    expect(typed('load', { publishedBcG7: '0.32' }).item).toMatchObject({
      catalogReferences: { projectile },
      publishedG7FactKey: undefined,
    });
  });

  test('a published G7 that the owner typed is asked about beside another bullet of the same weight', () => {
    // Without the reference and the fact key, the 0.31 counts as something the owner typed. It
    // therefore is not cleared with the bullet, and has to be asked about.
    const { catalogReferences: _, publishedG7FactKey: __, ...load } = document.loads[0]!;
    const known = workspace({ loads: [load] });
    const question = '0.31 was the published G7 of 140 gr Karoo 140. Is it published for this bullet, too?';
    const ofOwn = '0.3 was the G7 of 140 gr Karoo 140. Is it right for this bullet?';
    const ofLoad =
      'In this load, 2700 fps was the velocity with 41.5 gr H4350 behind 140 gr Karoo 140. Is it right with 41.5 gr H4350 behind 140 gr Sandveld 140? 41.5 gr was the charge of 140 gr Karoo 140. Is it right for this bullet?';
    // The comparison is exact, so it also fixes the order: published G7, own G7, velocity, then
    // charge.
    expect(typed('load', { bullet: 'Sandveld 140' }, known).said).toBe(`${question} ${ofOwn} ${ofLoad}`);
    const found = { muzzleVelocityFps: '2680', powderChargeGrains: '41' };
    const corrected = { bullet: 'Sandveld 140', publishedBcG7: '0.32', bcG7: '0.315', ...found };
    // Each value in question was given anew here, which answers it. In the next case the name
    // differs by case and a space alone, so it is the same bullet and nothing is asked.
    expect(typed('load', corrected, known).said).toBe('');
    expect(typed('load', { bullet: 'karoo 140 ', notes: 'Flat' }, known).said).toBe('');
  });

  test('a published chambering goes with the caliber that was typed in its place', () => {
    const cartridge = part('cartridge_chambering', '6.5 Creedmoor', {});
    // The chambering is the one published part left on this rifle, so what happens to it cannot be
    // confused with the scope.
    const chambered = { ...document.rifles[0]!, caliber: '6.5 Creedmoor', catalogReferences: { cartridge } };
    const known = workspace({ rifles: [chambered] });
    const publishedWith = (changes: Readonly<Record<string, string>>) =>
      typed('rifle', changes, known).item.catalogReferences;
    expect(publishedWith({ notes: 'Windy' })).toHaveProperty('cartridge');
    expect(publishedWith({ caliber: '.308 Winchester' })).not.toHaveProperty('cartridge');
  });

  test('a scope whose click another rifle has otherwise is asked about, however the two came together', () => {
    const { catalogReferences: _, ...published } = document.rifles[0]!;
    // The rifle starts without a scope, so that naming one is what brings the two different clicks
    // together.
    const rifle = { ...published, scope: '', scopeAdjustmentSource: 'manual', manualClickValue: 0.25 };
    const click = { manualClickUnit: 'mil', manualClickValue: 0.1 };
    const other = { ...rifle, ...click, id: 'other', name: 'Bergrose', scope: 'Vantel' };
    const known = workspace({ rifles: [rifle, other] });
    const question =
      'One click is ¼ MOA here, and Bergrose has 0.1 MRAD for the same Vantel. Correct the one that is wrong.';
    expect(typed('rifle', { scope: 'Vantel' }, known).said).toBe(question);
    // The unit is read from the same text as the number. With 0.1 mil the rifle agrees with the
    // other one, and the question is gone.
    expect(typed('rifle', { scope: 'Vantel', clickValue: '0.1 mil' }, known).said).toBe('');
    const saved = workspace({ rifles: [{ ...rifle, scope: 'Vantel' }, other] });
    // The contradiction was stored already and this edit touches neither scope nor click, so a
    // user who only adds a note is not bothered with it.
    expect(typed('rifle', { notes: 'Windy' }, saved).said).toBe('');
  });
});

test('only a specification that changed gets a new time', () => {
  const values = [
    { fieldKey: 'weight', value: 140, unit: 'gr', origin: 'measured', updatedAt: TIME },
    { fieldKey: 'length', value: 1.4, origin: 'measured', updatedAt: TIME },
    { fieldKey: 'gone', value: 1, origin: 'measured', updatedAt: TIME },
  ];
  const document = workspace({ components: [{ id: 'component', name: 'Bullet', values }] });
  const [weight, length] = values;
  // The weight changes from 140 to 142. The length gets a unit of null where none was stored,
  // which counts as the same. The third value is left out.
  const entered = {
    values: [
      { ...weight, value: 142 },
      { ...length, unit: null },
    ],
  };
  // The length comes back with its former time, since a missing unit and null compare as equal.
  // The value that was left out is not restored.
  expect(edited('component', entered, document).components[0]?.values).toEqual([
    { ...weight, value: 142, updatedAt: LATER },
    length,
  ]);
});

// The deviation is that of a sample: the readings lie -10, 0 and 10 from the mean, so 200 divided
// by 2 is 100, and its root is 10. A single reading gives 0, where dividing by one less than the
// count would give no number.
test.each([
  [[2690, 2700, 2710], 0.3, { meanFps: 2700, standardDeviationFps: 10, extremeSpreadFps: 20 }],
  [[2700], null, { meanFps: 2700, standardDeviationFps: 0, extremeSpreadFps: 0, bcDifferencePct: null }],
])('the statistics of %j follow from the readings', (acceptedVelocitiesFps, estimatedBcG7, expected) => {
  // The mean of 1 is sent along to show that it is calculated anew and not taken from the edit.
  const changes = { acceptedVelocitiesFps, estimatedBcG7, meanFps: 1 };
  const [session] = edited('chronographSession', changes).chronographSessions;
  expect(session).toMatchObject(expected);
  if (estimatedBcG7) expect(session?.bcDifferencePct).toBeCloseTo(20);
});

test.each<[string, PersonalItemKind, LocalData, string]>([
  [
    'a photo review',
    'reloadPhotoDraft',
    workspace(),
    'Photo-review records are edited in the reloading photo-review workflow.',
  ],
  ['an item that is gone', 'load', workspace({ loads: [] }), 'This item no longer exists.'],
  ["another kind's edit", 'rifle', workspace(), 'The editor type does not match this item.'],
])('refuses %s', (_, kind, document, message) => {
  // The edit is the same for each row, and its empty values would fail the rules of a load. That
  // these messages come instead shows that target and kind are checked first. The photo draft also
  // has another kind than the edit, yet gets its own message.
  const edit = { kind: 'load' as const, values: {} };
  expect(() => updatePersonalItem(document, own(kind), edit)).toThrow(message);
});

test('a batch is changed in its worksheet too', () => {
  const loadedAt = '2026-05-01';
  const [batch] = workspace().reloadBatches;
  const document = edited(
    'reloadBatch',
    { coalMm: 71 },
    workspace({ reloadBatches: [{ ...batch, loadedAt }] }),
  );
  // The overall length stands both on the batch and as the first cell of its worksheet, and the
  // two must agree. The other cells may hold anything, but their number is checked, as arrays have
  // to match in length.
  expect(document.reloadBatches).toMatchObject([
    {
      coalMm: 71,
      recordV2: {
        intendedRoundCount: 50,
        cells: [{ fieldKey: 'coal', proposed: 71 }, {}, {}, {}, {}, {}, {}],
      },
    },
  ]);
});

test('an editor writes only what was typed, and tells what gave way', () => {
  const target = own('load');
  const opened = updatePersonalItem(workspace(), target, { kind: 'load', values: SOUND.load! }, TIME);
  const baseline = baselineOf(opened, target);
  const elsewhere = { ...SOUND.load, notes: 'windy', bcG7: 0.32, muzzleVelocityFps: 2710 };
  // Stands for a save from elsewhere while the editor is open: it changes the notes, the G7 and
  // the velocity after the baseline was taken.
  const now = updatePersonalItem(opened, target, { kind: 'load', values: elsewhere }, LATER);

  // The draft is based on the document as opened but saved into the later one.
  const saved = (typed: Draft) =>
    withEntries(now, target, { ...untouched(baseline), draft: { ...baseline, ...typed } });
  // The charge was changed here and nowhere else, so it joins the later values and nothing gives
  // way.
  const charged = saved({ powderChargeGrains: '42' });
  expect(getPersonalItem(charged, target)).toMatchObject({ ...elsewhere, powderChargeGrains: 42 });
  expect(charged.overruledEdits).toEqual([]);

  // The velocity was 2700 when opened, became 2710 elsewhere and is typed as 2720 here. The typed
  // one stands, and the 2710 is noted as overruled so that the user can be told.
  const measured = saved({ muzzleVelocityFps: '2720' });
  expect(getPersonalItem(measured, target)).toMatchObject({ ...elsewhere, muzzleVelocityFps: 2720 });
  expect(measured.overruledEdits.map((edit) => overruledText(measured, edit))).toEqual([
    expect.stringMatching(/twice\. Muzzle velocity: 2720\u00a0fps stands now, not 2710\u00a0fps\.$/),
  ]);
});

const specified = (bcG7: number, lengthIn: number) => ({
  values: [
    { fieldKey: 'bc_g7', value: bcG7, unit: null, origin: 'measured' },
    { fieldKey: 'projectile_length_in', value: lengthIn, unit: 'in', origin: 'measured' },
  ],
});

// The columns are what was stored, what is typed here, what changed elsewhere and what must
// result. In the first row both changes fall in the same list of specifications. They are still
// merged value by value: 0.31 from here and 1.3 from elsewhere.
test.each<[PersonalItemKind, object, Draft, object, object]>([
  [
    'component',
    specified(0.3, 1.2),
    { 'componentValue.bc_g7': '0.31' },
    specified(0.3, 1.3),
    specified(0.31, 1.3),
  ],
  [
    'equipmentSetting',
    { value: '41' },
    { title: 'Measure' },
    { value: '40' },
    { title: 'Measure', value: '40' },
  ],
  [
    'rifle',
    { barrelLengthMm: 660 },
    { twistInches: '9' },
    { barrelLengthMm: 500 },
    { twistInches: 9, barrelLengthMm: 500 },
  ],
])(
  'what nobody typed of a %s follows it: %j, then %j here and %j elsewhere',
  (kind, stored, typed, elsewhere, saved) => {
    const documentWith = (members: object) => {
      const collection = COLLECTION_OF_KIND[kind];
      const items = workspace()[collection].map((item) => ({ ...item, ...SOUND[kind], ...members }));
      return workspace({ [collection]: items });
    };
    // The baseline comes from the stored values, while the entries are applied to the document
    // that was changed elsewhere.
    const baseline = baselineOf(documentWith(stored), own(kind));
    const entries = { ...untouched(baseline), draft: { ...baseline, ...typed } };
    const after = withEntries(documentWith(elsewhere), own(kind), entries);
    expect(getPersonalItem(after, own(kind))).toMatchObject(saved);
    // No field was changed on both sides, so there is nothing to tell.
    expect(after.overruledEdits).toEqual([]);
  },
);

test('the record of a shot is changed only by correcting its result', () => {
  const shooter = createShooter();
  const { dopeRecord } = shooter.enterResult(shooter.fire(300), { impactVertical: '-7.8' });
  const document = workspace({ calibration: shooter.ledger, dopeRecords: [dopeRecord!] });
  const target = { kind: 'dopeRecord', id: dopeRecord!.id } as const;
  // The form itself names the action that changes such a record, and the same rule holds below
  // when an edit gets past the form with sound values.
  expect(editForm(document, target, {})?.changedBy).toBe('CORRECT RESULT');
  const edit = { kind: 'dopeRecord', values: { ...SOUND.dopeRecord, impactVerticalCm: 20 } } as const;
  expect(() => updatePersonalItem(document, target, edit, LATER)).toThrow(
    'This record follows from the result of a shot. Correct that to change any of it.',
  );
});

test('a temperature is that of the velocity that it was entered beside, and counts again with that', () => {
  // Runs the step that compares the loads before and after a change, for a velocity that did not
  // come in through the editor.
  const stored = (document: LocalData, before: LocalData) => loads.edited!(before.loads, document.loads)[0]!;
  const asEntered = edited('load', { muzzleVelocityTemperatureC: 21 });
  // Changes the velocity and leaves the temperature alone, as when a measured velocity is applied
  // to the load.
  const applied = (fps: number, { loads: [load] }: LocalData): LocalData => {
    const changed = { ...asEntered, loads: [{ ...load!, muzzleVelocityFps: fps }] };
    return { ...changed, loads: [stored(changed, { ...asEntered, loads: [load!] })] };
  };
  const toldC = ({ loads: [load] }: LocalData) => temperatureOfVelocity(load!);
  const measured = applied(2760, asEntered);
  const again = edited('load', { muzzleVelocityFps: 2760, muzzleVelocityTemperatureC: 21 }, measured);
  // The 21 degrees were entered beside 2700 fps. At 2760 they say nothing, so the result is null;
  // back at 2700 they count again. Entered anew beside 2760, they count for that velocity.
  expect([asEntered, measured, applied(2700, measured), again].map(toldC)).toEqual([21, null, 21, 21]);
});

test('the editor of a load shows how warm it was for its velocity of now, and keeps that with the shots', () => {
  const measured = (id: string, meanFps: number, temperatureC?: number) => ({
    ...{ ...workspace().chronographSessions[0]!, id, loadId: 'load', meanFps, createdAt: TIME },
    ...{ acceptedVelocitiesFps: [meanFps], facts: { firedOn: '2026-04-30', temperatureC } },
  });
  // The cold session gives its own temperature. The warm one has none, and the 30 degrees that
  // belong to its 2718 fps stand on the load alone.
  const chronographSessions = [measured('cold', 2676, 5), measured('warm', 2718)];
  const former = { muzzleVelocityTemperatureC: 30, temperatureOfFps: 2718 };
  const [load] = workspace().loads;
  const document = workspace({
    loads: [{ ...load!, ...former, muzzleVelocityFps: 2676 }],
    chronographSessions,
  });
  const baseline = baselineOf(document, own('load'));
  // The load is at 2676 fps now, so the 5 degrees of the cold session are shown and not the 30 on
  // the load.
  expect(baseline.muzzleVelocityTemperatureC).toBe('5');
  const draft = { ...baseline, muzzleVelocityTemperatureC: '6' };
  const corrected = withEntries(document, own('load'), { ...untouched(baseline), draft });
  const atC = corrected.chronographSessions.map(
    ({ facts }) => (facts as { temperatureC: number }).temperatureC,
  );
  // The correction lands in the session that the velocity came from. The 30 degrees move to the
  // warm session, as they would be lost once the load tells the temperature of 2676 fps.
  expect(atC).toEqual([6, 30]);
});

test.each<[string, object, number | undefined]>([
  ['only the session', {}, 5],
  ['the load otherwise', { muzzleVelocityTemperatureC: 15 }, 5],
  ['the load for a former velocity', { muzzleVelocityTemperatureC: 30, temperatureOfFps: 2718 }, 5],
])('a note that is corrected changes no temperature where %s says one', (_, said, temperatureC) => {
  const [load] = workspace().loads;
  const [known] = workspace().chronographSessions;
  const session = {
    ...{ ...known!, loadId: 'load', meanFps: 2676, createdAt: TIME, acceptedVelocitiesFps: [2676] },
    facts: { firedOn: '2026-04-30', temperatureC },
  };
  // The session matches the velocity of the load in each row; the rows differ in what the load
  // itself says of a temperature.
  const document = workspace({
    loads: [{ ...load!, muzzleVelocityFps: 2676, ...said }],
    chronographSessions: [session],
  });
  const baseline = baselineOf(document, own('load'));
  const draft = { ...baseline, notes: 'Clean brass.' };
  const corrected = withEntries(document, own('load'), { ...untouched(baseline), draft });
  const { muzzleVelocityTemperatureC, temperatureOfFps } = corrected.loads[0]!;
  // The editor shows a temperature here that nobody typed. Saving a note must not write it to the
  // load or back to the session.
  expect(corrected.chronographSessions).toEqual([session]);
  // Both members start as undefined and the row overrides what it says, so the first row also
  // proves that the load did not take over the 5 degrees.
  expect({ muzzleVelocityTemperatureC, temperatureOfFps }).toEqual({
    ...{ muzzleVelocityTemperatureC: undefined, temperatureOfFps: undefined },
    ...said,
  });
});
