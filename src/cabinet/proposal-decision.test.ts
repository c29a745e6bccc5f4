/*
 * Checks what approving or rejecting a proposal does to the document, and what follows outside it.
 * `proposed` builds a workspace with the proposal under test, "p", and a second one, "other", that
 * should stay untouched; `approved` runs `withDecision` on it and returns the new document. The
 * first tests compare the records that come out with the payload that went in. The last one drives
 * `reviewProposal` through ports held in local variables, with a server that fails.
 */
import { describe, expect, test, vi } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import type { LocalData } from '../document/local-data';
import { reviewProposal, withDecision } from './proposal-decision';
import type { ProposalKind } from './proposal-types';
import { partitionPendingProposals } from './proposals';
import { workspace } from './testing/workspace';

/**
 * No payload below uses 500 m or 30 °C, so these numbers in an expected record show that it fell
 * back on the document's environment.
 */
const CONDITIONS = { targetDistanceM: 500, temperatureC: 30, windSpeedKmh: 20, humidityPct: 40 };

/**
 * `changes` is spread last and wins over the members before it.
 */
function proposed(kind: ProposalKind, payload: object, changes: object = {}) {
  const document = workspace({
    environment: { ...createDefaultEnvironment(), ...CONDITIONS },
    proposals: [
      { id: 'p', kind, payload, summary: 'As spoken', imageUri: 'file:///1.jpg' },
      { id: 'other', kind },
    ],
    ...changes,
  });
  return { document, proposal: document.proposals[0]! };
}

function approved(kind: ProposalKind, payload: object, changes?: object): LocalData {
  const { document, proposal } = proposed(kind, payload, changes);
  return withDecision(document, proposal, true);
}

const today = () => new Date().toISOString().slice(0, 10);

test('an approved reload proposal becomes the first batch', () => {
  expect(approved('reload', {}).reloadBatches).toMatchObject([
    {
      loadId: 'load',
      loadedAt: today(),
      lot: 'Photo import',
      rounds: 0,
      powderChargeGrains: 0,
      coalMm: null,
      notes: 'As spoken',
      photoUri: 'file:///1.jpg',
    },
    { id: 'reloadBatch' },
  ]);
  // `date`, `batch`, `quantity` and `charge` are second names that are read when the first ones
  // are missing. Text that holds a number counts, so '50' becomes 50, and a `coalMm` of 0 stays 0
  // instead of turning into null.
  const payload = { loadId: 'load-2', date: '2026-04-01', batch: 7, quantity: '50', charge: 41.5, coalMm: 0 };
  expect(approved('reload', payload).reloadBatches[0]).toMatchObject({
    loadId: 'load-2',
    loadedAt: '2026-04-01',
    lot: '7',
    rounds: 50,
    powderChargeGrains: 41.5,
    coalMm: 0,
  });
});

describe('an approved DOPE proposal', () => {
  // The shape of one spoken field. A null value counts as not heard, so the next source is asked:
  // the temperature below ends at the environment's 30.
  const heard = (value: number | null) => ({ value });
  test.each<[string, object, object]>([
    [
      'without values takes the current ones',
      { temperatureC: '', windSpeedKmh: null },
      { rifleId: 'rifle', loadId: 'load', distanceM: 500, temperatureC: 30, windSpeedKmh: 20 },
    ],
    [
      'keeps a 0',
      { distance: 300, temperatureC: 0, windSpeedKmh: 0, humidityPct: 0 },
      { distanceM: 300, temperatureC: 0, windSpeedKmh: 0, humidityPct: 0 },
    ],
    [
      'takes what was heard first',
      {
        voiceDraft: {
          targetDistanceM: heard(600),
          humidityPercent: heard(0),
          temperatureC: heard(null),
          windSpeedKmh: heard(8),
        },
        windSpeedKmh: 11,
      },
      { distanceM: 600, humidityPct: 0, temperatureC: 30, windSpeedKmh: 8 },
    ],
    [
      'leaves out what is no number',
      { temperatureC: 'warm', elevation: '12.5' },
      { temperatureC: 30, elevationMoa: 12.5 },
    ],
  ])('%s', (_, payload, expected) => {
    // The pattern has to match the whole list, so this also shows that one record was added, and
    // before the existing one.
    expect(approved('dope', payload).dopeRecords).toMatchObject([
      { observedAt: today(), confirmed: false, notes: 'As spoken', ...expected },
      { id: 'dopeRecord' },
    ]);
  });
});

// After the payload come the `bcG7` of the active load, 0.25 before, and of 'load-2', 0.2 before.
// Text that is no number and an id that no load has leave both as they were.
test.each([
  [{ loadId: 'load-2', bcG7: 0.3 }, 0.25, 0.3],
  [{ bcG7: 0.3 }, 0.3, 0.2],
  [{ bcG7: 'high' }, 0.25, 0.2],
  [{ loadId: 'lost', bcG7: 0.3 }, 0.25, 0.2],
])('the profile proposal %j changes the load that it names', (payload, active, other) => {
  const loads = [...workspace().loads, { id: 'load-2', rifleId: 'rifle', name: 'Other', bcG7: 0.2 }];
  const document = approved('profile', payload, { loads });
  expect(document.loads.map(({ bcG7 }) => bcG7)).toEqual([active, other]);
  expect(document.proposals.map(({ status }) => status)).toEqual(['approved', 'pending']);
});

test('a decision is made once', () => {
  const { document, proposal } = proposed('reload', {});
  const rejected = withDecision(document, proposal, false);
  expect(rejected.reloadBatches).toBe(document.reloadBatches);
  expect(partitionPendingProposals(rejected.proposals).reloading.map(({ id }) => id)).toEqual(['other']);
  // `toBe` asks for the same object: a second decision returns the document itself, not an equal
  // copy.
  expect(withDecision(rejected, proposal, true)).toBe(rejected);
});

test.each([
  [true, true, ['/beta/proposals/p/approve']],
  [false, true, ['/beta/proposals/p/reject']],
  [true, false, []],
])('approve %s, online %s: the server is told %j, whatever it answers', async (approve, online, paths) => {
  let { document, proposal } = proposed('dope', { voiceDraft: {} });
  // The request fails in every row, so the test passes only if `reviewProposal` swallows the
  // error.
  const request = vi.fn(async (_path: string) => {
    throw new Error('No answer.');
  });
  const documents = {
    latest: () => document,
    update(change: (current: LocalData) => LocalData) {
      document = change(document);
    },
  };
  const alert = vi.fn();
  await reviewProposal({ documents, alert, isOnline: () => online, request }, proposal, approve);
  expect(document.proposals[0]?.status).toBe(approve ? 'approved' : 'rejected');
  // An empty `voiceDraft` is enough to count as spoken. The alert is expected offline, too, since
  // it doesn't wait for the server.
  expect(alert.mock.calls.map(([title]) => title)).toEqual(
    approve ? ['DOPE saved without its correction'] : [],
  );
  expect(request.mock.calls.map(([path]) => path)).toEqual(paths);
});
