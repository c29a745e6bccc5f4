import { describe, expect, test } from 'vitest';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { fieldsIn, judgeField, judgeKnownField, typedIn } from '../../ui/form/fields';
import { withCalledRight, withConfirmed } from '../called-right';
import type { CatalogFact } from '../catalog/catalog-types';
import { asOtherBullet } from '../charges/names/bullet-question';
import { loads as loadsPart } from '../document-parts';
import type { LoadProfile, RifleProfile } from '../record-types';
import { catalogReply } from '../testing/catalog-replies';
import { memoryDocuments } from '../testing/memory-documents';
import { enterLoadText, selectProjectile } from './load-bullet';
import { emptyLoadForm, knownOfBullet, type LoadForm, likeLoad, loadFormOf } from './load-form';
import { choosePublishedG7, publishedG7Choice } from './load-g7';
import { LOAD_LINES } from './load-lines';
import { bindUnownedLoadDraft, loadSaving } from './load-saving';
import { draftOf } from './record-form';
import { saveDraft } from './save-record';

const rifles = [
  { id: 'r1', name: 'Tikka', caliber: '6.5 Creedmoor' },
  { id: 'r2', name: 'Howa', caliber: '.308 Win' },
] as RifleProfile[];
const form: LoadForm = { ...emptyLoadForm(rifles[0]), name: ' 140 match ' };

const universal = catalogReply('projectile', 'Karoo 140', {
  'projectile.bc_g7': 0.315,
  'projectile.weight_gr': 140,
});
const g7 = (key: string, value: number, velocityMinMps: number): CatalogFact => ({
  key,
  fieldKey: 'projectile.bc_g7',
  value,
  velocityMinMps,
});
const banded = catalogReply('projectile', 'Banded 147');
banded.detail.facts.push(g7('fast', 0.33, 800), g7('slow', 0.32, 600));

function savedLoad(changes: Partial<LoadForm>, loads: LoadProfile[] = []): LoadProfile {
  const documents = memoryDocuments({ rifles, loads, activeRifleId: 'r1' });
  const { recordId, outcome } = saveDraft(
    draftOf({ ...form, ...changes }, loads[0]?.id),
    loadSaving,
    documents,
  );
  expect(outcome?.saved).toBe(true);
  expect(documents.latest().activeLoadId).toBe(recordId);
  return documents.latest().loads.find(({ id }) => id === recordId) as LoadProfile;
}

test('a load without a ballistic coefficient has it from the latest one with the same bullet, or the one in use', () => {
  const known = savedLoad(selectProjectile(form, universal).form);
  const bare = { ...known, id: 'bare', bcG7: 0, publishedBcG7: 0, catalogReferences: {} };
  const first = { ...known, id: 'first', bcG7: 0.29 };
  const document = { loads: [first, known, bare], lastLoads: {} };
  expect(knownOfBullet(bare, document)).toMatchObject({
    bc: '0.315',
    publishedBc: '0.315',
    catalogReferences: { projectile: { canonicalName: 'Karoo 140' } },
  });
  expect(knownOfBullet(bare, { ...document, lastLoads: { [bare.rifleId]: 'first' } }).bc).toBe('0.29');
  expect(knownOfBullet({ ...bare, bullet: 'Another 140' }, document)).toEqual({});
  expect(knownOfBullet({ ...bare, bcG7: 0.3 }, document)).toEqual({});
});

describe('a load stays with the rifle it was begun for', () => {
  test.each([
    ['r1', 'r1', undefined],
    ['r2', 'r1', /^This draft is pinned to Tikka\. .* will not be applied to Howa\.$/],
    ['r2', 'gone', /^The rifle originally selected .* no longer available/],
    ['', 'r1', /^Create or select a rifle/],
  ])('with %j active, one begun for %j', (activeRifleId, rifleId, message) => {
    const document = memoryDocuments({ rifles, activeRifleId }).latest();
    const refusal = loadSaving.refusal({ ...form, rifleId }, document)?.message;
    if (message) expect(refusal).toMatch(message);
    else expect(refusal).toBeUndefined();
  });

  test('and one begun without a rifle takes the first that becomes active', () => {
    expect([bindUnownedLoadDraft('', 'r2'), bindUnownedLoadDraft('r1', 'r2')]).toEqual(['r2', 'r1']);
  });
});

