import { expect, test } from 'vitest';
import { baselineOf, untouched } from '../../cabinet/edit/edit-form';
import { withEntries } from '../../cabinet/edit/update-item';
import { createEmptyCalibrationLedger, normalizeCalibrationLedger } from '../../calibration/ledger/ledger';
import type { CalibrationLedger } from '../../calibration/ledger/ledger-types';
import { observation, shot } from '../../calibration/testing/ledger-fixture';
import { itemsOf } from '../../document/items/items';
import type { PersonalItemKind } from '../../document/items/kinds';
import { isPersonalItemVisible, loggedAt } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { withConfirmed } from '../../records/called-right';
import { emptyLoadForm } from '../../records/forms/load-form';
import { loadSaving } from '../../records/forms/load-saving';
import { draftOf, draftOfRecord } from '../../records/forms/record-form';
import { saveDraft } from '../../records/forms/save-record';
import { overruledText } from '../../records/join/replaced-values';
import { personalProfileCopy } from '../../records/profiles/profile-copy';
import { personalProfileExport } from '../../records/profiles/profile-export';
import { roundOfVelocity } from '../../records/velocity/velocity-time';
import { currentWorksheet } from '../../reloading/worksheet/settings';
import { createReloadWorksheetTemplate } from '../../reloading/worksheet/template';
import { type ReviewStep, reduceTargetPhotoReview } from '../../targets/photos/review/reduce';
import type { Hand } from './testing/hand';
import { photographTarget } from './testing/history-edits';
import { HOUR, household, MINUTE, type Owned } from './testing/household';
import { deleteForGood } from './testing/record-edits';
import { FAIR, OFFLINE } from './testing/weather';
import type { World } from './testing/world';

const withLedger = (lists: Partial<CalibrationLedger>) => (document: LocalData) => ({
  ...document,
  calibration: normalizeCalibrationLedger({ ...createEmptyCalibrationLedger(), ...lists }),
});
const withWind = (windSpeedKmh: number) => (document: LocalData) => ({
  ...document,
  environment: { ...document.environment, windSpeedKmh },
});
const withSettings = (settings: object) => (document: LocalData) => ({
  ...document,
  settings: { ...document.settings, ...settings },
});

const toldOn = ({ document }: Owned) =>
  document().overruledEdits.map((edit) => overruledText(document(), edit));

/** Deletes any of the records in Trash. */
function deleteAny(one: Owned, world: World): void {
  const hand = { world, now: one.app.nowIso(), accountId: 'account-1', serverRevision: 2 };
  one.edit((document) => deleteForGood(document, hand as Hand));
}

function trashForGood(one: Owned, kind: PersonalItemKind, world: World, id = 'd'): void {
  one.move(kind, id, 'trash');
  deleteAny(one, world);
}

const TIDY: Record<string, (one: Owned, kind: PersonalItemKind, id: string, world: World) => void> = {
  archives: (one, kind, id) => one.move(kind, id, 'archive'),
  trashes: (one, kind, id) => one.move(kind, id, 'trash'),
  deletes: (one, kind, id, world) => trashForGood(one, kind, world, id),
};

/** Takes a measured value back from the load that it was put into. */
function revertValue(one: Owned, sessionId: string, id: string): void {
  const at = one.app.nowIso();
  const event = { id, type: 'reverted', sequence: 1, at, sessionId, loadId: 'l', to: {} };
  const session = one.find('chronographSession', sessionId)!;
  one.put('chronographSession', sessionId, { ...loggedAt(session, at), calibrationEvents: [event] });
}

/** Two phones that hold the same record. */
async function pair(kind: PersonalItemKind, id: string, members: object, clockOfB = 0) {
  const home = household();
  const [a, b] = [home.buy('a'), home.buy('b', clockOfB)];
  a.put(kind, id, members);
  await home.world.pass(3000);
  await b.sync();
  /** Both have reception again, and everything has been everywhere. */
  async function settle() {
    for (const { phone } of [a, b]) phone.weather = FAIR;
    await home.world.pass(MINUTE);
    for (const one of [a, b, a]) await one.sync();
  }
  return { ...home, a, b, settle };
}

test('two versions of a batch are told once on each phone, and counted as that', async () => {
  const batch = { loadId: 'l', lot: 'M-26-01', loadedAt: '2026-05-01', primer: 'Lot 40' };
  const { world, a, b, settle } = await pair('reloadBatch', 'd', batch);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('reloadBatch', 'd', { primer: 'Lot 51' });
  await world.pass(MINUTE);
  b.put('reloadBatch', 'd', { primer: 'Lot 52' });
  await settle();
  for (const { document } of [a, b]) {
    expect(document().overruledEdits).toEqual([expect.objectContaining({ isCopy: true })]);
  }
});

test.each([
  ['dopeRecord', 'archive', 'archived', 'editor'],
  ['reloadBatch', 'trash', 'trashed', 'editor'],
  ['reloadBatch', 'trash', 'trashed', 'mover'],
  ['load', 'archive', 'archived', 'mover'],
  ['load', 'trash', 'trashed', 'editor'],
] as const)(
  'a %s keeps the edit that another phone’s %s didn’t know of, and both phones tell where it is',
  async (kind, action, state, firstOnline) => {
    const { world, a, b, settle } = await pair(kind, 'd', { notes: 'old' });
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put(kind, 'd', { notes: 'edited on a' });
    await world.pass(MINUTE);
    b.move(kind, 'd', action);
    const first = firstOnline === 'editor' ? a : b;
    first.phone.weather = FAIR;
    await first.sync();
    await settle();
    for (const one of [a, b]) {
      expect(one.find(kind, 'd')).toMatchObject({ notes: 'edited on a', lifecycle: { state } });
      expect(toldOn(one)).toEqual([expect.stringContaining('was changed on one phone while another one')]);
    }

    b.move(kind, 'd', 'restore');
    await settle();
    expect([a, b].map(toldOn)).toEqual([[], []]);
  },
);

test('who puts away what the other phone has changed, knowing the change, is told nothing', async () => {
  const { world, a, b, settle } = await pair('reloadBatch', 'd', { notes: 'old' });
  a.put('reloadBatch', 'd', { notes: 'edited on a' });
  await settle();
  b.move('reloadBatch', 'd', 'archive');
  await settle();
  a.put('reloadBatch', 'd', { notes: 'edited in the archive' });
  await settle();
  trashForGood(b, 'reloadBatch', world);
  await settle();
  expect(a.find('reloadBatch', 'd')).toBeUndefined();
  expect([a, b].map(toldOn)).toEqual([[], []]);
});

const OUTLIVED = 'deleted for good on one phone, which didn’t know that another one had';

const editLoad = (one: Owned) => one.put('load', 'd', { notes: 'new' });
const makeBatch = (one: Owned) => one.put('reloadBatch', 'batch', { loadId: 'd', lot: 'B2' });
const useSession = (one: Owned) => revertValue(one, 'd', 'event');

test.each([
  ['load', 'changed', 'a', editLoad],
  ['load', 'changed and not sent', 'b', editLoad],
  ['load', 'given a batch', 'a', makeBatch],
  ['load', 'given a batch and not sent', 'b', makeBatch],
  ['chronographSession', 'used', 'a', useSession],
  ['chronographSession', 'used and not sent', 'b', useSession],
] as const)(
  'a deletion takes no %s that another phone has %s meanwhile, and all hear of it',
  async (...test) => {
    const [kind, , first, change] = test;
    const { world, buy, settle, ...phones } = await pair(kind, 'd', kind === 'load' ? LOAD : STRING);
    const { a, b } = phones;
    const third = buy('c');
    await third.sync();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    change(a);
    const changed = a.find(kind, 'd');
    trashForGood(b, kind, world);
    await world.pass(MINUTE);
    phones[first].phone.weather = FAIR;
    await phones[first].sync();
    await third.sync();
    await settle();
    await third.sync();
    for (const one of [a, b, third]) {
      expect(one.find(kind, 'd')).toEqual(changed);
      expect(toldOn(one)).toEqual([expect.stringContaining(OUTLIVED)]);
    }

    trashForGood(third, kind, world);
    await world.pass(MINUTE);
    for (const one of [a, b]) {
      await one.sync();
      expect(one.find(kind, 'd')).toBeUndefined();
    }
  },
);

