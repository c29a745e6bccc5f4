/*
 * Describes workspaces, plans, branches, revisions, safety acknowledgements and workflow
 * templates, together with the rules by which their versions meet and the checks that decide
 * whether they can be shown. Rows build on one another from workspace to plan to branch to
 * revision, and references that would run against that order are left to archives. Branches,
 * revisions and acknowledgements are stored once. Workspaces and plans let the owner choose
 * between two versions and then complete the chosen one, whereas templates settle it by
 * themselves. Revisions and templates share one check of their steps.
 */
import { isSameContent } from '../../shared/same-content';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { rifleProjectileScopeFingerprint } from '../model/plans/workspace';
import type {
  DevelopmentAnalysisRule,
  DevelopmentBranch,
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  DevelopmentTestPoint,
  PointPowder,
  RifleProjectileProfile,
  SafetyEnvelope,
  WorkflowTemplate,
} from '../model/records/plan-types';
import { readDecimal, writeDecimal } from '../model/values/decimals';
import { canonicalDevelopmentJson } from '../model/values/fingerprint';
import type { DevelopmentQuantity } from '../model/values/quantity';
import {
  CHANGED,
  CREATED,
  IN_WORKSPACE,
  inArchive,
  orNone,
  parent,
  type RecordKind,
  WORKSPACE,
} from './kind';
import { type Check, isListOf, isNothingOr, isRecordWith, isText } from './needed-members';

/** The workspace with the server's ids and the chambering, whichever phone has them. */
function withWhatIsKnown(
  chosen: RifleProjectileProfile,
  other: RifleProjectileProfile,
): RifleProjectileProfile {
  const { canonicalScope, rifle } = chosen;
  const lacksScope = !canonicalScope && other.canonicalScope;
  // An empty calibre counts as missing, which is why the copy below uses || for it and not ??.
  const lacksCalibre = !rifle.calibre && other.rifle.calibre;
  // The chosen object itself goes back when the other has nothing to add, as Choice.complete
  // promises. Where both have a value and they differ, the chosen one stands.
  if (!lacksScope && !lacksCalibre) return chosen;
  return {
    ...chosen,
    canonicalScope: canonicalScope ?? other.canonicalScope,
    rifle: { ...rifle, calibre: rifle.calibre || other.rifle.calibre },
  };
}

/**
 * An account has one workspace for each pair of rifle and projectile. The fixed members are what
 * that pair and its fingerprint rest on, so isMoved refuses a version that differs in one of them
 * or lacks it.
 */
export const profiles: RecordKind<RifleProjectileProfile> = {
  table: 'ld_profiles',
  label: 'Rifle/projectile profile',
  columns: {
    id: 'id',
    account_id: 'accountId',
    rifle_id: 'rifle.id',
    projectile_key: 'projectile.key',
    scope_fingerprint: 'scopeFingerprint',
    ...CHANGED,
  },
  unique: [['account_id', 'rifle_id', 'projectile_key']],
  indexes: { ld_profiles_account_idx: 'updated_at' },
  refersTo: {},
  scope: null,
  versions: {
    columns: ['updated_at'],
    fixed: ['rifle.id', 'projectile.key', 'scopeFingerprint'],
    moved: 'A rifle/projectile workspace owner cannot be reassigned.',
    assertFollows: null,
    portable: null,
    meeting: {
      ownerChooses: {
        moved: 'A conflicted rifle/projectile workspace cannot be reassigned during resolution.',
        // What a phone copies of the rifle and the projectile when it opens the workspace, the owner hasn't entered here.
        said: ({ createdAt, updatedAt, name, rifle, projectile, ...said }) => said,
        together: [],
        // Notes changed on both phones are not put to the owner as a choice; other fields that
        // differ can be.
        isNote: (field) => field === 'notes',
        complete: withWhatIsKnown,
      },
    },
  },
  // Works the fingerprint out again from the account, the rifle's id and the projectile's key.
  // Changing one of these without making the fingerprint anew throws here; a new name or calibre
  // doesn't matter to it.
  proof({ accountId, rifle, projectile, scopeFingerprint }) {
    if (rifleProjectileScopeFingerprint(accountId, rifle.id, projectile.key) !== scopeFingerprint) {
      throw new Error('Rifle/projectile profile scope fingerprint is invalid.');
    }
  },
  file: null,
  newestFirst: true,
  command: { entityType: 'profile', create: 'create_rifle_projectile_profile', change: null },
  pulledAs: 'rifle_projectile_profile',
};

