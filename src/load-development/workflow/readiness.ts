import { errorText } from '../../shared/error-text';
import { assertRevisionExecutable } from '../model/plans/executable';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { Plans } from './plan-words';
import { assertPlanStillPublished } from './still-published';

/** The revision that work is to begin from, with all that it hangs on. */
export interface PlannedWork {
  profile: RifleProjectileProfile;
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  safetyAcknowledgement: DevelopmentSafetyAcknowledgement | null | undefined;
  /** Other plans may say by now that less is published. */
  snapshot: Plans;
}

export interface StepAtHand extends PlannedWork {
  stepId: string;
}

const ABANDONED = 'Reactivate this plan from the workspace before creating new work.';

/**
 * Why the step can't be loaded; empty when it can. Without one, why a run that was begun can't go on.
 */
export function revisionBlocker({
  plan,
  revision,
  safetyAcknowledgement,
  snapshot,
  stepId,
  run,
}: Omit<PlannedWork, 'profile'> & {
  stepId?: string;
  run?: Pick<DevelopmentRun, 'stepId'> | null;
}): string {
  if (plan.status === 'abandoned') return ABANDONED;
  try {
    const loaded = revision.steps.filter(({ id }) => id === stepId);
    const begun = stepId ? [] : revision.steps.filter(({ id }) => id === run?.stepId);
    assertRevisionExecutable(revision, safetyAcknowledgement, loaded, begun);
    assertPlanStillPublished({ plan, revision, snapshot }, loaded);
    return '';
  } catch (error) {
    return errorText(error, 'Review the saved plan before continuing.');
  }
}

/**
 * Why nothing of the plan can go to the loading bench, or onto paper for it. One step that is ready is enough: others may wait for
 * what it finds.
 */
export function planBlocker(at: Omit<PlannedWork, 'profile'>, steps = at.revision.steps): string {
  const blockers = steps.map(({ id: stepId }) => revisionBlocker({ ...at, stepId }));
  return blockers.includes('') ? '' : (blockers[0] ?? revisionBlocker(at));
}

const isInScope = ({ profile, plan, revision }: PlannedWork): boolean =>
  [plan, revision].every(
    ({ accountId, rifleProjectileProfileId }) =>
      accountId === profile.accountId && rifleProjectileProfileId === profile.id,
  ) && revision.planId === plan.id;

const isCurrent = ({ plan, revision }: PlannedWork): boolean =>
  revision.id === plan.activeRevisionId && revision.branchId === plan.activeBranchId;

const findStep = ({ revision, stepId }: StepAtHand): DevelopmentStep | undefined =>
  revision.steps.find(({ id }) => id === stepId);

/** Why no ammunition can be loaded for the step; null when it can. Whether it is shot at targets is no matter here. */
export function ammunitionCreationBlocker(
  at: PlannedWork & { verifiedAccountId: string },
  stepId: string,
): string | null {
  const { profile, plan, verifiedAccountId } = at;
  const { canonicalScope } = profile;
  const checks: [isRefused: boolean, reason: string][] = [
    [
      !isInScope(at) || profile.accountId !== verifiedAccountId,
      'Reopen the exact verified rifle/projectile workspace before creating ammunition work.',
    ],
    [plan.status === 'abandoned', 'This plan is abandoned and cannot create new ammunition work.'],
    [
      !isCurrent(at),
      "Open the plan's CURRENT revision before creating ammunition work; historical revisions remain immutable.",
    ],
    [!findStep({ ...at, stepId }), 'The selected step is not part of this committed revision.'],
    [
      canonicalScope?.ownerUserId !== verifiedAccountId,
      'Connected Workspace reconciliation for this verified account is required before creating ammunition work.',
    ],
  ];
  return checks.find(([isRefused]) => isRefused)?.[1] ?? (revisionBlocker({ ...at, stepId }) || null);
}

export const CANONICAL_TARGET_RUN_PREREQUISITE =
  'CONNECTED SYNC UNAVAILABLE — the committed plan is safe. You can print an unlinked offline plan target set now. A linked run and QR targets require successful Connected Workspace reconciliation.';

