/*
 * Tests testLedger with a stored calibration history that is sound, and then with copies that are
 * each spoiled in a known way. FAULTS pairs an expected message with a function that plants the
 * fault in a ledger from the fixture, using the edit helpers. Sealed content that is changed would
 * fail its fingerprint first, so the helpers can renew the fingerprint and let the check get as
 * far as the intended rule. The entries stand in the order of the rules, and the last test depends
 * on that when it piles the faults up.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { recordFingerprint } from '../../shared/record-integrity';
import { at, profileVersion, rangeDay, seal, storedLedger } from '../testing/ledger-fixture';
import { testLedger } from './ledger-rules';
import type { CalibrationLedger, CalibrationProfileVersion, UsedSolutionSnapshot } from './ledger-types';

// The fixture has to pass untouched because the fault cases start from it; a fault of its own
// could mask the one that a case plants.
test('a whole calibration, from the plan to a reverted profile, is sound', () => {
  const ledger = storedLedger();
  // Calling testLedger runs none of its checks, as it is a generator. The steps have to be driven
  // inside the arrow function for a failure to reach expect.
  expect(() => atOnce(testLedger(ledger))).not.toThrow();
  // The order of events is that of their times, not that of the list.
  edit(ledger, { calibrationWorkflowEvents: [...ledger.calibrationWorkflowEvents].reverse() });
  expect(() => atOnce(testLedger(ledger))).not.toThrow();
});

/** Changes a stored record, whatever its type allows, and writes the fingerprint that fits where one is named. */
function edit(record: object | undefined, changes: object, sealedBy?: string): void {
  // Writes into the stored record itself, so the ledger under test changes in place. If a lookup
  // found nothing, record is undefined and Object.assign throws a TypeError, so a case that has
  // lost its target can't go unnoticed.
  Object.assign(record!, changes);
  // sealedBy names the field that holds the fingerprint, and sealing comes last so that it covers
  // the changes. Without it the old fingerprint stays: new notes on seen-300 end at the integrity
  // rule, while an empty observedAt sealed by 'recordFingerprint' gets as far as the time rule.
  if (sealedBy) seal(record as Record<string, unknown>, sealedBy);
}

/**
 * Replaces members of the first shot's snapshot and renews its fingerprint, so that the rules
 * after the fingerprint are reached. The observations keep the old shotSnapshotFingerprint, which
 * doesn't matter here because the shot rules run before theirs.
 */
function editSnapshot(ledger: CalibrationLedger, changes: (snapshot: UsedSolutionSnapshot) => object): void {
  const [shot] = ledger.shotEvents;
  // The callback gets the present snapshot so that a case can keep the rest of a nested part: the
  // identity case spreads load and replaces just its rifleId.
  const snapshot = { ...shot!.snapshot, ...changes(shot!.snapshot) };
  edit(shot, { snapshot, snapshotFingerprint: recordFingerprint(snapshot) });
}

/**
 * Seals the first proposal anew each time, because its fingerprint is compared before the base
 * profile, the creation time and the evidence.
 */
function editProposal(ledger: CalibrationLedger, changes: object): void {
  edit(ledger.calibrationProposals[0], changes, 'reviewFingerprint');
}

/** Gives an event, and the register, another version under the same id. */
function setProfile(
  ledger: CalibrationLedger,
  eventId: string,
  id: string,
  members: Partial<CalibrationProfileVersion>,
): void {
  // The workflow rules look up an event's profile in the register before the profile heads are
  // checked. Both places therefore get the same version, or the fork case would stop at the
  // register rule.
  const version = profileVersion(id, members);
  editEvent(ledger, eventId, { profileVersion: version });
  edit(ledger, {
    profileVersions: ledger.profileVersions.map((stored) => (stored.id === id ? version : stored)),
  });
}

/**
 * An unknown id makes edit throw, since find then returns undefined. No seal is renewed, as the
 * cases reach the rules for these events without one.
 */
function editEvent(ledger: CalibrationLedger, id: string, changes: object): void {
  edit(
    ledger.calibrationWorkflowEvents.find((event) => event.id === id),
    changes,
  );
}

