/*
 * Checks a stored calibration ledger by tables of rules, each pairing a message with a condition
 * that is met when a record breaks the rule. testLedger first makes sure that ids are present and
 * unique, then links the records by id, then takes the tables in a fixed order, from profiles
 * through shots, observations and range days to proposals and their workflow. Later tables lean on
 * what earlier ones have tested, and the order also decides which fault is reported first. The
 * check is a generator that pauses after each record of a table, so a caller can spread the work.
 */
import type { Steps } from '../../shared/in-turns';
import { isSealed, recordFingerprint } from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import { isRecord } from '../../shared/stored-values';
import { isSameDistance } from './distances';
import { instantOf, inTimeOrder } from './event-order';
import {
  type Blame,
  check,
  idRules,
  isRegistered,
  isTime,
  profileRules,
  type Rule,
  refuse,
  testFor,
  withoutSeals,
} from './integrity-rule';
import {
  itemsOf,
  linkLedger,
  type StoredLedger,
  type StoredLegacyEvidence,
  type StoredObservation,
  type StoredProfile,
  type StoredProposal,
  type StoredRangeDay,
  type StoredRangeDayEvent,
  type StoredShot,
  type StoredWorkflowEvent,
} from './ledger-links';
import { type CalibrationLedger, EVIDENCE_ROLES } from './ledger-types';
import { followsSource } from './legacy-evidence';
import { uncorrected } from './shot-results';
import { checkProfileHeads, checkWorkflow } from './workflow-rules';

/**
 * The order decides which list is blamed first, and the name opens the message, as in 'Range days
 * contains a missing ID.'
 */
const LIST_NAMES: readonly [list: keyof StoredLedger, name: string][] = [
  ['shotEvents', 'Shot events'],
  ['dopeObservations', 'DOPE observations'],
  ['rangeDays', 'Range days'],
  ['calibrationProposals', 'Calibration proposals'],
  ['calibrationWorkflowEvents', 'Calibration workflow events'],
  ['profileVersions', 'Calibration profile versions'],
  ['legacyEvidence', 'Legacy evidence'],
];

/**
 * The function picks the profile out of the record: here that is the record itself, in the tables
 * below the profile embedded in a shot or a proposal.
 */
const PROFILE_RULES = profileRules<StoredProfile>('Calibration profile <id>', (profile) => profile);

/**
 * The snapshot has to be an object that fits its fingerprint before its parts are compared. If
 * rifle, load and calculation all lacked their ids, these would agree as undefined, but the
 * profile's ids must be filled in, so the rule on the profile's rifle and load refuses such a
 * snapshot. 'seal' marks a rule that is dropped for records that isSealLeft picks out.
 */
const SHOT_RULES: readonly Rule<StoredShot>[] = [
  ['Shot event <id> has an unsupported schema version.', (shot) => shot.schemaVersion !== 1],
  ['Shot event <id> used time must be an ISO date/time.', (shot) => !isTime(shot.usedAt)],
  ['Shot event <id> snapshot must be an object.', (shot) => !isRecord(shot.snapshot)],
  [
    'Shot event <id> snapshot fingerprint failed.',
    (shot) => recordFingerprint(shot.snapshot) !== shot.snapshotFingerprint,
    'seal',
  ],
  ...profileRules<StoredShot>(
    'Shot event <id> embedded profile',
    (shot) => shot.snapshot?.ballisticProfileVersion,
  ),
  [
    'Shot event <id> profile ID does not match its embedded immutable profile.',
    ({ snapshot }) => snapshot?.ballisticProfileVersionId !== snapshot?.ballisticProfileVersion?.id,
  ],
  [
    'Shot event <id> rifle/load/calculation identity is inconsistent.',
    ({ snapshot }) =>
      snapshot?.rifle?.id !== snapshot?.calculation?.rifleId ||
      snapshot?.load?.id !== snapshot?.calculation?.loadId ||
      snapshot?.load?.rifleId !== snapshot?.rifle?.id,
  ],
  [
    'Shot event <id> profile does not belong to its snapshotted rifle/load.',
    ({ snapshot }) =>
      snapshot?.ballisticProfileVersion?.rifleId !== snapshot?.rifle?.id ||
      snapshot?.ballisticProfileVersion?.loadId !== snapshot?.load?.id,
  ],
  [
    'Shot event <id> solver provenance does not match its historical calculation.',
    ({ snapshot }) =>
      !snapshot?.calculation?.inputs ||
      !snapshot.calculation.solver ||
      !isSameContent(snapshot.calculation.solver, snapshot.solverFingerprints),
  ],
  [
    'Shot event <id> target distance does not match its historical calculation/environment.',
    ({ target, snapshot }) =>
      !isSameDistance(target?.distanceM, snapshot?.calculation?.distanceM) ||
      !isSameDistance(target?.distanceM, snapshot?.environment?.targetDistanceM),
  ],
  [
    // No seal covers it, and results take it over.
    'Shot event <id> has an unsupported evidence role.',
    ({ evidenceRole }) => !EVIDENCE_ROLES.some((role) => role === evidenceRole),
  ],
];

