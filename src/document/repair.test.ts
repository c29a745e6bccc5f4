/*
 * Feeds stored documents of many shapes to the normaliser and checks the form they come out in.
 * Most tests pass partial records through `read`, which sends them through JSON first, and compare
 * only the members named in the expectation. Later tests check object identity instead: what is
 * already normal has to come back as the very same object. The last test joins both demands,
 * damaging `MIXED_RECORD` at random places and requiring that a second reading changes nothing, in
 * memory or by way of text.
 */
import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { createDefaultData } from './defaults';
import { normalizeData, normalizePersonalItemData } from './normalize';

/**
 * Already in the form that `toISOString` writes, so bringing it into canonical form doesn't alter
 * it and expectations can name it as it is.
 */
const TIME = '2026-05-01T06:07:08.000Z';
const times = { createdAt: TIME, updatedAt: TIME };
/**
 * The round through JSON drops undefined members and makes new objects. A document that was
 * normalised before is therefore repaired afresh here, since the normaliser knows its finished
 * records by identity.
 */
const read = (document: unknown) => normalizeData(JSON.parse(JSON.stringify(document)));

const rifle = { id: 'rifle-1', name: 'Match rifle', caliber: '.308 Win', ...times };
/**
 * Belongs to `rifle` through `rifleId`; the tests on active records and on settings rely on this
 * pair fitting together.
 */
const load = { id: 'load-1', rifleId: 'rifle-1', name: 'Match load', ...times };
const reference = { researchKey: 'item-1', categoryCode: 'scope', selectedAt: TIME };

// These values go straight to the normaliser and not through `read`, because JSON has no text for
// undefined.
test.each([[undefined], [null], [42], ['text'], [{}]])('makes a new document of %j', (value) => {
  const document = normalizePersonalItemData(value);
  // The expected document is made by a separate call, so members that carry the time of making are
  // taken out before comparing.
  const { updatedAt, environmentProvenance, ...rest } = createDefaultData();
  expect(document).toMatchObject({ ...rest, schemaVersion: 6, personalItemTombstones: [] });
});

describe('rifles', () => {
  // Each row holds a stored rifle and the members expected of it. A barrel of 24 inches becomes 24
  // × 25.4 = 609.6 mm, but a stored length in mm wins, even as the text '650'. A twist that can't
  // be read falls back to 8. A catalogue source without a catalogue reference becomes 'manual';
  // with a published click of 0.1 mrad the rifle uses 0.1 mil, while its manual 0.25 moa stays
  // beside it.
  test.each([
    [{}, { name: 'Rifle 1', caliber: 'Unknown caliber', twistInches: 8, clickUnit: 'moa', clickValue: 0.25 }],
    [{ twistRate: '1 : 9.5' }, { twistInches: 9.5 }],
    [{ twistInches: 'fast' }, { twistInches: 8 }],
    [{ barrelLengthInches: 24 }, { barrelLengthMm: 609.6 }],
    [{ barrelLengthInches: 24, barrelLengthMm: '650' }, { barrelLengthMm: 650 }],
    [
      { clickUnit: 'mil' },
      { manualClickUnit: 'mil', manualClickValue: 0.1, clickUnit: 'mil', clickValue: 0.1 },
    ],
    [{ clickMoa: 0.5 }, { manualClickUnit: 'moa', manualClickValue: 0.5, clickValue: 0.5 }],
    [
      { scopeAdjustmentSource: 'catalog', clickValue: 1 },
      { scopeAdjustmentSource: 'manual', clickValue: 1 },
    ],
    [
      {
        scopeAdjustmentSource: 'catalog',
        manualClickValue: 0.25,
        catalogReferences: {
          scope: {
            ...reference,
            publishedFacts: [{ field_key: 'scope.click_value', value: '0.1', unit: 'mrad' }],
          },
          turret: { ...reference, categoryCode: '' },
        },
      },
      { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'moa', manualClickValue: 0.25 },
    ],
    [{ favourite: true }, { favourite: true }],
  ])('reads %j', (stored, expected) => {
    expect(read({ rifles: [stored] }).rifles[0]).toMatchObject(expected);
  });

  test('drop the references that name no catalogue item', () => {
    // Both references use the names `key` and `category`. The barrel's has no category, so it is
    // dropped, once beside a good reference and once as the only one.
    const [first, second] = read({
      rifles: [
        { catalogReferences: { scope: { key: 'item-1', category: 'scope' }, barrel: { key: 'item-2' } } },
        { catalogReferences: { barrel: { key: 'item-2' } } },
      ],
    }).rifles;
    expect(first!.catalogReferences).toEqual({ scope: expect.objectContaining({ researchKey: 'item-1' }) });
    // The path is also missing when `catalogReferences` itself is, so this holds whether an empty
    // holder is kept or not.
    expect(second).not.toHaveProperty('catalogReferences.barrel');
  });
});

