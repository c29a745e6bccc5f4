/*
 * These tests run dependenciesFor over small documents that workspace() builds, where the record
 * of each kind can be addressed with own(kind). They pin down three things: which records are
 * found from a target, by which relation and depth, and in which order they are listed. The direct
 * links are followed from record to record, while the loose ones, such as a former scope or a
 * velocity taken over, are checked for adding a single record. Most cases therefore empty or
 * replace just those lists that would otherwise add records of their own.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import type { PersonalItemKind } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { dependenciesFor } from './dependencies';
import { own, TIME, trashed, workspace } from './testing/workspace';

/** Each dependency as "depth relation kind<via". */
const graph = (document: ReturnType<typeof workspace>, kind: PersonalItemKind) =>
  dependenciesFor(document, own(kind)).map(
    ({ depth, relation, item, via }) => `${depth} ${relation}: ${item.kind} < ${via.kind}`,
  );

// Under the rifle, the setting and the DOPE record appear at depth 1 although they also name the
// load, because a record counts by its shortest way. Records of equal depth are ordered by label,
// not by the order in which the links are declared. The batch and its photo draft name each other,
// so each lists the other once and the walk ends there.
test.each<[PersonalItemKind, string[]]>([
  [
    'rifle',
    [
      '1 rifle-dope: dopeRecord < rifle',
      '1 rifle-equipment-setting: equipmentSetting < rifle',
      '1 rifle-load: load < rifle',
      '2 load-reload-batch: reloadBatch < load',
      '2 load-chronograph: chronographSession < load',
      '3 reload-batch-photo-review: reloadPhotoDraft < reloadBatch',
    ],
  ],
  [
    'component',
    [
      '1 component-attachment: load < component',
      '2 load-dope: dopeRecord < load',
      '2 load-equipment-setting: equipmentSetting < load',
      '2 load-reload-batch: reloadBatch < load',
      '2 load-chronograph: chronographSession < load',
      '3 reload-batch-photo-review: reloadPhotoDraft < reloadBatch',
    ],
  ],
  ['equipment', ['1 equipment-setting: equipmentSetting < equipment']],
  ['reloadBatch', ['1 reload-batch-photo-review: reloadPhotoDraft < reloadBatch']],
  ['reloadPhotoDraft', ['1 reload-batch-photo-review: reloadBatch < reloadPhotoDraft']],
  ['dopeRecord', []],
])('what hangs on a %s is listed once, by the shortest way, the nearest first', (kind, expected) => {
  expect(graph(workspace(), kind)).toEqual(expected);
});

// The load "load" has moved from the first can to the next, but batches a to d still carry the
// first can's name as their powder. They must stay with that can and must not reach the new one
// through their load.
test('a powder’s batches are those that hold it, whatever their load is made of by now', () => {
  const [can, next] = ['H4350 lot 4471', 'H4350 lot 5120'];
  const partOf = (id: string, name: string) => ({ id, name, categoryCode: 'powder' });
  const loadOf = (id: string, componentId: string, powder: string) => ({
    ...{ id, name: id, rifleId: 'rifle', powder },
    componentAttachments: [{ componentId, role: 'powder' }],
  });
  // A batch made without a powder says nothing itself, so what its load is made of now decides.
  // That is why "unknown" is found under "next".
  const batchOf = (id: string, powder?: string, loadId = 'load') => ({ id, loadId, lot: id, powder });
  const document = workspace({
    components: [partOf('can', can), partOf('next', next)],
    loads: [loadOf('load', 'next', next), loadOf('hunting', 'can', can)],
    reloadBatches: [
      ...['a', 'b', 'c', 'd'].map((id) => batchOf(id, can)),
      ...['e', 'f'].map((id) => batchOf(id, next)),
      batchOf('unknown'),
    ],
    ...{ reloadPhotoDrafts: [], dopeRecords: [], chronographSessions: [], equipmentSettings: [] },
  });
  const linked = (id: string) =>
    dependenciesFor(document, { kind: 'component', id })
      .map(({ item }) => item.id)
      .sort()
      .join(' ');
  expect(linked('can')).toBe('a b c d hunting');
  expect(linked('next')).toBe('e f load unknown');
});