/** What was looked up on either phone needn't be looked up again. */
function withAllLookedUp(chosen: DevelopmentPlan, other: DevelopmentPlan): DevelopmentPlan {
  const known = chosen.lookedUp ?? [];
  // Entries are compared by content, since two phones hold separate objects for the same thing.
  // With A and B here and B and C there, only C is added, giving A, B, C: the chosen plan's own
  // entries keep their order and come first.
  const others = (other.lookedUp ?? []).filter((each) => !known.some((own) => isSameContent(own, each)));
  return others.length > 0 ? { ...chosen, lookedUp: [...known, ...others] } : chosen;
}

/**
 * The active branch and revision are asked for only by an archive, because both have the plan as a
 * parent: were they parents of the plan too, neither side could be stored first. Their planId is
 * compared with the plan's own id, which isReferenceMet puts in place.
 */
export const plans: RecordKind<DevelopmentPlan> = {
  table: 'ld_plans',
  label: 'Plan',
  columns: {
    id: 'id',
    ...WORKSPACE,
    active_revision_id: 'activeRevisionId',
    status: 'status',
    ...CHANGED,
  },
  indexes: { ld_plans_scope_idx: 'profile_id, updated_at' },
  refersTo: {
    ...IN_WORKSPACE,
    activeBranchId: inArchive('branches', 'planId'),
    activeRevisionId: inArchive('revisions', 'planId'),
  },
  scope: null,
  versions: {
    columns: ['active_revision_id', 'status', 'updated_at'],
    fixed: ['rifleProjectileProfileId'],
    moved: 'A load-development plan cannot be reassigned to another workspace.',
    assertFollows: null,
    portable: null,
    meeting: {
      ownerChooses: {
        moved: 'A conflicted plan cannot move to another workspace.',
        // Only whether the plan is hidden counts, not when: hidden at 10:00 on one phone and at
        // 10:05 on the other is no difference, but hidden on just one is. What was looked up is
        // left out because withAllLookedUp keeps both sides' entries.
        said: ({ updatedAt, lookedUp, hiddenAt, ...said }) => ({ ...said, hiddenAt: Boolean(hiddenAt) }),
        together: ['title', 'objective', 'customObjective', 'activeBranchId', 'activeRevisionId'],
        // No text of a plan is written on by both sides, so differing titles or objectives are a
        // matter for the owner.
        isNote: () => false,
        complete: withAllLookedUp,
      },
    },
  },
  proof: null,
  file: null,
  command: { entityType: 'plan', create: 'create_plan', change: 'transition_plan' },
  pulledAs: 'development_plan',
  needs: { status: isText },
};

/**
 * The branch it came from and the revision it forked from may be null, but a member that is
 * missing altogether isn't taken as none. Neither is a parent: branches are written before
 * revisions, so the row couldn't wait for the revision.
 */
export const branches: RecordKind<DevelopmentBranch> = {
  table: 'ld_branches',
  label: 'Plan branch',
  columns: { id: 'id', ...WORKSPACE, plan_id: 'planId', ...CREATED },
  indexes: {},
  refersTo: {
    ...IN_WORKSPACE,
    planId: parent('plans'),
    parentBranchId: orNone(inArchive('branches', 'planId')),
    forkedFromRevisionId: orNone(inArchive('revisions', 'planId')),
  },
  scope: null,
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'branch', create: 'branch_plan', change: null },
  pulledAs: 'plan_branch',
};

/**
 * Nothing at all passes. A quantity that is there needs both its number and its unit as text;
 * whether that text reads as a number isn't checked here.
 */
const isQuantity = isNothingOr(isRecordWith<DevelopmentQuantity>({ canonicalDecimal: isText, unit: isText }));

/** Charges are compared with one number, and the owner is shown the other: they must be the same. */
const isAsShown: Check = (limit) => {
  const { canonicalDecimal, enteredText } = membersOf(limit);
  const shown = readDecimal(textOf(enteredText));
  // The two are compared as text, so canonicalDecimal must have the very form that writeDecimal
  // gives. A limit that compares as 42.5 but shows 45 fails, and so does one whose shown text
  // can't be read.
  return shown !== null && writeDecimal(shown) === canonicalDecimal;
};
/**
 * A limit may be absent, but one that is there must pass both checks. Planned charges and other
 * quantities are held to the first check only.
 */
const isLimit = isNothingOr((limit) => isQuantity(limit) && isAsShown(limit));

/**
 * One bad member at any depth fails the whole list, and damagedMember then names just "steps".
 * Empty lists of steps or points pass. Number.isFinite converts nothing, so shotsPlanned of "5" or
 * NaN fails, while 0 passes.
 */
const areSteps = isListOf(
  isRecordWith<DevelopmentStep>({
    id: isText,
    name: isText,
    kind: isText,
    variable: isText,
    firingOrder: isText,
    testPoints: isListOf(
      isRecordWith<DevelopmentTestPoint>({
        id: isText,
        shotsPlanned: Number.isFinite,
        quantity: isQuantity,
        powderName: isNothingOr(isText),
        powder: isNothingOr(
          isRecordWith<PointPowder>({
            charge: isQuantity,
            publishedStartCharge: isLimit,
            publishedMaxCharge: isLimit,
          }),
        ),
      }),
    ),
    analysisRule: isRecordWith<DevelopmentAnalysisRule>({ strategy: isText }),
  }),
);