test.each([
  ['that was put on it meanwhile stays', false],
  ['whose owner knew that goes', true],
])('a deletion and a scope that is on another phone’s rifle: one %s', async (_, isKnown) => {
  const { world, a, b, settle } = await pair('component', 'd', { name: 'Lynx', categoryCode: 'scope' });
  const componentAttachments = [{ role: 'scope', componentId: 'd' }];
  a.put('rifle', 'r', { name: 'R', ...(isKnown && { componentAttachments }) });
  await settle();
  b.phone.weather = OFFLINE;
  b.put('rifle', 'r', { notes: 'new', componentAttachments });
  await world.pass(MINUTE);
  trashForGood(a, 'component', world);
  await settle();
  for (const one of [a, b]) {
    expect(one.find('component', 'd') === undefined).toBe(isKnown);
    expect(toldOn(one)).toEqual(isKnown ? [] : [expect.stringContaining(OUTLIVED)]);
  }
});

test.each(['before', 'after'])(
  'what was restored from Trash %s a phone that hasn’t heard of it empties its own lives on, with its links',
  async (when) => {
    const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
    a.put('load', 'l', { ...LOAD, rifleId: 'r' });
    a.put('equipment', 'd', { name: 'Press' });
    for (const [kind, id] of [
      ['load', 'l'],
      ['rifle', 'r'],
      ['equipment', 'd'],
    ] as const)
      a.move(kind, id, 'trash');
    await settle();
    b.phone.weather = OFFLINE;
    const empty = () => {
      for (let left = 3; left > 0; left -= 1) deleteAny(b, world);
    };
    if (when === 'after') empty();
    a.move('rifle', 'r', 'restore');
    a.move('load', 'l', 'restore');
    a.edit((document) => ({ ...document, activeRifleId: 'r', activeLoadId: 'l' }));
    await world.pass(MINUTE);
    if (when === 'before') empty();
    expect(b.document().rifles).toEqual([]);
    await settle();
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject({ rifleId: 'r', lifecycle: { state: 'active' } });
      expect(one.find('rifle', 'r')).toMatchObject({ lifecycle: { state: 'active' } });
      expect(one.find('equipment', 'd')).toBeUndefined();
      expect(toldOn(one)).toEqual([expect.stringContaining(OUTLIVED)]);
    }
    expect(a.document()).toMatchObject({ activeRifleId: 'r', activeLoadId: 'l' });
  },
);

test.each([
  ['in use, with unsent changes', true, false],
  ['started anew, with unsent changes', true, true],
  ['started anew', false, true],
])('a phone %s gives a server set up from a backup what that lacks', async (_, isPending, isRestarted) => {
  const { world, network, buy } = household();
  const phone = buy('phone');
  const [first, second] = [shot('s1', 100), shot('s2', 200)];
  phone.put('dopeRecord', 'd', { notes: 'old' });
  phone.edit(withLedger({ shotEvents: [first] }));
  await world.pass(3000);
  const backup = network.backUp();
  phone.put('dopeRecord', 'd', { notes: 'new' });
  phone.edit(withLedger({ shotEvents: [first, second] }));
  await world.pass(3000);
  network.putBack(backup);
  if (isRestarted) phone.restart();
  if (isPending) phone.put('dopeRecord', 'e', {});
  expect(await phone.sync()).toMatchObject({ done: true });
  const { state } = await network.read();
  for (const { dopeRecords, calibration } of [state, phone.document()] as LocalData[]) {
    expect(dopeRecords.find(({ id }) => id === 'd')).toMatchObject({ notes: 'new' });
    expect(calibration.shotEvents.map(({ id }) => id)).toEqual(['s1', 's2']);
  }
});

test('the shooter keeps wind and rifle while another phone of the account is used at home', async () => {
  const { world, buy } = household();
  const [range, home] = [buy('range'), buy('home')];
  range.put('rifle', 'r1', { name: 'One', caliber: '308' });
  range.put('rifle', 'r2', { name: 'Two', caliber: '6.5' });
  range.edit((document) => ({ ...withWind(31)(document), activeRifleId: 'r1' }));
  await world.pass(3000);
  await home.sync();
  // Until then the phone at home was new, and took what there was.
  expect(home.document()).toMatchObject({ activeRifleId: 'r1', environment: { windSpeedKmh: 31 } });
  home.edit((document) => ({ ...withWind(0)(document), activeRifleId: 'r2' }));
  home.put('dopeRecord', 'd', {});
  await world.pass(3000);
  await range.sync();
  expect(range.find('dopeRecord', 'd')).toBeDefined();
  expect(range.document()).toMatchObject({ activeRifleId: 'r1', environment: { windSpeedKmh: 31 } });
});

test('units and reloading forms stay with their phone; another preference outlasts what is entered elsewhere, and goes there too', async () => {
  const { world, network, a, b } = await pair('dopeRecord', 'd', {});
  const form = (id: string) =>
    createReloadWorksheetTemplate({ id, layout: 'basic_summary', builtInFieldKeys: ['coal'] });
  a.edit(withSettings({ distanceUnit: 'yd', language: 'af', reloadWorksheetTemplate: form('a') }), false);
  b.edit(withWind(7), false);
  b.edit(
    withSettings({ windUnit: 'mph', audibleFeedback: false, reloadWorksheetTemplate: form('b') }),
    false,
  );
  for (const one of [a, b, a]) {
    one.put('dopeRecord', 'd', { notes: String(world.nowMs()) });
    await world.pass(3000);
    await one.sync();
  }
  await b.sync();
  const shared = { language: 'af', audibleFeedback: false };
  expect(a.document().settings).toMatchObject({ distanceUnit: 'yd', windUnit: 'kmh', ...shared });
  expect(b.document().settings).toMatchObject({ distanceUnit: 'm', windUnit: 'mph', ...shared });

  expect([a, b].map((one) => currentWorksheet(one.document()).id)).toEqual(['a', 'b']);

  // Neither tells the server its own units for ever.
  const before = network.requests.length;
  await world.pass(HOUR);
  expect(network.requests.slice(before).filter(({ method }) => method === 'PUT')).toEqual([]);
});

test('a phone on which nobody has chosen units shows those of the other one from its next start on', async () => {
  const { world, a, b, buy } = await pair('dopeRecord', 'd', {});
  b.edit(withSettings({ distanceUnit: 'yd' }), false);
  a.edit(withSettings({ windUnit: 'mps' }), false);
  await world.pass(MINUTE);
  for (const one of [b, a]) {
    one.put('dopeRecord', 'd', { notes: String(world.nowMs()) });
    await world.pass(MINUTE);
  }
  const units = (one: typeof a) => {
    const { windUnit, distanceUnit } = one.document().settings;
    return [windUnit, distanceUnit];
  };
  expect(units(b)).toEqual(['kmh', 'yd']);
  b.restart();
  expect(units(b)).toEqual(['mps', 'yd']);
  const next = buy('next');
  await next.sync();
  expect(units(next)).toEqual(['mps', 'yd']);

  a.edit(withSettings({ windUnit: 'mph' }), false);
  await world.pass(MINUTE);
  for (const one of [b, next]) {
    await one.sync();
    one.restart();
  }
  expect([b, next].map(units)).toEqual([
    ['mph', 'yd'],
    ['mph', 'yd'],
  ]);
});

test('a phone keeps its units when the other one of a new account is the first to write something', async () => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  await world.pass(MINUTE);
  a.edit(withSettings({ distanceUnit: 'yd' }));
  await world.pass(MINUTE);
  await b.sync();
  expect(b.document().settings.distanceUnit).toBe('m');
});

test.each([
  ['by themselves', false],
  ['with SYNC NOW', true],
])(
  'the next phone begins with the units chosen last, which go up %s and queue nothing',
  async (_, isAsked) => {
    const { world, network, a, buy } = await pair('dopeRecord', 'd', {});
    a.edit(withSettings({ distanceUnit: 'yd' }));
    await world.pass(3000);
    a.edit(withSettings({ distanceUnit: 'm' }), false);
    expect(a.document().pendingSync).toBe(false);
    if (isAsked) expect(await a.sync()).toMatchObject({ title: 'Cabinet sync confirmed' });
    else await world.pass(MINUTE);
    const next = buy('next');
    await next.sync();
    expect(next.document().settings.distanceUnit).toBe('m');

    const before = network.requests.length;
    await world.pass(HOUR);
    expect(network.requests.slice(before).filter(({ method }) => method === 'PUT')).toEqual([]);
  },
);

