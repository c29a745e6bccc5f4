/*
 * Checks three things about proposals: what an approval writes, when it is refused, and when the
 * user is asked about doubtful values first. `proposed` builds a document with the proposal under
 * test and a second one, and `approved` runs `withDecision` on it. The clock is set before each
 * test, because a DOPE record takes over current conditions depending on how long ago its proposal
 * was made. `approvalProblem` and `valuesQuestion` are also called directly, with loads changed to
 * bring out one doubt at a time.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import {
  applyManualEnvironmentEdit,
  createDefaultEnvironmentProvenance,
} from '../../ballistics/environment/provenance';
import type { LocalData } from '../../document/local-data';
import { workspace } from '../testing/workspace';
import { approvalProblem, reviewProposal, valuesQuestion, withDecision } from './proposal-decision';
import type { ProposalKind } from './proposal-types';
import { partitionPendingProposals } from './proposals';

const CONDITIONS = { targetDistanceM: 500, temperatureC: 30, windSpeedKmh: 20, humidityPct: 40 };

function proposed(kind: ProposalKind, payload: object, changes: object = {}) {
  // The conditions are entered as a manual edit, not just spread in, because a DOPE record takes
  // no weather whose source is still 'default'.
  const { environment, provenance: environmentProvenance } = applyManualEnvironmentEdit(
    createDefaultEnvironment(),
    createDefaultEnvironmentProvenance(),
    CONDITIONS,
  );
  // `changes` comes last, so the DOPE tests can replace both proposals by a single one with its
  // own `createdAt`.
  const document = workspace({
    environment,
    environmentProvenance,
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

// Without fake timers this sets only the date, so promises run on as usual. The DOPE rows count
// from this 06:00.
beforeEach(() => void vi.setSystemTime('2026-05-01T06:00:00.000Z'));
afterEach(() => void vi.useRealTimers());

test('an approved reload proposal becomes the first batch', () => {
  // Some value has to be set, here the 20 rounds, or the approval would add no batch. Without a
  // date the batch is 'Undated' and doesn't take today's.
  expect(approved('reload', { rounds: 20 }).reloadBatches).toMatchObject([
    {
      loadId: 'load',
      loadedAt: 'Undated',
      lot: 'Photo import',
      rounds: 20,
      powderChargeGrains: 0,
      coalMm: null,
      notes: 'As spoken',
      photoUri: 'file:///1.jpg',
    },
    { id: 'reloadBatch' },
  ]);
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

// The last column is the title of the question, or null where none is asked. Against a load of
// 41.7 gr, 41.8 passes and 47.1 doesn't. The title names the charge only if the doubt is about
// powder and a charge is given: a lot that says 43.5 gr without one asks about 'this batch', and
// so does a doubtful length beside a fitting charge.
test.each<[ProposalKind, object, string | null]>([
  ['profile', { powderChargeGrains: 47.1 }, 'Approve 47.1 gr of powder?'],
  ['reload', { charge: 47.1 }, 'Approve 47.1 gr of powder?'],
  ['reload', { charge: 41.8 }, null],
  ['reload', { lot: 'N 150, 43.5 gr' }, 'Approve this batch?'],
  ['reload', { charge: 41, lot: 'N 150, 41 gr' }, null],
  ['reload', { charge: 41, lot: 'N 150, 40 gr' }, 'Approve 41 gr of powder?'],
  ['profile', { powderChargeGrains: 42 }, 'Approve 42 gr of powder?'],
  ['profile', { bcG7: 0.3 }, null],
  ['reload', { charge: 41.8, coalMm: 2.8 }, 'Approve this batch?'],
  ['reload', { charge: 41.8, coalMm: 71.2, shoulderBumpMm: 0.002 }, 'Approve this batch?'],
  ['profile', { muzzleVelocityFps: 806 }, 'Approve these values?'],
  ['dope', { powderChargeGrains: 47.1 }, null],
])('a %s proposal of %j asks %s', (kind, payload, title) => {
  const { document, proposal } = proposed(kind, payload);
  const name = 'Match · 41.7 gr';
  // The name states the old charge on purpose: a profile proposal of 42 gr is read against the
  // 41.7 gr that the load goes on being called.
  const loads = document.loads.map((load) => ({ ...load, name, powderChargeGrains: 41.7 }));
  expect(valuesQuestion(proposal, { ...document, loads })?.title ?? null).toBe(title);
});

test.each<[ProposalKind, object]>([
  ['profile', { powderChargeGrains: 2.85 }],
  ['reload', { charge: 2.85 }],
])('a %s proposal of %j can’t be approved: that is grams', (kind, payload) => {
  // 2.85 g is about 44 gr, close to this load's 43.5 gr, which is why the number reads as grams.
  // Such a proposal is refused outright instead of being asked about.
  const { document, proposal } = proposed(kind, payload);
  const charged = { cartridge: '.308 Winchester', muzzleVelocityFps: 2600, powderChargeGrains: 43.5 };
  const loads = document.loads.map((load) => ({ ...load, ...charged }));
  const told = approvalProblem(proposal, { ...document, loads });
  expect(told).toMatch(/^2\.85 gr of powder is too little .* Reject the proposal, and enter the charge/);
});

test('what a reload proposal’s name says hides nothing that its notes tell', () => {
  const { document, proposal } = proposed('reload', { charge: 41, lot: 'N 150, 40 gr', notes: 'alle 47 gr' });
  // Gives every load a published plan that ends at 42.5 gr, so the 47 gr in the notes lies above
  // it while the charge of 41 doesn't.
  const publishedCharges = document.loads.map((load) => ({
    ...load,
    ...{ planId: 'plan', plan: 'Winter', mostGrains: 42.5 },
  }));
  const message = valuesQuestion(proposal, { ...document, publishedCharges })?.message;
  // The doubt about the name comes before the one about the notes. They are joined by an empty
  // line, which `.` doesn't match, hence the `\n`.
  expect(message).toMatch(/“40 gr” is written(.|\n)+“47 gr” is written/);
});

describe('an approved DOPE proposal', () => {
  // The optional fourth column is when the proposal was made. One of 02:00 today still takes the
  // distance of 500 m but no weather; one of another day takes neither, though the 880 hPa in its
  // own payload stays. Each payload has an elevation or impact, since without one no record would
  // be made.
  test.each<[string, object, object, string?]>([
    [
      'takes the current conditions',
      { impactVerticalCm: 5, temperatureC: '', windSpeedKmh: null },
      { rifleId: 'rifle', loadId: 'load', distanceM: 500, temperatureC: 30, windSpeedKmh: 20 },
    ],
    [
      'keeps a 0',
      { elevation: 4, distance: 300, temperatureC: 0, windSpeedKmh: 0, humidityPct: 0 },
      { distanceM: 300, temperatureC: 0, windSpeedKmh: 0, humidityPct: 0 },
    ],
    [
      'of another day takes none of today',
      { elevation: 4, pressureHpa: 880, date: '2026-04-20' },
      { distanceM: null, temperatureC: null, pressureHpa: 880, observedAt: '2026-04-20' },
      '2026-04-21T06:00:00.000Z',
    ],
    [
      'of hours ago takes no weather of now',
      { elevation: 4 },
      { distanceM: 500, temperatureC: null, pressureHpa: null, windSpeedKmh: null },
      '2026-05-01T02:00:00.000Z',
    ],
    [
      'leaves out what is no number',
      { temperatureC: 'warm', elevation: '12.5' },
      { temperatureC: 30, elevationMoa: 12.5 },
    ],
  ])('%s', (_, payload, expected, createdAt = '2026-05-01T05:00:00.000Z') => {
    // By default the proposal is an hour old at the set time, recent enough for the current
    // weather. With no date in the payload, `observedAt` is the day of `createdAt`.
    const proposals = [{ id: 'p', kind: 'dope', payload, summary: 'As spoken', createdAt }];
    expect(approved('dope', payload, { proposals }).dopeRecords).toMatchObject([
      { observedAt: '2026-05-01', confirmed: false, notes: 'As spoken', ...expected },
      { id: 'dopeRecord' },
    ]);
  });
});

test.each([
  [{ loadId: 'load-2', bcG7: 0.3 }, 0.25, 0.3],
  [{ bcG7: 0.3 }, 0.3, 0.2],
  [{ bcG7: 'high' }, 0.25, 0.2],
])('the profile proposal %j changes the load that it names', (payload, active, other) => {
  const loads = [...workspace().loads, { id: 'load-2', rifleId: 'rifle', name: 'Other', bcG7: 0.2 }];
  const document = approved('profile', payload, { loads });
  expect(document.loads.map(({ bcG7 }) => bcG7)).toEqual([active, other]);
  expect(document.proposals.map(({ status }) => status)).toEqual(['approved', 'pending']);
});

test('a profile proposal whose load is gone waits, and says why', () => {
  const { document, proposal } = proposed('profile', { loadId: 'lost', bcG7: 0.3 });
  // The same object comes back, so the proposal is still pending and can be approved once its load
  // is there again.
  expect(withDecision(document, proposal, true)).toBe(document);
  expect(approvalProblem(proposal, document)).toMatch('isn’t there');
});

test('a proposal for one rifle changes no load of the one that is in use by now', () => {
  // The payload names a rifle but no load. The active load stands in only if it belongs to that
  // rifle; otherwise no load is found, and the approval is refused.
  const { document, proposal } = proposed('profile', { rifleId: 'put away', muzzleVelocityFps: 2750 });
  expect(withDecision(document, proposal, true)).toBe(document);
  const own = proposed('profile', { rifleId: document.activeRifleId, muzzleVelocityFps: 2750 });
  expect(withDecision(own.document, own.proposal, true).loads[0]?.muzzleVelocityFps).toBe(2750);
});

/**
 * Has words and a heard distance but no value that a record could be made of.
 */
