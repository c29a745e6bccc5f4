/*
 * Builds plans, their branches and their revisions as plain records, and leaves storing them to
 * the caller. A revision is never edited: each change makes a child that names its parent, and the
 * plan's two active ids move on to it. Branching is a revision too, made after plan and parent
 * have been put on a new branch. Every revision passes through frozenRevision last, once recipe,
 * envelope and steps are complete, because the fingerprint covers them. Ids are drawn in a fixed
 * order from the random source, so the order of the calls is part of the result.
 */
import { nowAfter } from '../../../shared/times';
import type {
  DevelopmentBranch,
  DevelopmentObjective,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentStep,
  FixedRecipe,
  RifleProjectileProfile,
  SafetyEnvelope,
} from '../records/plan-types';
import { type CreationOptions, isoTime } from '../values/creation';
import { optionalText, REASON_LENGTH, requiredText } from '../values/field-rules';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { unwritten } from './same-charge';
import { normalizedStep } from './steps';

/**
 * Unknown text is '' and an unknown measure is null, so that 0 is never taken for "not measured".
 * completeRecipe spreads this under each recipe, which gives every revision all the members.
 */
export const EMPTY_FIXED_RECIPE: Readonly<FixedRecipe> = immutableDevelopmentSnapshot({
  powderManufacturer: '',
  powderName: '',
  powderLot: '',
  primer: '',
  primerLot: '',
  brass: '',
  brassLot: '',
  projectileLot: '',
  coal: null,
  cbto: null,
  jump: null,
  magazineMaxCoal: null,
  landsContactCbto: null,
  coalMm: null,
  cbtoMm: null,
  jumpThousandthsIn: null,
  magazineMaxCoalMm: null,
  landsContactCbtoMm: null,
  landsMeasuredAt: null,
  additional: {},
});

/**
 * A null maximum means that nothing is published; mostIn in the plan's powders reads it as no
 * upper end, not as 0 gr.
 */
export const EMPTY_SAFETY_ENVELOPE: Readonly<SafetyEnvelope> = immutableDevelopmentSnapshot({
  publishedDataReference: '',
  publishedStartCharge: null,
  publishedMaxCharge: null,
  publishedStartChargeGrains: null,
  publishedMaxChargeGrains: null,
  safetyNoticeVersion: null,
  safetyAcknowledgementId: null,
  userConfirmedResponsibilityAt: null,
  notes: '',
});

export interface PlanTemplate {
  /**
   * Counts only where the entry itself names no objective.
   */
  objective?: DevelopmentObjective;
  steps: readonly DevelopmentStep[];
}

/** What a revision may change. A recipe or an envelope is taken whole: members it leaves out become empty. */
export interface RevisionPatch {
  /**
   * Left out, the old title stays; a blank one is refused rather than ignored.
   */
  title?: string;
  fixedRecipe?: Partial<FixedRecipe>;
  safetyEnvelope?: Partial<SafetyEnvelope>;
  /**
   * An empty list removes all steps; only leaving it out keeps the current ones.
   */
  steps?: readonly DevelopmentStep[];
  /**
   * Unlike the members above, this and enteredFor aren't carried over from the current revision
   * when left out: they're gone from the next one.
   */
  overrules?: readonly string[];
  enteredFor?: readonly string[];
}