/**
 * Only a literal false passes, so an entry without the member is refused too. The fingerprint is
 * compared only where followsSource says no.
 */
const LEGACY_RULES: readonly Rule<StoredLegacyEvidence>[] = [
  [
    'Legacy evidence <id> must remain excluded from fitting.',
    (entry) => entry.eligibleForCalibrationFit !== false,
  ],
  [
    'Legacy evidence <id> source fingerprint failed.',
    (entry) => !followsSource(entry) && recordFingerprint(entry.snapshot) !== entry.sourceFingerprint,
    'seal',
  ],
];

/**
 * The first rule makes sure that the shot exists before the others compare with it. enteredAt is
 * left out of the fingerprint, so it can differ without breaking the seal. confirmed must be
 * exactly true; 'yes' is refused.
 */
const OBSERVATION_RULES: readonly Rule<StoredObservation>[] = [
  [
    'Observation <id> has no historical shot event.',
    (observation, { shots }) => !shots.has(observation.shotEventId),
  ],
  [
    'DOPE observation <id> is not a confirmed schema-v1 record.',
    (observation) => observation.schemaVersion !== 1 || observation.confirmed !== true,
  ],
  [
    'DOPE observation <id> integrity fingerprint failed.',
    (observation) => !isSealed(observation, 'recordFingerprint', ['enteredAt']),
    'seal',
  ],
  [
    'DOPE observation <id> observed time must be an ISO date/time.',
    (observation) => !isTime(observation.observedAt),
  ],
  [
    'DOPE observation <id> does not match its immutable historical shot snapshot/role.',
    (observation, { shots }) => {
      const shot = shots.get(observation.shotEventId);
      return (
        observation.shotSnapshotFingerprint !== shot?.snapshotFingerprint ||
        observation.evidenceRole !== shot?.evidenceRole
      );
    },
  ],
  [
    'Observation <id> has an invalid superseded-observation link.',
    (observation, { observations }) => {
      if (!observation.supersedesObservationId) return false;
      const superseded = observations.get(observation.supersedesObservationId);
      // The superseded observation must exist, belong to the same shot and be no later; equal
      // times pass. The comparison is negated, not turned round, because a comparison with NaN is
      // false: a time that yields NaN is refused as well.
      return (
        !superseded ||
        superseded.shotEventId !== observation.shotEventId ||
        !(instantOf(superseded.observedAt) <= instantOf(observation.observedAt))
      );
    },
  ],
];

const CORRECTION_RULES: readonly Rule<StoredShot>[] = [
  [
    'Shot event <id> has an ambiguous observation correction chain.',
    (shot, { observationsOfShot }) => {
      const observations = observationsOfShot.get(shot.id);
      // A shot without observations passes. Otherwise exactly one has to remain as the result:
      // none, as when two supersede each other, is as ambiguous as several.
      return !!observations && uncorrected(observations).length !== 1;
    },
  ],
];

/**
 * Each of these may occur at most once in a day; other event types aren't counted.
 */
const LIFECYCLE = ['started', 'candidate_frozen', 'completed'];

/**
 * A condition may return a text instead of true, which then fills <part>, such as the id of an
 * event with a bad time. The plan fingerprint leaves out schemaVersion and events, so a day can go
 * through its lifecycle without breaking its seal. For a row id, rows holds a single day: if two
 * days list the same row, one of them finds the other there.
 */
