/*
 * Times the normalizing of a large stored document, both after one small change and when read from
 * text. The opened documents are made at load; repeatedChange then feeds each result into the next
 * run, so a run works on a document that has been normalized before. Doubling the history shows
 * how the cost of a change grows with the records that pile up.
 */
import { createDefaultData } from '../../src/document/defaults';
import { personalItemAccountScopeHash, personalItemIdHash } from '../../src/document/items/tombstones';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData } from '../../src/document/normalize';
import type { BenchCase } from '../harness';

/**
 * The same id goes into the tombstones' hashes and into the normalizing of the open record, so
 * both speak of one account.
 */
const ACCOUNT = 'account-1';
const TIME = '2026-05-01T06:07:08.000Z';

function many<Item>(count: number, item: (index: number) => Item): Item[] {
  return Array.from({ length: count }, (_, index) => item(index));
}

const times = { createdAt: TIME, updatedAt: TIME };

/** The stored record of somebody who has used the app for years; `history` multiplies what only grows. */
function storedRecord(history: number) {
  // A history of 1 gives 2,500 batches, DOPE records, sessions and tombstones together, and 2
  // gives 5,000; the other lists keep their length. Load i belongs to rifle i, so a DOPE record
  // that takes i % 200 for both names a matching pair: record 207 has rifle 7 and load 7.
  return {
    ...createDefaultData(),
    rifles: many(200, (i) => ({ id: `rifle-${i}`, name: `Rifle ${i}`, caliber: '6.5 Creedmoor', ...times })),
    loads: many(200, (i) => ({
      id: `load-${i}`,
      rifleId: `rifle-${i}`,
      name: `Load ${i}`,
      bcG7: 0.31,
      ...times,
    })),
    activeRifleId: 'rifle-7',
    activeLoadId: 'load-7',
    reloadBatches: many(1000 * history, (i) => ({
      id: `reload-${i}`,
      loadId: `load-${i % 200}`,
      loadedAt: '2026-05-01',
      lot: `Lot ${i}`,
      rounds: 50,
      powderChargeGrains: 41.5,
      notes: 'Seated on a warm afternoon',
      ...times,
    })),
    dopeRecords: many(1000 * history, (i) => ({
      id: `dope-${i}`,
      rifleId: `rifle-${i % 200}`,
      loadId: `load-${i % 200}`,
      observedAt: '2026-05-01',
      distanceM: 100 + i,
      elevationMoa: 3.25,
      confirmed: true,
      ...times,
    })),
    chronographSessions: many(300 * history, (i) => ({
      id: `chrono-${i}`,
      loadId: `load-${i % 200}`,
      source: 'garmin',
      capturedAt: '2026-05-01',
      rawVelocitiesFps: many(50, (shot) => 2700 + shot),
      acceptedVelocitiesFps: many(50, (shot) => 2700 + shot),
      ...times,
    })),
    deviceCaptures: many(500, (i) => ({ id: `ble-${i}`, valueBase64: 'AAECAwQ=', capturedAt: TIME })),
    personalItemTombstones: many(200 * history, (i) => ({
      schemaVersion: 1,
      kind: i % 2 ? 'dopeRecord' : 'rifle',
      accountScopeHash: personalItemAccountScopeHash(ACCOUNT),
      idHash: personalItemIdHash(ACCOUNT, i % 2 ? 'dopeRecord' : 'rifle', `deleted-${i}`),
      deletedAt: TIME,
      revision: i + 1,
    })),
  };
}

/** Changes the open record again and again, as typing does. */
function repeatedChange(opened: LocalData, change: (current: LocalData, count: number) => LocalData) {
  // Each call to repeatedChange keeps its own document, so cases that start from the same record
  // don't affect each other.
  let document = opened;
  let count = 0;
  return () => {
    // The counter makes the value new in each run; a repeated one would be no change.
    count += 1;
    document = normalizePersonalItemData(change(document, count), { accountId: ACCOUNT });
  };
}

/**
 * Index 7 is the active rifle as storedRecord lists them; the other rifles stay the same objects.
 */
const renameRifle = (current: LocalData, count: number): LocalData => ({
  ...current,
  rifles: current.rifles.map((rifle, i) => (i === 7 ? { ...rifle, name: `Rifle ${count}` } : rifle)),
});

const noteOnDope = (current: LocalData, count: number): LocalData => ({
  ...current,
  dopeRecords: current.dopeRecords.map((dope, i) => (i === 7 ? { ...dope, notes: `Note ${count}` } : dope)),
});

const open = (history: number) => normalizePersonalItemData(storedRecord(history), { accountId: ACCOUNT });
const record = open(1);
/**
 * The text comes from a record that is already normalized, so the reading case doesn't time the
 * first pass over raw input.
 */
const text = JSON.stringify(record);

export const cases: BenchCase[] = [
  { name: 'one field changed in a large record', run: repeatedChange(record, renameRifle) },
  { name: 'one field changed, with twice the history', run: repeatedChange(open(2), renameRifle) },
  { name: 'one DOPE record of a thousand changed', run: repeatedChange(record, noteOnDope) },
  { name: 'a large record read at the start', run: () => normalizePersonalItemData(JSON.parse(text)) },
];
