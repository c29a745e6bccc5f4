import { describe, expect, test, vi } from 'vitest';
import { CATALOG_CATEGORY_BY_ROLE, partKind } from '../catalog/categories';
import { SCOPE_CLICK } from '../catalog/facts';
import { ensureManualComponent, mergeComponentEditorValues } from '../parts/components';
import { keptByUsers } from '../parts/part-users';
import type {
  CatalogReference,
  ClickUnit,
  ComponentRecord,
  ComponentValue,
  LoadProfile,
  RifleProfile,
} from '../record-types';
import { normalizeComponents } from '../repair/component';
import { normalizeRifles } from '../repair/rifle';
import { scopesPutOn } from '../rifle/mounted';
import { catalogReply } from '../testing/catalog-replies';
import { memoryDocuments } from '../testing/memory-documents';
import { assumesTwistDirection } from './base-rifle';
import { componentSaving, PART_TYPES } from './component-form';
import { asNewRecord, measuredElsewhere } from './next-record';
import { draftOf, draftOfRecord } from './record-form';
import {
  emptyRifleForm,
  RIFLE_SETUP,
  type RifleForm,
  rifleFormOf,
  SCOPE,
  type SeenRifle,
} from './rifle-form';
import {
  PERSONAL_PART_ROLES,
  type RiflePartRole,
  removeRiflePart,
  selectPersonalPart,
  selectRiflePart,
} from './rifle-parts';
import { rifleSaving } from './rifle-saving';
import {
  chooseManualClickIncrement,
  chooseManualClickUnit,
  clickInForce,
  enterCustomManualClickIncrement,
  enterRifleText,
  returnToManualScope,
  withOwnClick,
} from './rifle-scope';
import { saveDraft } from './save-record';

const named = { ...emptyRifleForm(), name: 'R', caliber: '6.5 Creedmoor' };

const clicking = (form: RifleForm, unit: ClickUnit, click: string) =>
  chooseManualClickIncrement(chooseManualClickUnit(form, unit), click);
const quarter = clicking(named, 'moa', '0.25');
const tenth = clicking(named, 'mil', '0.1');

const scopeFacts = { 'scope.click_value': 0.1, 'scope.adjustment_unit': 'mil' };

function select(form: RifleForm, ...parts: [RiflePartRole, ReturnType<typeof catalogReply>][]): RifleForm {
  return parts.reduce((current, [role, reply]) => selectRiflePart(current, role, reply).form, form);
}

const scoped = select(
  quarter,
  ['scope', catalogReply('scope_variant', 'Ridge 5-25', scopeFacts)],
  ['reticle', catalogReply('reticle', 'Ridge tree')],
);

test.each([
  [{ ...named, caliber: ' ' }, 'Missing details'],
  [{ ...named, manualClickValue: '0' }, 'Invalid manual click increment'],
  [{ ...named, manualClickValue: '10.5' }, 'Invalid manual click increment'],
  [{ ...named, manualClickValue: 'abc' }, 'Invalid manual click increment'],
  [{ ...named, manualClickValue: '0,25' }, undefined],
  [{ ...named, manualClickValue: '1/8' }, undefined],
  [{ ...named, manualClickValue: '10' }, undefined],
  [named, undefined],
])('%#: a rifle that can’t be saved says %j', (form, title) => {
  expect(rifleSaving.refusal(form, memoryDocuments().latest())?.title).toBe(title);
});