test.each([0, -HOUR])(
  'of a batch loaded on two phones both accounts stay, clock %i ms off',
  async (clock) => {
    const { world, network, a, b, settle } = await pair(
      'reloadBatch',
      'x',
      { lot: 'Lot 7', rounds: 50 },
      clock,
    );
    b.phone.weather = OFFLINE;
    b.put('reloadBatch', 'x', { rounds: 49 });
    b.put('dopeRecord', 'd', {});
    await world.pass(MINUTE);
    a.put('reloadBatch', 'x', { rounds: 48 });
    await settle();
    const rounds = () => a.document().reloadBatches.map((batch) => batch.rounds);
    expect(rounds().sort()).toEqual([48, 49]);
    expect(b.document().reloadBatches).toEqual(a.document().reloadBatches);
    expect(a.find('dopeRecord', 'd')).toBeDefined();
    for (const one of [a, b]) {
      expect(toldOn(one)).toEqual([expect.stringContaining('“Lot 7” was changed on two phones')]);
    }

    const copy = a.document().reloadBatches.find(({ copyOf }) => copyOf === 'x')!;
    a.move('reloadBatch', copy.id, 'trash');
    await settle();
    expect(b.find('reloadBatch', copy.id)).toMatchObject({ lifecycle: { state: 'trashed' } });
    expect([a, b].flatMap(toldOn)).toEqual([]);
    expect(network.requests.at(-1)).toMatchObject({ method: 'GET', received: 0 });
  },
);

test.each([
  ['trashes', 'trashes'],
  ['deletes', 'trashes'],
  ['archives', 'deletes'],
] as const)(
  'both versions of a batch are back, where one phone %s the first and the other %s the second',
  async (byA, byB) => {
    const { world, a, b, settle } = await pair('reloadBatch', 'x', { lot: 'Lot 7', rounds: 50 });
    const apart = async (byPhone: (one: Owned) => void) => {
      for (const { phone } of [a, b]) phone.weather = OFFLINE;
      for (const one of [a, b]) {
        byPhone(one);
        await world.pass(MINUTE);
      }
      await settle();
    };
    await apart((one) => one.put('reloadBatch', 'x', { rounds: one === a ? 48 : 49 }));
    for (const one of [a, b]) one.edit((document) => ({ ...document, overruledEdits: [] }));
    const copy = a.document().reloadBatches.find(({ copyOf }) => copyOf === 'x')!;

    await apart((one) =>
      one === a ? TIDY[byA]!(one, 'reloadBatch', 'x', world) : TIDY[byB]!(one, 'reloadBatch', copy.id, world),
    );
    const inUse = ({ document }: Owned) =>
      document()
        .reloadBatches.filter(isPersonalItemVisible)
        .map(({ rounds }) => rounds)
        .sort();
    expect([a, b].map(inUse)).toEqual([
      [48, 49],
      [48, 49],
    ]);
    for (const one of [a, b]) {
      expect(toldOn(one)).toEqual([expect.stringContaining('each put away the one that the other kept')]);
    }

    // Once they agree, that holds.
    b.move('reloadBatch', copy.id, 'trash');
    await settle();
    expect([a, b].map((one) => [inUse(one).length, toldOn(one)])).toEqual([
      [1, []],
      [1, []],
    ]);
  },
);