/**
 * Changes the evaluation inside the event, not the event. The status case leaves sealedBy out and
 * meets the fingerprint rule; the cases after it seal with 'recordFingerprint' to get past that
 * rule.
 */
function editEvaluation(ledger: CalibrationLedger, changes: object, sealedBy?: string): void {
  const event = ledger.calibrationWorkflowEvents.find(({ type }) => type === 'holdout_evaluated');
  edit(event && 'evaluation' in event ? event.evaluation : undefined, changes, sealedBy);
}

/** Leaves the ledger with a day whose only events are these. */
function setDayEvents(ledger: CalibrationLedger, ...types: string[]): void {
  // The position gives both id and time, so 'started', 'completed', 'completed' become event-0,
  // event-1 and event-2 at at(0), at(1) and at(2).
  const events = types.map((type, i) => ({ id: `event-${i}`, type, at: at(i) }));
  // Events lie outside the plan fingerprint, so no seal is needed. With no types the list is
  // empty: the day's own rules accept that, and the fault shows up at the shot whose row belongs
  // to a day that hasn't started.
  edit(ledger.rangeDays[0], { events });
}

/**
 * Copies an event under the id 'added'. As changes is spread last it can override any member: {
 * id: 'apply' } brings the old id back and makes the duplicate-ID case, while {} adds a plain
 * second copy of the transition.
 */
function addEvent(ledger: CalibrationLedger, like: string, changes: object): void {
  const event = ledger.calibrationWorkflowEvents.find(({ id }) => id === like);
  edit(ledger, {
    calibrationWorkflowEvents: [...ledger.calibrationWorkflowEvents, { ...event, id: 'added', ...changes }],
  });
}

/**
 * Keeps the order of the events that remain. Without 'review' the proposal is decided but not
 * reviewed; without 'apply' its revert has nothing to go back from.
 */
function dropEvents(ledger: CalibrationLedger, ...ids: string[]): void {
  edit(ledger, {
    calibrationWorkflowEvents: ledger.calibrationWorkflowEvents.filter(({ id }) => !ids.includes(id)),
  });
}

