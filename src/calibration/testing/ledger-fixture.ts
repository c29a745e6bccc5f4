/*
 * Builds calibration records with fixed ids and times for tests, from a single profile version up
 * to a whole ledger. The small builders feed the larger ones: a shot embeds a profile version, an
 * observation copies its link and role from a shot, and a proposal refers to observations.
 * Defaults come first and the caller's members are spread over them, so a test states just what
 * differs. Observations, days and proposals are sealed after that, so an overridden member still
 * gets a fingerprint that fits.
 */
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { recordFingerprint } from '../../shared/record-integrity';
import type {
  BlindHoldoutEvaluation,
  CalibrationLedger,
  CalibrationProfileVersion,
  CalibrationProposal,
  CalibrationRangeDay,
  CalibrationWorkflowEvent,
  DopeObservation,
  EvidenceRole,
  RangeDayRow,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import { createCalibrationProfileVersion } from '../ledger/profile-versions';

export const rifle = {
  id: 'rifle-1',
  zeroDistanceM: 100,
  sightHeightMm: 50,
  clickUnit: 'mil',
  clickValue: 0.1,
} as RifleProfile;

/**
 * The coefficient and velocity are written out again as the default values in `profileVersion`, so
 * change both places together or the base version no longer agrees with its load.
 */
export const load = {
  id: 'load-1',
  rifleId: 'rifle-1',
  bcG7: 0.3,
  publishedBcG7: 0.31,
  muzzleVelocityFps: 2700,
} as LoadProfile;

/** A time on the day of the fixtures. */
export function at(minute: number): string {
  // Takes whole minutes from 0 to 59: 5 gives 08:05, while 60 would give 08:60, which is no valid
  // time. The fixed width makes these strings sort in order of time.
  return `2026-05-01T08:${String(minute).padStart(2, '0')}:00.000Z`;
}

/**
 * Spread over a Range Day before it is hashed, so its events and schema version don't count. A day
 * that gains an event still fits the `planFingerprint` it had before.
 */
const CONTENT_OF_PLAN = { schemaVersion: undefined, events: undefined };

/** Writes the fingerprint that fits the record as it is now. */
export function seal<Item extends object>(record: Item, member: keyof Item & string): Item {
  const outside = member === 'planFingerprint' ? CONTENT_OF_PLAN : {};
  // Changes the record that was passed and returns that same object. The member to be written is
  // blanked for the hash, because a fingerprint can't cover itself; that also makes sealing an
  // unchanged record twice give the same result.
  return Object.assign(record, {
    [member]: recordFingerprint({ ...record, ...outside, [member]: undefined }),
  });
}

export function profileVersion(
  id: string,
  members: Partial<CalibrationProfileVersion> = {},
): CalibrationProfileVersion {
  // `members` replace whole fields and aren't merged deeper: whoever passes `values` must pass the
  // complete set, as `storedLedger` does by spreading the base values first.
  return createCalibrationProfileVersion({
    id,
    rifleId: rifle.id,
    loadId: load.id,
    createdAt: at(0),
    reason: 'Test',
    values: {
      bcG7: 0.3,
      muzzleVelocityFps: 2700,
      zeroDistanceM: 100,
      sightHeightMm: 50,
      clickUnit: 'mil',
      clickValue: 0.1,
    },
    ...members,
  });
}

export function shot(
  id: string,
  distanceM: number,
  members: Partial<UsedSolutionShotEvent> = {},
): UsedSolutionShotEvent {
  const profile = profileVersion('base');
  // The id of the shot goes into the solver's options, so two shots at one distance still have
  // different snapshots.
  const solver = { semanticVersion: '1', optionsFingerprint: id };
  const snapshot = {
    ballisticProfileVersionId: profile.id,
    ballisticProfileVersion: profile,
    rifle,
    load,
    calculationId: `calculation-${id}`,
    calculation: { rifleId: rifle.id, loadId: load.id, distanceM, inputs: {}, solver },
    environment: { targetDistanceM: distanceM },
    solverFingerprints: solver,
  } as unknown as UsedSolutionShotEvent['snapshot'];
  // The fingerprint is taken from the default snapshot before `members` are spread. A test that
  // overrides `snapshot` must therefore pass the `snapshotFingerprint` that goes with it.
  return {
    schemaVersion: 1,
    id,
    rangeSessionId: 'session-1',
    rangeDayRowId: null,
    targetId: `target-${distanceM}`,
    sequence: 1,
    usedAt: at(10),
    status: 'used_unreviewed',
    evidenceRole: 'record_only',
    target: { distanceM, bearingDeg: 0, inclinationDeg: 0 },
    actualInitialDial: {
      elevationClicks: 0,
      windClicks: 0,
      clickUnit: 'mil',
      clickValue: 0.1,
      scopeTrackingScale: 1,
      source: 'user_entered',
    },
    snapshot,
    snapshotFingerprint: recordFingerprint(snapshot),
    ...members,
  };
}

export function observation(
  id: string,
  of: UsedSolutionShotEvent,
  members: Partial<DopeObservation> = {},
): DopeObservation {
  // Role and snapshot fingerprint are read from the shot as it is now, so a shot must be altered
  // before its observation is made.
  const record: DopeObservation = {
    schemaVersion: 1,
    id,
    shotEventId: of.id,
    shotSnapshotFingerprint: of.snapshotFingerprint,
    observedAt: at(20),
    evidenceRole: of.evidenceRole,
    confirmed: true,
    supersedesObservationId: null,
    confidence: { level: 'high', value: null },
    group: { shotCount: null, centre: null, size: null },
    notes: '',
    rawEvidence: { method: 'not_inspected', inspectionState: 'not_inspected' },
    observedCorrection: null,
    recordFingerprint: '',
    ...members,
  };
  // Sealing comes last and overwrites a `recordFingerprint` given in `members`. A test that wants
  // one that doesn't fit has to change the returned record.
  return seal(record, 'recordFingerprint');
}

export function rangeDay(id: string, members: Partial<CalibrationRangeDay> = {}): CalibrationRangeDay {
  // The row id joins day and distance: day `day` at 300 m gives `day-row-300`, the id to which the
  // shots of `storedLedger` refer. Two rows at the same distance would share one id.
  const row = (sequence: number, distanceM: number, evidenceRole: EvidenceRole): RangeDayRow => ({
    id: `${id}-row-${distanceM}`,
    targetId: `target-${distanceM}`,
    sequence,
    distanceM,
    purpose: 'trajectory_validation',
    evidenceRole,
    blindSetId: evidenceRole === 'blind_holdout' ? 'blind-1' : null,
    printableTarget: null,
  });
  const day: CalibrationRangeDay = {
    schemaVersion: 1,
    id,
    name: 'Spring',
    profileVersionId: 'base',
    rifleId: rifle.id,
    loadId: load.id,
    loadLot: null,
    createdAt: at(1),
    rows: [row(1, 300, 'calibration_fit'), row(2, 600, 'calibration_fit'), row(3, 500, 'blind_holdout')],
    events: [{ id: `${id}-started`, type: 'started', at: at(2), actorId: 'owner' }],
    planFingerprint: '',
    ...members,
  };
  return seal(day, 'planFingerprint');
}

export function proposal(
  id: string,
  evidence: readonly DopeObservation[],
  members: Partial<CalibrationProposal> = {},
): CalibrationProposal {
  // `candidateValues` and `changes` tell the same step, 0.3 to 0.29, in two forms. Overriding one
  // of them calls for overriding the other.
  const record = {
    schemaVersion: 1,
    id,
    createdAt: at(30),
    createdBy: 'owner',
    baseProfile: profileVersion('base'),
    candidateValues: { ...profileVersion('base').values, bcG7: 0.29 },
    changes: [{ key: 'bc_g7', before: 0.3, after: 0.29, unit: 'G7' }],
    evidence: evidence.map((observed) => ({ observationId: observed.id, shotEventId: observed.shotEventId })),
    reviewFingerprint: '',
    ...members,
  } as CalibrationProposal;
  return seal(record, 'reviewFingerprint');
}

/** What one phone stores that proposes a calibration and applies it at once. */
export function appliedCalibration(
  name: string,
  times: readonly [proposed: string, reviewed: string, applied: string],
  baseProfile = profileVersion('base'),
  loadId = baseProfile.loadId,
): Pick<CalibrationLedger, 'calibrationProposals' | 'calibrationWorkflowEvents' | 'profileVersions'> {
  // Has no evidence behind it. It is sealed with the given base profile, so its fingerprint, which
  // the three workflow events repeat, depends on that profile.
  const proposed = proposal(`proposal-${name}`, [], { baseProfile });
  // A `loadId` of its own lets the new version belong to another load than its parent does.
  const version = profileVersion(`applied-${name}`, { parentVersionId: baseProfile.id, loadId });
  const { reviewFingerprint } = proposed;
  // `place` picks the time from the tuple: 0 proposed, 1 reviewed, 2 applied.
  const step = (type: string, place: 0 | 1 | 2) => ({
    id: `${type}-${name}`,
    type,
    proposalId: proposed.id,
    at: times[place],
    actorId: 'owner',
  });
  // The applied event and the list hold the same version object, so the two can't disagree.
  return {
    calibrationProposals: [proposed],
    profileVersions: [baseProfile, version],
    calibrationWorkflowEvents: [
      { ...step('proposed', 0), proposalFingerprint: reviewFingerprint },
      { ...step('review_started', 1), reviewFingerprint },
      { ...step('applied', 2), reviewFingerprint, profileVersion: version },
    ] as CalibrationWorkflowEvent[],
  };
}

/** A Range Day from the plan to a calibration that was applied and reverted, and one free shot, as stored. */
export function storedLedger(): CalibrationLedger {
  const base = profileVersion('base');
  const applied = profileVersion('applied', {
    parentVersionId: 'base',
    values: { ...base.values, bcG7: 0.29 },
  });
  // Without `values` of its own this version falls back to the defaults, so the coefficient
  // returns from 0.29 to the 0.3 of the base.
  const reverted = profileVersion('reverted', { parentVersionId: 'applied' });
  // The row ids match those that `rangeDay('day')` makes below; renaming that day would leave
  // these shots without a row.
  const onRow = (distanceM: number, evidenceRole: EvidenceRole) =>
    shot(`shot-${distanceM}`, distanceM, { rangeDayRowId: `day-row-${distanceM}`, evidenceRole });
  const [shot300, shot600, shot500, freeShot] = [
    onRow(300, 'calibration_fit'),
    onRow(600, 'calibration_fit'),
    onRow(500, 'blind_holdout'),
    shot('shot-free', 100),
  ];
  // Just these two results become evidence of the proposal. The blind one is kept out of it and
  // appears in the evaluation instead.
  const fit = [observation('seen-300', shot300), observation('seen-600', shot600)];
  // Seen at minute 40, after the candidate was frozen at 32 and before the evaluation at 45. The
  // default minute 20 would put the blind result before the freeze.
  const blind = observation('seen-500', shot500, { observedAt: at(40) });
  const candidate = proposal('proposal', fit);
  // The freeze event and the evaluation both carry this fingerprint, which ties them to the same
  // candidate values.
  const candidateFingerprint = recordFingerprint(candidate.candidateValues);
  const evaluation = seal(
    {
      schemaVersion: 1,
      id: 'evaluation',
      proposalId: 'proposal',
      freezeAt: at(32),
      evaluatedAt: at(45),
      candidateFingerprint,
      observationIds: ['seen-500'],
      rows: [{ observationId: 'seen-500' }],
      recordFingerprint: '',
    } as unknown as BlindHoldoutEvaluation,
    'recordFingerprint',
  );
  const { reviewFingerprint } = candidate;
  const step = (id: string, minute: number) => ({
    id,
    proposalId: 'proposal',
    at: at(minute),
    actorId: 'owner',
  });
  const dayStep = (id: string, minute: number) => ({ id, at: at(minute), actorId: 'owner' });
  // The minutes tell one story: proposed 30, frozen 32, blind result 40, evaluated 45, day
  // completed 50, then review, apply and revert at 51 to 53. A changed time has to keep that
  // order.
  const ledger: CalibrationLedger = {
    schemaVersion: 1,
    shotEvents: [shot300, shot600, shot500, freeShot],
    dopeObservations: [
      ...fit,
      blind,
      observation('seen-free', freeShot),
      observation('corrected-free', freeShot, { supersedesObservationId: 'seen-free', observedAt: at(21) }),
    ],
    rangeDays: [
      rangeDay('day', {
        events: [
          { ...dayStep('day-started', 2), type: 'started' },
          {
            ...dayStep('day-frozen', 32),
            type: 'candidate_frozen',
            proposalId: 'proposal',
            candidateFingerprint,
          },
          { ...dayStep('day-completed', 50), type: 'completed' },
        ],
      }),
    ],
    calibrationProposals: [candidate],
    calibrationWorkflowEvents: [
      { ...step('proposed', 30), type: 'proposed', proposalFingerprint: reviewFingerprint },
      { ...step('evaluated', 45), type: 'holdout_evaluated', evaluation },
      { ...step('review', 51), type: 'review_started', reviewFingerprint, notes: '' },
      { ...step('apply', 52), type: 'applied', reviewFingerprint, profileVersion: applied, reason: 'Passed' },
      {
        ...step('revert', 53),
        type: 'reverted',
        fromProfileVersionId: 'applied',
        profileVersion: reverted,
        reason: 'New barrel',
      },
    ],
    profileVersions: [base, applied, reverted],
    legacyEvidence: [
      {
        schemaVersion: 1,
        id: 'legacy-dope-old',
        sourceKind: 'dope',
        sourceRecordId: 'old',
        capturedAt: at(0),
        status: 'record_only_legacy',
        eligibleForCalibrationFit: false,
        exclusionReason: 'Old',
        sourceFingerprint: recordFingerprint({ id: 'old' }),
        snapshot: { id: 'old' },
      },
    ],
  };
  // The round trip through JSON drops members that are undefined and gives each place its own
  // copy, so a test may change one record without changing another that was built from the same
  // object.
  return JSON.parse(JSON.stringify(ledger));
}