/** A plan with its "Main" branch and its first revision. */
export function createDevelopmentPlan(
  entry: {
    profile: RifleProjectileProfile;
    title: string;
    objective?: DevelopmentObjective;
    customObjective?: string;
    template?: PlanTemplate;
    fixedRecipe?: Partial<FixedRecipe>;
    safetyEnvelope?: Partial<SafetyEnvelope>;
  },
  { now, randomSource }: CreationOptions = {},
): { plan: DevelopmentPlan; branch: DevelopmentBranch; revision: DevelopmentRevision } {
  const { profile, template } = entry;
  // Read once, so that plan, branch and first revision bear the same time.
  const createdAt = isoTime(now);
  // Drawn first, since branch and revision both refer to it. The draws go on with branch, revision
  // and then the steps; changing their order would give other ids for the same random source.
  const planId = createDevelopmentId('plan', randomSource);
  const scope = { accountId: profile.accountId, rifleProjectileProfileId: profile.id };
  const branch: DevelopmentBranch = {
    schemaVersion: 1,
    id: createDevelopmentId('branch', randomSource),
    ...scope,
    planId,
    label: 'Main',
    parentBranchId: null,
    forkedFromRevisionId: null,
    createdAt,
  };
  // Template steps go through unwritten, then get new ids, and are numbered last by their
  // position. The title is checked here, so a blank one throws before anything is returned.
  const revision = frozenRevision({
    schemaVersion: 1,
    id: createDevelopmentId('revision', randomSource),
    ...scope,
    planId,
    branchId: branch.id,
    revisionNumber: 1,
    parentRevisionId: null,
    title: requiredText(entry.title, 'Plan title'),
    fixedRecipe: completeRecipe(entry.fixedRecipe),
    safetyEnvelope: { ...EMPTY_SAFETY_ENVELOPE, ...entry.safetyEnvelope },
    steps: renumbered((template?.steps ?? []).map((step) => withNewIds(unwritten(step), randomSource))),
    changeReason: 'Initial plan',
    createdAt,
  });
  // An empty objective falls through as well: first to the template's, then to general precision.
  const objective = entry.objective || template?.objective || 'general_precision';
  // The title comes from the revision, so that both hold the same checked text.
  const plan: DevelopmentPlan = {
    schemaVersion: 1,
    id: planId,
    ...scope,
    title: revision.title,
    objective,
    customObjective: objective === 'custom' ? optionalText(entry.customObjective) || null : null,
    status: 'draft',
    activeBranchId: branch.id,
    activeRevisionId: revision.id,
    createdAt,
    updatedAt: createdAt,
  };
  return { plan, branch, revision };
}

/** The next revision, and the plan pointing to it. Only the revision in force can be revised. */
export function reviseDevelopmentPlan(
  change: {
    plan: DevelopmentPlan;
    current: DevelopmentRevision;
    patch: RevisionPatch;
    changeReason: string;
  },
  { now, randomSource }: CreationOptions = {},
): { revision: DevelopmentRevision; plan: DevelopmentPlan } {
  const { plan, current, patch } = change;
  // Compared before the question of what is in force, so that a foreign revision isn't reported as
  // a merely historical one.
  if (
    plan.accountId !== current.accountId ||
    plan.rifleProjectileProfileId !== current.rifleProjectileProfileId ||
    plan.id !== current.planId
  ) {
    throw new Error('Plan and revision scopes do not match.');
  }
  // Both ids must match. This keeps history in a line: from a revision that already has a
  // successor, no second one can be made on the same branch.
  if (plan.activeRevisionId !== current.id || plan.activeBranchId !== current.branchId) {
    throw new Error(
      'Historical revisions are read-only. Restore the selected revision as a new child of the current revision instead.',
    );
  }
  // A time that is passed in is taken without regard to the plan's last update; only the default
  // takes that into account.
  const createdAt = isoTime(now ?? nowAfter(plan.updatedAt));
  // What was compared with its maxima says nothing of the next one's, and nobody has entered those yet.
  const { overrules: _, enteredFor: __, ...before } = current;
  // The spread keeps scope, branch and the parent's fingerprint, which frozenRevision needs. Steps
  // keep their ids here, unlike those of a template. An empty enteredFor adds no member at all,
  // whereas an empty overrules is stored as an empty list.
  const revision = frozenRevision({
    ...before,
    id: createDevelopmentId('revision', randomSource),
    revisionNumber: current.revisionNumber + 1,
    parentRevisionId: current.id,
    title: patch.title === undefined ? current.title : requiredText(patch.title, 'Plan title'),
    fixedRecipe: completeRecipe(patch.fixedRecipe ?? current.fixedRecipe),
    safetyEnvelope: { ...EMPTY_SAFETY_ENVELOPE, ...(patch.safetyEnvelope ?? current.safetyEnvelope) },
    steps: renumbered(patch.steps ?? current.steps),
    ...(patch.overrules && { overrules: patch.overrules }),
    ...(patch.enteredFor?.length && { enteredFor: patch.enteredFor }),
    changeReason: requiredText(change.changeReason, 'Revision reason', REASON_LENGTH),
    createdAt,
  });
  // The branch is taken from the revision, which is how a fork becomes the active branch. Status,
  // objective and creation time stay as they were.
  return {
    revision,
    plan: {
      ...plan,
      title: revision.title,
      activeBranchId: revision.branchId,
      activeRevisionId: revision.id,
      updatedAt: createdAt,
    },
  };
}