const RANGE_DAY_RULES: readonly Rule<StoredRangeDay>[] = [
  ['Range Day <id> has an unsupported schema version.', (day) => day.schemaVersion !== 1],
  [
    'Range Day <id> plan fingerprint failed.',
    (day) => !isSealed(day, 'planFingerprint', ['schemaVersion', 'events']),
    'seal',
  ],
  ['Range Day <id> creation time must be an ISO date/time.', (day) => !isTime(day.createdAt)],
  ...idRules<StoredRangeDay>('Range Day <id> rows', (day) => idsOf(day.rows)),
  ...idRules<StoredRangeDay>('Range Day <id> targets', (day) =>
    itemsOf(day.rows).map((row) => row?.targetId),
  ),
  ['Range Day <id> events must be a list.', (day) => !Array.isArray(day.events)],
  ...idRules<StoredRangeDay>('Range Day <id> events', (day) => idsOf(day.events)),
  [
    'Range Day <id> event <part> time must be an ISO date/time.',
    (day) => eventsInTime(day).find((event) => !isTime(event.at))?.id,
  ],
  [
    'Range Day <id> contains duplicate lifecycle transitions.',
    (day) => LIFECYCLE.some((type) => eventsInTime(day).filter((event) => event.type === type).length > 1),
  ],
  [
    'Range Day <id> events must begin with exactly one STARTED transition.',
    (day) => {
      // A day without events passes, as first is then undefined.
      const [first] = eventsInTime(day);
      return first && first.type !== 'started';
    },
  ],
  [
    'Range Day <id> contains an event after completion.',
    (day) =>
      eventsInTime(day)
        .slice(0, -1)
        .some((event) => event.type === 'completed'),
  ],
  [
    'Range Day <id> contains a retired blind-status removal event. Blind evidence can never enter fitting.',
    (day) => eventsInTime(day).some((event) => (event.type as string) === 'blind_status_removed_for_fit'),
  ],
  [
    'Range-day row <part> exists in more than one Range Day.',
    (day, { rows }) => itemsOf(day.rows).find((row) => rows.get(row?.id)?.day !== day)?.id ?? undefined,
  ],
];

const LOCKED_ROW_RULES: readonly Rule<StoredShot>[] = [
  [
    'Shot event <id> has no locked Range Day row.',
    (shot, { rows }) => !!shot.rangeDayRowId && !rows.has(shot.rangeDayRowId),
  ],
  [
    'Shot event <id> does not match its locked Range Day plan.',
    (shot, { rows }) => {
      const planned = rows.get(shot.rangeDayRowId);
      if (!shot.rangeDayRowId || !planned) return false;
      const { day, row } = planned;
      // All that the day and its row laid down must agree with the shot, and the day must have
      // started. The optional chaining is needed because, under a blame that doesn't throw, a shot
      // whose snapshot was refused earlier still gets here.
      return !(
        itemsOf(day.events).some((event) => event?.type === 'started') &&
        day.profileVersionId === shot.snapshot?.ballisticProfileVersionId &&
        day.rifleId === shot.snapshot?.rifle?.id &&
        day.loadId === shot.snapshot?.load?.id &&
        row.targetId === shot.targetId &&
        row.evidenceRole === shot.evidenceRole &&
        isSameDistance(row.distanceM, shot.target?.distanceM)
      );
    },
  ],
];

/**
 * The fingerprint rule has no 'seal' mark, so it is applied to proposals on every run. The base
 * profile must match the registered one in content, not just in id: 'base' with a bcG7 of 0.31 is
 * refused as conflicting.
 */
const PROPOSAL_RULES: readonly Rule<StoredProposal>[] = [
  [
    'Calibration proposal <id> has an unsupported schema version.',
    (proposal) => proposal.schemaVersion !== 1,
  ],
  [
    'Calibration proposal <id> integrity fingerprint failed.',
    (proposal) => !isSealed(proposal, 'reviewFingerprint'),
  ],
  ...profileRules<StoredProposal>(
    'Calibration proposal <id> base profile',
    (proposal) => proposal.baseProfile,
  ),
  [
    'Calibration proposal <id> creation time must be an ISO date/time.',
    (proposal) => !isTime(proposal.createdAt),
  ],
  [
    'Calibration proposal <id> base profile is missing or conflicting.',
    (proposal, links) => !isRegistered(proposal.baseProfile, links),
  ],
  [
    'Calibration proposal <id> has a broken evidence link <part>.',
    (proposal, { shots, observations }) => {
      const broken = itemsOf(proposal.evidence).find((link) => {
        const shot = shots.get(link?.shotEventId);
        const observation = observations.get(link?.observationId);
        // The observation must belong to the very shot that the link names and carry the
        // fingerprint of the snapshot that this shot holds. A link from seen-free to shot-300 is
        // broken for that reason.
        return !(
          shot &&
          observation?.shotEventId === shot.id &&
          observation.shotSnapshotFingerprint === shot.snapshotFingerprint
        );
      });
      // A broken link may be null or lack its observationId. String turns that into 'undefined',
      // so it still counts as a fault, whereas a bare undefined would mean that no link is broken.
      return broken === undefined ? undefined : String(broken?.observationId);
    },
  ],
];