test('a first result for one shot on both phones: the server’s counts, the other is kept, the rest goes on', async () => {
  const { world, a, b, settle } = await pair('dopeRecord', 'd', {});
  const shotEvents = [shot('s', 100, { usedAt: '2026-07-04T10:00:00.000Z' })];
  a.edit(withLedger({ shotEvents }));
  await world.pass(3000);
  await b.sync();
  b.phone.weather = OFFLINE;
  a.edit(withLedger({ shotEvents, dopeObservations: [observation('mine', shotEvents[0]!)] }));
  b.edit(
    withLedger({
      shotEvents,
      dopeObservations: [observation('yours', shotEvents[0]!, { notes: 'Stopped by rain.' })],
    }),
  );
  b.put('dopeRecord', 'new', {});
  await world.pass(3000);
  await settle();
  for (const one of [a, b]) {
    const { dopeObservations, legacyEvidence } = one.document().calibration;
    expect(dopeObservations.map(({ id }) => id)).toEqual(['mine']);
    expect(legacyEvidence.map(({ snapshot }) => snapshot.id)).toContain('yours');
    expect(one.find('dopeRecord', 'new')).toBeDefined();
  }
  expect(b.app.session.getState().statusLine).toMatch(
    // The day of the shot, whenever its result was entered.
    /Two phones entered different results of the shot at 100 m \(.*(JUL 4|4 JUL),/,
  );

  // Whoever says which is right on one phone is asked on neither.
  const { dopeObservations, legacyEvidence } = a.document().calibration;
  const settled = observation('settled', shotEvents[0]!, { supersedesObservationId: 'mine' });
  a.edit(withLedger({ shotEvents, dopeObservations: [...dopeObservations, settled], legacyEvidence }));
  await settle();
  expect(b.app.session.getState().statusLine).toBe('');
});

test('a phone that nobody touches has the news within moments, and says in step only while it hears the server', async () => {
  const { world, network, a, b } = await pair('reloadBatch', 'x', { lot: 'Lot 7', rounds: 50 });
  const isInStep = () => b.app.sync.lastHeard.getState().isRecent;
  for (let seconds = 0; seconds < 5 * 60; seconds += 5) {
    await world.pass(5000);
    expect(isInStep()).toBe(true);
  }
  a.put('reloadBatch', 'x', { rounds: 48 });
  await world.pass(25_000);
  expect(b.find('reloadBatch', 'x')).toMatchObject({ rounds: 48 });

  // It still has a network, but nobody answers.
  b.phone.weather = OFFLINE;
  await world.pass(40_000);
  expect(isInStep()).toBe(false);
  b.phone.weather = FAIR;
  await world.pass(MINUTE);
  expect(isInStep()).toBe(true);
  expect(network.requests.at(-1)?.received).toBe(0);
});

test('a phone that is merely left on gets what others enter, and asks for it in few words', async () => {
  const { world, network, a, b } = await pair('dopeRecord', 'd', { notes: '1' });
  a.put('dopeRecord', 'd', { notes: '2' });
  await world.pass(6 * MINUTE);
  expect(b.find('dopeRecord', 'd')).toMatchObject({ notes: '2' });
  const before = network.requests.length;
  await world.pass(HOUR);
  const asked = network.requests.slice(before);
  expect(asked.length).toBeGreaterThan(10);
  expect(asked.filter(({ sent, received }) => sent + received > 0)).toEqual([]);
});

test('a phone that comes to the front or finds reception again needn’t be edited to get what others enter', async () => {
  const { world, a, b } = await pair('dopeRecord', 'd', { notes: '1' });
  a.put('dopeRecord', 'd', { notes: '2' });
  await world.pass(3000);
  b.app.comeToFront();
  await world.pass(1000);
  expect(b.find('dopeRecord', 'd')).toMatchObject({ notes: '2' });

  b.phone.weather = OFFLINE;
  b.app.comeToFront();
  a.put('dopeRecord', 'd', { notes: '3' });
  await world.pass(HOUR);
  b.phone.weather = FAIR;
  await world.pass(5 * MINUTE);
  expect(b.find('dopeRecord', 'd')).toMatchObject({ notes: '3' });
});

test('what either phone logged about a chronograph session is in it, and undoes no edit', async () => {
  const { world, a, b, settle } = await pair('chronographSession', 'c', { loadId: 'l', notes: 'old' });
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('chronographSession', 'c', { notes: 'edited on a' });
  for (const [one, id] of [
    [a, 'of a'],
    [b, 'of b'],
  ] as const) {
    await world.pass(MINUTE);
    revertValue(one, 'c', id);
  }
  await settle();
  for (const one of [a, b]) {
    expect(one.find('chronographSession', 'c')).toMatchObject({
      notes: 'edited on a',
      calibrationEvents: [{ id: 'of a' }, { id: 'of b' }],
    });
  }
});

const LOAD = {
  name: 'Match',
  cartridge: '.308 Winchester',
  bullet: 'Karoo 140',
  muzzleVelocityFps: 2700,
  powder: 'S365',
  powderChargeGrains: 41.5,
  notes: 'old',
};

const STRING = {
  loadId: 'l',
  fileName: 'Monday.csv',
  acceptedVelocitiesFps: [2700, 3104, 2710, 2705, 2410],
  rejectedVelocitiesFps: [],
  meanFps: 2725.8,
};
/** What the editor stores of a session, with whatever was changed in it. */
const edited = (members: object) => ({ ...STRING, standardDeviationFps: 246.2, ...members });

test.each([0, -HOUR])(
  'a misread velocity stays out of a session that another phone renames later, clock %i ms off',
  async (clock) => {
    const { world, network, a, b, settle } = await pair('chronographSession', 'c', STRING, clock);
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    const without = { acceptedVelocitiesFps: [2700, 2710, 2705, 2410], rejectedVelocitiesFps: [3104] };
    a.put('chronographSession', 'c', edited({ ...without, meanFps: 2631.25 }));
    await world.pass(MINUTE);
    b.put('chronographSession', 'c', edited({ fileName: 'Match load' }));
    await settle();
    for (const one of [a, b]) {
      const said = { ...without, fileName: 'Match load', meanFps: 2631.25 };
      expect(one.find('chronographSession', 'c')).toMatchObject(said);
      expect(toldOn(one)).toEqual([]);
    }
    expect(network.requests.at(-1)).toMatchObject({ method: 'GET', received: 0 });
  },
);

test.each(['today’s', 'an older'])(
  'what either phone rejects of one session is out of its mean, also with %s release',
  async (release) => {
    const { world, a, b, settle } = await pair('chronographSession', 'c', STRING);
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    const rejecting = (fps: number) => ({
      acceptedVelocitiesFps: STRING.acceptedVelocitiesFps.filter((counted) => counted !== fps),
      rejectedVelocitiesFps: [fps],
    });
    a.put('chronographSession', 'c', edited(rejecting(3104)));
    await world.pass(MINUTE);
    b.put('chronographSession', 'c', edited(rejecting(2410)));
    if (release !== 'today’s') {
      b.app.documents.adopt({
        ...b.document(),
        chronographSessions: b
          .document()
          .chronographSessions.map(({ fieldTimes, ...older }) => older as never),
      });
    }
    await settle();
    for (const one of [a, b]) {
      expect(one.find('chronographSession', 'c')).toMatchObject({
        acceptedVelocitiesFps: [2700, 2710, 2705],
        rejectedVelocitiesFps: [3104, 2410],
        meanFps: 2705,
        extremeSpreadFps: 10,
      });
      expect(toldOn(one)).toEqual([]);
    }
  },
);

test('a corrected DOPE outlasts what another phone corrects beside it, and no result is mixed', async () => {
  const dope = { distanceM: 600, elevationMoa: 14.2, temperatureC: -5, notes: 'old' };
  const { world, a, b, settle } = await pair('dopeRecord', 'd', dope);
  a.phone.weather = OFFLINE;
  a.put('dopeRecord', 'd', { elevationMoa: 12.4 });
  await world.pass(MINUTE);
  b.put('dopeRecord', 'd', { temperatureC: 15 });
  await settle();
  for (const one of [a, b]) {
    expect(one.find('dopeRecord', 'd')).toMatchObject({ ...dope, elevationMoa: 12.4, temperatureC: 15 });
    expect(toldOn(one)).toEqual([]);
  }

  a.phone.weather = OFFLINE;
  a.put('dopeRecord', 'd', { elevationMoa: 12.6 });
  await world.pass(MINUTE);
  b.put('dopeRecord', 'd', { distanceM: 550 });
  await settle();
  for (const one of [a, b]) {
    expect(one.find('dopeRecord', 'd')).toMatchObject({ distanceM: 550, elevationMoa: 12.4 });
  }
  expect(toldOn(a)).toEqual([expect.stringContaining('Elevation: 12.4\u00a0MOA stands now, not')]);
});

test.each(['load', 'rifle', 'dopeRecord'] as const)(
  'the notes of a %s hold what either phone added, and nothing that was taken out, however often they meet',
  async (kind) => {
    const record = {
      ...LOAD,
      loadId: 'l',
      loadedAt: '2026-05-01',
      caliber: '308',
      notes: 'Start at 42\nDry',
    };
    const { world, network, a, b, settle } = await pair(kind, 'n', record);
    const said = (one: Owned) => String(one.find(kind, 'n')?.notes);
    const meet = async (ofA: [string, string], ofB: [string | RegExp, string]) => {
      for (const { phone } of [a, b]) phone.weather = OFFLINE;
      a.put(kind, 'n', { notes: said(a).replace(...ofA) });
      await world.pass(MINUTE);
      b.put(kind, 'n', { notes: said(b).replace(...ofB) });
      await settle();
      expect(said(b)).toBe(said(a));
      return said(a);
    };
    expect(await meet(['42', '41'], [/$/, '\nWindy'])).toBe('Start at 41\nDry\nWindy');
    expect(await meet(['Dry', 'Dry\nClean'], ['Windy', 'Calm'])).toBe('Start at 41\nDry\nClean\nCalm');
    // Written anew, it isn't taken for what was taken out before.
    expect(await meet(['Calm', 'Windy'], ['Dry\n', ''])).toBe('Start at 41\nClean\nWindy');
    expect([a, b].flatMap(toldOn)).toEqual([]);
    expect(network.requests.at(-1)).toMatchObject({ method: 'GET', received: 0 });
  },
);

test('two phones set up from one copied data set are two phones', async () => {
  const { world, buy } = household();
  const a = buy('a');
  a.put('reloadBatch', 'x', { rounds: 50 });
  await world.pass(3000);
  const twin = buy('twin', 0, a.phone.disk);
  a.put('reloadBatch', 'x', { rounds: 49 });
  await world.pass(3000);
  await twin.sync();
  twin.put('reloadBatch', 'x', { rounds: 48 });
  await world.pass(3000);
  await a.sync();
  expect(a.document().reloadBatches).toMatchObject([{ id: 'x', rounds: 48 }]);
});

test('a phone set up from a copy gets what has been made since of its unsent batch, and no second one', async () => {
  const { world, buy } = household();
  const phone = buy('phone');
  await world.pass(1000);
  phone.phone.weather = OFFLINE;
  phone.put('reloadBatch', 'x', { rounds: 50 });
  await world.pass(1000);
  const copy = new Map(phone.phone.disk);
  phone.put('reloadBatch', 'x', { rounds: 49 });
  phone.phone.weather = FAIR;
  await world.pass(MINUTE);
  const next = buy('next', 0, copy);
  await next.sync();
  expect(next.document().reloadBatches).toMatchObject([{ id: 'x', rounds: 49 }]);
});

test('who changed a record that was changed there too is told', async () => {
  const { world, a, b } = await pair('dopeRecord', 'd', { distanceM: 100 });
  a.phone.weather = OFFLINE;
  a.put('dopeRecord', 'd', { distanceM: 200 });
  await world.pass(MINUTE);
  b.put('dopeRecord', 'd', { distanceM: 300 });
  await b.sync();
  expect(toldOn(b)).toEqual([]);
  a.phone.weather = FAIR;
  await a.sync();
  a.restart();
  expect(toldOn(a)).toEqual([
    '“300 m DOPE” was changed twice. Distance: 300\u00a0m stands now, not 200\u00a0m.',
  ]);
});

test('nobody is told that each phone has worked out the charges of a session’s rounds by itself', async () => {
  const { world, a, b } = await pair('chronographSession', 'c', STRING);
  a.phone.weather = OFFLINE;
  a.put('chronographSession', 'c', { firedGrains: [40.9] });
  await world.pass(MINUTE);
  b.put('chronographSession', 'c', { firedGrains: [40.9, 41.2] });
  await b.sync();
  a.phone.weather = FAIR;
  await a.sync();
  a.restart();
  expect([toldOn(a), toldOn(b)]).toEqual([[], []]);
});

test.each([0, -HOUR])(
  'what two phones changed in different fields of one load is joined, clock %i ms off',
  async (clock) => {
    const { world, network, a, b, settle } = await pair('load', 'l', LOAD, clock);
    a.phone.weather = OFFLINE;
    a.put('load', 'l', { powderChargeGrains: 41.8, muzzleVelocityFps: 2725 });
    await world.pass(MINUTE);
    b.put('load', 'l', { notes: 'added later' });
    await settle();
    const joined = { powderChargeGrains: 41.8, muzzleVelocityFps: 2725, notes: 'added later' };
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject(joined);
      expect(toldOn(one)).toEqual([]);
    }
    expect(network.requests.at(-1)).toMatchObject({ method: 'GET', received: 0 });

    // Either goes on from what was joined, and both fields still know who changed them last.
    a.phone.weather = OFFLINE;
    a.put('load', 'l', { notes: 'later still' });
    await world.pass(1000);
    b.put('load', 'l', { powderChargeGrains: 42 });
    await settle();
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject({
        ...joined,
        notes: 'later still',
        powderChargeGrains: 42,
      });
    }
  },
);