describe('the click setting', () => {
  test('follows the manual choices', () => {
    const mil = chooseManualClickUnit(named, 'mil');
    expect(clickInForce(mil)).toEqual({ clickUnit: 'mil', clickValue: '' });
    expect(clickInForce(chooseManualClickIncrement(mil, '0.05')).clickValue).toBe('0.05');
    const fine = chooseManualClickIncrement(mil, '0.05');
    const slips = (['moa', 'mil', 'moa', 'mil'] as const).reduce(chooseManualClickUnit, fine);
    expect(clickInForce(slips)).toEqual({ clickUnit: 'mil', clickValue: '0.05' });
    const custom = chooseManualClickIncrement(fine, 'custom');
    expect(clickInForce(custom).clickValue).toBe('0.05');
    expect(clickInForce(enterCustomManualClickIncrement(custom, '0,07')).clickValue).toBe('0,07');
    expect(clickInForce(enterCustomManualClickIncrement(custom, '1/8')).clickValue).toBe('0.125');
  });

  test('is the published one while there is a whole one', () => {
    expect(clickInForce(scoped)).toMatchObject({ clickUnit: 'mil', clickValue: 0.1 });
    const turret = catalogReply('turret', 'Bare turret', { 'turret.click_value': 0.25 });
    const withTurret = selectRiflePart(scoped, 'turret', turret);
    expect(clickInForce(withTurret.form)).toMatchObject({ clickUnit: 'mil', clickValue: 0.1 });
    expect(withTurret.status).toMatch(/^The selected turret has no complete published click value/);
    const bareScope = selectRiflePart(scoped, 'scope', catalogReply('scope_variant', 'Bare'));
    expect(bareScope.form).toMatchObject({
      scope: 'Bare',
      scopeAdjustmentSource: 'manual',
      nominalClickValue: '',
    });
    expect(clickInForce(bareScope.form)).toEqual({ clickUnit: 'moa', clickValue: '0.25' });
    expect(Object.keys(bareScope.form.catalogReferences)).toEqual(['scope']);
  });

  test.each([
    [quarter, /published 0.1 MRAD in place of your .+ MOA/],
    [tenth, /^undefined$/],
    [named, /^undefined$/],
  ])('%#: gives way to a published one only with a word', (form, said) => {
    const { status } = selectRiflePart(form, 'scope', catalogReply('scope_variant', 'Ridge', scopeFacts));
    expect(String(status)).toMatch(said);
  });

  test.each([
    [
      'the same name with blanks around it',
      enterRifleText(scoped, 'scope', ' Ridge 5-25 ').form,
      ['scope', 'reticle'],
      0.1,
    ],
    ['another name', enterRifleText(scoped, 'scope', 'Ridge 5-2').form, [], '0.25'],
    ['the return to a manual scope', returnToManualScope(scoped), [], '0.25'],
  ])('after %s', (_, form, roles, clickValue) => {
    expect(Object.keys(form.catalogReferences)).toEqual(roles);
    expect(clickInForce(form).clickValue).toBe(clickValue);
  });

  test('a published scope goes with its name, also where the keyboard has put a blank behind that', () => {
    const { form } = enterRifleText(scoped, 'scope', 'Ridge 5-25 ');
    expect(returnToManualScope(form).scope).toBe('');
  });

  test.each([
    ['Ridge 5-25 ', scoped, undefined],
    ['Ridge 5-25 FFP', scoped, 'Clicks now count as ¼ MOA: check them.'],
    ['Ridge 5-25 FFP', { ...scoped, manualClickValue: '' }, 'Enter what one click of this scope is.'],
    ['Ridge 5-25 FFP', clicking(scoped, 'mil', '0.1'), undefined],
  ])('never changes unsaid with the scope’s name: %#', (name, form, next) => {
    const told = next && `The published 0.1 MRAD click went with the scope’s old name. ${next}`;
    expect(enterRifleText(form, 'scope', name).status).toBe(told);
  });
});

test.each([
  ['another cartridge', '.308 Winchester', []],
  ['another name for the same', '6,5 creedmoor', ['cartridge']],
])('a published chambering and %s: a rifle has one caliber', (_, caliber, roles) => {
  const chosen = select(named, ['cartridge', catalogReply('cartridge_chambering', '6.5 Creedmoor')]);
  const { form } = enterRifleText(chosen, 'caliber', caliber);
  expect([form.caliber, Object.keys(form.catalogReferences)]).toEqual([caliber, roles]);
});

describe('a published rifle', () => {
  const whole = {
    'rifle.chambering': '.308 Win',
    'barrel.length_mm': '609,6',
    'rifle.twist_rate_in': '1 : 7,50',
    'rifle.twist_direction': 'Left-hand',
  };

  test('fills the form and takes with it what belonged to the old one', () => {
    const attachment = { componentId: 'c', attachedAt: '' };
    const old: RifleForm = {
      ...select(
        scoped,
        [
          'barrel',
          catalogReply('barrel_variant', 'Old barrel', {
            'barrel.length_mm': 700,
            'barrel.twist_rate_in': '1:8',
          }),
        ],
        ['cartridge', catalogReply('cartridge_chambering', '6 Dasher')],
      ),
      componentAttachments: [
        { ...attachment, role: ' Barrel' },
        { ...attachment, role: 'mount' },
      ],
    };
    expect(old).toMatchObject({ caliber: '6 Dasher', barrel: '700', twist: '8' });
    const { form, status, notice } = selectRiflePart(
      old,
      'rifle',
      catalogReply('rifle_variant', 'Veld', whole),
    );
    expect(form).toMatchObject({
      name: 'Veld',
      make: 'Karoo',
      caliber: '.308 Win',
      barrel: '609.6',
      twist: '7.5',
      twistDirection: 'left',
      scope: 'Ridge 5-25',
      componentAttachments: [{ role: 'mount' }],
    });
    expect(Object.keys(form.catalogReferences)).toEqual(['scope', 'reticle', 'rifle']);
    expect([status, notice]).toEqual([
      'Rifle changed. Old chambering-dependent parts were cleared.',
      undefined,
    ]);
  });

  test('names what it doesn’t publish and keeps no old value in its place', () => {
    const { 'rifle.twist_direction': _, 'barrel.length_mm': __, ...partial } = whole;
    const { form, notice } = selectRiflePart(
      { ...named, barrel: '700', twistDirection: 'left' },
      'rifle',
      catalogReply('rifle_variant', 'Veld', partial),
    );
    expect(form).toMatchObject({ barrel: '', twistDirection: 'right' });
    expect(assumesTwistDirection(form)).toBe(true);
    const told = catalogReply('barrel_variant', 'Barrel', { 'barrel.twist_direction': 'Right-hand' });
    expect(assumesTwistDirection(select(form, ['barrel', told]))).toBe(false);
    expect(notice?.message).toBe(
      'The selected rifle has no published barrel length, twist direction; enter and verify the missing field(s) before calculation.',
    );
  });
});