test.each([
  ['', '0,305', 0, 0.305],
  ['', '', 0, 0],
])('the G7 texts %j and %j are saved as %d and %d', (bc, publishedBc, bcG7, publishedBcG7) => {
  expect(savedLoad({ bc, publishedBc })).toMatchObject({ bcG7, publishedBcG7 });
});

test('a saved load has its rifle’s chambering, written as there', () => {
  const cartridge = catalogReply('cartridge_chambering', '6 Dasher');
  const { projectile } = selectProjectile(form, cartridge).form.catalogReferences;
  const load = savedLoad({
    cartridge: '6.5 CM',
    catalogReferences: projectile && { cartridge: projectile },
  });
  expect(load.cartridge).toBe('6.5 Creedmoor');
  expect(load.catalogReferences?.cartridge).toBeUndefined();
});

test('a charge is judged anew beside another powder', () => {
  const stored = { ...savedLoad({ powder: 'N 150', charge: '41.9' }), id: 'l1' };
  const { rifleId, cartridge, bullet, bulletWeightGrains } = stored;
  const plan = { planId: 'p1', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains };
  const document = {
    rifles: [],
    loads: [stored],
    components: [],
    publishedCharges: [{ ...plan, powder: 'N 135', mostGrains: 40 }],
  } as unknown as LocalData;
  const told = (powder: string) => {
    const charge = fieldsIn(LOAD_LINES).find(({ key }) => key === 'charge')!;
    const draft = { form: { ...loadFormOf(stored), powder }, recordId: 'l1' };
    return judgeField(charge, '41.9', loadSaving.judgedBeside?.(draft, document), false)?.message;
  };
  expect(told('N 150')).toBeUndefined();
  expect(told('N135')).toMatch(/^41\.9 gr exceeds the published maximum of 40 gr/);
});

test('what a load counts as stands beside all that may be written of it, and the limit also before it has a charge', () => {
  const stored = { ...savedLoad({ powder: 'N 150', bullet: 'Karoo', weight: '140' }), id: 'l1' };
  const document = {
    ...{ rifles, loads: [stored], components: [] },
    publishedCharges: [{ ...stored, planId: 'p1', plan: 'Ladder', mostGrains: 42 }],
  } as unknown as LocalData;
  const told = (charge: string) => {
    const draft = { form: { ...loadFormOf(stored), charge }, recordId: 'l1' };
    const beside = loadSaving.judgedBeside?.(draft, document);
    return fieldsIn(LOAD_LINES).flatMap(({ key, counted }) => {
      const message = counted?.(beside)?.message;
      return message ? [[key, message]] : [];
    });
  };
  const most = '42 gr is the most that is published';
  const counted = `This load counts as 41.2 gr N 150 behind 140 gr Karoo, whatever is written here. ${most}.`;
  const without = `What is written here counts as no charge. ${most} for N 150.`;
  expect([told('41.2'), told('')]).toEqual(
    [counted, without].map((message) => ['name', 'notes'].map((key) => [key, message])),
  );
});

test('a load that was begun like another one asks about all that is left of that one’s bullet', () => {
  const like = { ...savedLoad({ bullet: 'Karoo', weight: '140', length: '1.35', bc: '0.311' }), id: 'l1' };
  const next = { ...likeLoad(emptyLoadForm(rifles[0]), like), bullet: 'Fielding', weight: '142' };
  const document = { rifles, loads: [like], components: [], publishedCharges: [] } as unknown as LocalData;
  const beside = loadSaving.judgedBeside?.({ form: next, recordId: '' }, document);
  const asked = fieldsIn(LOAD_LINES).filter((field) =>
    / was the .* of 140 gr Karoo\./.test(
      judgeField(field, typedIn(next, field.key), beside, false)?.message ?? '',
    ),
  );
  expect(asked.map(({ key }) => key)).toEqual(['length', 'bc']);

  // The new one has a record of its own.
  const known = { bullet: 'Fielding', weight: '142', length: '1.35', bc: '0.305' };
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  documents.update(loadSaving.change({ ...form, ...known }, 'l2', () => true));
  const { components } = documents.latest();
  const besideRecord = loadSaving.judgedBeside?.({ form: next, recordId: '' }, { ...document, components });
  const offered = ['length', 'bc'].map((key) => {
    const field = fieldsIn(LOAD_LINES).find((each) => each.key === key)!;
    const asked = judgeField(field, typedIn(next, key), besideRecord, false);
    return asked ? asked.instead : 'not asked';
  });
  expect(offered).toEqual(['not asked', '0.305']);
});