describe('loads', () => {
  // An empty load is given the rifle at hand but keeps an empty cartridge; one that names the
  // rifle itself takes the cartridge from the rifle's caliber. A coefficient stored under either
  // name fills both: `publishedBc` 0.3 gives 0.3 for `bcG7` and `publishedBcG7`.
  test.each([
    [
      {},
      {
        name: 'Load 1',
        rifleId: 'rifle-1',
        cartridge: '',
        muzzleVelocityFps: 2600,
        bcG7: 0,
        publishedBcG7: 0,
      },
    ],
    [{ rifleId: 'rifle-1', cartridge: '' }, { cartridge: '.308 Win' }],
    [{ publishedBc: 0.3 }, { bcG7: 0.3, publishedBcG7: 0.3 }],
    [{ bcG7: '0.31' }, { bcG7: 0.31, publishedBcG7: 0.31 }],
  ])('reads %j', (stored, expected) => {
    expect(read({ rifles: [rifle], loads: [stored] }).loads[0]).toMatchObject(expected);
  });
});

test('keeps only components, equipment and settings that say what they are', () => {
  const document = read({
    rifles: [rifle],
    components: [
      {
        name: 'Bullet',
        category: 'projectile',
        values: [{ field_key: 'weight', origin: '?' }],
      },
      {},
    ],
    reloadingEquipment: [{ name: 'Press', manufacturer: 'Acme' }, { makeModel: 'Nameless' }],
    equipmentSettings: [
      { equipmentId: 'equipment-1', title: 'Die', value: 0, rifleId: 'rifle-1', profileId: 'load-gone' },
      { equipmentId: 'equipment-1', title: 'Die' },
    ],
  });
  // The empty component has nothing to say what it is, so it is dropped and not filled with
  // defaults.
  expect(document.components).toHaveLength(1);
  // An origin that isn't known counts as entered by the user, and `category` is read as
  // `categoryCode`.
  expect(document.components[0]).toMatchObject({
    categoryCode: 'projectile',
    values: [{ origin: 'user_entered' }],
  });
  expect(document.reloadingEquipment).toMatchObject([{ makeModel: 'Acme' }]);
  // A value of 0 is a value and becomes the text '0', whereas the setting without one is dropped.
  // The load it names isn't in the document, so the link becomes null while the setting stays.
  expect(document.equipmentSettings).toMatchObject([{ value: '0', rifleId: 'rifle-1', loadId: null }]);
});

// Each row gives a list, a record with a former member name, the member that this fills today, and
// what that member holds once the user has emptied it.
test.each([
  ['rifles', { ...rifle, scopeName: 'Tall 10x' }, 'scope', ''],
  ['rifles', { ...rifle, turretDescription: 'Capped' }, 'notes', ''],
  ['reloadingEquipment', { name: 'Press', manufacturer: 'Acme' }, 'makeModel', ''],
  [
    'equipmentSettings',
    { equipmentId: 'equipment-1', title: 'Die', value: 1, profileId: 'load-1' },
    'loadId',
    null,
  ],
] as const)(
  'what older releases called otherwise fills in no emptied field: %s',
  (list, stored, member, emptied) => {
    // The computed list comes last and replaces the one before it, so the record under test is the
    // first of its list even in the rows about rifles.
    const document = read({ rifles: [rifle], loads: [load], [list]: [stored] });
    const [item] = document[list];
    expect(item).toHaveProperty(member, expect.stringMatching(/./));
    // The first reading has moved the value to its present name. Were the former name still looked
    // at now, a field that the user has cleared would fill up again at the next start.
    expect(read({ ...document, [list]: [{ ...item, [member]: emptied }] })[list][0]).toHaveProperty(
      member,
      emptied,
    );
  },
);