describe('a saved rifle', () => {
  test('records its published parts and reopens as it was saved', () => {
    const documents = memoryDocuments();
    saveDraft(draftOf(scoped), rifleSaving, documents);
    const { rifles, components } = documents.latest();
    expect(components.map(({ categoryCode, name }) => [categoryCode, name])).toEqual([
      ['scope_variant', 'Ridge 5-25'],
      ['reticle', 'Ridge tree'],
    ]);
    expect(components[0]?.values[0]).toMatchObject({
      fieldKey: 'scope.click_value',
      origin: 'published_snapshot',
    });
    const rifle = rifles[0] as RifleProfile;
    expect(rifle).toMatchObject({
      clickUnit: 'mil',
      clickValue: 0.1,
      manualClickUnit: 'moa',
      manualClickValue: 0.25,
    });
    expect(rifle.componentAttachments.map(({ role }) => role)).toEqual(['scope', 'reticle']);
    const reopened = rifleFormOf(rifle);
    expect(reopened).toMatchObject({
      manualClickChoice: '0.25',
      scopeAdjustmentSource: 'catalog',
      scope: 'Ridge 5-25',
    });
  });

  test('never offers a published click as the user’s own: 0.1 MRAD isn’t 0.1 MOA', () => {
    const documents = memoryDocuments();
    const published = select(named, ['scope', catalogReply('scope_variant', 'Ridge', scopeFacts)]);
    saveDraft(draftOf(published), rifleSaving, documents);
    const reopened = rifleFormOf(documents.latest().rifles[0] as RifleProfile);
    expect(clickInForce(returnToManualScope(reopened))).toEqual({ clickUnit: 'moa', clickValue: '' });
  });

  test('keeps a scope typed by hand with the click confirmed for it', () => {
    const documents = memoryDocuments();
    saveDraft(draftOf({ ...tenth, scope: ' Old 10x ' }), rifleSaving, documents);
    const [scope] = documents.latest().components;
    expect(scope).toMatchObject({
      ...{ categoryCode: 'scope', name: 'Old 10x' },
      values: [{ value: 0.1, unit: 'mil', origin: 'measured' }],
    });
    // Corrected there, it wouldn't reach the rifle.
    expect(keptByUsers(documents.latest(), scope!.id)).toMatch(
      /^Part of .+\. Clicks count with the values in its own/,
    );
    expect(keptByUsers({ ...documents.latest(), rifles: [] }, scope!.id)).toBeUndefined();
  });

  test('becomes the active rifle and keeps only its own load active', () => {
    const rifles = ['r1', 'r2'].map((id) => ({ id, name: id, caliber: '6.5 CM' })) as RifleProfile[];
    const loads = [{ id: 'l1', rifleId: 'r1', name: 'l1', cartridge: '6.5 CM' }] as LoadProfile[];
    const documents = memoryDocuments({ rifles, loads, activeRifleId: 'r1', activeLoadId: 'l1' });
    const active = () => {
      const { activeRifleId, activeLoadId } = documents.latest();
      return [activeRifleId, activeLoadId];
    };
    saveDraft(draftOf(named, 'r1'), rifleSaving, documents);
    expect(active()).toEqual(['r1', 'l1']);
    saveDraft(draftOf(named, 'r2'), rifleSaving, documents);
    expect(active()).toEqual(['r2', '']);
  });
});

test('a scope whose name is corrected stays one part, and another scope becomes one of its own', () => {
  const documents = memoryDocuments({ components: [] });
  let saved = saveDraft(draftOf({ ...tenth, scope: 'Glas 5-25x56 MOA' }), rifleSaving, documents);
  const partsCalled = (scope: string) => {
    saved = saveDraft({ ...saved, form: { ...saved.form, scope } }, rifleSaving, documents);
    return documents.latest().components.map(({ name }) => name);
  };
  for (const name of ['Glas 5-25x56', 'Glas 5-25x56 (MOA)', 'Glass 5-25x56 MOA']) {
    expect(partsCalled(name)).toEqual([name]);
  }
  expect(partsCalled('Longview 10x')).toEqual(['Glass 5-25x56 MOA', 'Longview 10x']);
});

test('the next rifle, typed over a published one, has none of its parts; a scope stays until its name goes', () => {
  const stored = select(
    scoped,
    ['rifle', catalogReply('rifle_variant', 'Veld', { 'rifle.chambering': '.308 Win' })],
    ['barrel', catalogReply('barrel_variant', 'Veld 24')],
  );
  const rolesOfNext = (typed: Partial<RifleForm>) => {
    const form = Object.entries(typed).reduce(
      (current, [key, text]) => enterRifleText(current, key, String(text)).form,
      stored,
    );
    return Object.keys(rifleSaving.ofAnother!(form, stored).catalogReferences);
  };
  const all = Object.keys(stored.catalogReferences);
  expect(rolesOfNext({ name: 'Second Veld', barrel: '650' })).toEqual(all);
  expect(rolesOfNext({ name: 'Savage', make: 'Savage' })).toEqual(['scope', 'reticle']);
  expect(rolesOfNext({ caliber: '.223 Rem', scope: '' })).toEqual([]);
});

test('a typed scope is back once NONE is chosen of the saved ones, and NONE then takes it out', () => {
  const own = { ...named, scope: 'Old 10x' };
  const [part] = normalizeComponents([{ id: 'c', categoryCode: 'scope', name: 'New 12x' }]);
  const none = (form: RifleForm) => selectPersonalPart(form, 'scope', undefined).form;
  const back = none(selectPersonalPart(own, 'scope', part).form);
  expect([back.scope, none(back).scope]).toEqual(['Old 10x', '']);
});

