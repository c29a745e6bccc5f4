import { isSealed, recordFingerprint } from '../../shared/record-integrity';
import { compareEvents, inTimeOrder } from './event-order';
import { type Blame, check, isRegistered, isTime, profileRules, type Rule, testFor } from './integrity-rule';
import { itemsOf, type LedgerLinks, type StoredProposal, type StoredWorkflowEvent } from './ledger-links';
import type { CalibrationLedger, CalibrationProfileVersion, CalibrationWorkflowEvent } from './ledger-types';
import { continuesHead, isProfileEvent, type ProfileEvent } from './profile-versions';

type StepType = CalibrationWorkflowEvent['type'];

interface Workflow {
  proposal: StoredProposal;
  /** In the order they happened. */
  events: readonly StoredWorkflowEvent[];
}

const ONLY_ONCE: readonly StepType[] = [
  'review_started',
  'applied',
  'rejected',
  'reverted',
  'holdout_evaluated',
];

const ORDER_OF_STEPS: readonly [earlier: StepType, later: StepType][] = [
  ['proposed', 'review_started'],
  ['review_started', 'applied'],
  ['review_started', 'rejected'],
  ['applied', 'reverted'],
];

const WORKFLOW_RULES: readonly Rule<Workflow>[] = [
  [
    'Workflow event <part> time must be an ISO date/time.',
    ({ events }) => events.find((event) => !isTime(event.at))?.id,
  ],
  [
    'Calibration proposal <id> needs one matching PROPOSE event.',
    ({ proposal, events }) => {
      const [proposed, ...repeated] = events.filter((event) => event.type === 'proposed');
      return repeated.length > 0 || proposed?.proposalFingerprint !== proposal.reviewFingerprint;
    },
  ],
  [
    'Calibration proposal <id> contains duplicate workflow transitions.',
    ({ events }) => ONLY_ONCE.some((type) => count(events, type) > 1),
  ],
  [
    'Calibration proposal <id> cannot be both applied and rejected.',
    ({ events }) => count(events, 'applied') > 0 && count(events, 'rejected') > 0,
  ],
  [
    'Calibration proposal <id> was decided without exactly one REVIEW event.',
    ({ events }) =>
      count(events, 'applied') + count(events, 'rejected') > 0 && count(events, 'review_started') === 0,
  ],
  [
    'Calibration proposal <id> reverted without APPLY.',
    ({ events }) => count(events, 'reverted') > 0 && count(events, 'applied') === 0,
  ],
  [
    'Calibration proposal <id> workflow order is invalid.',
    ({ events }) => {
      const place = (type: StepType) => events.findIndex((event) => event.type === type);
      return ORDER_OF_STEPS.some(([earlier, later]) => place(later) >= 0 && place(later) < place(earlier));
    },
  ],
];

function count(events: readonly StoredWorkflowEvent[], type: StepType): number {
  return events.filter((event) => event.type === type).length;
}

interface Step {
  proposal: StoredProposal;
  event: StoredWorkflowEvent;
}

const REVIEWED: Rule<Step> = [
  'Workflow event <id> does not match the proposal fingerprint.',
  ({ proposal, event }) => event.reviewFingerprint !== proposal.reviewFingerprint,
];

const NEW_PROFILE: readonly Rule<Step>[] = [
  ...profileRules<Step>('Workflow event <id> profile', ({ event }) => event.profileVersion),
  [
    'Workflow event <id> profile is missing from the immutable register.',
    ({ event }, links) => !isRegistered(event.profileVersion, links),
  ],
];

const EVALUATION: readonly Rule<Step>[] = [
  [
    'Hold-out evaluation <id> does not belong to its proposal.',
    ({ proposal, event: { evaluation } }) =>
      evaluation?.schemaVersion !== 1 || evaluation.proposalId !== proposal.id,
  ],
  [
    'Hold-out evaluation <id> integrity fingerprint failed.',
    ({ event }) => !isSealed(event.evaluation, 'recordFingerprint'),
  ],
  [
    'Hold-out evaluation <id> freeze time must be an ISO date/time.',
    ({ event }) => !isTime(event.evaluation?.freezeAt),
  ],
  [
    'Hold-out evaluation <id> evaluation time must be an ISO date/time.',
    ({ event }) => !isTime(event.evaluation?.evaluatedAt),
  ],
  [
    'Hold-out evaluation <id> does not match the immutable candidate values.',
    ({ proposal, event }) =>
      event.evaluation?.candidateFingerprint !== recordFingerprint(proposal.candidateValues),
  ],
  [
    'Hold-out evaluation <id> observation IDs are not exact and ordered.',
    ({ event }) => {
      const observationIds = itemsOf(event.evaluation?.observationIds);
      const rows = itemsOf(event.evaluation?.rows);
      return (
        rows.length !== observationIds.length ||
        rows.some((row, i) => row?.observationId !== observationIds[i])
      );
    },
  ],
];

const STEP_RULES: ReadonlyMap<unknown, readonly Rule<Step>[]> = new Map([
  ['review_started', [REVIEWED]],
  ['applied', [REVIEWED, ...NEW_PROFILE]],
  ['rejected', [REVIEWED]],
  ['reverted', NEW_PROFILE],
  ['holdout_evaluated', EVALUATION],
]);

/** Each proposal was proposed, reviewed and decided once, in this order, and every step names what it decided. */
export function checkWorkflow(proposal: StoredProposal, links: LedgerLinks, blame: Blame): void {
  const events = inTimeOrder(links.eventsOfProposal.get(proposal.id) ?? []);
  const later = events.filter((event) => event.type !== 'proposed');
  // The proposal itself may stand, though its steps contradict each other.
  testFor(later.length > 0 ? later : [proposal], blame, () =>
    check(proposal.id, { proposal, events }, WORKFLOW_RULES, links),
  );
  for (const event of events) {
    const id = event.type === 'holdout_evaluated' ? event.evaluation?.id || '(missing)' : event.id;
    testFor([event], blame, () => check(id, { proposal, event }, STEP_RULES.get(event.type) ?? [], links));
  }
}

interface Advance {
  event: ProfileEvent;
  base: CalibrationProfileVersion;
  head: CalibrationProfileVersion | undefined;
}

const HEAD_RULES: readonly Rule<Advance, undefined>[] = [
  [
    'Calibration APPLY event <id> creates a fork instead of advancing the current profile head.',
    ({ event, base, head }) =>
      event.type === 'applied' &&
      (event.profileVersion.parentVersionId !== base.id || (!!head && !continuesHead(base, head))),
  ],
  [
    'Calibration REVERT event <id> does not revert the current profile head.',
    ({ event, head }) =>
      event.type === 'reverted' &&
      (!head || event.fromProfileVersionId !== head.id || event.profileVersion.parentVersionId !== head.id),
  ],
];

/** The profile versions of a rifle and load form a single line: each step continues the one before it. */
export function checkProfileHeads(ledger: CalibrationLedger, blame: Blame): void {
  const baseOfProposal = new Map(ledger.calibrationProposals.map(({ id, baseProfile }) => [id, baseProfile]));
  const heads = new Map<string, CalibrationProfileVersion>();
  for (const event of ledger.calibrationWorkflowEvents.filter(isProfileEvent).sort(compareEvents)) {
    testFor([event], blame, () => {
      const pair = JSON.stringify([event.profileVersion.rifleId, event.profileVersion.loadId]);
      const base = baseOfProposal.get(event.proposalId)!;
      check(event.id, { event, base, head: heads.get(pair) }, HEAD_RULES, undefined);
      heads.set(pair, event.profileVersion);
    });
  }
}