test('reads the proposals of older releases', () => {
  // The number 5 is no record and is dropped. A blank id counts as none, the first warning is
  // trimmed into the summary, and a missing time is taken from the document's `updatedAt`. A date
  // without a time is read as midnight UTC, so the result doesn't depend on the time zone of the
  // machine.
  const { proposals } = read({
    updatedAt: TIME,
    proposals: [
      5,
      {
        id: ' ',
        entity: 'dopeRecord',
        source: 'import',
        warnings: [' Wind? ', ''],
        values: { distanceM: 600 },
      },
      { kind: 'note', source: 'voice', createdAt: '2026-05-01' },
    ],
  });
  expect(proposals).toMatchObject([
    {
      id: 'legacy-proposal-1',
      kind: 'dope',
      source: 'chat',
      summary: 'Wind?',
      payload: { distanceM: 600 },
      status: 'pending',
      createdAt: TIME,
    },
    { id: 'legacy-proposal-2', kind: 'note', source: 'voice', createdAt: '2026-05-01T00:00:00.000Z' },
  ]);
});

test('keeps a session whose scope is broken, with the reason, and the evidence of one without a load', () => {
  // Complete in itself, but it names load-2 while the session below belongs to load-1; that
  // contradiction is what breaks it.
  const evidenceScope = {
    schemaVersion: 1,
    rifleId: 'rifle-1',
    loadId: 'load-2',
    profileVersionId: 'profile-1',
    profileFingerprint: 'abc',
  };
  const stored = {
    chronographSessions: [{ id: 'chrono-1', loadId: 'load-1', evidenceScope }, { id: 'chrono-2' }],
  };
  const broken = {
    id: 'chrono-1',
    evidenceScope: null,
    evidenceScopeIntegrityError: 'Evidence scope load ID does not match the chronograph session.',
  };
  const document = read(stored);
  expect(document.chronographSessions).toMatchObject([broken]);
  // By now the scope is null and the contradiction can't be found again, so the stored reason has
  // to be carried over as it is.
  expect(read(document).chronographSessions).toMatchObject([broken]);
  // The session without a load is gone from the list, yet the ledger still holds evidence from it.
  expect(document.calibration.legacyEvidence.map(({ sourceRecordId }) => sourceRecordId)).toEqual([
    'chrono-1',
    'chrono-2',
  ]);
});

// An archived rifle empties both ids, although the load itself is sound: a load can't be in use
// without its rifle. When only the load is unfit, being trashed or belonging to another rifle, the
// rifle stays in use.
test.each([
  ['an archived rifle', { rifles: [{ ...rifle, archivedAt: TIME }], loads: [load] }, '', ''],
  ['a trashed load', { rifles: [rifle], loads: [{ ...load, deletedAt: TIME }] }, 'rifle-1', ''],
  ["another rifle's load", { rifles: [rifle], loads: [{ ...load, rifleId: 'rifle-2' }] }, 'rifle-1', ''],
  ['a sound pair', { rifles: [rifle], loads: [load] }, 'rifle-1', 'load-1'],
])('does not leave %s in use unless it may be', (_, records, activeRifleId, activeLoadId) => {
  const document = read({ ...records, activeRifleId: 'rifle-1', activeLoadId: 'load-1' });
  expect(document).toMatchObject({ activeRifleId, activeLoadId });
});

