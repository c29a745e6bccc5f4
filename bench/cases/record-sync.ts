import { buildConditionalStateWrite, parseBetaStateEnvelope } from '../../src/account/record-sync/envelope';
import { applyRestoredCabinetState } from '../../src/account/record-sync/merge';
import { load, profileVersion, rifle, shot } from '../../src/calibration/testing/ledger-fixture';
import { createDefaultData } from '../../src/document/defaults';
import { asUpload, withMarks, withReplacedMarks } from '../../src/document/join/lineage';
import type { LocalData } from '../../src/document/local-data';
import { longJson, readLongJson } from '../../src/shared/long-json';
import type { BenchCase } from '../harness';

const ACCOUNT = { accountId: 'account-1' };
const TIME = '2026-05-01T06:07:08.000Z';
const times = { createdAt: TIME, updatedAt: TIME };

function many<Item>(count: number, item: (index: number) => Item): Item[] {
  return Array.from({ length: count }, (_, index) => item(index));
}

/** About 10 MB, most of it batches, chronograph strings and calibration shots, as years of shooting leave them. */
export function longRecord(): unknown {
  const profile = profileVersion('profile-1');
  const velocities = many(120, (i) => 2700.5 + i);
  return {
    ...createDefaultData(),
    rifles: many(100, (i) => ({ ...rifle, id: `rifle-${i}`, name: `Rifle ${i}`, ...times })),
    loads: many(200, (i) => ({
      ...load,
      id: `load-${i}`,
      rifleId: `rifle-${i % 100}`,
      name: `L${i}`,
      ...times,
    })),
    reloadBatches: many(1600, (i) => ({
      id: `reload-${i}`,
      loadId: `load-${i % 200}`,
      lot: `Lot ${i}`,
      notes: 'Seated on a warm afternoon',
      recordV2: { rows: many(20, (row) => ({ row, coalMm: 71.1 + row / 100, powderChargeGrains: 41.5 })) },
      ...times,
    })),
    dopeRecords: many(2000, (i) => ({
      id: `dope-${i}`,
      rifleId: `rifle-${i % 100}`,
      loadId: `load-${i % 200}`,
      distanceM: 100 + i,
      notes: 'Steady wind from the left, light fading',
      ...times,
    })),
    chronographSessions: many(1000, (i) => ({
      id: `chrono-${i}`,
      loadId: `load-${i % 200}`,
      capturedAt: '2026-05-01',
      rawVelocitiesFps: velocities,
      acceptedVelocitiesFps: velocities,
      ...times,
    })),
    calibration: {
      shotEvents: many(500, (i) => shot(`shot-${i}`, 100 + i, {}, profile)),
      profileVersions: [profile],
    },
  };
}

export const replyText = (state: unknown): string => JSON.stringify({ revision: 7, updatedAt: TIME, state });

const withNote = (document: LocalData, id: string): LocalData => ({
  ...document,
  updatedAt: '2026-05-02T06:07:08.000Z',
  pendingSync: true,
  dopeRecords: document.dopeRecords.map((dope) =>
    dope.id === id ? { ...dope, notes: 'Gusts', updatedAt: '2026-05-02T06:07:08.000Z' } : dope,
  ),
});

function finish<Result>(work: Generator<void, Result>): Result {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}

function received(text: string, held: unknown[]) {
  return parseBetaStateEnvelope(finish(readLongJson(text, held)), ACCOUNT)!;
}

const firstReply = replyText(longRecord());
const firstRecord = received(firstReply, []);
const baseline = { ...firstRecord, state: asUpload(withMarks(firstRecord.state), 'first') };
const local = withNote(baseline.state, 'dope-7');
const changedElsewhere = replyText(asUpload(withMarks(withNote(baseline.state, 'dope-1007')), 'second'));

export const cases: BenchCase[] = [
  {
    name: 'a 10 MB record synchronised: read, merged and written',
    run() {
      const server = received(changedElsewhere, [baseline, { state: local }]);
      const merged = applyRestoredCabinetState(local, server.state, ACCOUNT);
      return longJson(buildConditionalStateWrite(server, asUpload(withMarks(merged, server.state), 'third')));
    },
  },
  {
    name: 'one edit of a 10 MB record, remembered for the next meeting',
    run: () => withReplacedMarks(withNote(baseline.state, 'dope-1999'), baseline.state),
  },
  { name: 'a 10 MB record on a new phone', run: () => received(firstReply, []) },
];