const FREEZE_RULES: readonly Rule<StoredRangeDay>[] = [
  [
    'Range Day <id> frozen candidate does not match its proposal.',
    (day, { proposals }) =>
      itemsOf(day.events).some((event) => {
        if (event?.type !== 'candidate_frozen') return false;
        const proposal = proposals.get(event.proposalId);
        // A freeze is tied to the candidate values alone, not to the whole proposal. One that
        // names an unknown proposal counts as a mismatch.
        return !proposal || event.candidateFingerprint !== recordFingerprint(proposal.candidateValues);
      }),
  ],
];

/**
 * Needed before checkWorkflow, which is called once per proposal: an event with an unknown
 * proposal would belong to none of those calls.
 */
const WORKFLOW_EVENT_RULES: readonly Rule<StoredWorkflowEvent>[] = [
  [
    'Workflow event <id> has no calibration proposal.',
    (event, { proposals }) => !proposals.has(event.proposalId),
  ],
];

/**
 * Tests the ledger, a record at a time; fails with the message of the first rule that it breaks, unless `blame` hears of
 * them all. Without the seals of a history of years (`isSealLeft`) that is quick: then only what the calculator rests on is
 * compared with its fingerprints.
 */
export function* testLedger(
  ledger: CalibrationLedger,
  {
    isSealLeft = () => false,
    blame = refuse,
  }: { isSealLeft?: (record: object) => boolean; blame?: Blame } = {},
): Steps<void> {
  for (const [list, name] of LIST_NAMES) {
    // No blame is passed here, so a missing or duplicate id throws even when faults are being
    // collected. The links made next are looked up by id and can't be relied on without this.
    check('', ledger[list], idRules<readonly { id: string }[]>(name, idsOf), undefined);
  }
  const stored = ledger as StoredLedger;
  const links = linkLedger(stored);
  // Without a third argument both sets of rules are the same, so isSealLeft changes nothing for
  // that list.
  function* checkEach<Item extends { id: string }>(
    items: readonly Item[],
    rules: readonly Rule<Item>[],
    rulesWithoutSeal = rules,
  ) {
    for (const item of items) {
      const own = isSealLeft(item) ? rulesWithoutSeal : rules;
      testFor([item], blame, () => check(item.id, item, own, links));
      yield;
    }
  }
  // Used for shots, legacy evidence, observations and range days, whose seals may be skipped. The
  // shortened rules are worked out once per list, not per record.
  const checkHistory = <Item extends { id: string }>(items: readonly Item[], rules: readonly Rule<Item>[]) =>
    checkEach(items, rules, withoutSeals(rules));
  yield* checkEach(stored.profileVersions, PROFILE_RULES);
  yield* checkHistory(stored.shotEvents, SHOT_RULES);
  yield* checkHistory(stored.legacyEvidence, LEGACY_RULES);
  yield* checkHistory(stored.dopeObservations, OBSERVATION_RULES);
  // A second pass over the shots, after the observation rules, because it builds on the links
  // between observations that those have tested.
  yield* checkEach(stored.shotEvents, CORRECTION_RULES);
  yield* checkHistory(stored.rangeDays, RANGE_DAY_RULES);
  yield* checkEach(stored.shotEvents, LOCKED_ROW_RULES);
  yield* checkEach(stored.calibrationProposals, PROPOSAL_RULES);
  yield* checkEach(stored.rangeDays, FREEZE_RULES);
  yield* checkEach(stored.calibrationWorkflowEvents, WORKFLOW_EVENT_RULES);
  // These last checks need all events of a proposal, or the whole ledger, instead of a single
  // record. They run in one go, without a pause between proposals.
  for (const proposal of stored.calibrationProposals) checkWorkflow(proposal, links, blame);
  checkProfileHeads(ledger, blame);
}

function idsOf(
  items: readonly ({ id?: unknown } | null | undefined)[] | null | undefined,
): readonly unknown[] {
  // A null entry gives an undefined id, so it is reported as a missing ID instead of raising a
  // TypeError.
  return itemsOf(items).map((item) => item?.id);
}

/**
 * The rules on the first event and on completion go by time, so they read the events through this
 * and not in list order.
 */
function eventsInTime(day: StoredRangeDay): readonly StoredRangeDayEvent[] {
  return inTimeOrder(itemsOf(day.events) as readonly StoredRangeDayEvent[]);
}