/** Goes on from the revision in force on a branch of its own. */
export function branchDevelopmentPlan(
  fork: {
    plan: DevelopmentPlan;
    from: DevelopmentRevision;
    label: string;
    reason: string;
    patch?: RevisionPatch;
  },
  { now, randomSource }: CreationOptions = {},
): { plan: DevelopmentPlan; branch: DevelopmentBranch; revision: DevelopmentRevision } {
  const { plan, from } = fork;
  // The account isn't compared here; reviseDevelopmentPlan does that below.
  if (from.planId !== plan.id || from.rifleProjectileProfileId !== plan.rifleProjectileProfileId) {
    throw new Error('Cannot branch a revision from another plan or workspace.');
  }
  // Also handed on as the revision's time, so that branch, revision and the plan's update agree.
  const createdAt = isoTime(now);
  const branch: DevelopmentBranch = {
    schemaVersion: 1,
    id: createDevelopmentId('branch', randomSource),
    accountId: plan.accountId,
    rifleProjectileProfileId: plan.rifleProjectileProfileId,
    planId: plan.id,
    label: requiredText(fork.label, 'Branch label'),
    parentBranchId: from.branchId,
    forkedFromRevisionId: from.id,
    createdAt,
  };
  // Plan and parent are copied onto the new branch, or the check for the branch in force would
  // fail. The plan's activeRevisionId is left alone, so an older revision is still refused.
  // Numbers go on from the parent: a fork of revision 2 starts with 3, so a number is unique only
  // within its branch.
  const revised = reviseDevelopmentPlan(
    {
      plan: { ...plan, activeBranchId: branch.id },
      current: { ...from, branchId: branch.id },
      patch: fork.patch ?? {},
      changeReason: fork.reason,
    },
    { now: createdAt, randomSource },
  );
  return { ...revised, branch };
}

/**
 * Fingerprints everything but the revision's id and time. A revised one still carries its parent's fingerprint here, so
 * that each vouches for all before it.
 */
function frozenRevision(
  revision: Omit<DevelopmentRevision, 'contentFingerprint'> & { contentFingerprint?: string },
): DevelopmentRevision {
  // Branch, parent, number and step ids remain in the content. The same change to the same parent
  // therefore gives the same fingerprint whenever it is made, while the same words in another plan
  // don't.
  const { id, createdAt, ...content } = revision;
  return immutableDevelopmentSnapshot({ ...revision, contentFingerprint: developmentFingerprint(content) });
}

/**
 * "additional" gets an object of its own, so that recipes share neither the empty one nor the
 * caller's. It is taken whole, too.
 */
function completeRecipe(recipe: Partial<FixedRecipe> = {}): FixedRecipe {
  return { ...EMPTY_FIXED_RECIPE, ...recipe, additional: { ...recipe.additional } };
}

/**
 * Position decides, whatever order a step brought along: after the first of three is removed, the
 * others become 0 and 1.
 */
function renumbered(steps: readonly DevelopmentStep[]): DevelopmentStep[] {
  return steps.map((step, order) => normalizedStep({ ...step, order }));
}

/** A template is used many times; what comes of it needs ids of its own. */
function withNewIds(step: DevelopmentStep, randomSource?: RandomSource): DevelopmentStep {
  // Members are evaluated from top to bottom, so their order here is the order of the draws: step,
  // test definition, factor definition, then the points. Values are kept, and points are numbered
  // anew from 0.
  return {
    ...step,
    id: createDevelopmentId('step', randomSource),
    testDefinitionVersionId: createDevelopmentId('test_definition', randomSource),
    factorDefinitionId: createDevelopmentId('factor_definition', randomSource),
    testPoints: step.testPoints.map((point, order) => ({
      ...point,
      id: createDevelopmentId('test_point', randomSource),
      order,
    })),
  };
}