const askedOf = (entered: LoadForm, document: LocalData, recordId = '') => {
  const beside = loadSaving.judgedBeside?.({ form: entered, recordId }, document);
  return Object.fromEntries(
    fieldsIn(LOAD_LINES).flatMap((field) => {
      const doubt = judgeField(field, typedIn(entered, field.key), beside, false);
      return doubt ? [[field.key, doubt]] : [];
    }),
  );
};

test.each<[string, first: Partial<LoadForm>, then: Partial<LoadForm>, back: Partial<LoadForm>]>([
  ['name', { bullet: 'Fielding 190 Match' }, { weight: '190' }, { bullet: 'Fielding 175 Match' }],
  ['weight', { weight: '190' }, { bullet: 'Fielding 190 Match' }, { weight: '175' }],
])(
  'whoever changes a bullet’s %s first is asked once about all that is left of the former one',
  (_, first, then, back) => {
    const bullet = { bullet: 'Fielding 175 Match', weight: '175', length: '1.24', bc: '0.243' };
    const rifle = { ...rifles[1]!, caliber: '.308 Winchester' };
    const documents = memoryDocuments({ rifles: [rifle], activeRifleId: 'r2' });
    const begun = {
      ...emptyLoadForm(rifle),
      ...bullet,
      name: 'Match',
      velocity: '2650',
      powder: 'N 150',
      charge: '43',
    };
    documents.update(loadSaving.change(begun, 'l1', () => true));
    const changed = { ...begun, ...first };
    const asked = askedOf(changed, documents.latest(), 'l1');
    expect(Object.keys(asked).sort()).toEqual(['bc', 'charge', 'length', 'velocity', 'weight']);

    const before = documents.latest().loads;
    documents.update(loadSaving.change(changed, 'l1', () => true));
    const saved = documents.latest();
    const unanswered = { ...saved, loads: loadsPart.edited!(before, saved.loads) };
    expect(Object.keys(askedOf({ ...changed, ...then }, unanswered, 'l1'))).toContain('bc');
    const answered = withCalledRight(
      { kind: 'load', id: 'l1' },
      Object.values(asked).map(({ message }) => message),
    )(unanswered);
    expect(askedOf({ ...changed, ...then }, answered, 'l1')).toEqual({});
    // What was entered since may be of the new one.
    expect(Object.keys(askedOf({ ...changed, ...back }, answered, 'l1'))).toContain('bc');
  },
);

test('a weight that was left is asked about where the new bullet’s name doesn’t tell it', () => {
  const like = { ...savedLoad({ bullet: 'Karoo', weight: '140' }), id: 'l1' };
  const document = { rifles, loads: [like], components: [], publishedCharges: [] } as unknown as LocalData;
  const weightOf = (bullet: string) =>
    askedOf({ ...likeLoad(emptyLoadForm(rifles[0]), like), bullet }, document).weight?.message;
  expect(weightOf('Fielding')).toBe('140 gr was the weight of Karoo. Is it right for this bullet?');
  expect([weightOf('Fielding 140'), weightOf('Karo')]).toEqual([undefined, undefined]);
});