const SPOKEN = { notes: 'Impact 5 centimetres high', voiceDraft: { targetDistanceM: { value: 600 } } };

// Zeros count as nothing set, also as text like '0', and neither a distance nor a lot is enough
// alone.
test.each<[ProposalKind, object]>([
  ['dope', SPOKEN],
  ['reload', SPOKEN],
  ['profile', SPOKEN],
  ['dope', { distanceM: 600, impactVerticalCm: 0, impactHorizontalCm: 0 }],
  ['reload', { rounds: '0', lot: 'A' }],
])('the %s proposal %j sets nothing, and leaves no record of zeros', (kind, payload) => {
  const { document, proposal } = proposed(kind, payload);
  // Takes the proposals out, so that the comparison below covers everything else in the document:
  // the status may change, and nothing more.
  const { proposals, ...records } = withDecision(document, proposal, true);
  expect(proposals[0]!.status).toBe('approved');
  expect({ ...document, ...records }).toEqual(document);
});

test('a decision is made once', () => {
  const { document, proposal } = proposed('reload', { rounds: 20 });
  const rejected = withDecision(document, proposal, false);
  expect(rejected.reloadBatches).toBe(document.reloadBatches);
  expect(partitionPendingProposals(rejected.proposals).reloading.map(({ id }) => id)).toEqual(['other']);
  // The late approval returns the very same object, so a rejection can't be turned round.
  expect(withDecision(rejected, proposal, true)).toBe(rejected);
});

test.each([
  [true, true, ['/beta/proposals/p/approve']],
  [false, true, ['/beta/proposals/p/reject']],
  [true, false, []],
])('approve %s, online %s: the server is told %j, whatever it answers', async (approve, online, paths) => {
  // An empty payload sets nothing, yet it is still decided, and the server is told as usual.
  let { document, proposal } = proposed('dope', {});
  const request = vi.fn(async (_path: string) => {
    throw new Error('No answer.');
  });
  const documents = {
    latest: () => document,
    // `update` replaces the variable at once, which `reviewProposal` relies on when it reads
    // `latest` to see whether the decision took hold.
    update(change: (current: LocalData) => LocalData) {
      document = change(document);
    },
  };
  await reviewProposal({ documents, isOnline: () => online, request }, proposal, approve);
  expect(document.proposals[0]?.status).toBe(approve ? 'approved' : 'rejected');
  expect(request.mock.calls.map(([path]) => path)).toEqual(paths);
});