test('repairs the conditions and settings and leaves what it does not know', () => {
  const document = read({
    schemaVersion: 5,
    updatedAt: TIME,
    somethingNew: [1],
    deviceCaptures: Array.from({ length: 650 }, (_, id) => ({ id })),
    environment: { humidityPercent: '40', spinDriftEnabled: true },
    settings: { earbudButtonAction: 'PAUSE', distanceUnit: 'furlong' },
  });
  // The schema version is not raised by a repair, and members that the normaliser doesn't know
  // stay. 'PAUSE' is one half of the toggle and becomes 'PLAY_PAUSE', but the unknown unit
  // 'furlong' is kept. Conditions filled from the defaults are marked as such, with the document's
  // own time.
  expect(document).toMatchObject({
    schemaVersion: 5,
    somethingNew: [1],
    environment: { humidityPct: 40, latitudeDeg: -29.5 },
    environmentProvenance: { fields: { latitudeDeg: { source: 'default', updatedAt: TIME } } },
    settings: { earbudButtonAction: 'PLAY_PAUSE', distanceUnit: 'furlong', language: 'en' },
  });
  expect(document.environment).not.toHaveProperty('spinDriftEnabled');
  expect(document.deviceCaptures).toHaveLength(500);
  // The last 500 of 650 captures are kept, so the first one left has the id 650 − 500 = 150.
  expect(document.deviceCaptures[0]).toEqual({ id: 150 });
});

// The ledger is not repaired by dropping one of the two shots: the whole reading fails, and the
// storage then protects the record.
test('refuses a ledger that breaks its own rules', () => {
  const shotEvents = [{ id: 'shot-1' }, { id: 'shot-1' }];
  expect(() => read({ calibration: { shotEvents } })).toThrow('Shot events IDs must be unique.');
});

test('gives a record without an id the same new one again', () => {
  const stored = { rifles: [{ trashedAt: TIME }] };
  // Both calls need the same `stored` object, so `read` would not do here: a given id is
  // remembered by the object, and each copy would count as a record of its own.
  expect(normalizeData(stored).rifles[0]!.id).toBe(normalizeData(stored).rifles[0]!.id);
});

test('a change leaves everything else the same object', () => {
  const document = read({
    rifles: [rifle, { ...rifle, id: 'rifle-2' }],
    loads: [load],
    dopeRecords: [{ id: 'dope-1' }],
  });
  // `toBe` asks for the same object, not just equal content; a reading that only copied the
  // document would fail here.
  expect(normalizeData(document)).toBe(document);
  const renamed = { ...document.rifles[0]!, name: 'Old rifle' };
  const changed = normalizeData({ ...document, rifles: [renamed, document.rifles[1]!] });
  expect(changed.rifles[0]).toBe(renamed);
  // Only the rifles were touched. Parts that are read beside them, such as the loads, must still
  // come back as the same objects, or one edit would look like a change to everything.
  for (const part of ['loads', 'dopeRecords', 'calibration', 'settings', 'environmentProvenance'] as const) {
    expect(changed[part]).toBe(document[part]);
  }
});