test.each<[string, Partial<LoadForm>, Partial<LoadForm>, string]>([
  [
    'bc',
    { weight: '140', bc: '0.329' },
    { bullet: 'Fielding', weight: '120' },
    '0.329 is more than a bullet of this weight and diameter can have. 0.329 was the G7 of 140 gr Karoo. Is it right for this bullet?',
  ],
  [
    'publishedBc',
    { weight: '140', publishedBc: '0.329' },
    { weight: '120' },
    '0.329 is more than a bullet of this weight and diameter can have. 0.329 was the published G7 of 140 gr Karoo. Is it published for this bullet, too?',
  ],
  [
    'velocity',
    { weight: '140', powder: 'Harrier', charge: '10', velocity: '1050' },
    { charge: '41' },
    '1050 fps is very slow for 41 gr of powder. In this load, 1050 fps was the velocity with 10 gr Harrier. Is it right with 41 gr Harrier?',
  ],
])(
  'a %s that was left is no fresh slip, and no other reading of it is offered',
  (key, before, now, message) => {
    const stored = { ...savedLoad({ bullet: 'Karoo', ...before }), id: 'l1' };
    const document = {
      ...memoryDocuments({ rifles, loads: [stored], activeRifleId: 'r1' }).latest(),
      components: [],
    };
    const asked = askedOf({ ...loadFormOf(stored), ...now }, document, 'l1')[key];
    expect(asked).toMatchObject({ message, instead: undefined });
  },
);

test.each<[string, Partial<LoadForm>, string | undefined]>([
  ['Magpie LR', { primer: 'Magpie LR Magnum', charge: '43' }, '43 gr'],
  ['Magpie LR', { primer: 'Magnum LR' }, '41 gr'],
  ['Magpie 2', { primer: 'Magpie 4' }, '41 gr'],
  ['LR', { primer: 'Magpie LR' }, undefined],
  ['Magpie LR lot 4', { primer: 'Magpie LR lot 5' }, undefined],
  ['Magpie LR Magnum', { primer: 'Magpie LR' }, undefined],
  ['Magpie LR', { primer: 'Magpie LR Magnum', powder: '', charge: '' }, undefined],
  ['', { primer: 'Magpie LR Magnum' }, undefined],
])('a load with primer %s that gets %j is asked whether %s is right', (primer, now, charge) => {
  const stored = { ...savedLoad({ powder: 'Harrier', charge: '41', primer }), id: 'l1' };
  const document = memoryDocuments({ rifles, loads: [stored], activeRifleId: 'r1' }).latest();
  const asked = askedOf({ ...loadFormOf(stored), ...now }, document, 'l1').primer?.message;
  if (charge) expect(asked).toMatch(`Is ${charge} right with it?`);
  else expect(asked).toBeUndefined();
});

test('a velocity that its shots have just told belongs to what they were loaded with', () => {
  const stored = { ...savedLoad({ powder: 'Harrier', charge: '43.2', velocity: '' }), id: 'l1' };
  const document = {
    ...memoryDocuments({ rifles, loads: [stored], activeRifleId: 'r1' }).latest(),
    components: [],
  };
  const taken = { ...loadFormOf(stored), velocity: '2625', velocityOfShots: { fps: 2625 } };
  const asked = (charge: string) => askedOf({ ...taken, charge }, document, 'l1').velocity?.message;
  expect(asked('41')).toBe(
    'In this load, 2625 fps was the velocity with 43.2 gr Harrier. Is it right with 41 gr Harrier?',
  );
  expect(asked('43.2')).toBeUndefined();
});

test('a bullet that is known with its maker, or without, is offered by that name', () => {
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const known = { ...form, name: 'A', bullet: 'Fielding 140 Match', weight: '140' };
  documents.update(loadSaving.change(known, 'l1', () => true));
  const asked = (texts: Partial<LoadForm>, id?: string) =>
    askedOf({ ...known, ...texts }, documents.latest(), id).bullet;
  expect(asked({ bullet: '140 Match' })).toMatchObject({
    message: 'You have “Fielding 140 Match” with 140 gr, too. Is this another bullet?',
    instead: 'Fielding 140 Match',
  });
  expect(asked({ bullet: '140 Match' }, 'l1')).toBeUndefined();
  expect(asked({ bullet: 'Match', weight: '147' })).toBeUndefined();
  expect(asked({ bullet: 'Karoo 140 Match' })).toBeUndefined();
  // Whoever has answered that beside a maximum isn't asked once more.
  const [typed, said] = ['140 Match', known.bullet].map((bullet) => ({ bullet, bulletWeightGrains: 140 }));
  documents.update(withConfirmed(asOtherBullet(typed!, said!).keeps));
  expect(asked({ bullet: '140 Match' })).toBeUndefined();
});