test('a recipe stays whole: a velocity is given to no charge that is far from its own, and both phones tell', async () => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  a.edit(withSettings({ velocityUnit: 'mps' }), false);
  a.phone.weather = OFFLINE;
  const recipe = { powderChargeGrains: 40, muzzleVelocityFps: 2610 };
  a.put('load', 'l', { ...recipe, notes: 'of a' });
  await world.pass(MINUTE);
  b.put('load', 'l', { muzzleVelocityFps: 2750 });
  await settle();
  for (const one of [a, b]) expect(one.find('load', 'l')).toMatchObject({ ...recipe, notes: 'of a' });
  const told = (now: string, before: string) =>
    `“Match” was changed twice. Muzzle velocity: ${now} stands now, not ${before}. Charge: 40\u00a0gr stands now, not 41.5\u00a0gr. Its own velocity goes with it.`;
  expect(toldOn(a)).toEqual([told('795.5\u00a0m/s', '838.2\u00a0m/s')]);
  expect(toldOn(b)).toEqual([told('2610\u00a0fps', '2750\u00a0fps')]);
});

test('a powder and charge that only one phone has entered stand beside the velocity of the other one', async () => {
  const { world, a, b, settle } = await pair('load', 'l', { ...LOAD, powder: '', powderChargeGrains: 0 });
  a.phone.weather = OFFLINE;
  const entered = { powder: 'Harrier', powderChargeGrains: 41.8 };
  a.put('load', 'l', entered);
  await world.pass(MINUTE);
  b.put('load', 'l', { muzzleVelocityFps: 2750 });
  await settle();
  for (const one of [a, b]) {
    expect(one.find('load', 'l')).toMatchObject({ ...entered, muzzleVelocityFps: 2750 });
    expect(toldOn(one).join()).not.toMatch(/Charge|Powder/);
  }
  expect(toldOn(b)).toEqual([]);
});

const SIZED = { ...LOAD, bulletLengthInches: 1.24, bulletDiameterInches: 0.308 };

test('a corrected bullet length brings back no charge or velocity that another phone has replaced', async () => {
  const { world, a, b, settle } = await pair('load', 'l', SIZED);
  a.phone.weather = OFFLINE;
  const recipe = { powderChargeGrains: 40, muzzleVelocityFps: 2610 };
  b.put('load', 'l', recipe);
  await world.pass(MINUTE);
  a.put('load', 'l', { bulletLengthInches: 1.26 });
  await settle();
  for (const one of [a, b]) {
    expect(one.find('load', 'l')).toMatchObject({ ...SIZED, ...recipe, bulletLengthInches: 1.26 });
    expect(toldOn(one)).toEqual([]);
  }
});

test('the size that one phone corrected is not given to the bullet that another one has chosen', async () => {
  const { world, a, b, settle } = await pair('load', 'l', SIZED);
  a.phone.weather = OFFLINE;
  const another = { bullet: 'Veld 175', bulletLengthInches: 1.31 };
  b.put('load', 'l', another);
  await world.pass(MINUTE);
  a.put('load', 'l', { bulletLengthInches: 1.26 });
  await settle();
  for (const one of [a, b]) expect(one.find('load', 'l')).toMatchObject({ ...SIZED, ...another });
  expect(toldOn(a)).toEqual([
    expect.stringContaining('Bullet length: 1.31\u00a0in stands now, not 1.26\u00a0in.'),
  ]);
});

test.each([
  ['the load that another phone has changed', { powderChargeGrains: 40 }, { verified: true }, false],
  ['the very load that stands', { notes: 'Shot at 800 m' }, { verified: true }, true],
  ['the lower charge', { powderChargeGrains: 42 }, { powderChargeGrains: 41, verifiedAt: 'then' }, true],
  [
    'the charge that gave way',
    { powderChargeGrains: 41 },
    { powderChargeGrains: 42, verifiedAt: 'then' },
    false,
  ],
])('verified was %s', async (_, changed, said, verified) => {
  const { world, a, b, settle } = await pair('load', 'l', { ...LOAD, verified: 'verifiedAt' in said });
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('load', 'l', changed);
  await world.pass(MINUTE);
  b.put('load', 'l', said);
  await settle();
  for (const one of [a, b]) expect(one.find('load', 'l')).toMatchObject({ verified });
});

test('a charge that one phone lowered stands while another one, without reception, changes the primer', async () => {
  const { world, a, b, settle } = await pair('load', 'l', { ...LOAD, powderChargeGrains: 38 });
  b.phone.weather = OFFLINE;
  for (const powderChargeGrains of [37, 36]) {
    a.put('load', 'l', { powderChargeGrains });
    await world.pass(MINUTE);
  }
  b.put('load', 'l', { primer: 'Magnum' });
  await settle();
  for (const one of [a, b]) {
    expect(one.find('load', 'l')).toMatchObject({ powderChargeGrains: 36, primer: 'Magnum' });
    expect(one.document().loads[0]?.formerRecipes).toHaveLength(3);
    expect(toldOn(one)).toEqual([]);
  }
});

test.each([
  ['both changed the charge', { powderChargeGrains: 42 }, { powderChargeGrains: 41 }, 'a'],
  ['the later one is higher', { powderChargeGrains: 41 }, { powderChargeGrains: 42 }, 'b'],
  ['the primer is new to the higher one', { powderChargeGrains: 42 }, { primer: 'Magnum' }, 'a'],
  ['so is the brass', { powderChargeGrains: 42 }, { brass: 'Thick walls' }, 'a'],
] as const)(
  'of two phones’ charges the lower one stands, and who entered the other is told: %s',
  async (_, first, second, loser) => {
    const { world, settle, ...phones } = await pair('load', 'l', LOAD);
    const { a, b } = phones;
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put('load', 'l', first);
    await world.pass(MINUTE);
    b.put('load', 'l', second);
    await settle();
    const lower = 'powderChargeGrains' in second ? 41 : 41.5;
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject({ ...second, powderChargeGrains: lower });
    }
    const told = `“Match” was changed twice. Charge: ${lower}\u00a0gr stands now, not 42\u00a0gr. The lower charge stands.`;
    expect(toldOn(phones[loser])).toEqual([told]);

    // What is told follows the record, and ends with what it was about.
    phones[loser].put('load', 'l', { powderChargeGrains: 41.8 });
    expect(toldOn(phones[loser])).toEqual([told.replace(`${lower}`, '41.8')]);
    phones[loser].put('load', 'l', { powderChargeGrains: 42 });
    expect(toldOn(phones[loser])).toEqual([]);
  },
);

const TOGETHER = { powderChargeGrains: 45, muzzleVelocityFps: 2700 };

test.each<[string, object, object, string]>([
  ['a charge alone', TOGETHER, { powderChargeGrains: 45.5 }, ''],
  ['a higher charge with its own', TOGETHER, { powderChargeGrains: 45.5, muzzleVelocityFps: 2730 }, ''],
  ['a lower charge first', { powderChargeGrains: 45.5 }, TOGETHER, ''],
  [
    'a charge that was lowered beneath its velocity',
    { muzzleVelocityFps: 2700 },
    { powderChargeGrains: 47, muzzleVelocityFps: 2790 },
    '46 gr S365',
  ],
])(
  'a velocity is told to be of the charge that it was entered with: beside %s',
  async (_, ofA, ofB, charge) => {
    const load = { ...LOAD, powderChargeGrains: 46, muzzleVelocityFps: 2745 };
    const { world, a, b, settle } = await pair('load', 'l', load);
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put('load', 'l', ofA);
    await world.pass(MINUTE);
    if (charge) a.put('load', 'l', TOGETHER);
    await world.pass(MINUTE);
    b.put('load', 'l', ofB);
    await settle();
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject(TOGETHER);
      const then = roundOfVelocity(one.document().loads[0]!)?.round;
      expect(then ? `${then.powderChargeGrains} gr ${then.powder}` : '').toBe(charge);
    }
  },
);