/** A record as it may have been stored, with the names of today and those of older releases. */
const MIXED_RECORD = JSON.stringify({
  updatedAt: TIME,
  activeRifleId: 'rifle-1',
  activeLoadId: 'load-1',
  rifles: [
    {
      ...rifle,
      scopeAdjustmentSource: 'catalog',
      catalogReferences: {
        scope: {
          ...reference,
          publishedFacts: [{ fieldKey: 'scope.click_value', value: 0.1, unit: 'mil', source: {} }],
        },
      },
      componentAttachments: [{ componentId: 'component-1', role: 'barrel', notes: null }],
    },
    {
      calibre: '.223',
      twistRate: '1:8',
      zeroM: '90',
      clickUnit: 'mil',
      clickMoa: 1,
      turretDescription: 'Tall',
    },
  ],
  loads: [load, { cartridge: '', ballisticCoefficient: '0.3', publishedBc: 0.31, archivedAt: TIME }],
  components: [
    {
      name: 'Bullet',
      catalogReference: { key: 'item-2', category: 'projectile' },
      values: [{ fieldKey: 'weight', unit: null }],
    },
  ],
  reloadingEquipment: [{ name: 'Press', manufacturer: 'Acme', lifecycle: { state: 'archived' } }],
  equipmentSettings: [
    { equipmentId: 'equipment-1', title: 'Die', value: 1, rifleId: 'rifle-1', profileId: 'load-1' },
  ],
  dopeRecords: [{ id: 'dope-1', deletedAt: TIME }],
  chronographSessions: [{ id: 'chrono-1', loadId: 'load-1', evidenceScope: { schemaVersion: 1 } }],
  proposals: [{ entity: 'load', warnings: ['Check the charge'], createdAt: '2026-05-01' }],
  environment: { humidityPercent: '40' },
  environmentProvenance: {
    fields: { azimuthDeg: { source: 'manual' } },
    lastSuggestion: { provider: 'x', observationAt: TIME, values: {} },
  },
  settings: { ownerUserId: 'owner@example.com', earbudButtonAction: 'PLAY' },
});

type Place = [holder: Record<string, unknown>, name: string];

/**
 * Lists holders before what they hold, at every depth. Entries of an array count too, with their
 * index as the name; the outermost record is no place itself.
 */
const placesIn = (holder: object): Place[] =>
  Object.entries(holder).flatMap(([name, held]) => [
    [holder, name] as Place,
    ...(typeof held === 'object' && held !== null ? placesIn(held) : []),
  ]);

/** Puts each value in some place of the record, whatever was there. */
function damagedRecord(damage: [place: number, value: unknown][]): unknown {
  let text = MIXED_RECORD;
  for (const [place, value] of damage) {
    // Parsed anew for each damage, since the one before may have added or removed places. It also
    // keeps a shared sample value from being altered by a later damage inside it.
    const record = JSON.parse(text);
    const places = placesIn(record);
    // The remainder fits any number to the list: 7 among 5 places means the one at index 2. The
    // list can't be empty, as at most 12 damages meet 14 outermost members and each removes one at
    // most.
    const [holder, name] = places[place % places.length]!;
    holder[name] = value;
    // In the text, an undefined value removes a member of a record and leaves null in an array.
    text = JSON.stringify(record);
  }
  return JSON.parse(text);
}

test('any stored value becomes a sound document, which stays as it is when it is read again', () => {
  // Values that tend to slip through conversions: numbers that JavaScript writes with an exponent,
  // a decimal comma, a name that every plain object inherits, and an object whose `toString` can't
  // be called, so that turning it into text throws.
  const value = fc.oneof(
    fc.constantFrom<unknown>(
      undefined,
      null,
      0,
      -8,
      1e21,
      1e-7,
      true,
      '',
      ' ',
      '1e3',
      '0,5',
      TIME,
      'rifle-1',
      'mil',
      'constructor',
    ),
    fc.constantFrom<unknown>([], {}, { toString: 1 }, { state: 'trashed', trashedAt: TIME }, [
      null,
      { id: 5, name: 5 },
    ]),
    fc.jsonValue({ maxDepth: 2 }),
  );
  const damaged = fc.array(fc.tuple(fc.nat(), value), { maxLength: 12 }).map(damagedRecord);
  // About 19 of 20 runs damage the mixed record, which reaches deep into the repairs; the others
  // take any JSON value as the whole document. An error thrown while reading fails the property as
  // well.
  fc.assert(
    fc.property(fc.oneof({ weight: 19, arbitrary: damaged }, fc.jsonValue()), (stored) => {
      const document = normalizePersonalItemData(stored);
      expect(normalizePersonalItemData(document)).toBe(document);
      const text = JSON.stringify(document);
      // Objects parsed from text are unknown to the normaliser, so here every repair runs again on
      // its own output and has to arrive at the same content.
      expect(JSON.parse(JSON.stringify(normalizePersonalItemData(JSON.parse(text))))).toEqual(
        JSON.parse(text),
      );
    }),
    { numRuns: 300 },
  );
});