test('what the form doesn’t show survives an edit, and an emptied dimension doesn’t', () => {
  const recipe = { coal: { enteredText: '2.810', unit: 'in' } };
  const stored = {
    id: 'l1',
    rifleId: 'r1',
    name: 'old',
    cartridge: '6.5 CM',
    verified: true,
    muzzleVelocityFps: 0,
    bulletLengthInches: 1.4,
    muzzleVelocityTemperatureC: 21,
    acceptedLoadProvenance: { recipe },
    createdAt: '2025-01-01T00:00:00.000Z',
  } as unknown as LoadProfile;
  const load = savedLoad({ length: '' }, [stored]);
  expect(load).toMatchObject({
    ...stored,
    name: '140 match',
    cartridge: '6.5 Creedmoor',
    bulletLengthInches: undefined,
  });
  expect(loadFormOf(load)).toMatchObject({ length: '', rifleId: 'r1' });
});

test('a saved load brings its components up to date and attaches them', () => {
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const selected = { ...selectProjectile(form, universal).form, powder: 'N555', charge: '41,5' };
  const first = saveDraft(draftOf(selected), loadSaving, documents);
  saveDraft({ ...first, form: { ...selected, powder: '' } }, loadSaving, documents);
  const { components, loads } = documents.latest();
  expect(
    components.map(({ name, values }) => [name, values.map(({ value, origin }) => `${value} ${origin}`)]),
  ).toEqual([
    ['Karoo 140', ['140 published_snapshot', '0.315 user_entered', '0.315 published_snapshot']],
    ['N555', []],
  ]);
  expect(loads[0]?.componentAttachments).toMatchObject([
    { role: 'projectile', componentId: components[0]?.id },
  ]);
});

test('a load fills in what its bullet’s record lacks, and corrects there only what it alone has said', () => {
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const save = (id: string, texts: Partial<LoadForm>) => {
    const stored = documents.latest().loads.find((load) => load.id === id);
    const blank = { ...form, bullet: 'Fielding 140', weight: '140', bc: '0.311', publishedBc: '' };
    const entered = { ...(stored ? loadFormOf(stored) : blank), name: id, ...texts };
    documents.update(loadSaving.change(entered, id, () => true));
    const [bullet] = documents.latest().components;
    return Object.fromEntries(bullet!.values.map(({ label, value }) => [label, value]));
  };
  const first = { 'Projectile weight': 140, 'Working G7 BC': 0.311 };
  expect(save('A', { bc: '0.113' })).toEqual({ ...first, 'Working G7 BC': 0.113 });
  expect(save('A', { bc: '0.311' })).toEqual(first);
  const both = { ...first, 'Projectile length': 1.4 };
  expect(save('B', { length: '1.4' })).toEqual(both);
  expect(save('B', { bc: '0.305' })).toEqual(both);
  expect(save('B', { bc: '', length: '' })).toEqual(first);

  // What the owner has entered in the part's own form has a key of its own.
  const own = { ...documents.latest().components[0]!.values[1]!, fieldKey: 'working_g7_bc', value: 0.32 };
  documents.update((document) => ({
    ...document,
    loads: [],
    components: document.components.map((part) => ({ ...part, manufacturer: 'Fielding', values: [own] })),
  }));
  expect(save('C', {})).toEqual({ 'Working G7 BC': 0.32, 'Projectile weight': 140 });
});