test('one’s own scope takes the place of the one that was typed', () => {
  const documents = memoryDocuments();
  const saved = saveDraft(draftOf({ ...named, scope: 'Old 10x' }), rifleSaving, documents);
  const { component, components } = ensureManualComponent(
    { components: [], formerRecords: [] },
    { categoryCode: 'scope', name: 'New 12x' },
  );
  documents.update((document) => ({ ...document, components: [...document.components, ...components] }));
  const { form } = selectPersonalPart(saved.form, 'scope', component!);
  saveDraft({ ...saved, form }, rifleSaving, documents);
  expect(documents.latest().rifles[0]).toMatchObject({
    scope: 'New 12x',
    componentAttachments: [{ role: 'scope', componentId: component!.id }],
  });
});

test.each(PERSONAL_PART_ROLES)(
  'one’s own %s takes the place of a published one, with all that was published of that',
  (role) => {
    const { component, components } = ensureManualComponent(
      { components: [], formerRecords: [] },
      { categoryCode: role, name: 'My own' },
    );
    const documents = memoryDocuments({ components });
    const published = catalogReply(CATALOG_CATEGORY_BY_ROLE[role], 'Published', { 'barrel.length_mm': 700 });
    const { form } = selectPersonalPart(select(named, [role, published]), role, component);
    saveDraft(draftOf(form), rifleSaving, documents);
    const [rifle] = documents.latest().rifles;
    expect(rifle).toMatchObject({
      barrelLengthMm: 0,
      componentAttachments: [{ role, componentId: component!.id }],
    });
    expect(rifle?.catalogReferences).toBeUndefined();
    expect(select(form, [role, published]).componentAttachments).toEqual([]);
  },
);

test('whatever can be attached to a rifle can be recorded as a part', () => {
  expect(PART_TYPES.map(({ value }) => value)).toEqual(expect.arrayContaining([...PERSONAL_PART_ROLES]));
});

test('a slip on one rifle changes no click of a scope that another one counts otherwise', () => {
  const documents = memoryDocuments();
  const withClick = (name: string, manualClickValue: string) =>
    saveDraft(
      draftOf({ ...typed, name, manualClickChoice: 'custom', manualClickValue }),
      rifleSaving,
      documents,
    );
  withClick('First', '0.25');
  const slip = withClick('Second', '0.5');
  saveDraft({ ...slip, form: { ...slip.form, scope: 'Other' } }, rifleSaving, documents);
  const [scope] = documents.latest().components;
  expect(scope).toMatchObject({ name: 'Old 10x', values: [{ value: 0.25, unit: 'moa' }] });
});

test('a scope that was on another rifle takes its click along, and stays the one part that it was', () => {
  const documents = memoryDocuments();
  const rifleWith = (form: Partial<RifleForm>) =>
    saveDraft(draftOf({ ...named, ...form }), rifleSaving, documents);
  rifleWith({ ...scoped, name: 'With a published one' });
  rifleWith({ name: 'With a typed one', scope: 'Old 10x', manualClickUnit: 'mil', manualClickValue: '0.1' });
  const parts = documents.latest().components;
  for (const part of parts.filter(({ categoryCode }) => partKind(categoryCode) === 'scope')) {
    const { form } = selectPersonalPart(rifleWith({}).form, 'scope', part);
    saveDraft(draftOf(form), rifleSaving, documents);
    expect(documents.latest().rifles.at(-1)).toMatchObject({
      scope: part.name,
      clickUnit: 'mil',
      clickValue: 0.1,
      componentAttachments: expect.arrayContaining([
        expect.objectContaining({ role: 'scope', componentId: part.id }),
      ]),
    });
  }
  expect(documents.latest().components).toHaveLength(parts.length);
});

const typed = { ...named, scope: 'Old 10x' };

test.each<[how: string, isMoved: boolean, second: (first: RifleForm, part: ComponentRecord) => RifleForm]>([
  ['is typed over its record', false, (first) => first],
  ['names one of that model', false, () => typed],
  ['gets its saved scope', true, (_, part) => selectPersonalPart(named, 'scope', part).form],
])('a second rifle that %s took the scope of the first: %s', (_, isMoved, second) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') });
  try {
    const documents = memoryDocuments();
    const { form } = saveDraft(draftOf({ ...typed, name: 'First' }), rifleSaving, documents);
    vi.setSystemTime('2026-05-02T08:00:00.000Z');
    const [part] = documents.latest().components;
    const next = saveDraft(draftOf({ ...second(form, part!), name: 'Second' }), rifleSaving, documents);
    saveDraft({ ...next, form: { ...next.form, notes: 'Cleaned.' } }, rifleSaving, documents);
    const { rifles, components } = documents.latest();
    expect(components).toHaveLength(1);
    expect(scopesPutOn(rifles).map(({ rifle, at }) => `${rifle.name} ${at.slice(0, 10)}`)).toEqual(
      isMoved ? ['Second 2026-05-02'] : [],
    );
  } finally {
    vi.useRealTimers();
  }
});