test('who entered a charge and velocity later than another phone reads why the older ones stand', async () => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('load', 'l', { powderChargeGrains: 40, muzzleVelocityFps: 2610 });
  await world.pass(MINUTE);
  b.put('load', 'l', { powderChargeGrains: 40.8, muzzleVelocityFps: 2655 });
  await settle();
  const why =
    'Charge: 40\u00a0gr stands now, not 40.8\u00a0gr. The lower charge stands. Its own velocity goes with it.';
  for (const one of [a, b]) expect(toldOn(one)).toEqual([expect.stringContaining(why)]);
});

test('who lowered a charge is told, too, when a form that was open meanwhile is saved over it', async () => {
  const { a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
  a.put('load', 'l', { ...LOAD, rifleId: 'r' });
  await settle();
  const opened = draftOfRecord(a.document().loads[0]!, loadSaving);
  const typed = { ...opened, form: { ...opened.form, charge: '41.8' } };
  b.put('load', 'l', { powderChargeGrains: 40 });
  await settle();
  saveDraft(typed, loadSaving, a.app.documents);
  await settle();
  const told = 'Charge: 41.8\u00a0gr stands now, not 40\u00a0gr.';
  for (const one of [a, b]) expect(toldOn(one)).toEqual([expect.stringContaining(told)]);
});

test.each<[string, (one: Owned, typed: string) => () => void]>([
  [
    'its own form',
    ({ app, document }, notes) => {
      const opened = draftOfRecord(document().loads[0]!, loadSaving);
      return () => saveDraft({ ...opened, form: { ...opened.form, notes } }, loadSaving, app.documents);
    },
  ],
  [
    'the cabinet’s editor',
    ({ document, edit }, notes) => {
      const target = { kind: 'load', id: 'l' } as const;
      const opened = untouched(baselineOf(document(), target));
      const entries = { ...opened, draft: { ...opened.draft, notes } };
      return () => edit((current) => withEntries(current, target, entries));
    },
  ],
])('notes typed in %s stand beside what another phone has added meanwhile', async (_, open) => {
  const { a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
  const bullet = { bulletWeightGrains: 140, bcG7: 0.25, publishedBcG7: 0.25, primer: 'P', brass: 'B' };
  a.put('load', 'l', { ...LOAD, ...bullet, rifleId: 'r' });
  await settle();
  const save = open(a, 'old\nmine');
  b.put('load', 'l', { notes: 'old\ntheirs' });
  await settle();
  save();
  await settle();
  for (const one of [a, b]) {
    expect(one.find('load', 'l')).toMatchObject({ notes: 'old\ntheirs\nmine' });
    expect(toldOn(one)).toEqual([]);
  }
});

test('a part that both phones first name in loads of their own is one part, until it is deleted for good', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
  const addLoad = ({ app }: Owned, name: string) => {
    const form = {
      ...emptyLoadForm({ id: 'r', caliber: '308' }),
      name,
      primer: 'CCI 450',
      bullet: 'Veld 175',
    };
    saveDraft(draftOf({ ...form, bc: name.length > 5 ? '0.243' : '0.25' }), loadSaving, app.documents);
  };
  const partsOn = (one: Owned) => one.document().components.map(({ name }) => name);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  addLoad(a, 'Match');
  await world.pass(MINUTE);
  addLoad(b, 'Hunting');
  await settle();
  for (const one of [a, b]) {
    expect(partsOn(one).sort()).toEqual(['CCI 450', 'Veld 175']);
    expect(toldOn(one)).toEqual([]);
    expect(
      one
        .document()
        .loads.map(({ bcG7 }) => bcG7)
        .sort(),
    ).toEqual([0.243, 0.25]);
  }

  trashForGood(a, 'component', world, a.document().components.find(({ name }) => name === 'CCI 450')!.id);
  expect(partsOn(a)).toEqual(['Veld 175']);
  addLoad(a, 'Practice');
  await settle();
  for (const one of [a, b]) expect(partsOn(one).sort()).toEqual(['CCI 450', 'Veld 175']);
});

test('a part that one phone’s only load has left stays in the list while another phone makes a load with it', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
  const addLoad = ({ app }: Owned, name: string) => {
    const form = { ...emptyLoadForm({ id: 'r', caliber: '308' }), name, bullet: 'Veld 175' };
    saveDraft(draftOf(form), loadSaving, app.documents);
  };
  addLoad(a, 'Match');
  await settle();
  b.phone.weather = OFFLINE;
  const opened = draftOfRecord(a.document().loads[0]!, loadSaving);
  const typed = { ...opened, form: { ...opened.form, bullet: 'Karoo 168' } };
  saveDraft(typed, loadSaving, a.app.documents);
  const veldOn = (one: Owned) => one.document().components.find(({ name }) => name === 'Veld 175');
  expect(veldOn(a)?.archivedAt).toBeTruthy();
  await world.pass(MINUTE);
  addLoad(b, 'Hunting');
  await settle();
  for (const one of [a, b]) expect(veldOn(one)?.archivedAt).toBeNull();
});

test.each([
  [undefined],
  [{ notes: 'Shoots well' }],
  [{ manufacturer: 'Veld & Sons' }],
  [{ name: 'Veld Match 175', names: ['Veld 175', 'Veld Match 175'] }],
])(
  'a part that only loads have changed and left is told of on no phone, unless somebody wrote there: %j',
  async (written) => {
    const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
    const form = {
      ...emptyLoadForm({ id: 'r', caliber: '308' }),
      name: 'Match',
      bullet: 'Veld 175',
      bc: '0.25',
    };
    saveDraft(draftOf(form), loadSaving, a.app.documents);
    await settle();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    const change = ({ app, document }: Owned, typed: object) => {
      const opened = draftOfRecord(document().loads[0]!, loadSaving);
      saveDraft({ ...opened, form: { ...opened.form, ...typed } }, loadSaving, app.documents);
    };
    change(b, { bc: '0.243' });
    const { id } = b.document().components[0]!;
    if (written) b.put('component', id, written);
    await world.pass(MINUTE);
    change(a, { bullet: 'Karoo 168', bc: '0.22' });
    await settle();
    for (const one of [a, b]) {
      expect(one.find('component', id)).toMatchObject({ lifecycle: { state: 'archived' } });
      expect(toldOn(one).some((told) => told.includes('while the last load with it got another one'))).toBe(
        !!written,
      );
    }
  },
);

test('bullets of one name and two weights are two parts, and the same said of one on two phones is no news', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308' });
  const save = ({ app }: Owned, name: string, weight: string, bc = '', id?: string) => {
    const form = {
      ...emptyLoadForm({ id: 'r', caliber: '308' }),
      name,
      bullet: 'Fielding',
      weight,
      bc,
    };
    const known = id && app.documents.latest().loads.find((load) => load.id === id);
    const draft = known ? draftOfRecord(known, loadSaving) : draftOf(form);
    saveDraft({ ...draft, form: { ...draft.form, weight, bc } }, loadSaving, app.documents);
  };
  const weightsOn = (one: Owned) =>
    one
      .document()
      .components.map(
        ({ values }) => values.find(({ fieldKey }) => fieldKey === 'projectile_weight_gr')?.value,
      )
      .sort();
  save(a, 'Match', '130');
  await settle();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  save(a, 'Hunting', '175');
  save(a, 'Long', '130', '0.25');
  await world.pass(MINUTE);
  save(b, 'Practice', '175');
  save(b, 'Short', '130', '0.25');
  await settle();
  for (const one of [a, b]) {
    expect(weightsOn(one)).toEqual([130, 175]);
    expect(toldOn(one)).toEqual([]);
  }
  const { id } = a.document().loads.find(({ name }) => name === 'Match')!;
  save(a, 'Match', '131', '', id);
  expect(weightsOn(a)).toEqual([130, 131, 175]);
  save(a, 'Match', '132', '', id);
  expect(weightsOn(a)).toEqual([130, 132, 175]);
});