test('a slip that was corrected in all its loads leaves no part behind, and none of its values in one that they share', () => {
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const save = (id: string, texts: Partial<LoadForm>) => {
    const stored = documents.latest().loads.find((load) => load.id === id);
    const entered = { ...(stored ? loadFormOf(stored) : form), name: id, ...texts };
    documents.update(loadSaving.change(entered, id, () => true));
    return documents
      .latest()
      .components.filter(isPersonalItemVisible)
      .map(({ name, values }) => [name, ...values.map(({ value }) => value)].join(' '));
  };
  const slip = { bullet: 'Fielding 140', weight: '147', bc: '0.311', powder: 'Harrier 5' };
  save('A', slip);
  expect(save('B', slip)).toEqual(['Fielding 140 147 0.311', 'Harrier 5']);
  expect(save('A', { weight: '140' })).toEqual([
    'Fielding 140 147 0.311',
    'Harrier 5',
    'Fielding 140 140 0.311',
  ]);
  expect(save('B', { weight: '140' })).toEqual(['Harrier 5', 'Fielding 140 140 0.311']);
  save('A', { bc: '0.305' });
  expect(save('B', { bc: '0.305' })).toEqual(['Harrier 5', 'Fielding 140 140 0.305']);
  // The same slip once more.
  save('B', { weight: '147' });
  expect(save('B', { weight: '140' })).toEqual(['Harrier 5', 'Fielding 140 140 0.305']);

  // What its owner has written there is no load's to take away.
  documents.update((document) => ({
    ...document,
    components: document.components.map((part) =>
      part.name === 'Harrier 5' ? { ...part, notes: 'Lot 7' } : part,
    ),
  }));
  save('A', { powder: 'Kestrel', bullet: 'Magpie', weight: '130', bc: '' });
  expect(save('B', { powder: 'Kestrel', bullet: 'Magpie', weight: '130', bc: '' })).toEqual([
    'Harrier 5',
    'Magpie 130',
    'Kestrel',
  ]);
  expect(save('B', { bullet: 'Fielding 140', weight: '140' })).toContain('Fielding 140 140 0.305');
});

test('one’s own bullet has its values again, also once a published one was saved in its place', () => {
  const own = { bullet: 'Fielding 140', weight: '140.5', length: '1.35', bc: '0.311', publishedBc: '0.32' };
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const saved = saveDraft(
    draftOf(selectProjectile({ ...form, ...own }, universal).form),
    loadSaving,
    documents,
  );
  const [stored] = documents.latest().loads;
  const back = { ...own, publishedG7FactKey: '', catalogReferences: {} };
  for (const reopened of [saved.form, loadFormOf(stored!)]) {
    expect(enterLoadText(reopened, 'bullet', own.bullet).form).toMatchObject(back);
  }
});

test('what a choice has put where nothing stood is known as long as the load has it', () => {
  const documents = memoryDocuments({ rifles, activeRifleId: 'r1' });
  const sized = catalogReply('projectile', 'Karoo 140', { 'projectile.diameter_mm': 6.71 });
  const chosen = selectProjectile({ ...form, bullet: 'Fielding 140' }, sized).form;
  const { recordId } = saveDraft(draftOf(chosen), loadSaving, documents);
  // As it comes from the storage or another phone.
  const first = JSON.parse(JSON.stringify(documents.latest().loads[0])) as LoadProfile;
  saveDraft(draftOf({ ...loadFormOf(first), notes: 'Clean' }, recordId), loadSaving, documents);
  expect(first.replaced?.projectile?.chosen).toHaveProperty('bulletDiameterInches');
  expect(documents.latest().loads[0]?.replaced).toEqual(first.replaced);
});