/**
 * The branch must be stored first and belong to the same plan. Without all that needs asks for,
 * isWhole is false and no page shows the revision; this covers the published limits of the
 * envelope as well as those of each point.
 */
export const revisions: RecordKind<DevelopmentRevision> = {
  table: 'ld_revisions',
  label: 'Plan revision',
  columns: {
    id: 'id',
    ...WORKSPACE,
    plan_id: 'planId',
    branch_id: 'branchId',
    // Not unique: two phones can make the same next revision of a plan.
    revision_number: 'revisionNumber',
    content_fingerprint: 'contentFingerprint',
    ...CREATED,
  },
  indexes: { ld_revisions_plan_idx: 'plan_id, branch_id, revision_number' },
  refersTo: {
    ...IN_WORKSPACE,
    planId: parent('plans'),
    branchId: parent('branches', 'planId'),
    parentRevisionId: orNone(inArchive('revisions', 'planId')),
  },
  scope: null,
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'revision', create: 'create_plan_revision', change: null },
  pulledAs: 'plan_revision',
  needs: {
    title: isText,
    steps: areSteps,
    fixedRecipe: isRecord,
    safetyEnvelope: isRecordWith<SafetyEnvelope>({
      publishedDataReference: isText,
      publishedStartCharge: isLimit,
      publishedMaxCharge: isLimit,
    }),
    contentFingerprint: isText,
  },
};

/**
 * The time column is filled from acceptedAt, so CREATED can't be used here. Only the workspace is
 * referred to, which lets an acknowledgement be stored before there is a plan.
 */
export const safetyAcknowledgements: RecordKind<DevelopmentSafetyAcknowledgement> = {
  table: 'ld_safety_acknowledgements',
  label: 'Safety acknowledgement',
  columns: {
    id: 'id',
    ...WORKSPACE,
    notice_version: 'noticeVersion',
    notice_fingerprint: 'noticeFingerprint',
    created_at: 'acceptedAt',
  },
  indexes: { ld_safety_ack_scope_idx: 'profile_id, notice_version, created_at' },
  refersTo: IN_WORKSPACE,
  scope: null,
  versions: null,
  proof: null,
  file: null,
  command: { entityType: 'safety_acknowledgement', create: 'acknowledge_safety_notice', change: null },
  pulledAs: 'safety_acknowledgement',
};

/**
 * Serves for a moved version too: templates have no fixed members, so isMoved compares nothing but
 * the account.
 */
const FOREIGN_TEMPLATE = 'Personal templates cannot cross account boundaries.';

/**
 * The later version is kept whole and nothing of the other is merged into it, so the owner is
 * never asked. Creating and changing send the server the same command.
 */
export const templates: RecordKind<WorkflowTemplate> = {
  table: 'ld_templates',
  label: 'Workflow template',
  foreign: FOREIGN_TEMPLATE,
  columns: {
    id: 'id',
    account_id: 'accountId',
    visibility: 'visibility',
    revision: 'revision',
    ...CHANGED,
  },
  indexes: {},
  refersTo: {},
  scope: null,
  versions: {
    columns: ['visibility', 'revision', 'updated_at'],
    fixed: [],
    // Two accounts of one phone may take over the same template of the community.
    moved: FOREIGN_TEMPLATE,
    assertFollows: null,
    portable: null,
    meeting: { join: (pulled, stored) => (isEarlier(pulled, stored) ? stored : pulled) },
  },
  proof: null,
  file: null,
  newestFirst: true,
  command: {
    entityType: 'template',
    create: 'extract_workflow_template',
    change: 'extract_workflow_template',
  },
  pulledAs: 'workflow_template_version',
  needs: { steps: areSteps, publicationStatus: isText },
  isShared: true,
};

/** Of two that were saved in the same millisecond, all phones must keep the same. */
function isEarlier(template: WorkflowTemplate, other: WorkflowTemplate): boolean {
  // The revision decides first, and the time counts only between equal revisions: revision 3 saved
  // yesterday still wins over revision 2 saved today.
  const difference =
    template.revision - other.revision || Date.parse(template.updatedAt) - Date.parse(other.updatedAt);
  if (difference !== 0) return difference < 0;
  // The order of the texts doesn't depend on which version was pulled and which was stored, so two
  // phones that hold them the other way round still keep the same one. Equal texts give false, and
  // the pulled copy is kept.
  return compareText(canonicalDevelopmentJson(template), canonicalDevelopmentJson(other)) < 0;
}