test('what two phones entered alike or imported from one file is told to be there twice, and nothing else is', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '.308 Winchester' });
  a.put('load', 'l', { ...LOAD, rifleId: 'r' });
  a.put('equipment', 'd', { name: 'Press' });
  a.put('equipmentSetting', 's', { equipmentId: 'd', title: 'Depth', value: '2', rifleId: 'r', loadId: 'l' });
  a.edit((document) => ({ ...document, activeRifleId: 'r', activeLoadId: 'l' }));
  await settle();
  const file = JSON.stringify(personalProfileExport(a.document()));
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  for (const one of [a, b]) {
    one.edit(personalProfileCopy(file).addTo);
    one.put('load', `match of ${one.phone.name}`, { ...LOAD, name: 'Hunting', rifleId: 'r' });
    one.put('load', `other of ${one.phone.name}`, {
      ...LOAD,
      name: 'Long',
      notes: one.phone.name,
      rifleId: 'r',
    });
    await world.pass(MINUTE);
  }
  await settle();
  const told =
    '“R (imported)”, “Match (imported)”, “Hunting”, “Press” and “Depth” were each entered twice with the same values. Keep one of each, and move the other to Trash in MY WORKSPACE.';
  expect([a, b].map(toldOn)).toEqual([[told], [told]]);
});

test('a batch that two phones have written down is told to be there twice', async () => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  for (const [one, lot, rounds] of [
    [a, 'Di-1', 20],
    [b, 'di-1', 20],
    [a, 'Mo-1', 20],
    [b, 'Mo-1', 50],
  ] as const) {
    const loaded = { loadId: 'l', lot, rounds, loadedAt: '2026-01-05T10:00:00.000Z' };
    one.put('reloadBatch', `${lot} of ${one.phone.name}`, loaded);
    await world.pass(MINUTE);
  }
  await settle();
  const told = /^“.i-1.*” was entered twice with the same values\. Keep one, and move the other to Trash/;
  expect([a, b].map(toldOn)).toEqual([[expect.stringMatching(told)], [expect.stringMatching(told)]]);
});

test.each<[string, Record<string, unknown>, told: string | undefined]>([
  [
    'another charge',
    { powderChargeGrains: 42.4 },
    'There are two boxes “Box A6”. Charge: 41\u00a0gr in one, 42.4\u00a0gr in the other. Find out which is which',
  ],
  [
    'another charge and number of rounds',
    { powderChargeGrains: 41.2, rounds: 20 },
    'There are two boxes “Box A6”. Charge: 41\u00a0gr in one, 41.2\u00a0gr in the other. Find out which is which',
  ],
  [
    'another powder',
    { powder: 'N540' },
    'There are two boxes “Box A6”. Powder: N555 in one, N540 in the other. Find out which is which',
  ],
  ['another length', { coalMm: 72 }, undefined],
  ['other notes', { notes: 'hard bolt' }, undefined],
])('two boxes that two phones call alike are no box that was entered twice: %s', async (_, says, told) => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  const box = {
    ...{ loadId: 'l', lot: 'Box A6', loadedAt: '2027-01-01', rounds: 50 },
    ...{ powder: 'N555', powderChargeGrains: 41, coalMm: 71.6 },
  };
  a.put('reloadBatch', 'of a', box);
  await world.pass(MINUTE);
  b.put('reloadBatch', 'of b', { ...box, ...says });
  await settle();
  const notices = told === undefined ? [] : [expect.stringContaining(told)];
  expect(toldOn(a)).toEqual(notices);
  expect(toldOn(b)).toHaveLength(notices.length);
});

test.each([
  ['with one of them left out on one phone', [2700, 2710, 2720], [2700, 2720], true],
  ['shared out to two loads', [2710], [2700, 2720], false],
])('rounds that two phones have saved are told to be there twice, %s', async (_, byA, byB, isTold) => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '.308 Winchester' });
  const rawVelocitiesFps = [2700, 2710, 2720];
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  for (const [one, acceptedVelocitiesFps] of [
    [a, byA],
    [b, byB],
  ] as const) {
    const { name } = one.phone;
    one.put('load', name, { ...LOAD, name, rifleId: 'r' });
    const measured = { rawVelocitiesFps, acceptedVelocitiesFps, loadId: name, fileName: `${name}.csv` };
    one.put('chronographSession', `of ${name}`, measured);
    await world.pass(MINUTE);
  }
  await settle();
  const told = /^“.\.csv \((2 of )?3 rounds\)” and “.\.csv \((2 of )?3 rounds\)” hold the same rounds\./;
  const notice = isTold ? [expect.stringMatching(told)] : [];
  expect([a, b].map(toldOn)).toEqual([notice, notice]);

  if (!isTold) return;
  // Where each throws away the other one’s, one stays.
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.move('chronographSession', 'of a', 'trash');
  b.move('chronographSession', 'of b', 'trash');
  await settle();
  const left = a.document().chronographSessions.filter(isPersonalItemVisible);
  expect(left).toHaveLength(1);
  expect(b.document().chronographSessions.filter(isPersonalItemVisible)).toEqual(left);
});

test.each([
  ['load', 'trashes', 'trashes'],
  ['load', 'deletes', 'deletes'],
  ['load', 'deletes', 'archives'],
  ['rifle', 'archives', 'deletes'],
  ['component', 'trashes', 'archives'],
  ['equipment', 'trashes', 'trashes'],
  ['reloadBatch', 'archives', 'trashes'],
] as const)(
  'of a %s that is there twice one stays in use, where one phone %s the first and the other %s the second',
  async (kind, byA, byB) => {
    const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '.308 Winchester' });
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    for (const one of [a, b]) {
      const name = one === a ? '180 Elch' : '180 elch';
      one.put(kind, one.phone.name, { ...LOAD, name, rifleId: 'r', lot: 'B2' });
      await world.pass(MINUTE);
    }
    await settle();
    // Whichever was changed since, they are one thing to their owner.
    b.put(kind, 'b', { notes: 'Mine' });
    await settle();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    if (kind === 'load') b.edit((document) => ({ ...document, activeRifleId: 'r', activeLoadId: 'b' }));
    await world.pass(MINUTE);
    TIDY[byA]!(a, kind, 'b', world);
    await world.pass(MINUTE);
    TIDY[byB]!(b, kind, 'a', world);
    // What reaches the server first stays.
    a.phone.weather = FAIR;
    await a.sync();
    await settle();
    const inUse = ({ document }: Owned) =>
      itemsOf(document(), kind)
        .filter((item) => item.id !== 'r' && isPersonalItemVisible(item))
        .map(({ id }) => id);
    expect([a, b].map(inUse)).toEqual([['a'], ['a']]);
    if (kind === 'load') expect(b.document().activeLoadId).toBe('a');
    for (const one of [a, b]) {
      expect(toldOn(one)).toEqual([expect.stringContaining('had each put away what the other one kept')]);
    }
    // Whoever needs neither puts the last one away, and that holds.
    b.move(kind, 'a', 'trash');
    await settle();
    expect([a, b].map((one) => [inUse(one), toldOn(one)])).toEqual([
      [[], []],
      [[], []],
    ]);
  },
);

const NEW_BULLET = {
  cartridge: '6.5 Creedmoor',
  bullet: 'Veld 175',
  bcG7: 0.243,
  muzzleVelocityFps: 2450,
  powderChargeGrains: 38,
};
const CORRECTED = { muzzleVelocityFps: 2725 };

test.each([
  ['a', CORRECTED, NEW_BULLET],
  ['b', CORRECTED, NEW_BULLET],
  ['a', NEW_BULLET, CORRECTED],
  ['b', NEW_BULLET, CORRECTED],
] as const)(
  'no load is made of two phones’ bullets and velocities: %s is heard first',
  async (first, earlier, later) => {
    const { world, settle, ...phones } = await pair('load', 'l', LOAD);
    const { a, b } = phones;
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put('load', 'l', earlier);
    await world.pass(MINUTE);
    b.put('load', 'l', later);
    phones[first].phone.weather = FAIR;
    await phones[first].sync();
    await settle();
    const told = 'Muzzle velocity: 2450\u00a0fps stands now, not 2725\u00a0fps.';
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject({ ...LOAD, ...NEW_BULLET });
      expect(toldOn(one)).toEqual([expect.stringContaining(told)]);
    }
  },
);