/** In the order in which the rules are tested. */
const FAULTS: [message: string, spoil: (ledger: CalibrationLedger) => void][] = [
  ['Shot events contains a missing ID.', (ledger) => edit(ledger.shotEvents[0], { id: ' ' })],
  ['Shot events IDs must be unique.', (ledger) => edit(ledger.shotEvents[0], { id: 'shot-free' })],
  ['DOPE observations contains a missing ID.', (ledger) => edit(ledger, { dopeObservations: [null] })],
  ['Range days contains a missing ID.', (ledger) => edit(ledger.rangeDays[0], { id: 7 })],
  [
    'Calibration proposals contains a missing ID.',
    (ledger) => edit(ledger.calibrationProposals[0], { id: '' }),
  ],
  ['Calibration workflow events IDs must be unique.', (ledger) => addEvent(ledger, 'apply', { id: 'apply' })],
  [
    'Calibration profile versions IDs must be unique.',
    (ledger) => edit(ledger.profileVersions[0], { id: 'applied' }),
  ],
  ['Legacy evidence contains a missing ID.', (ledger) => edit(ledger.legacyEvidence[0], { id: undefined })],

  [
    'Calibration profile base has an unsupported schema version.',
    (ledger) => edit(ledger.profileVersions[0], { schemaVersion: 2 }),
  ],
  [
    'Calibration profile base integrity fingerprint failed.',
    (ledger) => edit(ledger.profileVersions[0]?.values, { bcG7: 0.4 }),
  ],
  [
    'Calibration profile base creation time must be an ISO date/time.',
    (ledger) => edit(ledger.profileVersions[0], { createdAt: 'May' }, 'fingerprint'),
  ],
  [
    'Calibration profile base has incomplete identity.',
    (ledger) => edit(ledger.profileVersions[0], { loadId: '' }, 'fingerprint'),
  ],

  [
    'Shot event shot-300 has an unsupported schema version.',
    (ledger) => edit(ledger.shotEvents[0], { schemaVersion: 2 }),
  ],
  [
    'Shot event shot-300 used time must be an ISO date/time.',
    (ledger) => edit(ledger.shotEvents[0], { usedAt: '2026-05-01' }),
  ],
  [
    'Shot event shot-300 snapshot must be an object.',
    (ledger) => edit(ledger.shotEvents[0], { snapshot: 'lost' }),
  ],
  [
    'Shot event shot-300 snapshot fingerprint failed.',
    (ledger) => edit(ledger.shotEvents[0]?.snapshot.load, { muzzleVelocityFps: 2800 }),
  ],
  [
    'Shot event shot-300 embedded profile has an unsupported schema version.',
    (ledger) => editSnapshot(ledger, () => ({ ballisticProfileVersion: null })),
  ],
  [
    'Shot event shot-300 profile ID does not match its embedded immutable profile.',
    (ledger) => editSnapshot(ledger, () => ({ ballisticProfileVersionId: 'other' })),
  ],
  [
    'Shot event shot-300 rifle/load/calculation identity is inconsistent.',
    (ledger) => editSnapshot(ledger, ({ load }) => ({ load: { ...load, rifleId: 'other' } })),
  ],
  [
    'Shot event shot-300 profile does not belong to its snapshotted rifle/load.',
    (ledger) =>
      editSnapshot(ledger, () => ({ ballisticProfileVersion: profileVersion('base', { loadId: 'other' }) })),
  ],
  [
    'Shot event shot-300 solver provenance does not match its historical calculation.',
    (ledger) => editSnapshot(ledger, () => ({ solverFingerprints: {} })),
  ],
  [
    'Shot event shot-300 target distance does not match its historical calculation/environment.',
    (ledger) => edit(ledger.shotEvents[0]?.target, { distanceM: 300.00001 }),
  ],
  [
    'Shot event shot-300 has an unsupported evidence role.',
    (ledger) => edit(ledger.shotEvents[0], { evidenceRole: [] }),
  ],

  [
    'Legacy evidence legacy-dope-old must remain excluded from fitting.',
    (ledger) => edit(ledger.legacyEvidence[0], { eligibleForCalibrationFit: true }),
  ],
  [
    'Legacy evidence legacy-dope-old source fingerprint failed.',
    (ledger) => edit(ledger.legacyEvidence[0]?.snapshot, { notes: 'new' }),
  ],

  [
    'Observation seen-300 has no historical shot event.',
    (ledger) => edit(ledger.dopeObservations[0], { shotEventId: 'other' }),
  ],
  [
    'DOPE observation seen-300 is not a confirmed schema-v1 record.',
    (ledger) => edit(ledger.dopeObservations[0], { confirmed: 'yes' }),
  ],
  [
    'DOPE observation seen-300 integrity fingerprint failed.',
    (ledger) => edit(ledger.dopeObservations[0], { notes: 'better' }),
  ],
  [
    'DOPE observation seen-300 observed time must be an ISO date/time.',
    (ledger) => edit(ledger.dopeObservations[0], { observedAt: '' }, 'recordFingerprint'),
  ],
  [
    'DOPE observation seen-300 does not match its immutable historical shot snapshot/role.',
    (ledger) => edit(ledger.dopeObservations[0], { evidenceRole: 'record_only' }, 'recordFingerprint'),
  ],
  [
    'Observation corrected-free has an invalid superseded-observation link.',
    (ledger) => edit(ledger.dopeObservations[4], { observedAt: at(19) }, 'recordFingerprint'),
  ],
  [
    'Shot event shot-free has an ambiguous observation correction chain.',
    (ledger) =>
      edit(
        ledger.dopeObservations[3],
        { supersedesObservationId: 'corrected-free', observedAt: at(21) },
        'recordFingerprint',
      ),
  ],

  [
    'Range Day day has an unsupported schema version.',
    (ledger) => edit(ledger.rangeDays[0], { schemaVersion: 2 }),
  ],
  [
    'Range Day day plan fingerprint failed.',
    (ledger) => edit(ledger.rangeDays[0]?.rows[0], { distanceM: 310 }),
  ],
  [
    'Range Day day creation time must be an ISO date/time.',
    (ledger) => edit(ledger.rangeDays[0], { createdAt: null }, 'planFingerprint'),
  ],
  [
    'Range Day day rows contains a missing ID.',
    (ledger) => edit(ledger.rangeDays[0], { rows: [{}] }, 'planFingerprint'),
  ],
  [
    'Range Day day targets IDs must be unique.',
    (ledger) => {
      edit(ledger.rangeDays[0]?.rows[0], { targetId: 'target-600' });
      // The row has no seal of its own but is part of the day's sealed plan. Empty changes only
      // renew that fingerprint; without this step the plan fingerprint rule would answer first and
      // the shared target-600 would not be reached.
      edit(ledger.rangeDays[0], {}, 'planFingerprint');
    },
  ],
  [
    'Range Day day events IDs must be unique.',
    (ledger) => edit(ledger.rangeDays[0], { events: [{ id: 'twice' }, { id: 'twice' }] }),
  ],
  [
    'Range Day day event day-started time must be an ISO date/time.',
    (ledger) => edit(ledger.rangeDays[0], { events: [{ id: 'day-started', type: 'started', at: 'soon' }] }),
  ],
  [
    'Range Day day contains duplicate lifecycle transitions.',
    (ledger) => setDayEvents(ledger, 'started', 'completed', 'completed'),
  ],
  [
    'Range Day day events must begin with exactly one STARTED transition.',
    (ledger) => setDayEvents(ledger, 'completed'),
  ],
  [
    'Range Day day contains an event after completion.',
    (ledger) => setDayEvents(ledger, 'started', 'completed', 'candidate_frozen'),
  ],
  [
    'Range Day day contains a retired blind-status removal event. Blind evidence can never enter fitting.',
    (ledger) => setDayEvents(ledger, 'started', 'blind_status_removed_for_fit'),
  ],
  [
    'Range-day row day-row-300 exists in more than one Range Day.',
    (ledger) =>
      edit(ledger, {
        rangeDays: [...ledger.rangeDays, rangeDay('day-2', { rows: ledger.rangeDays[0]!.rows })],
      }),
  ],

  [
    'Shot event shot-300 has no locked Range Day row.',
    (ledger) => edit(ledger.shotEvents[0], { rangeDayRowId: 'other' }),
  ],
  ['Shot event shot-300 does not match its locked Range Day plan.', (ledger) => setDayEvents(ledger)],
  [
    'Shot event shot-300 does not match its locked Range Day plan.',
    (ledger) => edit(ledger.shotEvents[0], { targetId: 'target-600' }),
  ],

  [
    'Calibration proposal proposal has an unsupported schema version.',
    (ledger) => edit(ledger.calibrationProposals[0], { schemaVersion: 2 }),
  ],
  [
    'Calibration proposal proposal integrity fingerprint failed.',
    (ledger) => edit(ledger.calibrationProposals[0]?.candidateValues, { bcG7: 0.28 }),
  ],
  [
    'Calibration proposal proposal base profile has incomplete identity.',
    (ledger) =>
      editProposal(ledger, { baseProfile: seal({ ...profileVersion('base'), rifleId: '' }, 'fingerprint') }),
  ],
  [
    'Calibration proposal proposal creation time must be an ISO date/time.',
    (ledger) => editProposal(ledger, { createdAt: 0 }),
  ],
  [
    'Calibration proposal proposal base profile is missing or conflicting.',
    (ledger) => editProposal(ledger, { baseProfile: profileVersion('base', { values: { bcG7: 0.31 } }) }),
  ],
  [
    'Calibration proposal proposal has a broken evidence link seen-free.',
    (ledger) => editProposal(ledger, { evidence: [{ observationId: 'seen-free', shotEventId: 'shot-300' }] }),
  ],
  [
    'Range Day day frozen candidate does not match its proposal.',
    (ledger) => edit(ledger.rangeDays[0]?.events[1], { candidateFingerprint: 'other' }),
  ],

  [
    'Workflow event apply has no calibration proposal.',
    (ledger) => editEvent(ledger, 'apply', { proposalId: 'other' }),
  ],
  [
    'Workflow event apply time must be an ISO date/time.',
    (ledger) => editEvent(ledger, 'apply', { at: 'later' }),
  ],
  [
    'Calibration proposal proposal needs one matching PROPOSE event.',
    (ledger) => editEvent(ledger, 'proposed', { proposalFingerprint: 'other' }),
  ],
  [
    'Calibration proposal proposal needs one matching PROPOSE event.',
    (ledger) => addEvent(ledger, 'proposed', {}),
  ],
  [
    'Calibration proposal proposal contains duplicate workflow transitions.',
    (ledger) => addEvent(ledger, 'evaluated', {}),
  ],
  [
    'Calibration proposal proposal cannot be both applied and rejected.',
    (ledger) => addEvent(ledger, 'apply', { type: 'rejected' }),
  ],
  [
    'Calibration proposal proposal was decided without exactly one REVIEW event.',
    (ledger) => dropEvents(ledger, 'review'),
  ],
  ['Calibration proposal proposal reverted without APPLY.', (ledger) => dropEvents(ledger, 'apply')],
  [
    'Calibration proposal proposal workflow order is invalid.',
    (ledger) => editEvent(ledger, 'revert', { at: at(51) }),
  ],
  [
    'Workflow event review does not match the proposal fingerprint.',
    (ledger) => editEvent(ledger, 'review', { reviewFingerprint: 'other' }),
  ],
  [
    'Workflow event apply profile has an unsupported schema version.',
    (ledger) => editEvent(ledger, 'apply', { profileVersion: undefined }),
  ],
  [
    'Workflow event revert profile is missing from the immutable register.',
    (ledger) => editEvent(ledger, 'revert', { profileVersion: profileVersion('unknown') }),
  ],

  [
    'Hold-out evaluation (missing) does not belong to its proposal.',
    (ledger) => editEvent(ledger, 'evaluated', { evaluation: null }),
  ],
  [
    'Hold-out evaluation evaluation integrity fingerprint failed.',
    (ledger) => editEvaluation(ledger, { status: 'passed' }),
  ],
  [
    'Hold-out evaluation evaluation freeze time must be an ISO date/time.',
    (ledger) => editEvaluation(ledger, { freezeAt: '' }, 'recordFingerprint'),
  ],
  [
    'Hold-out evaluation evaluation evaluation time must be an ISO date/time.',
    (ledger) => editEvaluation(ledger, { evaluatedAt: '' }, 'recordFingerprint'),
  ],
  [
    'Hold-out evaluation evaluation does not match the immutable candidate values.',
    (ledger) => editEvaluation(ledger, { candidateFingerprint: '' }, 'recordFingerprint'),
  ],
  [
    'Hold-out evaluation evaluation observation IDs are not exact and ordered.',
    (ledger) => editEvaluation(ledger, { observationIds: ['seen-300'] }, 'recordFingerprint'),
  ],

  [
    'Calibration APPLY event apply creates a fork instead of advancing the current profile head.',
    (ledger) => setProfile(ledger, 'apply', 'applied', { parentVersionId: 'other' }),
  ],
  [
    'Calibration REVERT event revert does not revert the current profile head.',
    (ledger) => editEvent(ledger, 'revert', { fromProfileVersionId: 'base' }),
  ],
];

// Each fault gets a fresh ledger, and its message is the name of the test. Two messages occur
// twice with different causes, so for those the name alone doesn't tell which entry failed.
test.each(FAULTS)('%s', (message, spoil) => {
  const ledger = storedLedger();
  spoil(ledger);
  // An Error object makes toThrow compare the whole message, where a bare string would also match
  // as a part of a longer one.
  expect(() => atOnce(testLedger(ledger))).toThrow(new Error(message));
});

test('of several faults, the one of the earliest rule is named', () => {
  const ledger = storedLedger();
  // The faults of a workflow undo one another, so they can't pile up.
  const firstOfWorkflow = FAULTS.findIndex(([message]) => message.startsWith('Workflow event'));
  // Faults go in from the last rule to the first, on one ledger that isn't renewed, so each new
  // fault lands on top of those of later rules and has to win. A new entry in FAULTS therefore
  // belongs at the place of its rule. The + 1 takes in the first workflow entry, and slice makes a
  // copy, so reverse leaves FAULTS as it is.
  for (const [message, spoil] of FAULTS.slice(0, firstOfWorkflow + 1).reverse()) {
    spoil(ledger);
    expect(() => atOnce(testLedger(ledger))).toThrow(new Error(message));
  }
});