export type ReadinessCode =
  | 'scope_mismatch'
  | 'plan_abandoned'
  | 'current_revision_required'
  | 'step_missing'
  | 'target_not_expected'
  | 'test_points_missing'
  | 'canonical_workspace_required'
  | 'canonical_workspace_mismatch'
  | 'safety_or_plan_incomplete'
  | 'ready';

export interface TargetReadiness {
  readonly ready: boolean;
  readonly code: ReadinessCode;
  /** What the owner reads, ready or not. */
  readonly message: string;
}

/** Targets reach the range with a run and its codes, or as plain sheets that need no server. */
interface Road {
  isLinked: boolean;
  targets: string;
  expected: string;
  made: string;
  button: string;
  offer: string;
}

const LINKED: Road = {
  isLinked: true,
  targets: 'targets',
  expected: 'test-linked targets',
  made: 'a new planned run',
  button: 'CREATE LINKED RUN + QR TARGETS',
  offer: 'create one planned run and target pack',
};

const OFFLINE: Road = {
  isLinked: false,
  targets: 'offline plan targets',
  expected: 'offline plan targets',
  made: 'an offline plan target set',
  button: 'PRINT OFFLINE PLAN TARGET SET',
  offer: 'print an unlinked offline target set',
};

/** The first thing that closes the road, in the order in which it would have to be mended. */
function closed(at: StepAtHand, road: Road): [ReadinessCode, string] | undefined {
  const { profile, plan } = at;
  const { canonicalScope, accountId } = profile;
  const step = findStep(at);
  const name = `“${step?.name}”`;
  const blocker = revisionBlocker(at);
  const checks: [isClosed: boolean, code: ReadinessCode, message: string][] = [
    [
      !isInScope(at),
      'scope_mismatch',
      `The selected plan or revision belongs to another rifle/projectile workspace. Return to Load Development and reopen the exact workspace before creating ${road.targets}.`,
    ],
    [plan.status === 'abandoned', 'plan_abandoned', ABANDONED],
    [
      !isCurrent(at),
      'current_revision_required',
      `Open the plan's CURRENT revision before creating ${road.made}. Historical revisions remain immutable and can only reprint already-retained targets.`,
    ],
    [
      !step,
      'step_missing',
      'The selected step is not part of this committed revision. Reopen the CURRENT revision and select one of its visible steps.',
    ],
    [
      !step?.targetExpected,
      'target_not_expected',
      `${name} is not marked as a target step. Turn on TARGET, then commit a new immutable revision before creating ${road.expected}.`,
    ],
    [
      step?.testPoints.length === 0,
      'test_points_missing',
      `${name} has no committed test points. Add and apply at least one point, then commit the revision.`,
    ],
    [road.isLinked && !canonicalScope, 'canonical_workspace_required', CANONICAL_TARGET_RUN_PREREQUISITE],
    [
      road.isLinked && canonicalScope?.ownerUserId !== accountId,
      'canonical_workspace_mismatch',
      'Connected Workspace reconciliation returned a different account identity. Nothing was created. Sign out, sign in to the correct account and reopen this exact rifle/projectile workspace.',
    ],
    [
      blocker !== '',
      'safety_or_plan_incomplete',
      `${blocker} Correct the named field or acknowledgement, commit a new immutable revision, then retry ${road.button}.`,
    ],
  ];
  const found = checks.find(([isClosed]) => isClosed);
  return found && [found[1], found[2]];
}

function readinessOn(road: Road, at: StepAtHand): TargetReadiness {
  const [code, message] = closed(at, road) ?? [
    'ready',
    `Ready to ${road.offer} for CURRENT revision ${at.revision.revisionNumber}, step “${findStep(at)?.name}”.`,
  ];
  return { ready: code === 'ready', code, message };
}

/** Whether a run of the step can be made, with targets that know it by their codes. */
export const resolvePlannedTargetsReadiness = (at: StepAtHand): TargetReadiness => readinessOn(LINKED, at);

/** Whether plain targets of the step can be printed, to be told apart by hand. */
export const resolveOfflinePlanTargetsReadiness = (at: StepAtHand): TargetReadiness =>
  readinessOn(OFFLINE, at);