test('no rifle gets a new caliber with the old barrel’s twist', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308', twistInches: 10 });
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('rifle', 'r', { caliber: '6.5 Creedmoor', twistInches: 8 });
  await world.pass(MINUTE);
  b.put('rifle', 'r', { twistInches: 11 });
  await settle();
  for (const one of [a, b]) expect(one.find('rifle', 'r')).toMatchObject({ caliber: '308', twistInches: 11 });
});

test.each([
  ['entered with a scope that gives way', { scope: 'K318', sightHeightMm: 55 }, { scope: 'Klassik' }, 47],
  ['of the former scope', { sightHeightMm: 55 }, { scope: 'Klassik', sightHeightMm: 50 }, 50],
  ['entered later, of the former scope', { scope: 'K318', sightHeightMm: 50 }, { sightHeightMm: 55 }, 50],
])('no scope gets the sight height of another one: %s', async (_, earlier, later, height) => {
  const rifle = { name: 'R', caliber: '308', scope: 'Longview', sightHeightMm: 47 };
  const { world, a, b, settle } = await pair('rifle', 'r', rifle);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('rifle', 'r', earlier);
  await world.pass(MINUTE);
  b.put('rifle', 'r', later);
  await settle();
  const told = `Sight height: ${height}\u00a0mm stands now, not 55\u00a0mm.`;
  for (const one of [a, b]) {
    expect(one.find('rifle', 'r')).toMatchObject({ ...earlier, ...later, sightHeightMm: height });
    expect(toldOn(one)).toEqual([expect.stringContaining(told)]);
  }
});

test.each(['', 'Klassik'])(
  'a sight height stands beside the fuller name of its scope: “%s”',
  async (scope) => {
    const { world, a, b, settle } = await pair('rifle', 'r', { name: 'R', caliber: '308', scope });
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put('rifle', 'r', { sightHeightMm: 55 });
    await world.pass(MINUTE);
    b.put('rifle', 'r', { scope: 'Klassik 4-16' });
    await settle();
    for (const one of [a, b]) {
      expect(one.find('rifle', 'r')).toMatchObject({ scope: 'Klassik 4-16', sightHeightMm: 55 });
      expect(toldOn(one)).toEqual([]);
    }
  },
);

test('no rifle is made of one phone’s make and another one’s model', async () => {
  const { world, a, b, settle } = await pair('rifle', 'r', {
    name: 'R',
    caliber: '308',
    make: 'Tikka',
    model: 'T3',
  });
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  a.put('rifle', 'r', { make: 'Howa', model: '1500' });
  await world.pass(MINUTE);
  b.put('rifle', 'r', { model: 'T3x' });
  await settle();
  for (const one of [a, b]) expect(one.find('rifle', 'r')).toMatchObject({ make: 'Tikka', model: 'T3x' });
  expect(toldOn(a)).toEqual([expect.stringContaining('Make: Tikka stands now, not Howa.')]);
});

test('no load is mixed either when a release that takes bullet and recipe for two fields has changed one of them', async () => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  const others = a.find('load', 'l')!.updatedAt!;
  a.put('load', 'l', { muzzleVelocityFps: 2725 });
  await world.pass(MINUTE);
  const editedAt = world.nowIso();
  b.app.documents.adopt({
    ...b.document(),
    updatedAt: editedAt,
    pendingSync: true,
    loads: b.document().loads.map((load) => ({
      ...load,
      bullet: 'Veld 175',
      updatedAt: editedAt,
      fieldTimes: { editedAt, others, fields: { bullet: editedAt } },
    })),
  });
  await settle();
  for (const one of [a, b]) expect(one.find('load', 'l')).toMatchObject({ ...LOAD, bullet: 'Veld 175' });
});

test('an edit by a release that tells no fields apart counts for all of them, and undoes no note', async () => {
  const { world, a, b, settle } = await pair('load', 'l', LOAD);
  b.put('load', 'l', { name: 'Known', notes: 'known' });
  await settle();
  a.phone.weather = OFFLINE;
  a.put('load', 'l', { name: 'Of a', notes: 'of a' });
  await world.pass(MINUTE);
  const now = world.nowIso();
  const asBefore = (document: LocalData): LocalData => ({
    ...document,
    updatedAt: now,
    pendingSync: true,
    loads: document.loads.map((load) => ({ ...load, powderChargeGrains: 43, updatedAt: now })),
  });
  b.app.documents.adopt(asBefore(b.document()));
  await settle();
  expect(a.find('load', 'l')).toMatchObject({ powderChargeGrains: 43, name: 'Known', notes: 'of a' });
  expect(toldOn(a)).toEqual([
    '“Known” was changed on two phones. One noted “of a” at 41.5 gr S365, the other one made it 43 gr S365.',
    '“Known” was changed twice. Name: “Known” stands now, not “Of a”.',
  ]);
});

test('a photo’s review that one phone deleted comes back from no other one', async () => {
  const { world, a, b, settle } = await pair('dopeRecord', 'd', {});
  const drafts = () => [a, b].map((one) => one.document().targetPhotoWorkspace.drafts.length);
  const now = new Date(world.nowMs()).toISOString();
  a.edit((document) => photographTarget(document, { name: 'p', now } as Hand));
  await settle();
  expect(drafts()).toEqual([1, 1]);
  b.phone.weather = OFFLINE;
  b.put('dopeRecord', 'd', { notes: 'edited on b' });
  a.edit((document) => ({
    ...document,
    targetPhotoWorkspace: { ...document.targetPhotoWorkspace, drafts: [] },
  }));
  await settle();
  expect(drafts()).toEqual([0, 0]);
});

test('what one phone marked on a target’s photo outlasts what another one measures of it', async () => {
  const { world, a, b, settle } = await pair('dopeRecord', 'd', {});
  const drafts = ({ document }: Owned) => document().targetPhotoWorkspace.drafts;
  const review = ({ edit }: Owned, step: ReviewStep) =>
    edit((document) => ({
      ...document,
      targetPhotoWorkspace: {
        ...document.targetPhotoWorkspace,
        drafts: document.targetPhotoWorkspace.drafts.map((draft) =>
          reduceTargetPhotoReview(draft, { ...step, at: world.nowIso() }),
        ),
      },
    }));
  a.edit((document) => photographTarget(document, { name: 'p', now: world.nowIso() } as Hand));
  await settle();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  await world.pass(MINUTE);
  review(a, { type: 'add_shot_marker', id: 'hole', pixel: { x: 100, y: 100 } });
  await world.pass(MINUTE);
  review(b, { type: 'confirm_print_scale', measuredHorizontalMm: 100, measuredVerticalMm: 99 });
  await settle();
  for (const one of [a, b]) {
    const both = { confirmedShotMarkers: [{ id: 'hole' }], printScale: { measuredVerticalMm: 99 } };
    expect(drafts(one)).toMatchObject([both]);
  }
});

test('cells corrected in a photographed table outlast another phone’s choice of where it goes', async () => {
  const begun = { capturePurpose: 'reload_batch', localImageUri: 'file:///p', loadId: 'l', status: 'review' };
  const { world, a, b, settle } = await pair('reloadPhotoDraft', 'p', begun);
  a.phone.weather = OFFLINE;
  a.put('reloadPhotoDraft', 'p', { rows: [{ id: 'r', powderChargeGrains: 41.2 }] });
  await world.pass(MINUTE);
  b.put('reloadPhotoDraft', 'p', { loadId: 'other' });
  await settle();
  for (const one of [a, b]) {
    const both = { loadId: 'other', rows: [{ powderChargeGrains: 41.2 }] };
    expect(one.find('reloadPhotoDraft', 'p')).toMatchObject(both);
  }
});

test('what was answered about a calibration on either phone is asked on neither again', async () => {
  const { world, a, b, settle } = await pair('load', 'l', {});
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  await world.pass(MINUTE);
  a.edit(withConfirmed(['proposal muzzleVelocityFps']));
  b.edit(withConfirmed(['l: Is it right?']));
  await settle();
  for (const { document } of [a, b]) {
    expect(document().confirmedChanges.toSorted()).toEqual(['l: Is it right?', 'proposal muzzleVelocityFps']);
  }
});