describe('the published G7', () => {
  test('that holds at every velocity is taken at once and leaves nothing to choose', () => {
    const selected = selectProjectile(form, universal);
    expect(selected.status).toBeUndefined();
    expect(selected.form).toMatchObject({ bc: '0.315', publishedBc: '0.315', weight: '140' });
    expect(publishedG7Choice(selected.form)).toMatchObject({
      choices: [],
      hint: expect.stringMatching(/^Catalog G7: 0.315 for all published velocities\./),
    });
  });

  test('that holds for some velocities waits for the user, and then spares a measured value', () => {
    const { form: selected, status } = selectProjectile({ ...form, bc: '0.3', publishedBc: '0.3' }, banded);
    expect(selected).toMatchObject({ bc: '', publishedBc: '' });
    expect(status).toMatch(/only for specific velocity bands/);
    expect(publishedG7Choice(selected)).toMatchObject({
      choices: [
        { value: 'slow', label: 'G7 0.320 - at least 600 m/s' },
        { value: 'fast', label: 'G7 0.330 - at least 800 m/s' },
      ],
      selectedKey: '',
    });
    const chosen = choosePublishedG7(selected, 'slow');
    expect(chosen).toMatchObject({ bc: '0.32', publishedBc: '0.32', publishedG7FactKey: 'slow' });
    expect(choosePublishedG7(chosen, 'fast')).toMatchObject({ bc: '0.33', publishedBc: '0.33' });
    expect(choosePublishedG7({ ...chosen, bc: '0.325' }, 'fast')).toMatchObject({
      bc: '0.325',
      publishedBc: '0.33',
    });
  });

  test('is asked about where another one is published for the load’s velocity, also once that is changed', () => {
    const detail = {
      ...banded.detail,
      facts: [g7('fast', 0.33, 800), { ...g7('slow', 0.32, 600), velocityMaxMps: 800 }],
    };
    const { form: selected } = selectProjectile(form, { ...banded, detail });
    const slow = { ...choosePublishedG7(selected, 'slow'), velocity: '2500' };
    const document = memoryDocuments({ rifles, activeRifleId: 'r1' }).latest();
    expect(askedOf(slow, document).publishedBc).toBeUndefined();
    const asked = askedOf({ ...slow, velocity: '2790' }, document).publishedBc;
    expect(asked).toMatchObject({ message: expect.stringMatching(/600–800 m\/s.*0\.33/), instead: '0.33' });
    expect(enterLoadText({ ...slow, velocity: '2790' }, 'publishedBc', '0.33').form).toMatchObject({
      bc: '0.33',
      publishedG7FactKey: 'fast',
    });

    const field = fieldsIn(LOAD_LINES).find(({ key }) => key === 'publishedBc')!;
    const [then, now] = ['2500', '2790'].map((velocity) =>
      loadSaving.judgedBeside?.({ form: { ...slow, velocity }, recordId: '' }, document),
    );
    expect(judgeKnownField(field, '0.32', now, then)).toMatchObject(asked!);
  });

  test('that was edited is the user’s own reference from then on', () => {
    const { form: selected } = selectProjectile(form, universal);
    const edited = enterLoadText(selected, 'publishedBc', '0.31');
    expect(edited.form.publishedG7FactKey).toBe('');
    expect(edited.status).toMatch(/USER REFERENCE/);
    expect(enterLoadText(edited.form, 'publishedBc', '0.3').status).toBeUndefined();
  });
});

test('another bullet name gives up the published projectile with its values', () => {
  const { form: selected } = selectProjectile(form, universal);
  expect(enterLoadText(selected, 'bullet', ' Karoo 140 ').form).toMatchObject({ weight: '140', bc: '0.315' });
  const renamed = enterLoadText(selected, 'bullet', 'Karoo 14');
  expect(renamed.form).toMatchObject({ bullet: 'Karoo 14', weight: '', bc: '', publishedG7FactKey: '' });
  expect(renamed.form.catalogReferences).toEqual({});
  expect(renamed.status).toMatch(/changed manually.* new data\.$/);
  const measured = { ...selected, bc: '0.274' };
  const { form: slipped, status } = enterLoadText(measured, 'bullet', 'Karoo 140,');
  expect([slipped.bc, status]).toEqual(['', expect.stringContaining('“Karoo 140”: enter that name again')]);
  expect(enterLoadText(slipped, 'bullet', 'Karoo 140').form).toEqual(measured);

  const own = { ...emptyLoadForm(undefined), bullet: 'Fielding 168', weight: '168', bc: '0.24' };
  const wrong = selectProjectile(selectProjectile(own, universal).form, universal).form;
  const typed = enterLoadText(enterLoadText(wrong, 'bullet', 'Fielding 16').form, 'bullet', 'Fielding 168');
  expect(typed.form).toEqual(own);
});