test('a session hangs on the batch whose rounds it measured', () => {
  const document = workspace();
  const [session] = document.chronographSessions;
  // The load is changed to one that isn't the batch's, so that only fromBox can lead to the
  // session.
  const measured = { ...session!, loadId: 'other', fromBox: { id: 'reloadBatch', name: 'Lot 1' } };
  expect(graph({ ...document, chronographSessions: [measured as never] }, 'reloadBatch')).toEqual([
    '1 reload-batch-chronograph: chronographSession < reloadBatch',
    '1 reload-batch-photo-review: reloadPhotoDraft < reloadBatch',
  ]);
});

test('a result hangs on the batch that its shot was fired from', () => {
  const shooter = createShooter();
  // Both shots go to the same distance and differ for the batch only in the fromBox that one
  // snapshot gets below. The DOPE records don't name the batch, so the link has to run through the
  // shot.
  const [other, shot] = [shooter.fire(300), shooter.fire(300)];
  const dopeRecords = [other, shot].map((fired) => shooter.enterResult(fired).dopeRecord!);
  const fromBox = { id: 'reloadBatch', name: 'Lot 1' };
  const shotEvents = shooter.ledger.shotEvents.map((each) =>
    each.id === shot.id ? { ...each, snapshot: { ...each.snapshot, fromBox } } : each,
  );
  const document = {
    ...workspace({ reloadPhotoDrafts: [] }),
    ...{ dopeRecords, calibration: { ...shooter.ledger, shotEvents } },
  } as LocalData;
  expect(dependenciesFor(document, own('reloadBatch')).map(({ item }) => item.id)).toEqual([
    dopeRecords[1]!.id,
  ]);
});

test.each<[what: string, target: PersonalItemKind, changes: object]>([
  [
    'a rifle on the barrel that it had',
    'component',
    {
      rifles: [
        {
          id: 'rifle',
          formerBarrels: [{ part: 'component', published: '', barrelLengthMm: 600, until: TIME }],
        },
      ],
    },
  ],
  [
    'a rifle on the scope that it had',
    'component',
    {
      rifles: [
        { id: 'rifle', formerScopes: [{ componentId: 'component', role: 'scope', attachedAt: TIME }] },
      ],
    },
  ],
  [
    'a load on the one whose calibration it took over',
    'load',
    { loads: [{ id: 'load' }, { id: 'next', bcG7: 0.26, takenOverG7: { bcG7: 0.26, loadId: 'load' } }] },
  ],
])('%s hangs on it, and nothing of its own does', (_, target, changes) => {
  // What ordinary links could reach is emptied, so the one record that is counted comes from the
  // loose link under test.
  const bare = { reloadBatches: [], dopeRecords: [], chronographSessions: [], equipmentSettings: [] };
  const document = workspace({ loads: [], ...bare, ...changes });
  expect(dependenciesFor(document, own(target))).toHaveLength(1);
});

// A trashed record is still listed, with its state, and a target that doesn't exist is an error
// and not an empty list.
test('names each linked record and its state', () => {
  expect(dependenciesFor(trashed(workspace(), 'equipmentSetting'), own('equipment'))).toEqual([
    {
      item: own('equipmentSetting'),
      label: 'Die position',
      state: 'trashed',
      relation: 'equipment-setting',
      depth: 1,
      via: own('equipment'),
    },
  ]);
  expect(() => dependenciesFor(workspace(), { kind: 'load', id: 'lost' })).toThrow(
    'Personal item not found: load/lost',
  );
});

// The load's velocity is 2699.1 fps in every case. "Replaced since" names the session with 2710
// fps, which no longer matches, so the origin doesn't count. "Only as fast" has the same number
// without any word of where it came from, and that isn't enough either.
test.each<[what: string, load: object, session: object, found: string[]]>([
  ['entered', { velocityOfShots: { fps: 2699.1, sessionId: 'chronographSession' } }, {}, ['load']],
  [
    'applied',
    {},
    { appliedVelocity: { appliedFps: 2699.1, appliedAt: '2026-05-02T12:00:00.000Z' } },
    ['load'],
  ],
  ['only as fast', {}, {}, []],
  ['replaced since', { velocityOfShots: { fps: 2710, sessionId: 'chronographSession' } }, {}, []],
])('a load that has its velocity from a session hangs on that, and nothing else does: %s', (...test) => {
  const [, load, session, found] = test;
  const document = workspace();
  const changed = {
    ...document,
    loads: document.loads.map((each) => ({ ...each, muzzleVelocityFps: 2699.1, ...load })),
    chronographSessions: document.chronographSessions.map((each) => ({ ...each, ...session })),
  };
  expect(dependenciesFor(changed, own('chronographSession')).map(({ item }) => item.kind)).toEqual(found);
});