test.each<[string, RifleForm, (form: RifleForm) => RifleForm]>([
  ['typed, once its name goes', typed, (form) => enterRifleText(form, 'scope', '').form],
  ['typed, once NONE is chosen', typed, (form) => selectPersonalPart(form, 'scope', undefined).form],
  ['published, once NONE is chosen', scoped, (form) => selectPersonalPart(form, 'scope', undefined).form],
])('a scope leaves its rifle: %s', (_, rifle, without) => {
  const documents = memoryDocuments();
  const saved = saveDraft(draftOf(rifle), rifleSaving, documents);
  expect(documents.latest().rifles[0]?.componentAttachments).not.toEqual([]);
  saveDraft({ ...saved, form: without(saved.form) }, rifleSaving, documents);
  expect(documents.latest().rifles[0]).toMatchObject({ scope: '', componentAttachments: [] });
});

describe('what was chosen by mistake', () => {
  const half = enterCustomManualClickIncrement(typed, '0.5');
  const barrel = catalogReply('barrel_variant', 'Wrong one', {
    'barrel.length_mm': 660,
    'barrel.twist_rate_in': '1:8',
  });
  const chambering = catalogReply('cartridge_chambering', '6 Dasher');
  const wrongScope = catalogReply('scope_variant', 'Wrong one', scopeFacts);
  const entered = { value: 0.1, unit: 'mil', updatedAt: '2026-01-01T00:00:00.000Z' };
  const deltaClick = { ...SCOPE_CLICK, ...entered } as ComponentValue;
  const delta = { id: 'c1', name: 'Delta', categoryCode: 'scope', values: [deltaClick] } as ComponentRecord;
  const withDelta = selectPersonalPart(half, 'scope', delta).form;

  test.each<[string, RifleForm]>([
    ['the other unit', chooseManualClickUnit(chooseManualClickUnit(half, 'mil'), 'moa')],
    [
      'a published scope',
      removeRiflePart(select(half, ['scope', wrongScope], ['scope', wrongScope]), 'scope').form,
    ],
    ['a published barrel', removeRiflePart(select(half, ['barrel', barrel]), 'barrel').form],
    ['a published chambering', removeRiflePart(select(half, ['cartridge', chambering]), 'cartridge').form],
    ['a scope of another rifle', enterRifleText(withDelta, 'scope', 'Old 10x').form],
  ])('gives back what stood there: %s', (_, form) => {
    expect(form).toEqual(half);
  });

  const own: RifleForm = {
    ...{ ...half, manualClickChoice: '0.5', make: 'Own', model: 'One' },
    ...{ barrel: '600', twist: '9', twistDirection: 'left' },
  };
  const published: [RiflePartRole, ReturnType<typeof catalogReply>][] = [
    ['scope', wrongScope],
    ['barrel', barrel],
    ['cartridge', chambering],
    ['rifle', catalogReply('rifle_variant', 'Veld', { 'rifle.chambering': '6 Dasher' })],
  ];
  const savedWith = (...parts: typeof published): RifleProfile => {
    const documents = memoryDocuments();
    saveDraft(draftOf(select(own, ...parts)), rifleSaving, documents);
    return normalizeRifles(JSON.parse(JSON.stringify(documents.latest().rifles)))[0] as RifleProfile;
  };

  test.each(published)('a published %s gives it back also once it was saved', (role, reply) => {
    const stored = savedWith([role, reply]);
    const { componentAttachments, ...form } = removeRiflePart(rifleFormOf(stored), role).form;
    expect({ ...form, componentAttachments: [] }).toEqual(own);
    // An older release keeps what it doesn't know of, and may have put another part there.
    const next = { ...stored.catalogReferences?.[role], researchKey: 'next' } as CatalogReference;
    expect(rifleFormOf({ ...stored, catalogReferences: { [role]: next } }).replaced).toEqual({});
  });

  test('a published scope that is still on stays the one that it was, with its owner’s click', () => {
    const documents = memoryDocuments();
    const saved = saveDraft(draftOf(select(quarter, ['scope', wrongScope])), rifleSaving, documents);
    const [before] = documents.latest().rifles as [RifleProfile];
    saveDraft({ ...saved, form: withOwnClick(saved.form).form }, rifleSaving, documents);
    const { scope, componentAttachments } = before;
    const [after] = documents.latest().rifles as [RifleProfile];
    expect(after).toMatchObject({ scope, componentAttachments, clickUnit: 'moa', clickValue: 0.25 });
    expect([scope, after.remountedAt]).toEqual(['Wrong one', undefined]);
  });

  const corrected: RifleForm = {
    ...select(half, ['scope', wrongScope]),
    ...{ scopeAdjustmentSource: 'manual', manualClickUnit: 'mil', manualClickValue: '0.097' },
  };
  test.each<[string, RifleForm, string]>([
    ['a published one has none of the scope before it', select(half, ['scope', wrongScope]), ''],
    ['a saved one keeps its own', withDelta, '0.1'],
    ['so does a published one that was corrected', corrected, '0.097'],
  ])('never gives a scope that is still on the click of another: %s', (_, form, manualClickValue) => {
    const own = { scope: form.scope, manualClickUnit: 'mil', manualClickValue };
    expect(withOwnClick(form).form).toMatchObject(own);
  });

  const fineTurret = catalogReply('turret', 'Fine turret', {
    'turret.click_value': 0.05,
    'turret.adjustment_unit': 'mil',
  });
  test.each<[string, RifleForm]>([
    ['without a scope', named],
    ['on which it is by the catalogue already', select(named, ['scope', wrongScope])],
    ['whose former scope had a published turret', select(half, ['turret', fineTurret])],
  ])('a published scope takes the click that its owner has measured along to a rifle %s', (_, next) => {
    const documents = memoryDocuments();
    const saved = saveDraft(draftOf(select(named, ['scope', wrongScope])), rifleSaving, documents);
    const form = enterCustomManualClickIncrement(withOwnClick(saved.form).form, '0.097 mil');
    saveDraft({ ...saved, form }, rifleSaving, documents);
    const { components, rifles } = documents.latest();
    const chosen = selectPersonalPart(next, 'scope', components[0], rifles);
    expect(chosen.status).toMatch(/^Clicks now count as 0\.097 MRAD/);
    expect(chosen.form.scope).toBe('Wrong one');
    expect(clickInForce(chosen.form)).toEqual({ clickUnit: 'mil', clickValue: '0.097' });
  });

  test('a rifle that is typed over its record doesn’t begin with the click that it gave back', () => {
    const stored = rifleFormOf(savedWith(['scope', wrongScope]));
    const typed = { ...draftOf(stored, 'r'), form: { ...stored, name: 'Second', barrel: '660' } };
    const without = measuredElsewhere(typed, rifleSaving, memoryDocuments().latest());
    const documents = memoryDocuments();
    saveDraft(asNewRecord(typed, emptyRifleForm(), rifleSaving, without), rifleSaving, documents);
    expect(documents.latest().rifles).toMatchObject([{ scope: '', clickValue: 0, manualClickValue: 0 }]);
  });

  test('with a scope of its own, the next rifle has no click, sight height and zero of the former one’s', () => {
    const documents = memoryDocuments();
    const first = saveDraft(draftOf({ ...own, sight: '45', zero: '100' }), rifleSaving, documents);
    const typed = { ...first, form: { ...first.form, name: 'Second', scope: 'Hawk' } };
    const without = measuredElsewhere(typed, rifleSaving, documents.latest());
    saveDraft(asNewRecord(typed, emptyRifleForm(), rifleSaving, without), rifleSaving, documents);
    const measured = { sightHeightMm: 0, zeroDistanceM: 0, clickValue: 0 };
    expect(documents.latest().rifles[1]).toMatchObject({ make: 'Own', scope: 'Hawk', ...measured });
  });

  test('a barrel whose twist isn’t that of the next rifle doesn’t go along to it', () => {
    const documents = memoryDocuments();
    const first = saveDraft(draftOf(select(quarter, ['barrel', barrel])), rifleSaving, documents);
    const typed = { ...first, form: { ...first.form, name: 'Second', barrel: '500' } };
    const without = measuredElsewhere(typed, rifleSaving, documents.latest());
    saveDraft(asNewRecord(typed, emptyRifleForm(), rifleSaving, without), rifleSaving, documents);
    expect(documents.latest().rifles[1]).toMatchObject({ twistInches: 0, componentAttachments: [] });
  });

  test('what a former published part had filled in is nobody’s entry', () => {
    const { replaced: _, ...older } = savedWith(['scope', wrongScope]);
    const documents = memoryDocuments({ rifles: [older] });
    const next = select(rifleFormOf(older), ['scope', catalogReply('scope_variant', 'Ridge', scopeFacts)]);
    const saved = saveDraft({ ...draftOf(next, older.id), record: older }, rifleSaving, documents);
    expect(returnToManualScope(saved.form).scope).toBe('');
  });

  test('gives a scope that comes back the clicks that it had on this rifle', () => {
    const old = { ...delta, id: 'c2', name: 'Old 10x' };
    expect(selectPersonalPart(withDelta, 'scope', old).form).toMatchObject({
      scope: 'Old 10x',
      manualClickUnit: 'moa',
      manualClickValue: '0.5',
    });
    // Two rifles count it differently: nobody knows which of them is right.
    const other = normalizeRifles([
      { id: 'r2', name: 'Other', scope: 'Delta', clickUnit: 'mil', clickValue: 0.2 },
    ]);
    const { form, status } = selectPersonalPart(half, 'scope', delta, other);
    expect([form.scope, form.manualClickValue]).toEqual(['Delta', '']);
    expect(status).toMatch(/^Your rifles count the clicks of Delta as 0\.1 MRAD and 0\.2 MRAD\./);
  });

  test('tells of a rifle on which the same scope counts otherwise', () => {
    const scope = { scope: 'Delta', clickUnit: 'mil' };
    const [feld, wald, other] = normalizeRifles([
      { ...scope, id: 'r1', name: 'Feld', clickValue: 0.1 },
      { ...scope, id: 'r2', name: 'Wald', clickValue: 0.05 },
      { ...scope, id: 'r3', name: 'Other', clickValue: 0.25, scope: 'Gamma' },
    ]);
    const told = (rifles: (typeof feld)[]) =>
      rifleSaving.doubtElsewhere?.(feld!, { ...memoryDocuments().latest(), rifles: rifles as never })
        ?.message;
    expect(told([feld, wald, other])).toBe(
      'One click is 0.1 MRAD here, and Wald has 0.05 MRAD for the same Delta. Correct the one that is wrong.',
    );
    expect(told([feld, other])).toBeUndefined();
  });

  test('of two scopes with one name, the rifle has the one that was chosen', () => {
    const fine = { ...delta, id: 'c2', values: [{ ...deltaClick, value: 0.25, unit: 'moa' }] };
    const documents = memoryDocuments();
    documents.update((now) => ({ ...now, components: [delta, fine] }));
    const first = selectPersonalPart(named, 'scope', delta).form;
    saveDraft(draftOf(first), rifleSaving, documents);
    const chosen = selectPersonalPart(named, 'scope', fine, documents.latest().rifles).form;
    saveDraft(draftOf({ ...chosen, name: 'Second' }), rifleSaving, documents);
    const { rifles, components } = documents.latest();
    expect(rifles.map(({ componentAttachments }) => componentAttachments[0]?.componentId)).toEqual([
      'c1',
      'c2',
    ]);
    expect(components.map(({ values }) => values[0]?.value)).toEqual([0.1, 0.25]);
    expect(rifleSaving.doubtElsewhere?.(rifles[1]!, documents.latest())).toBeUndefined();
  });

  test.each([
    [[{ fieldKey: 'scope.adjustment_unit', value: 'MRAD' }], '0.1', /^Clicks now count as 0\.1 MRAD/],
    // Without its unit, a click is none.
    [[], '', undefined],
  ])(
    'a click that was copied from the catalogue has the unit that stands beside it: %j',
    (ofUnit, click, told) => {
      const values = [{ ...SCOPE_CLICK, value: 0.1, unit: null }, ...ofUnit] as ComponentValue[];
      const { form, status } = selectPersonalPart(emptyRifleForm(), 'scope', { ...delta, values });
      expect([form.manualClickValue, status]).toEqual([click, told && expect.stringMatching(told)]);
    },
  );

  test('a published scope that its owner has renamed comes with that name and its published click', () => {
    const reply = catalogReply('scope_variant', 'Ridge 5-25', scopeFacts);
    const { scope: catalogReference } = select(emptyRifleForm(), ['scope', reply]).catalogReferences;
    const renamed = { ...delta, name: 'Ridge of the 223', values: [], catalogReference };
    const { form } = selectPersonalPart(named, 'scope', renamed);
    for (const each of [form, enterRifleText(form, 'scope', 'Ridge of the 223').form]) {
      expect(each.scope).toBe('Ridge of the 223');
      expect(clickInForce(each)).toMatchObject({ clickUnit: 'mil', clickValue: 0.1 });
    }
    const documents = memoryDocuments({ components: [renamed] });
    saveDraft(draftOf(form), rifleSaving, documents);
    const { components, rifles } = documents.latest();
    expect(components.map(({ id, name }) => [id, name])).toEqual([[renamed.id, renamed.name]]);
    expect(rifles[0]).toMatchObject({ scope: renamed.name, clickUnit: 'mil', clickValue: 0.1 });
  });

  test('a second scope of the same name brings the click that was entered with it, or a word that none was', () => {
    const typedClick = { specification: 'Click value', value: '0,25', unit: 'MOA' };
    const bought = { ...delta, id: 'c3', values: mergeComponentEditorValues([], typedClick, 'now') };
    const mounted = selectPersonalPart(named, 'scope', delta).form;
    const { form, status } = selectPersonalPart(mounted, 'scope', bought);
    expect(clickInForce(form)).toEqual({ clickUnit: 'moa', clickValue: '0.25' });
    expect(status).toMatch(/^Clicks now count as ¼ MOA/);
    const { status: unknown } = selectPersonalPart(mounted, 'scope', { ...bought, values: [] });
    expect(unknown).toBe('Clicks still count as 0.1 MRAD. Check that Delta has them, too.');
  });

  test.each([
    ['March 5-42', '', /^0\.1 MRAD was entered before this scope was called March 5-42\. Enter /],
    ['Delta 5-25', '0.1', /^Clicks now count as 0\.1 MRAD, as was entered for this scope before/],
  ])('a scope that lay among the parts and is called %s by now has the click %j', (name, click, told) => {
    const documents = memoryDocuments({ components: [{ ...delta, updatedAt: '2001-01-01T00:00:00.000Z' }] });
    const before = documents.latest().components[0]!;
    saveDraft(
      { ...draftOfRecord(before, componentSaving), form: { ...componentSaving.formOf(before), name } },
      componentSaving,
      documents,
    );
    const { form, status } = selectPersonalPart(named, 'scope', documents.latest().components[0]!);
    expect(form).toMatchObject({ scope: name, manualClickValue: click });
    expect(status).toMatch(told);
  });

  test.each([
    ['Steiner M7', undefined],
    ['Schmidt 5-25x56', 0.1],
  ])('a published click that was entered in the cabinet doesn’t go to another scope: %s', (scope, click) => {
    const rifles = normalizeRifles([
      { ...{ id: 'r1', name: 'Long', caliber: '.300', scope: 'Schmidt 5-25' }, scopeNominalClickValue: 0.1 },
    ]);
    const documents = memoryDocuments({ rifles });
    const draft = draftOfRecord(rifles[0]!, rifleSaving);
    const typed = { ...draft, form: { ...draft.form, scope } };
    saveDraft(asNewRecord(typed, emptyRifleForm(), rifleSaving), rifleSaving, documents);
    saveDraft(typed, rifleSaving, documents);
    const clicks = documents.latest().rifles.map((rifle) => rifle.scopeNominalClickValue);
    expect(clicks).toEqual([click, click]);
  });

  test('asks whether another scope has the click of the former one', () => {
    const [stored] = normalizeRifles([
      { id: 'r1', name: 'Feld', scope: 'Delta 5-25', clickUnit: 'moa', clickValue: 0.25 },
    ]);
    const documents = { ...memoryDocuments().latest(), rifles: [stored!] };
    const asked = (change: Partial<RifleForm>) => {
      const form = { ...rifleFormOf(stored!), ...change };
      const seen = rifleSaving.judgedBeside!({ form, recordId: 'r1' }, documents) as SeenRifle;
      return SCOPE.doubt(form.scope, seen)?.message;
    };
    expect(asked({ scope: 'Gamma' })).toBe(
      '¼ MOA was the click of Delta 5-25. Is it right for this scope, too?',
    );
    expect(asked({ scope: 'Gamma', manualClickUnit: 'mil', manualClickValue: '0.1' })).toBeUndefined();
    expect(asked({ scope: 'Delta' })).toBeUndefined();
    // One that was chosen with a click of its own says so itself.
    documents.components = [
      { ...delta, name: 'Gamma', values: [{ ...deltaClick, value: 0.25, unit: 'moa' }] },
    ];
    expect(asked({ scope: 'Gamma' })).toBeUndefined();
  });

  test('leaves the click that was entered for the scope to come', () => {
    const { form, status } = selectPersonalPart(quarter, 'scope', delta);
    expect(clickInForce(form)).toEqual({ clickUnit: 'moa', clickValue: '0.25' });
    expect(status).toBe(
      'Your clicks of ¼ MOA stay, though 0.1 MRAD was entered for Delta before. Check which is right.',
    );
    expect(clickInForce(selectPersonalPart(named, 'scope', delta).form).clickValue).toBe('0.1');
  });

  test.each([
    ['chosen a moment ago', (form: RifleForm) => form],
    ['saved with the rifle', (form: RifleForm) => ({ ...form, replaced: {} })],
  ])('a published barrel leaves nothing to the next one: %s', (_, left) => {
    const palma = catalogReply('barrel_variant', 'Palma', {
      'barrel.length_mm': 710,
      'barrel.twist_rate_in': 11,
      'barrel.twist_direction': 'Left-hand',
    });
    const told = catalogReply('barrel_variant', 'Match', { 'barrel.twist_direction': 'Right-hand' });
    const form = select(left(select(named, ['barrel', palma])), ['barrel', told]);
    expect(form).toMatchObject({ barrel: '', twist: '', twistDirection: 'right' });
    const own = select({ ...named, twistDirection: 'left' }, ['barrel', told]);
    expect(own.twistDirection).toBe('right');
    expect(removeRiflePart(own, 'barrel').form.twistDirection).toBe('left');
  });

  test('a barrel of another cartridge is asked about, and takes its measures along once it was saved', () => {
    const palma = catalogReply('barrel_variant', 'Palma', {
      'barrel.chambering': '.308 Winchester',
      'barrel.length_mm': 710,
      'barrel.twist_rate_in': '1:11',
      'barrel.twist_direction': 'Left-hand',
    });
    const documents = memoryDocuments();
    const saved = saveDraft(draftOf(select(named, ['barrel', palma])), rifleSaving, documents);
    const seen = rifleSaving.judgedBeside!(saved, documents.latest()) as SeenRifle;
    const length = RIFLE_SETUP.find(({ key }) => key === 'barrel')!;
    expect(length.doubt?.(710 as never, seen)?.message).toMatch(
      / is a barrel for \.308 Winchester, and this rifle /,
    );

    const stored = rifleFormOf(documents.latest().rifles[0]!);
    const { form, status } = removeRiflePart({ ...stored, twist: '10' }, 'barrel');
    expect(form).toMatchObject({ barrel: '', twist: '10', twistDirection: 'right' });
    expect(status).toMatch(/^Length and twist were those of .*Palma\./);
  });

  test('leaves what was entered since', () => {
    const corrected = { ...select(half, ['barrel', barrel]), barrel: '655' };
    expect(removeRiflePart(corrected, 'barrel').form).toMatchObject({ barrel: '655', twist: half.twist });
    const none = selectPersonalPart(withDelta, 'scope', undefined).form;
    expect(none).toMatchObject({ scope: half.scope, manualClickUnit: 'moa', manualClickValue: '0.5' });
  });
});

test.each([
  ['rifle', ['scope', 'reticle'], 'R'],
  ['scope', ['rifle'], ''],
] as const)('a published %s can be taken out of the record', (role, left, told) => {
  const veld = select(scoped, ['rifle', catalogReply('rifle_variant', 'Veld')]);
  const { form } = removeRiflePart(veld, role);
  expect(Object.keys(form.catalogReferences)).toEqual(left);
  expect(role === 'rifle' ? form.name : form.scope).toBe(told);
});

test.each([
  ['7 mm/100m', 'mil', '0.07'],
  ['0,7 cm auf 100 m', 'mil', '0.07'],
  ['0.07 mils', 'mil', '0.07'],
  ['0.2 moa per click', 'moa', '0.2'],
])('a click is understood while %s is still typed', (typed, unit, value) => {
  const { form } = [...typed].reduce(
    ({ form: before }, key) => enterRifleText(before, 'manualClickValue', before.manualClickValue + key),
    { form: emptyRifleForm() },
  );
  expect([form.manualClickUnit, form.manualClickValue]).toEqual([unit, value]);
});
